export { ActiveStatFilterBar } from './ActiveStatFilterBar';
export { HorizontalCarouselScrollView } from './HorizontalCarouselScrollView';
export { ActionButton, PageHeaderActions } from './PageHeaderActions';
export {
  collectPageHeaderOverflowItems,
  type PageHeaderAction,
  type PageHeaderExportMenu,
  pageHeaderOverflowBadgeCount,
  shouldCollapsePageHeaderActions,
} from './page-header-actions';
export { HeadInList, ReportScreenLayout, type ReportScreenLayoutProps } from './ReportScreenLayout';
export { makeReportScreenStyles, useReportScreenStyles } from './report-styles';
export { SearchField } from './SearchField';
export { SlimMetricsRibbon } from './SlimMetricsRibbon';
export { type ReportStatCard, renderStatCard } from './StatCard';
