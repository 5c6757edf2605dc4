/*
 * Builds the header text from the outlet's row and a catalog name kept in app state, both read in
 * one local database session. Only when no name is kept, and both ids are known, does it look
 * through the merchant's catalogs on the server and keep the name it finds for later calls.
 */
import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { storeCatalogNameKey } from '@/db/catalog-listings';
import { onTurn } from '@/db/on-turn';
import { formatOutletCatalogHeader } from '@/lib/catalog/catalog-label';
import { trimmedText } from '@/lib/values/words';
import { listMerchantCatalogs } from './business-api-service/catalogs';

/** The line that says which catalog the outlet sells from. The server is asked for its name only once. */
export async function readOutletCatalogHeader(storeId: string): Promise<string> {
  const { outlet, cachedName } = await withLocalDb(async (db) => ({
    outlet: await db.getFirstAsync<{ catalog_id: unknown; merchant_id: unknown }>(
      'SELECT catalog_id, merchant_id FROM stores WHERE id = ?',
      [storeId],
    ),
    cachedName: trimmedText(await readAppState(db, storeCatalogNameKey(storeId))),
  }));
  const catalogId = trimmedText(outlet?.catalog_id);
  const merchantId = trimmedText(outlet?.merchant_id);
  if (cachedName || !catalogId || !merchantId) return formatOutletCatalogHeader(catalogId, cachedName);
  // A failed request, or a failed write of the name, gives null, so the header is made from the id
  // and the next call tries again.
  return formatOutletCatalogHeader(catalogId, await fetchName(storeId, merchantId, catalogId).catch(() => null));
}

async function fetchName(storeId: string, merchantId: string, catalogId: string): Promise<string | null> {
  const catalogs = await listMerchantCatalogs(merchantId);
  const name = trimmedText(catalogs.find(({ id }) => id === catalogId)?.name);
  if (name) await onTurn('catalog-name', (db) => writeAppState(db, storeCatalogNameKey(storeId), name));
  return name;
}
