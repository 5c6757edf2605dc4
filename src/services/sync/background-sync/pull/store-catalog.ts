/*
 * Applies a catalog snapshot in one transaction, compares the store's catalog id before and after,
 * and reloads what is owed only when the two differ. Each of the two steps logs its own errors.
 */
import { withDbTransaction } from '@/db/db-queue';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { reloadOwed } from '@/services/sync/server-refresh';
import { applyStoreCatalogSnapshot, readStoreCatalogId } from '@/services/sync/sync-apply/store-catalog';

/** Follows the outlet to the catalog that the server names, before the changes that were made with it. Never fails. */
export async function applyPulledStoreCatalog(snapshot: unknown): Promise<void> {
  const storeId = isRecord(snapshot) ? filledText(snapshot.store_id) : null;
  // Without a filled store_id there is no outlet to compare, so nothing is read or written.
  if (!storeId) return;
  try {
    const hasChanged = await withDbTransaction(async (db) => {
      const before = await readStoreCatalogId(db, storeId);
      await applyStoreCatalogSnapshot(db, snapshot);
      return before !== (await readStoreCatalogId(db, storeId));
    }, `pull:store-catalog:${storeId}`);
    if (!hasChanged) return;
  } catch (error) {
    console.warn('[backgroundSync] Store catalog snapshot was not applied', error);
    return;
  }
  // Comes after the transaction, so a failed reload can't take back the new catalog id.
  try {
    await reloadOwed(storeId);
  } catch (error) {
    console.warn('[backgroundSync] The new catalog is loaded after a later cycle', error);
  }
}
