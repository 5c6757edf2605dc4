import type { DateGroupedEntry } from '@/lib/dates/date-groups';

export const REPORT_TABLE_PAGE_SIZE = 8;

/** A page size of 0 or less puts all rows on one page. */
export function paginateReportRows<Row>(rows: readonly Row[], requestedPage: number, pageSize: number) {
  const size = Math.max(1, pageSize > 0 ? Math.floor(pageSize) : rows.length);
  const totalPages = Math.max(1, Math.ceil(rows.length / size));
  const page = Math.min(totalPages, Math.max(1, Math.floor(requestedPage) || 1));
  return { pageRows: rows.slice((page - 1) * size, page * size), page, totalPages };
}

/** Only rows count. A page opens with the header of its first row, also where that group began earlier. */
export function paginateGroupedReportRows<Row>(
  entries: readonly DateGroupedEntry<Row>[],
  requestedPage: number,
  pageSize: number,
) {
  if (pageSize <= 0) return { pageEntries: [...entries], page: 1, totalPages: 1 };
  const rows: { row: DateGroupedEntry<Row>; header?: DateGroupedEntry<Row> }[] = [];
  let current: DateGroupedEntry<Row> | undefined;
  for (const entry of entries) {
    if (entry.type === 'header') current = entry;
    else rows.push({ row: entry, header: current });
  }
  const { pageRows, ...position } = paginateReportRows(rows, requestedPage, pageSize);
  const pageEntries = pageRows.flatMap(({ row, header }, at) =>
    header && header !== pageRows[at - 1]?.header ? [header, row] : [row],
  );
  return { pageEntries, ...position };
}
