import { addCalendarDay, calendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange } from '@/lib/dates/date-range';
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
