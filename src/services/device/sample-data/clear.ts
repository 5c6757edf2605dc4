/*
 * Removes a store's sample products, categories, customers and the sales made up only of samples,
 * on the server where possible and then on this device. Waiting changes are pushed first, then the
 * server is asked to wipe, and the rest runs as one local write. Inside that write the ids are
 * read before anything is deleted, because the later steps work from those lists. If the server
 * did not do its part, deletes go into the outbox so that sync carries the wipe there.
 */
import { ApiError } from '@/lib/api/api-error';
import type { QueuedKind } from '@/lib/sync/outbox/kinds';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { apiClient } from '@/services/api';
import { getOrCreateDefaultCustomer } from '@/services/customers/walk-in';
import { type LocalWrite, triggerForegroundSync, writeLocally } from '@/services/local-write';
import { readSampleIds, readSampleSaleIds } from './sample-rows';

/** Tables, each with the column that names what goes. */
type Rows = Readonly<Record<string, string>>;

/**
 * Deleted in the order written here, lines and payments before the transactions they belong to.
 * One list of sale ids serves both transactions and sales.
 */
const SALE_ROWS: Rows = {
  transaction_items: 'transaction_id',
  sale_items: 'sale_id',
  payments: 'transaction_id',
  receipts: 'transaction_id',
  inventory_adjustments: 'reference_id',
  transactions: 'id',
  sales: 'id',
};

const PRODUCT_ROWS: Rows = {
  inventory: 'product_id',
  inventory_balances: 'product_id',
  product_uom_stacks: 'product_id',
  store_product_sell_options: 'product_id',
  store_products: 'product_id',
  products: 'id',
};

export const ensureDefaultCustomer = getOrCreateDefaultCustomer;

export async function clearDemoData(storeId: string) {
  await assertCanMutateOffline();
  // The server judges by what it knows: a sample renamed here, or sold with real goods, must have reached it.
  await triggerForegroundSync('manual').catch((error) => console.warn('[DemoDataService] Upload failed', error));
  // A 403 leaves the function here, before a single local row has gone. After other failures the
  // local wipe goes on.
  const isWiped = await wipeAtServer(storeId);
  const change = { reason: 'sample-data-cleared', tables: ['store_settings'], label: `demo:clear:${storeId}` };
  const result = await writeLocally(change, async (write) => {
    const { products, categories, customers } = await readSampleIds(write.db, storeId);
    // Has to run while the sample products still exist, since a sale is recognised by looking its
    // lines up in products.
    const sales = await readSampleSaleIds(write.db, storeId);
    // Comes before queueDeletes. The other way round, this could take out the deletes just queued,
    // whose entity ids are in the same list.
    await dropUnsent(write, [...sales, ...products, ...customers]);
    if (!isWiped)
      await queueDeletes(write, storeId, [
        ['products', products],
        ['customers', customers],
        ['transactions', sales],
      ]);
    await remove(write, SALE_ROWS, sales);
    await remove(write, PRODUCT_ROWS, products);
    await remove(write, { product_categories: 'id' }, categories);
    await remove(write, { customers: 'id' }, customers);
    await write.db.runAsync('UPDATE store_settings SET demo_data_cleared = 1 WHERE store_id = ?', [storeId]);
    return {
      productsDeleted: products.length,
      categoriesDeleted: categories.length,
      customersDeleted: customers.length,
      transactionsDeleted: sales.length,
    };
  });
  // The walk-in customer added by seeding is marked as a sample too, so it has just gone with the
  // others.
  await ensureDefaultCustomer(storeId);
  return result;
}

/** False when the server didn't do it. Fails when the person may not. */
async function wipeAtServer(storeId: string): Promise<boolean> {
  try {
    await apiClient.delete(`/stores/${encodeURIComponent(storeId)}/sample-data`);
    return true;
  } catch (error) {
    if (error instanceof ApiError && error.statusCode === 403) throw error;
    console.warn('[DemoDataService] Server-side wipe failed, falling back to local wipe + sync', error);
    return false;
  }
}

/** They would bring back what goes here. A sale's outbox row ends in the sale's id. */
function dropUnsent({ db }: LocalWrite, ids: readonly string[]): Promise<unknown> {
  // Matches an entity id that is the id itself or ends in it after a colon, so `x:s1` goes with
  // `s1`, and also rows whose payload names a removed product. The CASE keeps `->>` away from
  // malformed JSON, which would make the statement fail. Outbox rows in another status stay.
  return db.runAsync(
    `DELETE FROM sync_queue WHERE sync_status IN ('pending', 'failed') AND EXISTS (SELECT 1 FROM json_each(?) gone
       WHERE entity_id = gone.value OR entity_id LIKE '%:' || gone.value
         OR CASE WHEN json_valid(payload) THEN payload ->> 'product_id' END = gone.value)`,
    [JSON.stringify(ids)],
  );
}

async function queueDeletes(write: LocalWrite, store_id: string, idsByType: [QueuedKind, readonly string[]][]) {
  for (const [entityType, ids] of idsByType) {
    for (const id of ids)
      await write.enqueue({ entityType, entityId: id, operation: 'delete', payload: { id, store_id } });
  }
}

async function remove({ db, touch }: LocalWrite, rows: Rows, ids: readonly string[]): Promise<void> {
  // The ids travel as one JSON parameter, however many there are, and an empty list becomes `[]`,
  // which deletes nothing. Table and column names go into the SQL as text, so they must come from
  // constants like those above.
  await db.runManyAsync(
    Object.entries(rows).map(([table, column]) => ({
      sql: `DELETE FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`,
      params: [JSON.stringify(ids)],
    })),
  );
  touch(Object.keys(rows));
}
