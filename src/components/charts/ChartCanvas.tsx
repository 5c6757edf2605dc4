import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { G, Line, Text as SvgText } from 'react-native-svg';
import { Pressable } from '@/components/base/Pressable';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { useThemeColor } from '@/theme/theme-store';
import { ChartCard, EmptyChart, useMeasuredSize } from './ChartCard';
import {
  CHART_HIT_TARGET,
  type ChartLayout,
  createChartLayout,
  DEFAULT_CHART_HEIGHT,
  formatChartTick,
  hasChartData,
  maxChartValue,
  xForBar,
  xForLine,
  xLabelStep,
  yForValue,
  yTicks,
} from './geometry';
import {
  AXIS_FONT_SIZE,
  type ChartUnit,
  chartAxisLeftPadding,
  estimateLabelWidth,
  reportCartesianPlotHeight,
  resolveReportChartDensity,
} from './sizing';

const LABEL_BUDGET = { bar: 10, line: 6 };
const AXIS_TEXT = { fontSize: AXIS_FONT_SIZE, fontFamily: FONT_WEIGHT.regular };

type LabelMode = keyof typeof LABEL_BUDGET;
type Drawing = (layout: ChartLayout, maxValue: number) => ReactNode;

export interface ChartPoint {
  label: string;
  value: number;
}

export interface CanvasOptions {
  unit?: ChartUnit;
  /** Without one, the data decides. */
  height?: number;
  /** It grows with its container. */
  fill?: boolean;
  emptyLabel?: string;
  /** It stands in a card of the caller's. */
  bare?: boolean;
}

/** The caller holds the selection. */
export interface PointSelection {
  selectedIndex?: number | null;
  onPointPress?: (index: number) => void;
}

interface ChartCanvasProps extends CanvasOptions {
  labels: readonly string[];
  valuesForScale: readonly number[];
  labelMode?: LabelMode;
  children: Drawing;
  /** Touch boxes, laid over the drawing. */
  overlay?: Drawing;
}

const xOf = (mode: LabelMode, index: number, count: number, layout: ChartLayout) =>
  mode === 'bar' ? xForBar({ index, count, layout }).center : xForLine({ index, count, layout });

/** The card, scale, grid and labels of every chart with two axes. */
export function ChartCanvas(props: ChartCanvasProps) {
  const {
    labels,
    valuesForScale,
    unit = 'cents',
    height,
    fill = false,
    emptyLabel,
    labelMode = 'line',
    children,
    overlay,
  } = props;
  const colors = useThemeColor();
  const [size, onLayout] = useMeasuredSize();
  const largest = maxChartValue(valuesForScale);
  const density = resolveReportChartDensity({ seriesCount: labels.length, maxValue: largest, unit });
  const plotHeight = height ?? reportCartesianPlotHeight(density);
  const maxValue = largest || 100;
  const ticks = yTicks(maxValue);
  const layout = createChartLayout({
    width: Math.max(1, size.width),
    height: height ?? ((fill && size.height) || plotHeight),
    padding: { left: chartAxisLeftPadding(ticks, unit, formatChartTick) },
  });
  const drawing = (
    // Out of the flow, or a drawing that has once been large would keep its box from shrinking.
    <View style={StyleSheet.absoluteFill}>
      <Svg width={layout.width} height={layout.height} aria-hidden>
        {ticks.map((tick) => {
          const y = yForValue({ value: tick, maxValue, layout });
          return (
            <G key={tick}>
              <Line
                x1={layout.paddingLeft}
                x2={layout.width - layout.paddingRight}
                y1={y}
                y2={y}
                stroke={colors.mode === 'dark' ? colors.surfaceBorderStrong : colors.surfaceBorder}
                strokeDasharray="4 4"
              />
              <SvgText {...AXIS_TEXT} x={layout.paddingLeft - 8} y={y + 4} textAnchor="end" fill={colors.neutral}>
                {formatChartTick(tick, unit)}
              </SvgText>
            </G>
          );
        })}
        {children(layout, maxValue)}
        {placeLabels(labels, labelMode, layout).map(({ index, label, x }) => (
          <SvgText key={index} {...AXIS_TEXT} x={x} y={layout.height - 8} textAnchor="middle" fill={colors.neutral}>
            {label}
          </SvgText>
        ))}
      </Svg>
      {overlay?.(layout, maxValue)}
    </View>
  );
  return (
    <ChartCard fill={fill} style={props.bare ? styles.bare : styles.card}>
      <View onLayout={onLayout} style={fill ? styles.filling : { height: plotHeight }}>
        {size.width === 0 ? null : hasChartData(valuesForScale) ? drawing : <EmptyChart label={emptyLabel} />}
      </View>
    </ChartCard>
  );
}

