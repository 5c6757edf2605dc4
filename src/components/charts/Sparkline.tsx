/*
 * Draws a small trend line without axes or labels, scaled from 0 to its own highest value. With no
 * values the space stays, but empty.
 */
import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { createChartLayout, linePath, maxChartValue } from './geometry';

interface SparklineProps {
  values: readonly number[];
  color: string;
  width?: number;
  height?: number;
  accessibilityLabel?: string;
}

export function Sparkline({ values, color, width = 72, height = 28, accessibilityLabel = 'Trend' }: SparklineProps) {
  // The default padding would take 53 of the 72 points in width. These margins leave a graph of 68
  // by 20 and keep the round line ends from being cut off.
  const layout = createChartLayout({ width, height, padding: { left: 2, right: 2, top: 4, bottom: 4 } });
  return (
    <View accessible role="img" aria-label={accessibilityLabel}>
      <Svg width={width} height={height}>
        {values.length > 0 ? (
          <Path
            d={linePath(values, layout, maxChartValue(values))}
            fill="none"
            stroke={color}
            strokeWidth={1.75}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        ) : null}
      </Svg>
    </View>
  );
}
