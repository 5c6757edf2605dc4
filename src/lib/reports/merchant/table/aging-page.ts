/*
 * Builds the page of credit aging as HTML: each column pairs a heading with a function that
 * formats one row's cell, the table is made from these, and the wrapper sets title and subtitle
 * around it.
 */
import { buildTableHtml, wrapReportHtml } from '@/lib/documents/report-page';
import { formatP1CellValue, type ReportRow } from './cells';

const COLUMNS = [
  ['customer_name', 'Customer'],
  ['store_name', 'Outlet'],
  ['outstanding', 'Outstanding', 'right'],
  ['bucket', 'Bucket'],
  ['unaged', 'Unaged', 'right'],
  ['aging_method', 'Method'],
] as const;

/** What customers owe, by age, as a page of its own. */
export function agingPdfHtml(rows: readonly ReportRow[], currency: string, subtitle: string): string {
  const columns = COLUMNS.map(([key, header, align]) => ({
    header,
    align,
    // Currency matters to the two money columns alone.
    value: (row: ReportRow) => formatP1CellValue(row, key, currency),
  }));
  return wrapReportHtml(
    'Credit aging',
    subtitle,
    buildTableHtml(columns, rows, { emptyText: 'No outstanding balances' }),
  );
}
