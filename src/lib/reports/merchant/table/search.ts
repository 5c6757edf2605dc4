import { isNumericReportKey, type ReportRow, reportCellText } from './cells';
import { type ReportColumn, reportColumnsOf } from './columns';

/** Which rows a search finds. It looks through their words, not their figures; for nothing typed it finds all. */
export function reportRowFinder(
  columns: readonly ReportColumn[],
  typed: string,
  currency?: string | null,
): (row: ReportRow) => boolean {
  const wanted = typed.trim().toLowerCase();
  const words = columns.filter(({ key }) => !isNumericReportKey(key));
  return (row) => !wanted || words.some(({ key }) => reportCellText(row, key, currency).toLowerCase().includes(wanted));
}

export const findsInReport = (reportId: string, typed: string, currency?: string | null) =>
  reportRowFinder(reportColumnsOf(reportId), typed, currency);
