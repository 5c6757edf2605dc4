import { onTurn } from '@/db/on-turn';
import { requestSync } from '@/services/local-write';
import { applyStoreCatalogSnapshot } from './sync-apply/store-catalog';

/** The server has given the outlet this catalog already. The next sync brings what it lists. */
export async function rememberStoreCatalog(storeId: string, catalogId: string): Promise<void> {
  await onTurn(`store-catalog:${storeId}`, (db) =>
    applyStoreCatalogSnapshot(db, { store_id: storeId, catalog_id: catalogId }),
  );
  requestSync();
}
