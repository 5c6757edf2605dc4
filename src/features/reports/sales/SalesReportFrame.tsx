/*
 * Sets a sales report in the shared ReportFrame, so that its screen supplies just figures,
 * columns, rows and a CSV. The period, the reading, the store and the permissions come from the
 * report that useSalesReport returned. The same figures, columns and rows go both to the page on
 * screen and to the HTML for export, which keeps the two in step.
 */
import type { KpiItem } from '@/components/charts';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { type ReportFiles, ReportFrame, type ReportFrameProps, useReportExport } from '@/components/report/frame';
import { useUnsentCount } from '@/components/report/use-unsent-count';
import { dayCloseDateLabel } from '@/lib/reports/day-close/print';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { reportPageHtml, type TextColumn } from '../text-columns';
import type { SalesReport } from './use-sales-report';

/**
 * Title and timezone are omitted because they come from the report. Other frame props may be
 * passed, and as they are spread last they win over the defaults here, as the tax report's
 * emptyTitle does.
 */
interface SalesReportFrameProps<Row> extends Omit<ReportFrameProps<Row>, 'title' | 'timezone'> {
  report: SalesReport;
  /** What the report counts: reports of the same days differ by it. */
  counts: string;
  kpis: readonly KpiItem[];
  columns: readonly TextColumn<Row>[];
  rows: readonly Row[];
  csv(): string;
  /** Where the file isn't named after the report. */
  files?: Pick<ReportFiles, 'fileName' | 'words'> & { onRefused(): void };
}

export function SalesReportFrame<Row extends object>({
  report,
  counts,
  csv,
  files,
  ...frame
}: SalesReportFrameProps<Row>) {
  const { id, title, gate, days, reading } = report;
  const { kpis, columns, rows } = frame;
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  const unsent = useUnsentCount(gate.storeId);
  // Filtering drops a missing store name or period, so no separator is left dangling while the
  // days load.
  const subtitle = [gate.storeName, days && dayCloseDateLabel(days.dates)].filter(Boolean).join(' · ');
  // Without days there is no file to describe, and the menu falls back to an empty list. The files
  // prop is spread last so that its fileName replaces the one made of the report id and the two
  // dates.
  const exportMenu = useReportExport(
    { canExport: gate.canExport, denyExport: files?.onRefused ?? gate.denyExport },
    days
      ? {
          title,
          fileName: `${id}_${days.startBusinessDate}_${days.endBusinessDate}`,
          csv,
          missing: reading.data?.olderSales,
          counts,
          html: () =>
            reportPageHtml({
              title,
              subtitle: `${subtitle} · ${days.timezone}`,
              kpis,
              columns,
              rows,
              footerNote: [reading.data?.olderSales, counts].filter(Boolean).join(' '),
            }),
          rowCount: rows.length,
          ...files,
        }
      : null,
  );
  // This comes after the hooks, as React needs them to run in the same order on every render,
  // whatever the gate says.
  if (!gate.canView) return null;
  return (
    <ReportFrame
      title={title}
      subtitle={gate.storeName}
      onBack={goBack}
      columnPrefsId={id}
      standardDateFilter
      dateRangeId={report.rangeId}
      defaultDateRangeId={report.preset}
      onDateRangeSelect={report.setRangeId}
      timezone={days?.timezone}
      reading={reading}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      pendingSyncCount={unsent}
      syncMessage={reading.data?.olderSales}
      exportMenu={exportMenu ?? { items: [] }}
      emptyTitle="No sales in this period"
      emptyHint="Try another period."
      footerText={counts}
      {...frame}
    />
  );
}
