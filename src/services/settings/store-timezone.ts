import { type ReadDb, withLocalDb } from '@/db';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';

/** The time zone in which an outlet counts its business days. Of one that was never opened here only its own row tells. */
export async function readStoreTimezone(db: ReadDb, storeId: string): Promise<string> {
  const row = await db.getFirstAsync<{ timezone: string | null }>(
    `SELECT COALESCE((SELECT timezone FROM store_settings WHERE store_id = ?1), (SELECT timezone FROM stores WHERE id = ?1))
       AS timezone`,
    [storeId],
  );
  return resolveStoreTimezone(row?.timezone);
}

export const loadStoreTimezone = (storeId: string): Promise<string> =>
  withLocalDb((db) => readStoreTimezone(db, storeId));
