import { TOUCH_TARGET } from '@/theme/interaction';

/** From here on a chart and a table have room side by side. */
export const MERCHANT_SHELL_WIDE_BREAKPOINT = 900;
export const REPORT_FRAME_NARROW_KPI_VISIBLE = 4;
export const REPORT_FRAME_WIDE_KPI_VISIBLE = 6;
export const REPORT_FRAME_NARROW_KPI_COLUMNS = 2;
export const REPORT_FRAME_HIT_TARGET = TOUCH_TARGET;
export const REPORT_STACKED_CHART_HEIGHT = 168;
export const REPORT_STACKED_PIE_HEIGHT = 208;
export const REPORT_STACKED_TREEMAP_HEIGHT = 200;

export type Arrangement = 'split' | 'stacked';

export const isReportFrameWide = (width: number) => width >= MERCHANT_SHELL_WIDE_BREAKPOINT;

export const resolveReportFrameStacked = (isWide: boolean, arrangement: Arrangement) =>
  !isWide || arrangement === 'stacked';

/** A column without a width of its own reads well from here on. */
const WORDS_WIDTH = 130;

/** Whether half of the report's width holds the table beside the chart. */
export const tableFitsBesideChart = (columns: readonly { width?: number }[], reportWidth: number): boolean =>
  columns.reduce((sum, { width = WORDS_WIDTH }) => sum + width, 0) <= reportWidth / 2;

export const reportTableLayout = (isWide: boolean) => (isWide ? 'table' : 'cards');

const STACKED_HEIGHTS = {
  pie: REPORT_STACKED_PIE_HEIGHT,
  treemap: REPORT_STACKED_TREEMAP_HEIGHT,
  cartesian: REPORT_STACKED_CHART_HEIGHT,
};

/** A report may ask for a lower chart, never for a higher one: the table must begin in sight. */
export const stackedChartHeight = (kind: keyof typeof STACKED_HEIGHTS, requested = 0) =>
  requested > 0 ? Math.min(requested, STACKED_HEIGHTS[kind]) : STACKED_HEIGHTS[kind];

export function partitionReportKpis<Item>({
  items,
  isWide,
  expanded,
}: {
  items: readonly Item[];
  isWide: boolean;
  expanded: boolean;
}) {
  const limit = isWide ? REPORT_FRAME_WIDE_KPI_VISIBLE : REPORT_FRAME_NARROW_KPI_VISIBLE;
  const shown = expanded ? items.length : limit;
  const columns = isWide ? Math.max(1, Math.min(items.length, limit)) : REPORT_FRAME_NARROW_KPI_COLUMNS;
  return { visible: items.slice(0, shown), overflow: items.slice(shown), columns };
}
