export { QuickDateRangeChips, REPORT_FRAME_DATE_PRESETS } from './date-controls';
export type { ChartSpec, ReportFrameColumn, ReportFrameProps } from './props';
export { ReportFrame } from './ReportFrame';
export { Cell, DefaultMobileRow } from './table-cells';
export { type ReportFiles, useReportExport } from './use-report-export';
