import { type ReadDb, withLocalDb } from '@/db';
import { readSalesSince } from '@/db/marks/sales-since';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { businessDatesForPreset, type Period } from '@/lib/reports/business-range';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { listAllBusinessDates } from './pace';

/** The first day of which this device has every sale of the outlet; null when it has them all. */
export async function readFirstWholeDay(db: ReadDb, storeId: string, timezone: string): Promise<string | null> {
  const since = await readSalesSince(db, storeId);
  return since && addCalendarDay(businessDateInTimezone(Date.parse(since), timezone), 1);
}

/** Said by a report whose period (null: all there is) begins before the sales that were downloaded to this till. */
export async function readOlderSalesNotice(
  storeId: string,
  startIso: string | null,
  timezone: string,
): Promise<string | null> {
  const [since, firstWholeDay] = await withLocalDb(async (db) => [
    await readSalesSince(db, storeId),
    await readFirstWholeDay(db, storeId, timezone),
  ]);
  if (!since || !firstWholeDay || (startIso && startIso >= since)) return null;
  const day = formatStoreDate(storeLocalDayBounds(firstWholeDay, timezone).startIso, timezone);
  return `This till has the outlet's sales from ${day} on. Older ones are missing here.`;
}

/** A period as the outlet's business days, and what its report has to say of those that this device lacks. */
export async function readPeriodDays(storeId: string, period: Period) {
  const timezone = await loadStoreTimezone(storeId);
  const isAll = period.preset === 'all';
  const dates = isAll ? await listAllBusinessDates(storeId, timezone) : businessDatesForPreset({ ...period, timezone });
  const noticeFrom = (day: string | undefined) =>
    readOlderSalesNotice(storeId, day ? storeLocalDayBounds(day, timezone).startIso : null, timezone);
  return { timezone, dates, noticeFrom, olderSales: await noticeFrom(isAll ? undefined : dates[0]) };
}
