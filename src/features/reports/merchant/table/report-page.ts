/*
 * Lays out a report for paper by mapping the screen's columns, rows and figures onto the standard
 * report page. Cell text comes from the caller's textOf, so paper and screen can share one
 * formatting. Facts about the answer, such as coverage and time, come from the report's data,
 * which may still be absent.
 */
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import type { PageOrientation } from '@/lib/documents/kinds';
import { buildStandardReportHtml, type KpiCard } from '@/lib/documents/report-page';
import { describeReport } from '@/lib/reports/merchant/library';
import { isNumericReportKey, type ReportRow } from '@/lib/reports/merchant/table/cells';
import type { ReportColumn } from '@/lib/reports/merchant/table/columns';
import type { MerchantCcReport } from '../use-merchant-cc-report';

export interface ReportPage {
  report: Pick<MerchantCcReport, 'data' | 'outletScope'>;
  title: string;
  columns: readonly ReportColumn[];
  rows: readonly ReportRow[];
  figures: readonly KpiCard[];
  /** What the report counts. */
  note: string;
  orientation: PageOrientation;
  textOf: (row: ReportRow, key: string) => string;
  totalRow?: readonly string[];
  /**
   * Takes the place of the default sentence, because rest is spread after it. A key passed as
   * undefined replaces it too.
   */
  emptyText?: string;
}

/** The table as it stands on the screen, on A4. */
export function reportTableHtml({
  report,
  title,
  columns,
  rows,
  figures,
  note,
  orientation,
  textOf,
  ...rest
}: ReportPage) {
  const { data, outletScope } = report;
  // Also stands in for a missing subtitle or footer note. Where it is empty as well, those two are
  // left out as undefined.
  const coverage = data?.coverage?.label ?? '';
  return buildStandardReportHtml<ReportRow>({
    title,
    subtitle: (data?.report_id && describeReport(data.report_id)) || coverage || undefined,
    orientation,
    meta: [
      ['Coverage', coverage],
      ['Outlets', outletScope.label],
      ['As of', formatStoreDateTime(data?.as_of, data?.timezone)],
      ['Timezone', data?.timezone ?? ''],
    ],
    summaryCards: figures,
    columns: columns.map(({ key, label }) => ({
      header: label,
      value: (row) => textOf(row, key),
      align: isNumericReportKey(key) ? 'right' : undefined,
    })),
    rows,
    emptyText: 'Nothing in this range for the entitled outlets.',
    footerNote: [data?.comparison?.note, note].filter(Boolean).join(' ') || coverage || undefined,
    ...rest,
  });
}
