import { withLocalDb } from '@/db';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';

/** The time zone in which an outlet counts its business days, by its settings on this device. */
export async function loadStoreTimezone(storeId: string): Promise<string> {
  const settings = await withLocalDb((db) =>
    db.getFirstAsync<{ timezone: string | null }>('SELECT timezone FROM store_settings WHERE store_id = ?', [storeId]),
  );
  return resolveStoreTimezone(settings?.timezone);
}
