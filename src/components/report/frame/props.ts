import type { ReactElement, ReactNode } from 'react';
import type {
  BarChartProps,
  KpiItem,
  PieChartProps,
  StackedMixChartProps,
  TimeSeriesChartProps,
  TreemapChartProps,
} from '@/components/charts';
import type { ServerData } from '@/components/data/use-server-data';
import type { DataTableColumn } from '@/components/kit';
import type { DateGroupedEntry } from '@/lib/dates/date-groups';
import type { IntervalOption } from '@/lib/dates/interval-select';
import type { ReportScreenLayoutProps } from '../ReportScreenLayout';
import type { OutletScope } from './outlet-scope';

export type ChartSpec =
  | ({ kind: 'time_series' } & TimeSeriesChartProps)
  | ({ kind: 'bar' } & BarChartProps)
  | ({ kind: 'stacked_mix' } & StackedMixChartProps)
  | ({ kind: 'treemap' } & TreemapChartProps)
  | ({ kind: 'pie' } & PieChartProps);

/** On a card the first two columns make the top line and the next two the line below; the others are left out. */
export interface ReportFrameColumn<Row> extends DataTableColumn<Row> {
  /** What people came for, and its unit: on a card they take the second column's place. */
  isMain?: boolean;
  /** On a card it stands without its label. */
  saysItself?: boolean;
  /** On a card it has its label beside the row's name as well: a bare figure there reads as the main amount. */
  isNamed?: boolean;
  /** A text or a number is drawn in the table's own type. */
  render: (row: Row) => ReactNode;
}

export interface DateProps {
  /** A preset's id, or "custom:<start>:<end>". */
  dateRangeId?: string;
  datePresets?: readonly IntervalOption[];
  defaultDateRangeId?: string;
  onDateRangeSelect?: (id: string) => void;
  /** Eight choices with a custom range, in place of the presets. */
  standardDateFilter?: boolean;
  /** The presets stand as chips above the figures. */
  dateChips?: boolean;
  /** The zone by which days are cut; undefined until it is known. */
  timezone: string | null | undefined;
}

export interface TableProps<Row> {
  tableTitle?: string;
  tableHint?: string;
  columns?: readonly ReportFrameColumn<Row>[];
  /** In the order of the chart's points: a press on a point opens its row. */
  rows?: readonly Row[];
  keyExtractor?: (row: Row) => string;
  renderMobileRow?: (row: Row) => ReactNode;
  onRowPress?: (row: Row) => void;
  emptyTitle?: string;
  emptyHint?: string;
  footerText?: string;
  tableGroupBy?: (rows: readonly Row[]) => DateGroupedEntry<Row>[];
  tablePageSize?: number;
}

export interface BodyProps<Row> extends TableProps<Row> {
  /** Stands ahead of the figures. */
  lead?: ReactNode;
  kpis?: readonly KpiItem[];
  selectedKpiKey?: string | null;
  tintedKpis?: boolean;
  chartTitle?: string;
  chart?: ChartSpec | ReactElement | null;
  /** In place of the jump to the table. */
  onViewData?: () => void;
  viewDataLabel?: string;
  children?: ReactNode;
}

type HandedOn =
  | 'subtitle'
  | 'onBack'
  | 'showBackButton'
  | 'headerExtension'
  | 'actions'
  | 'exportMenu'
  | 'searchQuery'
  | 'onSearchChange'
  | 'searchPlaceholder'
  | 'searchAccessory'
  | 'searchAccessoryPlacement'
  | 'loading'
  | 'loadingLabel'
  | 'refreshing'
  | 'onRefresh';

export interface ReportFrameProps<Row> extends Pick<ReportScreenLayoutProps, HandedOn>, DateProps, BodyProps<Row> {
  title: string;
  exportSlot?: ReactNode;
  /** Puts around the figures what one chooses them with: that stays while they are awaited, and when they don't come. */
  around?: (figures: ReactNode) => ReactNode;
  /** Until it is ready, its wait or its failure stands in place of the figures. */
  reading?: ServerData<unknown>;
  outletScope?: OutletScope;
  /** The report's name for stored columns. It also brings the filters dock, and the date select in the head. */
  columnPrefsId?: string;
  columnPrefsScopeId?: string;
  columnPrefsUserId?: string;
  defaultColumnKeys?: readonly string[];
  /** Of a table that leaves some out, depending on its rows. */
  allColumnKeys?: readonly string[];
  filtersSlot?: ReactNode;
  filtersHint?: string;
  extraFilterBadgeCount?: number;
  asOf?: Date | string | number | null;
  freshnessLabel?: string;
  pendingSyncCount?: number;
  syncMessage?: string | null;
}