/** Hours and dates are short, and one that is left out follows from its neighbours. A name doesn't. */
const LONGEST_DATE = 10;
/** A name needs at least this much of it. */
const FEWEST_LETTERS = 4;

function shortenNames(labels: readonly string[], room: number): readonly string[] {
  if (!labels.some(({ length }) => length > LONGEST_DATE)) return labels;
  const fits = (label: string) => estimateLabelWidth(label, AXIS_FONT_SIZE) <= room;
  return labels.map((label) => {
    if (fits(label)) return label;
    let length = label.length - 1;
    while (length > FEWEST_LETTERS && !fits(`${label.slice(0, length)}…`)) length -= 1;
    return `${label.slice(0, length).trimEnd()}…`;
  });
}

/** As many labels as the budget allows and as fit without touching; the last one stays inside the drawing. */
function placeLabels(texts: readonly string[], mode: LabelMode, layout: ChartLayout) {
  const widthOf = (label: string) => estimateLabelWidth(label, AXIS_FONT_SIZE);
  const labels = shortenNames(texts, layout.graphWidth / texts.length - 4);
  const fitting = Math.floor(layout.graphWidth / (maxChartValue(labels.map(widthOf)) + 2));
  const step = xLabelStep(labels.length, Math.min(LABEL_BUDGET[mode], fitting));
  return labels.flatMap((label, index) =>
    index % step === 0
      ? [{ index, label, x: Math.min(xOf(mode, index, labels.length, layout), layout.width - widthOf(label) * 0.42) }]
      : [],
  );
}

interface TouchColumnsProps extends PointSelection {
  points: readonly ChartPoint[];
  labelMode: LabelMode;
  layout: ChartLayout;
  unit?: ChartUnit;
}

/** One column a point, side by side. Were narrow ones widened to overlap, a press on a bar would choose its neighbour. */
export function TouchColumns({
  points,
  labelMode,
  layout,
  unit = 'cents',
  selectedIndex,
  onPointPress,
}: TouchColumnsProps) {
  if (!onPointPress) return null;
  const count = points.length;
  const width =
    count > 1
      ? xOf(labelMode, 1, count, layout) - xOf(labelMode, 0, count, layout)
      : Math.max(CHART_HIT_TARGET, layout.graphWidth);
  return [...points.entries()].map(([index, { label, value }]) => (
    <Pressable
      key={index}
      role="button"
      accessibilityLabel={`${label}: ${unit === 'cents' ? (value / 100).toFixed(2) : value}`}
      accessibilityState={{ selected: index === selectedIndex }}
      onPress={() => onPointPress(index)}
      style={[styles.column, { left: xOf(labelMode, index, count, layout) - width / 2, width }]}
    />
  ));
}

const styles = StyleSheet.create({
  card: { padding: 16 },
  bare: { borderWidth: 0, borderRadius: 0 },
  filling: { flexGrow: 1, minHeight: DEFAULT_CHART_HEIGHT },
  column: { position: 'absolute', top: 0, bottom: 0 },
});
