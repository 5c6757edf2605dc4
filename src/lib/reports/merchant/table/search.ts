import { phoneSearch } from '@/lib/customers/phone';
import { isNumericReportKey, type ReportRow, reportCellText } from './cells';
import { type ReportColumn, reportColumnsOf } from './columns';
import { filterVisitCollectionsBySearch, toPatternRow } from './visit-collections';

/** Which rows a search finds. It looks through their words, not their figures; for nothing typed it finds all. */
export function reportRowFinder(
  columns: readonly ReportColumn[],
  typed: string,
  currency?: string | null,
): (row: ReportRow) => boolean {
  const wanted = typed.trim().toLowerCase();
  const hasNumber = phoneSearch(wanted);
  const words = columns.filter(({ key }) => !isNumericReportKey(key));
  return (row) =>
    !wanted ||
    words.some(({ key }) => {
      const text = reportCellText(row, key, currency).toLowerCase();
      return text.includes(wanted) || (key === 'phone' && hasNumber(text));
    });
}

/** The page's head names a single outlet, and its rows don't. */
export const withoutSingleOutlet = (columns: readonly ReportColumn[], isOfOne: boolean) =>
  columns.filter(({ key }, at) => !(isOfOne && key === 'store_name' && at > 0));

/** The same rows as on the report's screen. */
export const findsInReport = (reportId: string, typed: string, isOfOne: boolean, currency?: string | null) =>
  reportId === 'field_visit_collections'
    ? (row: ReportRow) => filterVisitCollectionsBySearch([toPatternRow(row)], typed).length > 0
    : reportRowFinder(withoutSingleOutlet(reportColumnsOf(reportId), isOfOne), typed, currency);
