/*
 * Turns a stored instant into text in the store's timezone, and leaves out the date when the
 * store's business day is that same date.
 */
import { useStoreTimezone } from '@/components/dates';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { useStockloom } from '../StockloomProvider';

/** "14:05" of today, "25/12/2026, 14:05" of any other day. */
export function useMomentText(): (at: string) => string {
  const timezone = useStoreTimezone(useStockloom().storeId);
  const today = formatCalendarYmd(useBusinessToday(timezone));
  // Only a date written exactly as today's is cut; any other text stays whole.
  return (at) => formatStoreDateTime(at, timezone).replace(`${today}, `, '');
}
