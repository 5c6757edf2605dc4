import { type ReactNode, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Loaded } from '@/components/data';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { type AnchoredMenuItem, Banner, FilterBar, FiltersChip } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { useLeaveWhenRefused } from '@/components/report/use-till-report-gate';
import { useUnsentCount } from '@/components/report/use-unsent-count';
import { HeaderSyncButton } from '@/components/status/SyncStatusBar';
import { reportCutNotice } from '@/lib/orders/report/window';
import { reportExportService } from '@/services/documents/report-export-service';
import { FilterSheet } from './FilterSheet';
import type { OrderReport } from './use-order-report';

const PERIODS = ['all', 'today', 'thisWeek', 'thisMonth', 'lastMonth', 'custom'];
const RANGE_REFUSALS = {
  unreadable: 'Enter both dates in YYYY-MM-DD format.',
  reversed: 'Start date must be before end date.',
};

interface OrderReportFrameProps {
  report: OrderReport;
  /** What the view lists, as a file. */
  csv: { rowCount: number; build(): string; fileName?: string; counts?: string; needsExportRight?: boolean };
  menuItems?: readonly AnchoredMenuItem[];
  /** Stand beside the period and the filters. */
  chips?: ReactNode;
  /** The list comes from the accounts: it is whole however many sales were read, and waits for none of them. */
  isWhole?: boolean;
  children: ReactNode;
}

export function cutNoticeOf({ snapshot: { data }, timezone }: OrderReport): string | null {
  return data ? reportCutNotice(data, timezone) || data.olderSales : null;
}

async function exportReportCsv(report: OrderReport, csv: OrderReportFrameProps['csv']): Promise<void> {
  if (csv.needsExportRight && !report.gate.canExport) return report.gate.denyExport();
  if (csv.rowCount === 0) return showInfoToast('There is nothing to export for the current filters.');
  try {
    const fileName = `${csv.fileName ?? report.view.fileName}_${new Date().toISOString().slice(0, 10)}.csv`;
    const cut = cutNoticeOf(report);
    await reportExportService.exportCsv({ fileName, content: csv.build(), missing: cut, counts: csv.counts });
    if (cut) showWarningToast(`Report exported. ${cut}`);
    else showSuccessToast('Report exported');
  } catch (error) {
    console.error('[OrderReportScreen] Export failed', error);
    showWarningToast('Failed to export report. Please try again.');
  }
}

/** What all views share: the right to see them, the head with search, period and filters, and the export. */
export function OrderReportFrame({ report, csv, menuItems = [], chips, isWhole, children }: OrderReportFrameProps) {
  const { view, gate, snapshot } = report;
  const goBack = useSafeBackHandler();
  const unsent = useUnsentCount(gate.storeId);
  const [isFiltering, setIsFiltering] = useState(false);
  const [isExporting, setIsExporting] = useState(false);

  useLeaveWhenRefused(gate, '/(tabs)/home');
  const period = useDateRangeSelect({
    rangeId: report.period,
    onSelect: report.setPeriod,
    timezone: report.timezone,
    choices: PERIODS,
    refusals: RANGE_REFUSALS,
  });
  if (!gate.canView) return null;

  const runExport = async () => {
    setIsExporting(true);
    await exportReportCsv(report, csv);
    setIsExporting(false);
  };
  const cut = !isWhole && cutNoticeOf(report);
  const controls = (
    <FilterBar>
      {period.select}
      <FiltersChip count={report.filterCount} onPress={() => setIsFiltering(true)} />
      {chips}
    </FilterBar>
  );
  return (
    <ReportScreenLayout
      title={view.title}
      onBack={goBack}
      scrollable={false}
      bodyStyle={styles.body}
      searchQuery={report.search}
      onSearchChange={report.setSearch}
      searchPlaceholder={view.searched ?? 'Customer, product or number'}
      searchAccessory={controls}
      exportMenu={{
        isLoading: isExporting || snapshot.status === 'loading',
        items: [{ key: 'csv', label: 'Export CSV', icon: 'download-outline', onPress: runExport }, ...menuItems],
      }}
      headerActionsEnd={
        <HeaderSyncButton message={unsent ? `${unsent} still to be sent.` : null} onSynced={snapshot.retry} />
      }
      banner={cut ? <Banner tone="warning">{cut}</Banner> : null}
    >
      {isWhole && snapshot.status !== 'failed' ? (
        children
      ) : (
        <Loaded from={snapshot} what="this report">
          {() => children}
        </Loaded>
      )}
      {period.dialog}
      {isFiltering ? <FilterSheet report={report} onClose={() => setIsFiltering(false)} /> : null}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
});
