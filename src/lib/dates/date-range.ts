import { addCalendarDay, calendarYmd, dateFromCalendarYmd, startOfMondayWeekYmd } from './calendar-date';
import { businessDateInTimezone, storeLocalDayBounds } from './store-timezone';

/** Null leaves that end open. */
export interface DateRange {
  startDate: Date | null;
  endDate: Date | null;
}

/** The outlet's business days of a preset, as a date picker holds them. What is running ends today. */
export function createStoreDatePresetRange(
  presetId: string,
  storeTimezone?: string | null,
  now = new Date(),
): DateRange {
  if (presetId === 'all') return { startDate: null, endDate: null };
  const [first, last] = presetDays(presetId, businessDateInTimezone(now, storeTimezone));
  return { startDate: dateFromCalendarYmd(first), endDate: dateFromCalendarYmd(last) };
}

/** The same for what is still to come: a running week, month or year goes to its last day. */
export function createWholePresetRange(presetId: string, storeTimezone?: string | null, now = new Date()): DateRange {
  const range = createStoreDatePresetRange(presetId, storeTimezone, now);
  const last = range.startDate && lastDayOfRunning(presetId, calendarYmd(range.startDate));
  return last ? { ...range, endDate: dateFromCalendarYmd(last) } : range;
}

function lastDayOfRunning(presetId: string, first: string): string | null {
  switch (presetId) {
    case 'thisWeek':
      return addCalendarDay(first, 6);
    case 'thisMonth':
      return addCalendarDay(firstOfMonth(addCalendarDay(first, 31)), -1);
    case 'thisYear':
      return `${first.slice(0, 4)}-12-31`;
    default:
      return null;
  }
}

const firstOfMonth = (ymd: string) => `${ymd.slice(0, 7)}-01`;

function presetDays(presetId: string, today: string): [first: string, last: string] {
  const monday = startOfMondayWeekYmd(today);
  switch (presetId) {
    case 'today':
      return [today, today];
    case 'thisWeek':
      return [monday, today];
    case 'lastWeek':
      return [addCalendarDay(monday, -7), addCalendarDay(monday, -1)];
    case 'thisMonth':
      return [firstOfMonth(today), today];
    case 'last30Days':
      return [addCalendarDay(today, -29), today];
    case 'thisYear':
      return [`${today.slice(0, 4)}-01-01`, today];
    default: {
      const endOfLastMonth = addCalendarDay(firstOfMonth(today), -1);
      return [firstOfMonth(endOfLastMonth), endOfLastMonth];
    }
  }
}

/** Picked days as the first and the last millisecond that a query covers. */
export function toStoreFilterInstants(
  startDate?: Date | null,
  endDate?: Date | null,
  storeTimezone?: string | null,
): DateRange {
  const boundsOf = (day: Date) => storeLocalDayBounds(calendarYmd(day), storeTimezone);
  const instant = (millis: number) => (Number.isNaN(millis) ? null : new Date(millis));
  return {
    startDate: startDate ? instant(Date.parse(boundsOf(startDate).startIso)) : null,
    endDate: endDate ? instant(Date.parse(boundsOf(endDate).endExclusiveIso) - 1) : null,
  };
}
