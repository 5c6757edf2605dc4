/*
 * Draws shares of a whole as a ring with text in its middle and a legend beside it. The cells
 * first become slices with angles, then the density and the plot size are settled, and from these
 * come the radii and the font sizes of the centre. Ring and legend are both drawn from the same
 * slices, so their order and colours agree. The selection belongs to the caller: a press only
 * reports an id, and the new selectedId comes back as a prop.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Text as SvgText } from 'react-native-svg';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { OPACITY, rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { ChartCard, EmptyChart, Swatch } from './ChartCard';
import { CHART_HIT_TARGET, maxChartValue } from './geometry';
import { donutSlicePath, pieSliceGeometry } from './part-geometry';
import { type PieCell, spokenCell } from './pie-cells';
import { fitDonutCenter, reportPiePlotHeight, resolveReportChartDensity } from './sizing';

export interface PieChartProps {
  cells: readonly PieCell[];
  selectedId?: string | null;
  /**
   * Without it the legend lines are plain views that can't be pressed.
   */
  onSlicePress?: (id: string) => void;
  emptyLabel?: string;
  /** Of the ring; the legend stands beside it, or below where there is no room. */
  height?: number;
  fill?: boolean;
  centerTitle?: string;
  centerValue?: string;
}

/** A ring with its legend. A slice is pressed by its line in the legend, which a thin one needs anyway. */
export function PieChart({
  cells,
  selectedId,
  onSlicePress,
  emptyLabel,
  height,
  fill,
  centerTitle,
  centerValue,
}: PieChartProps) {
  const colors = useThemeColor();
  // Cells of 0 or less drop out here, so they are missing from the legend too and don't count
  // towards the density.
  const slices = pieSliceGeometry(cells);
  const density = resolveReportChartDensity({
    seriesCount: slices.length,
    maxValue: maxChartValue(cells.map(({ value }) => value)),
  });
  // A height of 0 also falls back to the height for the density, which ?? would not do.
  const plotSize = height || reportPiePlotHeight(density);
  // What is left after the two font sizes goes on to donutSlicePath with each slice.
  const { valueFontSize, titleFontSize, ...radii } = fitDonutCenter({ plotSize, density, centerTitle, centerValue });
  // Text hangs on this point by its baseline. In a plot of 248 the centre is 124: the title stands
  // at 116 and the value at 140, or at 130 when there is no title.
  const center = plotSize / 2;
  // An id that matches no slice counts as no selection; otherwise every slice would be dimmed.
  const hasSelection = slices.some(({ id }) => id === selectedId);
  // This return has to stay below the theme hook, since hooks must run in the same order on each
  // render. The minimum height keeps the card at least as tall as the ring would be.
  if (slices.length === 0) {
    return (
      <ChartCard fill={fill} style={{ minHeight: plotSize }}>
        <EmptyChart label={emptyLabel} />
      </ChartCard>
    );
  }
  // The drawing is hidden from screen readers because the legend carries the same slices as text.
  // The stroke in the surface colour parts neighbouring slices; a lone slice gets none, as it
  // would show as a cut through the ring.
  return (
    <ChartCard fill={fill} style={styles.card}>
      <Svg width={plotSize} height={plotSize} aria-hidden>
        {slices.map((slice) => (
          <Path
            key={slice.id}
            d={donutSlicePath({ ...slice, ...radii, center })}
            fill={slice.fill}
            opacity={hasSelection && slice.id !== selectedId ? OPACITY.disabled : 1}
            stroke={colors.surface}
            strokeWidth={slices.length > 1 ? 2 : 0}
          />
        ))}
        <SvgText
          x={center}
          y={center - 8}
          textAnchor="middle"
          fontFamily={FONT_WEIGHT.regular}
          fontSize={titleFontSize}
          fill={colors.neutral}
        >
          {centerTitle}
        </SvgText>
        <SvgText
          x={center}
          y={center + (centerTitle ? 16 : 6)}
          textAnchor="middle"
          fontFamily={FONT_WEIGHT.bold}
          fontSize={valueFontSize}
          fill={colors.neutralStrong}
        >
          {centerValue}
        </SvgText>
      </Svg>
      <View style={styles.legend}>
        {slices.map((cell) => (
          <LegendLine key={cell.id} cell={cell} selected={cell.id === selectedId} onPress={onSlicePress} />
        ))}
      </View>
    </ChartCard>
  );
}

function LegendLine({ cell, selected, onPress }: { cell: PieCell; selected: boolean; onPress?: (id: string) => void }) {
  const colors = useThemeColor();
  const content = (
    <>
      <Swatch color={cell.fill} />
      <Text numberOfLines={1} style={[styles.label, { color: colors.neutralStrong }]}>
        {cell.label}
      </Text>
      <Text style={[styles.share, { color: colors.neutral }]}>{cell.shareLabel}</Text>
    </>
  );
  if (!onPress) return <View style={[styles.line, selected && rowHighlight(colors)]}>{content}</View>;
  // The row looks the same as the plain one but is at least as tall as the hit target, and it is
  // spoken as one button with its selected state.
  return (
    <Pressable
      role="button"
      accessibilityLabel={spokenCell(cell)}
      accessibilityState={{ selected }}
      onPress={() => onPress(cell.id)}
      style={({ pressed, hovered }) => [
        styles.line,
        styles.target,
        (selected || pressed || hovered) && rowHighlight(colors),
      ]}
    >
      {content}
    </Pressable>
  );
}

/**
 * The legend asks for 200 points before it grows. With a ring of 248, a gap of 16, padding and
 * border, it stands beside the ring from a card width of 490 and wraps below it under that.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'center',
    columnGap: 16,
    padding: 12,
  },
  legend: { flexGrow: 1, flexBasis: 200, maxWidth: 360 },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderRadius: 8,
  },
  target: { minHeight: CHART_HIT_TARGET, outlineOffset: -3 },
  label: { flex: 1, fontSize: FONT_SIZE.sm, fontWeight: '600' },
  share: { fontSize: FONT_SIZE.sm, fontWeight: '400', fontVariant: ['tabular-nums'] },
});
