/*
 * Tells which outlet to show and under what name, and whether an outlet is one of several. A store
 * handed in wins; otherwise the id comes from secure storage and the name from the local database.
 */
import { withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';

export interface ActiveOutletDisplay {
  id: string | null;
  name: string;
}

/**
 * Null, an empty name and one of blanks alone all become "This outlet".
 */
const named = (id: string, name?: string | null) => ({ id, name: name?.trim() || 'This outlet' });

/** Never fails. */
export async function resolveActiveOutletDisplay(
  store?: { id?: string | null; name?: string | null } | null,
): Promise<ActiveOutletDisplay> {
  if (store?.id) return named(store.id, store.name);
  const id = await secureStorage.getCurrentStoreId();
  if (!id) return { id: null, name: 'No store selected' };
  // A failed read costs only the name: the id is already known and is still returned.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ name: string | null }>('SELECT name FROM stores WHERE id = ? LIMIT 1', [id]),
  ).catch(() => null);
  return named(id, row?.name);
}

/** Whoever works at one outlet has no other's record, but each of its places. */
export const isOneOfSeveral = async (storeId: string): Promise<boolean> =>
  (await withLocalDb((db) =>
    db.getFirstAsync(
      `SELECT 1 FROM stores here WHERE here.id = ?1 AND (
         EXISTS (SELECT 1 FROM stores WHERE merchant_id = here.merchant_id AND id != ?1)
         OR EXISTS (SELECT 1 FROM inventory_locations
           WHERE merchant_id = here.merchant_id AND store_id != ?1 AND deleted_at IS NULL))`,
      [storeId],
    ),
  )) !== null;
