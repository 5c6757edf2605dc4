/*
 * Draws one stacked bar for each point and a legend of the series below. Segments are first put
 * into the order of the series, and the totals then set the scale. ChartCanvas hands the layout
 * and the scale's maximum to the function that draws the bars, and the layout alone to the overlay
 * that takes the touches.
 */
import { StyleSheet, View } from 'react-native';
import { G, Rect } from 'react-native-svg';
import { Text } from '@/components/base/Text';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { type CanvasOptions, ChartCanvas, type PointSelection, TouchColumns } from './ChartCanvas';
import { Swatch } from './ChartCard';
import { CHART_HIT_TARGET, positiveTotal, type Share, stackedBarSegments } from './geometry';

export interface StackedMixChartProps extends CanvasOptions, PointSelection {
  /** In the order of stacking and of the legend. */
  series: readonly { id: string; label: string; color?: string }[];
  points: readonly { label: string; segments: readonly Share[] }[];
}

export function StackedMixChart({ series, points, selectedIndex, onPointPress, ...canvas }: StackedMixChartProps) {
  const colors = useThemeColor();
  const cycle = [colors.primary, colors.success, colors.warning, colors.brandNavy];
  // A series without a colour takes one by its position, and the fifth starts the four over again.
  // Bars and legend both ask here with the same position, which keeps them matched.
  const colorAt = (at: number) => series[at]?.color ?? cycle[at % cycle.length] ?? colors.primary;
  // Each bar gets one segment for each series, with 0 where the point has none, so that a
  // segment's position is also its series' position. If the gaps were left out, the colours after
  // them would shift.
  const bars = points.map(({ label, segments }) => ({
    label,
    value: positiveTotal(segments),
    segments: series.map(({ id }) => ({ id, value: segments.find((segment) => segment.id === id)?.value ?? 0 })),
  }));
  // With nothing selected each bar is compared with itself, so all stay at full opacity. Segments
  // without height are skipped only when drawing, after their position has been counted.
  return (
    <View style={[styles.chart, canvas.fill && styles.grows]}>
      <ChartCanvas
        {...canvas}
        labels={bars.map(({ label }) => label)}
        valuesForScale={bars.map(({ value }) => value)}
        labelMode="bar"
        overlay={(layout) => (
          <TouchColumns unit={canvas.unit} labelMode="bar" points={bars} {...{ layout, selectedIndex, onPointPress }} />
        )}
      >
        {(layout, maxTotal) =>
          [...bars.entries()].map(([index, { segments }]) => (
            <G key={index} opacity={(selectedIndex ?? index) === index ? 1 : OPACITY.disabled}>
              {stackedBarSegments({ segments, index, count: bars.length, maxTotal, layout }).map(
                ({ id, ...box }, at) => (box.height > 0 ? <Rect key={id} {...box} fill={colorAt(at)} /> : null),
              )}
            </G>
          ))
        }
      </ChartCanvas>
      {series.length > 0 ? (
        <View style={styles.legend}>
          {series.map(({ id, label }, at) => (
            <View key={id} style={styles.entry}>
              <Swatch color={colorAt(at)} />
              <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text>
            </View>
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  chart: { gap: 10 },
  grows: { flexGrow: 1 },
  legend: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 10 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: CHART_HIT_TARGET, paddingHorizontal: 8 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
});
