import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';

/** For each table that a listing envelope writes: a row's product, its key, and what shows that it was written. */
const STATES = {
  products: 'SELECT id AS product_id, id AS key, json_array(is_active, version) AS state FROM products',
  store_products: `SELECT product_id, product_id AS key,
      json_array(is_active, marketplace_enabled, price_cents, version, updated_at) AS state
    FROM store_products WHERE store_id = (SELECT id FROM outlet)`,
  store_product_sell_options: `SELECT product_id, product_id || char(9) || uom_id AS key,
      json_array(is_active, marketplace_enabled, pos_enabled, sell_price_cents, version, updated_at) AS state
    FROM store_product_sell_options WHERE store_id = (SELECT id FROM outlet)`,
};

type WatchedTable = keyof typeof STATES;

/** Tells by its key whether a row has been written or deleted. It knows only the rows of the products that it was asked for. */
type HasChanged = (key: string) => boolean;

export interface CatalogWatch {
  among(db: LocalDb, table: WatchedTable, productIds: readonly string[]): Promise<HasChanged>;
  /** The keys of all rows that have been written. */
  written(db: LocalDb, table: WatchedTable): Promise<string[]>;
}

/**
 * Call it before asking the server. Sync goes on while the answer is on its way and between its pieces: a row that is
 * written meanwhile may be newer than the answer, and the change feed never brings it again.
 */
export async function watchCatalog(storeId: string): Promise<CatalogWatch> {
  const before = await withDbTransaction(
    async (db) => ({
      products: await readStates(db, storeId, 'products'),
      store_products: await readStates(db, storeId, 'store_products'),
      store_product_sell_options: await readStates(db, storeId, 'store_product_sell_options'),
    }),
    `catalogRefresh:${storeId}:before`,
  );
  return {
    async among(db, table, productIds) {
      const now = await readStates(db, storeId, table, productIds);
      return (key) => now.get(key) !== before[table].get(key);
    },
    async written(db, table) {
      const now = await readStates(db, storeId, table);
      return [...now.keys()].filter((key) => now.get(key) !== before[table].get(key));
    },
  };
}

async function readStates(db: LocalDb, storeId: string, table: WatchedTable, productIds?: readonly string[]) {
  const rows = await db.getAllAsync<{ key: string; state: string }>(
    `WITH outlet (id) AS (VALUES (?)) SELECT key, state FROM (${STATES[table]})
     WHERE key IS NOT NULL ${productIds ? 'AND product_id IN (SELECT value FROM json_each(?))' : ''}`,
    productIds ? [storeId, JSON.stringify(productIds)] : [storeId],
  );
  return new Map(rows.map(({ key, state }) => [key, state]));
}
