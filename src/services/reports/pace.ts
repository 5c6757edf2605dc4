import { withLocalDb } from '@/db';
import { businessHourOf } from '@/lib/dates/business-hour';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { listBusinessDates } from '@/lib/reports/business-range';

/** Awaited between the slices of a long read. It may hold the read back, or end it by throwing. */
export type Pace = () => Promise<void>;

/** From the first sale or ledger row of the outlet until today. */
export async function listAllBusinessDates(storeId: string, timezone: string): Promise<string[]> {
  const firsts = await withLocalDb((db) =>
    db.getAllAsync<{ at: string | null }>(
      `SELECT MIN(placed_at) AS at FROM sales WHERE store_id = ?1 AND placed_at > '2000'
       UNION ALL SELECT MIN(created_at) FROM transactions WHERE store_id = ?1 AND created_at > '2000'
       UNION ALL SELECT MIN(created_at) FROM credit_transactions WHERE store_id = ?1 AND created_at > '2000'`,
      [storeId],
    ),
  );
  const today = businessDateInTimezone(new Date(), timezone);
  const [first = today] = [today, ...firsts.map(({ at }) => businessHourOf(at, timezone)?.ymd ?? today)].sort();
  return listBusinessDates(first, today);
}
