/*
 * Handles the dates of a statement: period presets, a check of typed ranges, and the text of a
 * moment in the outlet's time zone. Days are YYYY-MM-DD strings, with both ends of a period
 * included and an empty string for an open end. Moments pass through statementTimeZone before they
 * become a day or a text, so both agree on where midnight falls.
 */
import { addCalendarDay, startOfMondayWeekYmd } from '@/lib/dates/calendar-date';
import { businessDateInTimezone, resolveStoreTimezone } from '@/lib/dates/store-timezone';
import type { StatementPeriod } from './records';

export const ALL_HISTORY: StatementPeriod = { from: '', to: '' };
export const INVALID_RANGE_MESSAGE = 'Enter valid start and end dates, with the start first.';

export const statementTimeZone = resolveStoreTimezone;

export function statementDay(instant: string | number, timeZone?: string | null): string {
  const time = new Date(instant).getTime();
  return Number.isNaN(time) ? '' : businessDateInTimezone(time, statementTimeZone(timeZone));
}

/**
 * Keeps the year, month and second hyphen: "2024-03-17" gives "2024-03-" and then "2024-03-01".
 */
const firstOfMonth = (day: string) => `${day.slice(0, 8)}01`;

export function statementDatePreset(preset: string, today: string): StatementPeriod {
  switch (preset) {
    case 'today':
      return { from: today, to: today };
    case 'thisWeek':
      return { from: startOfMondayWeekYmd(today), to: today };
    case 'last_month': {
      // The day before this month's first is last month's end, whatever its length: from
      // 2024-03-17 it is 2024-02-29, and from becomes 2024-02-01.
      const to = addCalendarDay(firstOfMonth(today), -1);
      return { from: firstOfMonth(to), to };
    }
    case 'last_30_days':
      // Both ends count, so going back 29 days covers 30.
      return { from: addCalendarDay(today, -29), to: today };
    case 'this_year':
      return { from: `${today.slice(0, 4)}-01-01`, to: today };
    default:
      // Any other preset falls back to the current month so far.
      return { from: firstOfMonth(today), to: today };
  }
}

/**
 * The round trip refuses days such as 30 February, which a parser may roll into March. The NaN
 * test must stay before toISOString, which throws on an invalid date.
 */
function isRealDay(text: string): boolean {
  const noon = new Date(`${text}T12:00:00Z`);
  return /^\d{4}-\d{2}-\d{2}$/.test(text) && !Number.isNaN(noon.getTime()) && noon.toISOString().startsWith(text);
}

/**
 * Days in this form sort as text in date order. Both ends are required, so ALL_HISTORY does not
 * pass.
 */
export const isValidStatementRange = ({ from, to }: StatementPeriod): boolean =>
  isRealDay(from) && isRealDay(to) && from <= to;

const STYLES = {
  numeric: {},
  day: { day: 'numeric', month: 'short', year: 'numeric' },
  minute: { day: '2-digit', month: 'short', year: 'numeric', hour: '2-digit', minute: '2-digit' },
  second: { dateStyle: 'short', timeStyle: 'medium' },
} satisfies Record<string, Intl.DateTimeFormatOptions>;

/**
 * Building an Intl formatter is costly, so one is kept for each pair of style and zone.
 */
const formatters = new Map<string, Intl.DateTimeFormat>();

export function statementDateText(instant: string | number, style: keyof typeof STYLES, zone?: string | null): string {
  const key = `${style} ${zone}`;
  const formatter =
    formatters.get(key) ?? new Intl.DateTimeFormat('en-GB', { ...STYLES[style], timeZone: statementTimeZone(zone) });
  formatters.set(key, formatter);
  const date = new Date(instant);
  // An invalid moment gives an empty string, because format would throw on it.
  return Number.isNaN(date.getTime()) ? '' : formatter.format(date);
}
