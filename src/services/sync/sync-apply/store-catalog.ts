/*
 * Records which catalog an outlet sells from and, when that has changed, leaves marks for what
 * follows from it. The stored catalog is read before the update overwrites it, since the
 * comparison of the two decides whether the switch mark and the reload of store_products are
 * noted.
 */
import { deleteAppState, writeAppState } from '@/db/app-state';
import { storeCatalogNameKey } from '@/db/catalog-listings';
import type { LocalDb } from '@/db/driver/types';
import { markTableReloadOwed } from '@/db/marks/table-reload-owed';
import { isRecord } from '@/lib/values/guards';

/** "1" after the outlet has changed to another catalog. */
export const catalogSwitchKey = (storeId: string): string => `catalog_switch_bootstrap:${storeId}`;

const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

/** Notes which of the merchant's catalogs the outlet sells from. False for a snapshot that names no outlet. */
export async function applyStoreCatalogSnapshot(db: LocalDb, snapshot: unknown): Promise<boolean> {
  const storeId = isRecord(snapshot) ? trimmed(snapshot.store_id) : null;
  if (!isRecord(snapshot) || !storeId) return false;
  // A missing, blank or non-text id becomes null and clears the outlet's catalog.
  const catalogId = trimmed(snapshot.catalog_id);
  const before = await readStoreCatalogId(db, storeId);
  await db.runAsync('UPDATE stores SET catalog_id = ? WHERE id = ?', [catalogId, storeId]);

  const name = trimmed(snapshot.catalog_name);
  // Without a catalog the stored name goes too; a catalog that comes without a name leaves it
  // alone.
  if (!catalogId) await deleteAppState(db, storeCatalogNameKey(storeId));
  else if (name) await writeAppState(db, storeCatalogNameKey(storeId), name);
  if (before !== catalogId) {
    await writeAppState(db, catalogSwitchKey(storeId), '1');
    await markTableReloadOwed(db, storeId, 'store_products');
  }
  return true;
}

export async function readStoreCatalogId(db: LocalDb, storeId: string): Promise<string | null> {
  const store = await db.getFirstAsync<{ catalog_id: string | null }>('SELECT catalog_id FROM stores WHERE id = ?', [
    storeId,
  ]);
  // Null stands both for an unknown outlet and for one without a catalog.
  return store?.catalog_id ?? null;
}
