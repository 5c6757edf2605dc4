/*
 * Turns values into coordinates and SVG paths for the charts, without any React. A layout is made
 * first from the outer size and the padding; the functions for x and y place a point in it, and
 * the bar, line and area shapes are built on those. Coordinates run downwards from the top left,
 * so a higher value has a smaller y. Values below zero take part in neither totals nor scales.
 */
import { TOUCH_TARGET } from '@/theme/interaction';
import type { ChartUnit } from './sizing';

export const CHART_HIT_TARGET = TOUCH_TARGET;
export const CHART_PADDING = { left: 45, right: 8, top: 10, bottom: 26 };
export const DEFAULT_CHART_HEIGHT = 200;

const WIDEST_BAR = 56;
/** With more points than this, markers would hide the line. */
const MOST_MARKERS = 16;

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Share {
  id: string;
  value: number;
}

/**
 * The bottom padding isn't kept, because the baseline follows from the top padding and the graph's
 * height.
 */
export interface ChartLayout {
  width: number;
  height: number;
  paddingLeft: number;
  paddingRight: number;
  paddingTop: number;
  graphWidth: number;
  graphHeight: number;
}

interface Position {
  index: number;
  count: number;
  layout: ChartLayout;
}

/**
 * Edges that aren't given keep their default. A box of 300 by 200 leaves a graph of 247 by 164
 * with its baseline at 174; one smaller than its padding gets 0, not a negative size.
 */
export function createChartLayout(size: {
  width: number;
  height: number;
  padding?: Partial<typeof CHART_PADDING>;
}): ChartLayout {
  const { width, height, padding } = size;
  const { left, right, top, bottom } = { ...CHART_PADDING, ...padding };
  return {
    width,
    height,
    paddingLeft: left,
    paddingRight: right,
    paddingTop: top,
    graphWidth: Math.max(0, width - left - right),
    graphHeight: Math.max(0, height - top - bottom),
  };
}

export const baselineOf = (layout: ChartLayout) => layout.paddingTop + layout.graphHeight;

export const hasChartData = (values: readonly number[]) => values.some((value) => value > 0);

/**
 * Starts from 0, so an empty or wholly negative list gives 0, which yForValue handles without
 * dividing.
 */
export const maxChartValue = (values: readonly number[]) =>
  values.reduce((most, value) => (value > most ? value : most), 0);

export const positiveTotal = (shares: readonly { value: number }[]) =>
  shares.reduce((sum, { value }) => sum + Math.max(0, value), 0);

/** Round values from 0 up to the maximum, at most five steps and none finer than 1. */
export function yTicks(maxValue: number): number[] {
  // The lower bound of 1 also keeps the logarithm below finite when the maximum is 0; the only
  // tick is then 0.
  const least = Math.max(1, maxValue / 5);
  const power = 10 ** Math.floor(Math.log10(least));
  // Takes the first of 1, 2, 5 and 10 times the power that is large enough. Up to 730 the least
  // step is 146, so it becomes 200 and the ticks end at 600; up to 3500 it is 700, so it becomes
  // 1000.
  const step = power * ([1, 2, 5].find((factor) => factor * power >= least) ?? 10);
  return Array.from({ length: Math.floor(maxValue / step) + 1 }, (_, at) => at * step);
}

/**
 * Must run from large to small, since the first form that fits is taken.
 */
const SHORT_FORMS = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;

/** "1.5K". Money stands in major units, without its sign: the figures around a chart have it. */
export function formatChartTick(value: number, unit: ChartUnit = 'cents'): string {
  const amount = unit === 'cents' ? value / 100 : value;
  const [size, letter] = SHORT_FORMS.find(([from]) => amount >= from) ?? [1, ''];
  // Turning the text back into a number drops trailing zeros: 150,000 cents are 1500, then "1.50",
  // then 1.5K.
  return `${Number((amount / size).toFixed(2))}${letter}`;
}

/**
 * 30 labels with room for 7 give a step of 5. A budget of 0 counts as 1.
 */
export const xLabelStep = (count: number, budget: number) => Math.max(1, Math.ceil(count / Math.max(1, budget)));

export function xForBar({ index, count, layout }: Position) {
  const step = layout.graphWidth / Math.max(1, count);
  // Bars take 70% of their step, up to the widest. Under 3 points the gap would be too fine to
  // see, so they touch. Six bars on a graph of 240 have steps of 40 and are 28 wide.
  const width = Math.min(WIDEST_BAR, step < 3 ? step : step * 0.7);
  const center = layout.paddingLeft + (index + 0.5) * step;
  return { x: center - width / 2, width, center, step };
}

/**
 * The first point lies on the left edge and the last on the right; a lone one stands in the
 * middle, which also avoids dividing by 0.
 */
export const xForLine = ({ index, count, layout }: Position) =>
  layout.paddingLeft + layout.graphWidth * (count > 1 ? index / (count - 1) : 0.5);

/** What is below zero lies on the baseline. */
export const yForValue = ({ value, maxValue, layout }: { value: number; maxValue: number; layout: ChartLayout }) =>
  baselineOf(layout) - (maxValue > 0 ? Math.max(0, value) / maxValue : 0) * layout.graphHeight;

/** Round at the top, flat on the baseline. */
export function roundedBarPath({ x, y, width, height, radius }: Box & { radius: number }): string {
  if (height <= 0) return '';
  // Held to the height and half the width, so the two corners can't overlap on a low or thin bar.
  const r = Math.min(radius, height, width / 2);
  const right = x + width;
  return `M${x},${y + height}V${y + r}Q${x},${y} ${x + r},${y}H${right - r}Q${right},${y} ${right},${y + r}V${y + height}Z`;
}

/** The first segment lies at the bottom. */
export function stackedBarSegments(
  bar: Position & { segments: readonly Share[]; maxTotal: number },
): (Box & { id: string })[] {
  const { x, width } = xForBar(bar);
  const yOf = (count: number) =>
    yForValue({ value: positiveTotal(bar.segments.slice(0, count)), maxValue: bar.maxTotal, layout: bar.layout });
  // Both edges come from running totals, so each segment starts exactly where the one below ends.
  // A negative value keeps its place in the list with height 0, and callers may rely on positions.
  return bar.segments.map(({ id }, at) => ({ id, x, width, y: yOf(at + 1), height: yOf(at) - yOf(at + 1) }));
}

export function linePath(values: readonly number[], layout: ChartLayout, maxValue: number): string {
  const count = values.length;
  return values
    .map((value, index) => {
      const [x, y] = [xForLine({ index, count, layout }), yForValue({ value, maxValue, layout })];
      return `${index === 0 ? 'M' : 'L'}${x.toFixed(1)},${y.toFixed(1)}`;
    })
    .join('');
}

export function areaPath(values: readonly number[], layout: ChartLayout, maxValue: number): string {
  // The way back along the baseline ends at the left padding, where the first point lies only if
  // there are two or more.
  if (values.length < 2) return '';
  return `${linePath(values, layout, maxValue)}V${baselineOf(layout)}H${layout.paddingLeft}Z`;
}

/** Every point of a short series; of a long one the highest and the selected. */
export function timeSeriesMarkerIndexes(values: readonly number[], selectedIndex?: number | null): number[] {
  // If all values of a long series are negative, the maximum of 0 isn't found and the -1 is
  // filtered out below, like a missing selection. The set keeps a selected peak from appearing
  // twice.
  const shown = values.length <= MOST_MARKERS ? [...values.keys()] : [values.indexOf(maxChartValue(values))];
  return [...new Set([...shown, selectedIndex ?? -1])].filter((index) => index >= 0);
}
