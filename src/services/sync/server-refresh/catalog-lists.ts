import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import {
  replaceCategories,
  replaceProductImages,
  replaceProductPriceTiers,
  replaceProducts,
  replaceProductUomStacks,
  snapshotPreservedProductImages,
} from '@/services/sync/local-store/catalog';
import type { BootstrapPayload } from '@/services/sync/store/bootstrap-payload';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { localDataEvents } from '@/stores/local-data-events';

interface CatalogList {
  table: string;
  /** Its name in a snapshot. */
  list: 'categories' | 'products' | 'product_images' | 'product_uom_stacks' | 'product_price_tiers';
  /** The column that shows that a row was written. A product's time moves with every sale. */
  stamp: 'updated_at' | 'version';
  /** Keeps the rows that have unsent changes. */
  replace: typeof replaceProducts;
}

/** The parts of the catalogue that the listing envelope doesn't carry, in the order in which they are written. */
const LISTS: readonly CatalogList[] = [
  { table: 'product_categories', list: 'categories', stamp: 'updated_at', replace: replaceCategories },
  { table: 'products', list: 'products', stamp: 'version', replace: replaceProducts },
  {
    table: 'product_images',
    list: 'product_images',
    stamp: 'updated_at',
    replace: async (db, storeId, images, now) =>
      replaceProductImages(db, storeId, images, await snapshotPreservedProductImages(db, storeId), now),
  },
  { table: 'product_uom_stacks', list: 'product_uom_stacks', stamp: 'updated_at', replace: replaceProductUomStacks },
  { table: 'product_price_tiers', list: 'product_price_tiers', stamp: 'updated_at', replace: replaceProductPriceTiers },
];

/**
 * Takes those of the tables that are such lists from the outlet's snapshot. False, with nothing written, when one was
 * changed during the download: that change may be newer than the snapshot, and the change feed never brings it again.
 */
export async function restoreCatalogLists(storeId: string, tables: readonly string[]): Promise<boolean> {
  // A product carries a copy of its first image, which may be a photo that only this device has.
  const wanted = tables.includes('products') ? [...tables, 'product_images'] : tables;
  const lists = LISTS.filter(({ table }) => wanted.includes(table));
  if (lists.length === 0) return true;
  const label = `catalogRestore:${storeId}`;
  const before = await withDbTransaction((db) => readState(db, lists), `${label}:before`);
  const snapshot = await getBootstrapData(storeId);
  const isRestored = await withDbTransaction(async (db) => {
    if ((await readState(db, lists)) !== before) return false;
    await replaceLists(db, storeId, lists, snapshot);
    return true;
  }, label);
  const written = [...new Set([...wanted, 'products'])];
  if (isRestored)
    localDataEvents.emit({ source: 'background-sync', reason: 'server-refresh:catalog', tables: written });
  return isRestored;
}

async function replaceLists(db: LocalDb, storeId: string, lists: readonly CatalogList[], snapshot: BootstrapPayload) {
  const now = nowIso();
  for (const { list, replace } of lists) {
    if (!snapshot.missingLists.includes(list)) await replace(db, storeId, snapshot[list], now);
  }
}

async function readState(db: LocalDb, lists: readonly CatalogList[]): Promise<string> {
  const states = lists.map(
    ({ table, stamp }) => `(SELECT json_group_array(json_array(id, ${stamp}, deleted_at)) FROM ${table})`,
  );
  const row = await db.getFirstAsync<{ state: string }>(`SELECT ${states.join(' || ')} AS state`);
  return row?.state ?? '';
}
