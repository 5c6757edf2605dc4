/*
 * Draws a series as a line over a fading area, with markers on chosen points. The values set the
 * scale in ChartCanvas, which calls back with the layout and the maximum; area, line and markers
 * are all placed from these two, so they lie on each other.
 */
import { useState } from 'react';
import { Circle, Defs, LinearGradient, Path, Stop } from 'react-native-svg';
import { useThemeColor } from '@/theme/theme-store';
import { type CanvasOptions, ChartCanvas, type ChartPoint, type PointSelection, TouchColumns } from './ChartCanvas';
import { areaPath, linePath, timeSeriesMarkerIndexes, xForLine, yForValue } from './geometry';

/**
 * Shared by all charts of the running app, so that two on one page don't fill from the same
 * gradient.
 */
let gradients = 0;
/** A browser looks for a gradient's id in the whole page. */
function nextGradientId() {
  gradients += 1;
  return `ts-fill-${gradients}`;
}

export interface TimeSeriesChartProps extends CanvasOptions, PointSelection {
  points: readonly ChartPoint[];
  accentColor?: string;
}

export function TimeSeriesChart({ points, selectedIndex, onPointPress, accentColor, ...canvas }: TimeSeriesChartProps) {
  const colors = useThemeColor();
  // The function itself is passed, not its result, so the id is made for the first render and then
  // kept. Calling it here would use up a number on every render.
  const [gradientId] = useState(nextGradientId);
  const color = accentColor ?? colors.primary;
  const values = points.map(({ value }) => value);
  const count = values.length;
  // The selection may still point past the end after the points were replaced by fewer, such as
  // index 29 of 7. The marker function drops only negative indexes.
  const markers = timeSeriesMarkerIndexes(values, selectedIndex).filter((index) => index < count);
  // On a graph 300 wide, 365 points lie 0.8 apart and get the thin line, 30 points lie 10 apart
  // and get the thick one. A lone point has no area and no line to see, so its marker is drawn at
  // the larger size.
  return (
    <ChartCanvas
      {...canvas}
      labels={points.map(({ label }) => label)}
      valuesForScale={values}
      overlay={(layout) => (
        <TouchColumns unit={canvas.unit} labelMode="line" {...{ points, layout, selectedIndex, onPointPress }} />
      )}
    >
      {(layout, maxValue) => (
        <>
          <Defs>
            <LinearGradient id={gradientId} x1="0" y1="0" x2="0" y2="1">
              <Stop offset="0" stopColor={color} stopOpacity={0.28} />
              <Stop offset="1" stopColor={color} stopOpacity={0.02} />
            </LinearGradient>
          </Defs>
          <Path d={areaPath(values, layout, maxValue)} fill={`url(#${gradientId})`} />
          <Path
            d={linePath(values, layout, maxValue)}
            fill="none"
            stroke={color}
            // A year of days on a phone would run together into a band.
            strokeWidth={layout.graphWidth / count < 2.5 ? 1 : 2.5}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
          {markers.map((index) => (
            <Circle
              key={index}
              cx={xForLine({ index, count, layout })}
              cy={yForValue({ value: values[index] ?? 0, maxValue, layout })}
              r={index === selectedIndex || count === 1 ? 5 : 3.5}
              fill={color}
              stroke={colors.surface}
              strokeWidth={2}
            />
          ))}
        </>
      )}
    </ChartCanvas>
  );
}
