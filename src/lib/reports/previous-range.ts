/*
 * Finds the dates right before a preset's current range, ending on the day before it starts.
 */
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { listBusinessDates, tillBusinessRange } from './business-range';

/** The period that a preset is compared with. "all" has nothing before it. */
export function previousTillBusinessRange(
  preset: string,
  timezone?: string | null,
  now = new Date(),
  current = tillBusinessRange(preset, timezone, now),
) {
  if (preset === 'all') return { start: current.start, end: current.start, dates: [] };
  const end = addCalendarDay(current.start, -1);
  const days = preset === 'thisWeek' ? 7 : Math.max(1, current.dates.length);
  // A month goes back to the first of the month that `end` lies in. Three days from 10 May give 7
  // to 9 May.
  const start =
    preset === 'thisMonth' || preset === 'lastMonth' ? `${end.slice(0, 8)}01` : addCalendarDay(current.start, -days);
  return { start, end, dates: listBusinessDates(start, end) };
}
