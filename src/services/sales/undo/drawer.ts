import type { ReadDb } from '@/db';
import { cashMillis, moneyForCounts } from '@/lib/cash-up/summary';
import { rowMillis } from '@/lib/dates/business-hour';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { businessDateInTimezone, resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { listBusinessDates } from '@/lib/reports/business-range';
import { buildMoneyIn } from '@/lib/reports/money-in/build';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import type { MoneyInEvent } from '@/lib/reports/money-in/types';
import { wholeCents } from '@/lib/sales/cents';
import { readCashCounts, readMoneyBooks } from '../money-books';

/** Most refunds are covered by the last days. What nobody has counted for three months isn't in a drawer any more. */
const DAYS_BACK = [2, 14, 92];

/** The cash in the drawer, as the day close and the cash-up expect it, since each seller's last count; up to `enoughCents`. */
export async function readDrawerCashCents(db: ReadDb, storeId: string, enoughCents: number): Promise<number> {
  const counts = await readCashCounts(db, storeId);
  const countedUntil = new Map(counts.map((count) => [count.seller_user_id, rowMillis(count.period_end)]));
  const uncounted = (lines: readonly MoneyInEvent[]) =>
    lines.filter((line) => !(cashMillis(line) <= (countedUntil.get(line.actorId ?? '') ?? Number.NaN)));

  const settings = await db.getFirstAsync<{ timezone: string | null }>(
    'SELECT timezone FROM store_settings WHERE store_id = ?',
    [storeId],
  );
  const timezone = resolveStoreTimezone(settings?.timezone);
  const today = businessDateInTimezone(new Date(), timezone);
  let cents = 0;
  for (const days of DAYS_BACK) {
    const businessDates = listBusinessDates(addCalendarDay(today, 1 - days), today);
    const books = await readMoneyBooks(storeId, businessDates, { db });
    const money = buildMoneyIn({ ...books, timezone, businessDates, allDates: false, scope: 'shop' });
    const { events, refunds } = moneyForCounts(money, counts);
    cents = drawerCashOf({ events: uncounted(events), refunds: uncounted(refunds) }).expectedCents;
    if (cents >= enoughCents) break;
  }
  return wholeCents(Math.min(cents, enoughCents));
}
