import { formatCalendarYmd } from './calendar-date';
import { businessDateInTimezone, storeWallClock } from './store-timezone';

/** A time as the server, the database or the code holds it. */
export type StoredTime = Date | number | string | null | undefined;

const TIMESTAMP = /^(\d{4}-\d{2}-\d{2})([ T])(\d{2}:\d{2}:\d{2}(?:\.\d+)?)\s*(?:(Z)|([+-]\d{2})(?::?(\d{2}))?)?$/i;
const ISO_8601 = /^\d{4}-\d{2}-\d{2}(?:[T ]\d|$)/i;

/** A timestamp that names its zone, in the one form that every engine reads. */
export function normalizeStoreTimestamp(text: string): string | null {
  const [, date, , time, utc, hours, minutes = '00'] = TIMESTAMP.exec(text.trim()) ?? [];
  if (utc) return `${date}T${time}Z`;
  return hours ? `${date}T${time}${hours}:${minutes}` : null;
}

export function parseStoreInstant(value: StoredTime): Date | null {
  if (value === null || value === undefined) return null;
  const date =
    value instanceof Date ? value : new Date(typeof value === 'number' ? value : readText(String(value).trim()));
  return Number.isNaN(date.getTime()) ? null : date;
}

function readText(text: string): number {
  // With a blank and no zone it is SQLite's own stamp, which is in UTC.
  const isOfSqlite = TIMESTAMP.exec(text)?.[2] === ' ';
  const zoned = normalizeStoreTimestamp(text) ?? (isOfSqlite ? normalizeStoreTimestamp(`${text}Z`) : null);
  // Engines guess a date from nearly any text, each in its own way.
  return zoned || ISO_8601.test(text) ? Date.parse(zoned ?? text) : Number.NaN;
}

export function storeInstantMillis(value: StoredTime): number {
  return parseStoreInstant(value)?.getTime() ?? Number.NaN;
}

/** Newest first, and what can't be read last. */
export function compareStoreInstantsDesc(first: StoredTime, second: StoredTime): number {
  const [a = 0, b = 0] = [first, second].map(
    (value) => parseStoreInstant(value)?.getTime() ?? Number.NEGATIVE_INFINITY,
  );
  return a === b ? 0 : b - a;
}

/** "05 Mar 2024" at the outlet. What isn't a time stands for itself. */
export function formatStoreDate(value: StoredTime, storeTimezone: string | null | undefined): string {
  if (value === null || value === undefined || value === '') return 'N/A';
  const instant = parseStoreInstant(value);
  return instant ? formatCalendarYmd(businessDateInTimezone(instant, storeTimezone)) : String(value);
}

/** "05 Mar 2024, 14:07" at the outlet. */
export function formatStoreDateTime(value: StoredTime, storeTimezone: string | null | undefined): string {
  const instant = parseStoreInstant(value);
  if (!instant) return String(value ?? '');
  const { ymd } = storeWallClock(instant, storeTimezone);
  return `${formatCalendarYmd(ymd)}, ${formatStoreTime(instant, storeTimezone)}`;
}

/** "14:07" at the outlet. */
export function formatStoreTime(value: StoredTime, storeTimezone: string | null | undefined): string {
  const instant = parseStoreInstant(value);
  if (!instant) return '';
  const { hour, minute } = storeWallClock(instant, storeTimezone);
  return `${String(hour).padStart(2, '0')}:${String(minute).padStart(2, '0')}`;
}
