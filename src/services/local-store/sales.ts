import type { LocalDb } from '@/db/driver/types';
import { chunkList } from '@/db/sql-helpers';
import { filledText, numberOr, type ServerRow } from '@/lib/server-row';
import type { BootstrapSale } from '@/services/store/bootstrap-payload';
import { applyMappedRows, mapRows } from '@/services/sync-apply/mapped-row';
import type { SaleItemProjectionBatch } from '@/services/sync-apply/sale-item-projection';
import { upsertSaleItemsFromSync, upsertSalesFromSync } from '@/services/sync-apply/sales';
import { readUnsentRows } from '@/services/sync-apply/unsent-work';

/** A sale's unsent changes may stand in the outbox under any of its three records; they share the sale's id. */
const readUnsentSales = async (db: LocalDb) => (await readUnsentRows(db, 'transactions', 'sales', 'orders')).ids;

/** With their lines, few enough to be put together while somebody uses the screen. */
const SALES_A_PAGE = 500;

const TRANSACTIONS = mapRows('transactions', {
  jsonColumns: ['metadata'],
  defaults: {
    subtotal_cents: 0,
    tax_cents: 0,
    total_cents: 0,
    payment_status: 'completed',
    total_amount_cents: (sale) => sale.total_cents,
  },
});

const TRANSACTION_ITEMS = mapRows('transaction_items', {
  jsonColumns: ['metadata'],
  defaults: {
    selected_quantity: (item) => item.exact_quantity,
    base_quantity: (item) => item.exact_quantity,
    conversion_factor: 1,
    unit_price_cents: 0,
    subtotal_cents: 0,
    tax_cents: 0,
    updated_at: (item) => item.created_at,
  },
});

/** Replaces the till's record of past sales. Sales of this device that the server hasn't got yet stay as they are. */
export async function replaceTransactions(
  db: LocalDb,
  storeId: string,
  transactions: readonly BootstrapSale[],
  now: string,
): Promise<void> {
  const { kept, replaced } = await clearSales(db, 'transactions', storeId, (sale) => sale.upload_intent === 1);
  console.info('[LocalStoreService] Preserving', kept.size, 'unsynced local transactions');
  // Lines of the copy that goes would otherwise stand beside the server's.
  await db.runAsync('DELETE FROM transaction_items WHERE transaction_id IN (SELECT value FROM json_each(?))', [
    JSON.stringify(transactions.flatMap(({ id }) => (replaced.has(id) ? [id] : []))),
  ]);

  const incoming = transactions.filter(({ id }) => !kept.has(id));
  for (const page of chunkList(incoming, SALES_A_PAGE)) {
    await applyMappedRows(db, TRANSACTIONS, page, now, (sale) => ({
      ...sale,
      store_id: sale.store_id ?? storeId,
      synced: 1,
      upload_intent: 0,
    }));
    const items = page.flatMap((sale) => sale.items.map((item) => transactionItem(item, sale, now)));
    await applyMappedRows(db, TRANSACTION_ITEMS, items, now);
  }
}

function transactionItem(item: ServerRow, sale: ServerRow, now: string): ServerRow {
  const quantity = numberOr(item.quantity, 0);
  return {
    ...item,
    transaction_id: sale.id,
    quantity: Math.round(quantity),
    exact_quantity: quantity,
    created_at: filledText(item.created_at) ?? filledText(sale.created_at) ?? now,
  };
}

/** Replaces the commerce side of past sales. Doubled lines are removed when the caller's batch is worked off. */
export async function replaceSales(
  db: LocalDb,
  storeId: string,
  sales: readonly BootstrapSale[],
  now: string,
  projection?: SaleItemProjectionBatch,
): Promise<void> {
  const { kept } = await clearSales(db, 'sales', storeId, () => true);
  console.info('[LocalStoreService] Preserving', kept.size, 'unsynced local sales');
  const incoming = sales.filter(({ id }) => !kept.has(id));
  for (const page of chunkList(incoming, SALES_A_PAGE)) {
    const rows = page.map((sale) => ({
      row: { ...sale, store_id: sale.store_id ?? storeId },
      version: numberOr(sale.version, 1) || 1,
      timestamp: now,
    }));
    await upsertSalesFromSync(db, rows);
    const items = page.flatMap((sale) => sale.items.map((item) => ({ ...item, sale_id: item.sale_id ?? sale.id })));
    await upsertSaleItemsFromSync(db, items, now, projection);
  }
}

interface StoredSale {
  id: string;
  synced: number | null;
  upload_intent?: number | null;
}

/**
 * Deletes the outlet's synced sales with their lines. Of the rest, `kept` are not to be touched, and the server's copy
 * takes the place of those in `replaced`.
 */
async function clearSales(
  db: LocalDb,
  table: 'transactions' | 'sales',
  storeId: string,
  isUnsentSale: (sale: StoredSale) => boolean,
): Promise<{ kept: Set<unknown>; replaced: Set<unknown> }> {
  const unsent = await readUnsentSales(db);
  const [items, parent] = table === 'sales' ? ['sale_items', 'sale_id'] : ['transaction_items', 'transaction_id'];
  const synced = 'store_id = ? AND synced = 1 AND id NOT IN (SELECT value FROM json_each(?))';
  const params = [storeId, JSON.stringify([...unsent])];
  await db.runAsync(`DELETE FROM ${items} WHERE ${parent} IN (SELECT id FROM ${table} WHERE ${synced})`, params);
  await db.runAsync(`DELETE FROM ${table} WHERE ${synced}`, params);

  const left = await db.getAllAsync<StoredSale>(`SELECT * FROM ${table} WHERE store_id = ?`, [storeId]);
  const kept = new Set<unknown>();
  const replaced = new Set<unknown>();
  for (const sale of left) (unsent.has(sale.id) || isUnsentSale(sale) ? kept : replaced).add(sale.id);
  return { kept, replaced };
}
