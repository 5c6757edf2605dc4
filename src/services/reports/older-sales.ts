import { withLocalDb } from '@/db';
import { readSalesSince } from '@/db/marks/sales-since';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';

/** Said by a report whose period (null: all there is) begins before the sales that were downloaded to this till. */
export async function readOlderSalesNotice(
  storeId: string,
  startIso: string | null,
  timezone: string,
): Promise<string | null> {
  const since = await withLocalDb((db) => readSalesSince(db, storeId));
  if (!since || (startIso && startIso >= since)) return null;
  const firstWholeDay = addCalendarDay(businessDateInTimezone(Date.parse(since), timezone), 1);
  const day = formatStoreDate(storeLocalDayBounds(firstWholeDay, timezone).startIso, timezone);
  return `This till has the outlet's sales from ${day} on. Older ones are missing here.`;
}
