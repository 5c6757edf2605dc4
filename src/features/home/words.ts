/*
 * Gives Home its wording for days, compared periods and counts.
 */
import { utcMidnight } from '@/lib/dates/calendar-date';
import { MONTHS } from '@/lib/dates/date-only';
import { formatCount } from '@/lib/text/count';

const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** "Saturday 26 Dec". */
export function dayInWords(ymd: string): string {
  // The date is read back in UTC, as it was made, so the device's time zone cannot move it to
  // another day.
  const day = utcMidnight(ymd);
  return `${WEEKDAYS[day.getUTCDay()]} ${day.getUTCDate()} ${MONTHS[day.getUTCMonth()]}`;
}

const COMPARED_WITH: Record<string, string> = {
  today: 'yesterday',
  yesterday: 'the day before',
  thisWeek: 'last week',
  thisMonth: 'last month',
  lastMonth: 'the month before',
};

/**
 * A preset outside the table, such as 'custom', gets the general wording.
 */
export const comparedWith = (preset: string): string => COMPARED_WITH[preset] ?? 'the period before';

/**
 * Only 1 takes the singular, so 0 gives 'products' for 'product'; pass `many` where adding an s is
 * wrong.
 */
export const countOf = (count: number, one: string, many = `${one}s`): string =>
  `${formatCount(count)} ${count === 1 ? one : many}`;
