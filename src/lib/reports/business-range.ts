import { businessHourOf } from '@/lib/dates/business-hour';
import { addCalendarDay, calendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange } from '@/lib/dates/date-range';
import type { StoredTime } from '@/lib/dates/store-instant';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';

export function listBusinessDates(start: string, end: string): string[] {
  const dates = [start];
  for (let day = addCalendarDay(start, 1); day <= end; day = addCalendarDay(day, 1)) dates.push(day);
  return dates;
}

/** The days of a preset on the outlet's calendar, or of "custom:<start>:<end>". "all" has none of its own and gives today. */
export function tillBusinessRange(preset: string, timezone?: string | null, now = new Date()) {
  const today = businessDateInTimezone(now, timezone);
  const { startDate, endDate } = createStoreDatePresetRange(preset, timezone, now);
  const custom = /^custom:(\d{4}-\d\d-\d\d):(\d{4}-\d\d-\d\d)$/.exec(preset);
  const start = custom?.[1] ?? (startDate ? calendarYmd(startDate) : today);
  const end = custom?.[2] ?? (endDate ? calendarYmd(endDate) : today);
  return { start, end, dates: listBusinessDates(start, end) };
}

const WIDEST_OFFSET_MS = 14 * 3_600_000;

/** Holds the business days of every zone. It only preselects: a report keeps the rows of its own days. */
export const paddedUtcWindow = (startYmd: string, endYmd: string) => ({
  startIso: new Date(Date.parse(`${startYmd}T00:00:00.000Z`) - WIDEST_OFFSET_MS).toISOString(),
  endIso: new Date(Date.parse(`${endYmd}T23:59:59.999Z`) + WIDEST_OFFSET_MS).toISOString(),
});

export function isInBusinessDateSet(instant: StoredTime, timezone: string, dates: ReadonlySet<string>): boolean {
  return dates.has(businessHourOf(instant, timezone)?.ymd ?? '');
}

const YMD = /^\d{4}-\d\d-\d\d$/;

export interface Period {
  preset: string;
  customStart?: string | null;
  customEnd?: string | null;
}

/** "all" has no dates of its own, and neither has a custom period with a bound that is no date. */
export function businessDatesForPreset(period: Period & { timezone?: string | null; now?: Date }): string[] {
  const { preset, timezone, now = new Date() } = period;
  if (preset === 'all') return [];
  if (preset === 'yesterday') return [addCalendarDay(businessDateInTimezone(now, timezone), -1)];
  if (['today', 'thisWeek', 'lastWeek', 'thisMonth', 'lastMonth', 'last30Days', 'thisYear'].includes(preset)) {
    return tillBusinessRange(preset, timezone, now).dates;
  }
  const [start = '', end = ''] = [period.customStart ?? '', period.customEnd ?? ''].sort();
  return YMD.test(start) && YMD.test(end) ? listBusinessDates(start, end) : [];
}

const DAYS_A_SLICE = 3;

/** All tabs and the till share one connection, so a long period is read a few days at a time. */
export const slicesOf = <Day>(days: readonly Day[]): Day[][] =>
  Array.from({ length: Math.ceil(days.length / DAYS_A_SLICE) }, (_, slice) =>
    days.slice(slice * DAYS_A_SLICE, (slice + 1) * DAYS_A_SLICE),
  );
