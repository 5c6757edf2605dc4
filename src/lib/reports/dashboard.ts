import { businessHourOf } from '@/lib/dates/business-hour';
import { addCalendarDay, ymdParts } from '@/lib/dates/calendar-date';
import { MONTHS } from '@/lib/dates/date-only';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { listBusinessDates } from './business-range';

const HOUR_MS = 3_600_000;

/** What a period is compared with: the whole week or month before, else as many days as it has. */
export function previousDates(preset: string, dates: readonly string[]): string[] {
  const [first] = dates;
  if (!first || preset === 'all') return [];
  const last = addCalendarDay(first, -1);
  if (preset === 'thisMonth' || preset === 'lastMonth') return listBusinessDates(`${last.slice(0, 7)}-01`, last);
  return listBusinessDates(addCalendarDay(first, preset === 'thisWeek' ? -7 : -dates.length), last);
}

/** In per cent. Anything is 100 more than nothing. */
export function changeAgainst(previous: number, current: number): number {
  if (previous === 0) return current > 0 ? 100 : 0;
  // After a period of more returns than sales, a rise is still a rise.
  return ((current - previous) / Math.abs(previous)) * 100;
}

/** An hour or a day of the trend, from its start on and before its end. */
export interface TrendBucket {
  date: string;
  label: string;
  startIso: string;
  endIso: string;
}

export function dayBuckets(preset: string, dates: readonly string[], timezone: string): TrendBucket[] {
  const isMonth = preset === 'thisMonth' || preset === 'lastMonth';
  return dates.map((date) => {
    const [, month, day] = ymdParts(date);
    const { startIso, endExclusiveIso: endIso } = storeLocalDayBounds(date, timezone);
    return { date, label: isMonth ? String(day) : `${MONTHS[month - 1]} ${day}`, startIso, endIso };
  });
}

export function hourBuckets(date: string, timezone: string): TrendBucket[] {
  const { startIso, endExclusiveIso } = storeLocalDayBounds(date, timezone);
  const [start, end] = [Date.parse(startIso), Date.parse(endExclusiveIso)];
  return Array.from({ length: Math.ceil((end - start) / HOUR_MS) }, (_, hour) => {
    const from = start + hour * HOUR_MS;
    const label = `${String(businessHourOf(from, timezone)?.hour).padStart(2, '0')}:00`;
    const endIso = new Date(Math.min(end, from + HOUR_MS)).toISOString();
    return { date: label, label, startIso: new Date(from).toISOString(), endIso };
  });
}
