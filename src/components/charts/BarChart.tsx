import { Path } from 'react-native-svg';
import { withAlpha } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { type CanvasOptions, ChartCanvas, type ChartPoint, type PointSelection, TouchColumns } from './ChartCanvas';
import { baselineOf, roundedBarPath, xForBar, yForValue } from './geometry';

export interface BarChartProps extends CanvasOptions, PointSelection {
  points: readonly (ChartPoint & { color?: string })[];
}

export function BarChart({ points, selectedIndex, onPointPress, ...canvas }: BarChartProps) {
  const { primary } = useThemeColor();
  return (
    <ChartCanvas
      {...canvas}
      labels={points.map(({ label }) => label)}
      valuesForScale={points.map(({ value }) => value)}
      labelMode="bar"
      overlay={(layout) => (
        <TouchColumns unit={canvas.unit} labelMode="bar" {...{ points, layout, selectedIndex, onPointPress }} />
      )}
    >
      {(layout, maxValue) =>
        [...points.entries()].map(([index, { value, color }]) => {
          const { x, width } = xForBar({ index, count: points.length, layout });
          const y = yForValue({ value, maxValue, layout });
          const own = color ?? primary;
          const look =
            index === selectedIndex ? { fill: own, stroke: own, strokeWidth: 2 } : { fill: withAlpha(own, 0.88) };
          return (
            <Path
              key={index}
              d={roundedBarPath({ x, y, width, height: baselineOf(layout) - y, radius: 6 })}
              {...look}
            />
          );
        })
      }
    </ChartCanvas>
  );
}
