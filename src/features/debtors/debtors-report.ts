/*
 * Puts the debtors into words and documents: the line about the oldest unpaid day, the empty text,
 * a CSV file and a printable HTML report. All of it works on rows the caller has already filtered,
 * so nothing here loads or searches. The screen and the report share the title and the empty text,
 * which keeps their wording the same.
 */
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { addCalendarDay, formatCalendarYmd } from '@/lib/dates/calendar-date';
import { parseStoreInstant } from '@/lib/dates/store-instant';
import { businessDateInTimezone, storeWallClock } from '@/lib/dates/store-timezone';
import { buildCsv } from '@/lib/documents/csv';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import { type CollectionDue, summarizeCollections } from '@/lib/receivables/follow-up/collections-due';
import { customerCountText } from '@/lib/receivables/follow-up/outstanding';
import { formatDebtDay, type MoneyFormatter } from '@/lib/sales/allocation/breakdown-text';
import { reportExportService } from '@/services/documents';

export const DEBTORS_TITLE = 'Debtors';

export const noDebtorsText = (loadedCount: number) =>
  loadedCount > 0 ? 'No matching customers' : 'Nobody owes right now';

/** "Oldest unpaid: 9 Dec". With the year where another one has had that day since. */
export function oldestUnpaidText(at: string | null, timezone: string, today: string): string | null {
  // No date, or one that can't be parsed, gives null, and the row goes without this line.
  const instant = parseStoreInstant(at);
  if (!instant) return null;
  const date = businessDateInTimezone(instant, timezone);
  // Dates as year-month-day compare correctly as text. With today 2025-03-10 the limit is
  // 2024-03-10: that day is written with its year, as 10 March has come round again, while
  // 2024-03-11 goes without.
  const day = date > addCalendarDay(today, -365) ? formatDebtDay(date) : formatCalendarYmd(date);
  // Non-breaking spaces keep the day and month together when the line wraps.
  return `Oldest unpaid: ${day?.replaceAll(' ', '\u00a0')}`;
}

/**
 * Amounts stay whole cents and the oldest unpaid moment stays as stored, so a spreadsheet gets
 * values rather than display texts. The order of the cells has to follow the header above.
 */
const buildCollectionsCsv = (rows: readonly CollectionDue[]): string =>
  buildCsv(
    ['customer', 'due_cents', 'open_since', 'age', 'oldest_unpaid'],
    rows.map((row) => [row.name, row.dueCents, row.openSince, row.ageLabel, row.oldestUnpaidAt]),
  );

/**
 * Both outcomes are handled in one then, so a failed export ends in a toast and the returned
 * promise still resolves. That lets the screen start it without waiting.
 */
export const saveDebtorsCsv = (rows: readonly CollectionDue[]): Promise<void> =>
  reportExportService.exportCsv({ fileName: 'debtors', content: buildCollectionsCsv(rows) }).then(
    () => showSuccessToast('Debtors CSV downloaded'),
    () => showErrorToast('Could not download the debtors.'),
  );

interface DebtorsReport {
  outletName?: string | null;
  timezone: string;
  search: string;
  /**
   * How many there were before the search. It is used only to choose the text for an empty report.
   */
  loadedCount: number;
  rows: readonly CollectionDue[];
  money: MoneyFormatter;
}

export function buildDebtorsReportHtml({
  outletName,
  timezone,
  search,
  loadedCount,
  rows,
  money,
}: DebtorsReport): string {
  // Summed from the rows that are printed, so the cards and the total row match the table even
  // after a search.
  const { count, dueCents } = summarizeCollections(rows);
  // The search is named in the heading only when it is more than spaces, so a partial list shows
  // that it is one. Without debtors the total row is left out and the empty text stands alone.
  return buildStandardReportHtml<CollectionDue>({
    title: DEBTORS_TITLE,
    subtitle: 'Customer account due · age is oldest debit, not FIFO',
    meta: [
      ['Outlet', outletName || 'Outlet'],
      ['As of', storeWallClock(new Date(), timezone).ymd],
      ['Timezone', timezone],
      ...(search.trim() ? [['Search', search.trim()] as const] : []),
    ],
    summaryCards: [
      { label: 'Owing', value: String(count) },
      { label: 'Due', value: money(dueCents) },
    ],
    columns: [
      { header: 'Customer', value: (row) => row.name },
      { header: 'Due', align: 'right', value: (row) => money(row.dueCents) },
      { header: 'Open', value: (row) => row.ageLabel },
    ],
    rows,
    totalRow: count > 0 ? ['Total', money(dueCents), customerCountText(count)] : undefined,
    emptyText: noDebtorsText(loadedCount),
  });
}
