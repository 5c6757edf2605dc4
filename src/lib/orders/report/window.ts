/*
 * Limits the days a report reads, and words the notice for when the day or row limit has cut the
 * list. Days begin and end in the runtime's own time zone, while the notice shows its date in the
 * zone it is given.
 */
import { formatStoreDate } from '@/lib/dates/store-instant';

export const ORDER_REPORT_DEFAULT_MAX_ROWS = 2000;
export const ORDER_REPORT_MAX_WINDOW_DAYS = 31;

const LONGEST = ORDER_REPORT_MAX_WINDOW_DAYS * 86_400_000;

const startOfDay = (time: number) => new Date(new Date(time).setHours(0, 0, 0, 0));
const endOfDay = (time: number) => new Date(new Date(time).setHours(23, 59, 59, 999));
/**
 * An invalid date is treated as one that wasn't given.
 */
const known = (date?: Date | null) => (date && !Number.isNaN(date.getTime()) ? date : null);

/** The days that a report reads. `isCut` when more were asked for. */
export function orderReportWindow(startDate?: Date | null, endDate?: Date | null, now = Date.now()) {
  const start = known(startDate);
  const askedEnd = known(endDate);
  // Without an end, the window closes with the day of now or of 31 days after the start, whichever
  // is earlier.
  const end = askedEnd ?? endOfDay(start ? Math.min(now, start.getTime() + LONGEST) : now);
  if (start && (!askedEnd || end.getTime() - start.getTime() <= LONGEST)) return { start, end, isCut: false };
  // An end late on 31 May reaches back to the start of 30 April, so a start on 30 April isn't cut
  // but one on 29 April is.
  const earliest = startOfDay(end.getTime() - LONGEST);
  return { start: earliest, end, isCut: start !== null && start < earliest };
}

/** Says where the limits of a read have cut the list, its totals and its export. */
export function reportCutNotice(data: { isCutByRows: boolean; cutAt: Date | null }, timezone: string): string | null {
  if (data.isCutByRows) {
    return `The list, its totals and its export hold only the newest ${ORDER_REPORT_DEFAULT_MAX_ROWS.toLocaleString('en')} sales. Choose a shorter period to see the others.`;
  }
  return data.cutAt
    ? `The list, its totals and its export begin on ${formatStoreDate(data.cutAt, timezone)}: a period holds ${ORDER_REPORT_MAX_WINDOW_DAYS} days at most.`
    : null;
}
