/*
 * Files items under business days and flattens the days into one list of headers and rows. An
 * item's date goes through `localDateKey`, which tries text written for people first and an
 * instant in the outlet's zone second, so both kinds meet under one "YYYY-MM-DD" key. The keys
 * then decide the order of the days and the titles of their headers. One `now` serves the whole
 * list, so that keys and "(Today)" marks agree.
 */
import { groupBy } from '@/lib/values/group-by';
import { addCalendarDay, formatCalendarYmd, joinYmd } from './calendar-date';
import { MONTHS } from './date-only';
import { compareStoreInstantsDesc, parseStoreInstant, type StoredTime } from './store-instant';
import { businessDateInTimezone } from './store-timezone';

const UNKNOWN = 'unknown';

const WEEKDAY = '(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*\\s+)?';
const DAY = '(\\d{1,2})(?:st|nd|rd|th)?';
const MONTH = '([a-z]{3,9})\\.?';
const YEAR = '(?:\\s+(\\d{4}))?';
/**
 * The weekday is matched but not captured, so groups 1 to 3 are day, month and year here, and
 * month, day and year in MONTH_FIRST.
 */
const DAY_FIRST = new RegExp(`^${WEEKDAY}${DAY}\\s+${MONTH}${YEAR}$`, 'i');
const MONTH_FIRST = new RegExp(`^${WEEKDAY}${MONTH}\\s+${DAY}${YEAR}$`, 'i');
const MARKER = /\((today|yesterday)\)$/i;

/** The day of a date that was written for people already: "Tue, 5th March 2024", "05 Mar (Yesterday)". */
export function parseDisplayCalendarKey(text: string, now?: Date, storeTimezone?: string | null): string | null {
  const written = text.replaceAll(',', '').trim();
  // ISO text is left to `parseStoreInstant`, as its business day depends on the zone.
  if (written === '' || /^\d{4}-\d{2}-\d{2}/.test(written)) return null;
  const today = now && businessDateInTimezone(now, storeTimezone);
  const marker = MARKER.exec(written)?.[1]?.toLowerCase();
  // The marker outranks the date beside it: "05 Mar (Yesterday)" read on 2025-06-10 gives
  // 2025-06-09.
  if (today && marker) return marker === 'today' ? today : addCalendarDay(today, -1);

  const datePart = written.replace(MARKER, '').trim();
  const dayFirst = DAY_FIRST.exec(datePart);
  const [, first = '', second = '', year] = dayFirst ?? MONTH_FIRST.exec(datePart) ?? [];
  const [day, monthWord] = dayFirst ? [Number(first), second] : [Number(second), first];
  // Three letters decide, so "Sept" finds Sep; no match makes the month 0.
  const month = MONTHS.findIndex((name) => name.toLowerCase() === monthWord.slice(0, 3).toLowerCase()) + 1;
  if (month === 0 || day < 1 || day > 31) return null;
  // Without a written year the outlet's current one is taken, or 0000 when `now` is missing.
  return joinYmd(Number(year) || Number(today?.slice(0, 4) ?? 0), month, day);
}

/** The business date that a value is filed under, or "unknown". */
export function localDateKey(value: StoredTime, storeTimezone?: string | null, now = new Date()): string {
  const written = typeof value === 'string' && parseDisplayCalendarKey(value, now, storeTimezone);
  if (written) return written;
  const instant = parseStoreInstant(value);
  return instant ? businessDateInTimezone(instant, storeTimezone) : UNKNOWN;
}

export function formatDateGroupLabel(key: string, now = new Date(), storeTimezone?: string | null): string {
  if (key === UNKNOWN) return 'Unknown date';
  const [year, month, day] = key.split('-').map(Number);
  if (!year || !month || !day) return key;
  const today = businessDateInTimezone(now, storeTimezone);
  const label = formatCalendarYmd(key);
  if (key === today) return `${label} (Today)`;
  return key === addCalendarDay(today, -1) ? `${label} (Yesterday)` : label;
}

const descending = (a: string, b: string) => Number(a < b) - Number(a > b);

/** Newest first, "unknown" last. */
export function compareDateGroupKeys(first: string, second: string): number {
  if (first === UNKNOWN || second === UNKNOWN) return Number(first === UNKNOWN) - Number(second === UNKNOWN);
  const [a, b] = [first, second].map((key) => (/^\d{4}-\d{2}-\d{2}$/.test(key) ? key : parseDisplayCalendarKey(key)));
  // A key that is no date counts as '' and so sorts after the dates; two such keys go by their
  // text, descending.
  return a || b ? descending(a ?? '', b ?? '') : descending(first, second);
}

export type DateGroupedEntry<Item> =
  | { type: 'header'; key: string; title: string; count: number; sumCents: number }
  | { type: 'row'; key: string; item: Item };

/** One flat list, newest first, with a header before each business day. */
export function groupItemsByDate<Item>(
  items: readonly Item[],
  getDate: (item: Item) => StoredTime,
  getKey: (item: Item) => string,
  now = new Date(),
  getAmountCents?: (item: Item) => number,
  storeTimezone?: string | null,
): DateGroupedEntry<Item>[] {
  // Parsed once here, not at each comparison of the sort. Text such as "5 Mar 2024" has a day but
  // no instant, so it follows the timed rows of its day.
  const dated = items.map((item) => ({ item, at: parseStoreInstant(getDate(item)) }));
  const days = groupBy(dated, ({ item }) => localDateKey(getDate(item), storeTimezone, now));
  return [...days]
    .sort(([a], [b]) => compareDateGroupKeys(a, b))
    .flatMap(([day, ofDay]): DateGroupedEntry<Item>[] => [
      {
        type: 'header',
        key: `header:${day}`,
        title: formatDateGroupLabel(day, now, storeTimezone),
        count: ofDay.length,
        sumCents: ofDay.reduce((sum, { item }) => sum + (getAmountCents?.(item) ?? 0), 0),
      },
      ...ofDay
        .sort((a, b) => compareStoreInstantsDesc(a.at, b.at))
        .map(({ item }) => ({ type: 'row' as const, key: getKey(item), item })),
    ]);
}
