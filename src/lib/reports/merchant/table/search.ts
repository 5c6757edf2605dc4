import { phoneSearch } from '@/lib/customers/phone';
import { textSearch } from '@/lib/values/fold';
import { isNumericReportKey, type ReportRow, reportCellText } from './cells';
import { type ReportColumn, reportColumnsOf } from './columns';
import { filterVisitCollectionsBySearch, toPatternRow } from './visit-collections';

/** Which rows a search finds. It looks through their words, not their figures; for nothing typed it finds all. */
export function reportRowFinder(
  columns: readonly ReportColumn[],
  typed: string,
  currency?: string | null,
): (row: ReportRow) => boolean {
  const [hasText, hasNumber] = [textSearch(typed), phoneSearch(typed)];
  const words = columns.filter(({ key }) => !isNumericReportKey(key));
  return (row) =>
    !typed.trim() ||
    words.some(({ key }) => {
      const text = reportCellText(row, key, currency);
      return hasText(text) || (key === 'phone' && hasNumber(text));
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
