import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { isReturnSql, returnedSaleIdSql } from '@/db/sale-sql';
import { chunkList } from '@/db/sql-helpers';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { filledText, numberOr, type ServerRow, withColumns } from '@/lib/values/server-row';
import { readUnsentRows } from '@/services/local-write/unsent-work';
import type { BootstrapSale } from '@/services/sync/store/bootstrap-payload';
import { keepHeldRows } from '@/services/sync/sync-apply/held-rows';
import type { SaleItemProjectionBatch } from '@/services/sync/sync-apply/sale-item-projection';
import { upsertSaleItemsFromSync, upsertSalesFromSync } from '@/services/sync/sync-apply/sales';
import { TILL_LINE_DEFAULTS } from '@/services/sync/sync-apply/till-sales';
import { idList, lastRowNumber } from './replace-rows';

/** With their lines, few enough to be put together while somebody uses the screen. */
const SALES_A_PAGE = 500;

const TRANSACTIONS = mapRows('transactions', {
  defaults: {
    subtotal_cents: 0,
    tax_cents: 0,
    total_cents: 0,
    payment_status: 'completed',
    total_amount_cents: (sale) => sale.total_cents,
  },
  fixed: { synced: 1, upload_intent: 0 },
});

const TRANSACTION_ITEMS = mapRows('transaction_items', { defaults: TILL_LINE_DEFAULTS });

/** Replaces the till's record of past sales. Sales of this device that the server hasn't got yet stay as they are. */
export async function replaceTransactions(
  db: LocalDb,
  storeId: string,
  transactions: readonly BootstrapSale[],
  now: string,
): Promise<void> {
  const unsent = await readUnsentSales(db, TILL_SALES, storeId);
  console.info('[LocalStoreService] Preserving', unsent.size, 'unsynced local transactions');
  const incoming = transactions.filter(({ id }) => id && !unsent.has(id));
  const waiting = transactions.filter(({ id }) => unsent.has(id));
  await keepHeldRows(db, 'transactions', waiting);
  const lastOld = await readLastOld(db, TILL_SALES);
  for (const page of chunkList(incoming, SALES_A_PAGE)) {
    await applyMappedRows(db, TRANSACTIONS, page, now, (sale) => ({ ...sale, store_id: sale.store_id ?? storeId }));
    const items = page.flatMap((sale) => sale.items.map((item) => transactionItem(item, sale, now)));
    await applyMappedRows(db, TRANSACTION_ITEMS, items, now);
  }
  await removeOldSales(db, TILL_SALES, storeId, unsent, { lastOld, written: incoming });
}

function transactionItem(item: ServerRow, sale: ServerRow, now: string): ServerRow {
  const quantity = roundBaseQuantity(numberOr(item.quantity, 0));
  const created_at = filledText(item.created_at) ?? filledText(sale.created_at) ?? now;
  return withColumns(item, { transaction_id: sale.id, quantity, created_at });
}

/** Replaces the commerce side of past sales. Doubled lines are removed when the caller's batch is worked off. */
export async function replaceSales(
  db: LocalDb,
  storeId: string,
  sales: readonly BootstrapSale[],
  now: string,
  projection?: SaleItemProjectionBatch,
): Promise<void> {
  const unsent = await readUnsentSales(db, COMMERCE_SALES, storeId);
  console.info('[LocalStoreService] Preserving', unsent.size, 'unsynced local sales');
  const incoming = sales.filter(({ id }) => id && !unsent.has(id));
  const waiting = sales.filter(({ id }) => unsent.has(id));
  await keepHeldRows(db, 'sales', waiting);
  const waitingLines = waiting.flatMap((sale) => sale.items.map((item) => ({ sale_id: sale.id, ...item })));
  await keepHeldRows(db, 'sale_items', waitingLines);
  const lastOld = await readLastOld(db, COMMERCE_SALES);
  for (const page of chunkList(incoming, SALES_A_PAGE)) {
    const rows = page.map((sale) => ({
      row: { ...sale, store_id: sale.store_id ?? storeId },
      version: numberOr(sale.version, 1) || 1,
      timestamp: now,
    }));
    await upsertSalesFromSync(db, rows, { replace: true });
    const items = page.flatMap((sale) =>
      sale.items.map((item) => withColumns(item, { sale_id: item.sale_id ?? sale.id })),
    );
    await upsertSaleItemsFromSync(db, items, now, projection);
  }
  await removeOldSales(db, COMMERCE_SALES, storeId, unsent, { lastOld, written: incoming });
}

interface SaleTables {
  sales: string;
  lines: string;
  /** Names the sale in its lines. */
  saleId: string;
  /** SQL condition: of the sales not marked as sent, those that the server's copy must not replace. */
  isOwn: string;
}

const TILL_SALES: SaleTables = {
  sales: 'transactions',
  lines: 'transaction_items',
  saleId: 'transaction_id',
  isOwn: 'upload_intent = 1',
};
const COMMERCE_SALES: SaleTables = { sales: 'sales', lines: 'sale_items', saleId: 'sale_id', isOwn: 'TRUE' };

/** Sales that the server hasn't got yet, and sent ones with a change that it hasn't got. */
async function readUnsentSales(db: LocalDb, { sales, isOwn }: SaleTables, storeId: string): Promise<Set<unknown>> {
  // The change may stand in the outbox under any of the sale's three records; they share its id.
  const { ids } = await readUnsentRows(db, ...SALE_RECORD_TYPES);
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT id FROM ${sales} WHERE store_id = ?
       AND (id IN (SELECT value FROM json_each(?)) OR COALESCE(synced, 0) <> 1 AND ${isOwn})`,
    [storeId, JSON.stringify([...ids])],
  );
  return new Set(rows.map(({ id }) => id));
}

interface LastOld {
  sales: number;
  lines: number;
}

const readLastOld = async (db: LocalDb, { sales, lines }: SaleTables): Promise<LastOld> => ({
  sales: await lastRowNumber(db, sales),
  lines: await lastRowNumber(db, lines),
});

/** Last, as with all lists: who adds up the day's sales meanwhile must find them. */
async function removeOldSales(
  db: LocalDb,
  { sales, lines, saleId }: SaleTables,
  storeId: string,
  unsent: ReadonlySet<unknown>,
  { lastOld, written }: { lastOld: LastOld; written: readonly BootstrapSale[] },
): Promise<void> {
  const isReplaced = 'store_id = ? AND synced = 1 AND id NOT IN (SELECT value FROM json_each(?))';
  const params = [storeId, idList([...unsent, ...(await salesReturnedIn(db, unsent))])];
  const isOldOnly = '+rowid <= ? AND id NOT IN (SELECT value FROM json_each(?))';
  if (lastOld.lines > 0) {
    await db.runAsync(
      `DELETE FROM ${lines} WHERE ${saleId} IN (SELECT id FROM ${sales} WHERE ${isReplaced}) AND ${isOldOnly}`,
      [...params, lastOld.lines, idList(written.flatMap(({ items }) => items.map(({ id }) => id)))],
    );
  }
  if (lastOld.sales > 0) {
    await db.runAsync(`DELETE FROM ${sales} WHERE ${isReplaced} AND ${isOldOnly}`, [
      ...params,
      lastOld.sales,
      idList(written.map(({ id }) => id)),
    ]);
  }
}

/** A server that came back from a copy may lack the sale until another till has sent it again: its return waits for that. */
async function salesReturnedIn(db: LocalDb, unsent: ReadonlySet<unknown>): Promise<unknown[]> {
  const rows = await db.getAllAsync(
    `SELECT ${returnedSaleIdSql()} AS id FROM transactions WHERE ${isReturnSql()} AND id IN (SELECT value FROM json_each(?))`,
    [idList([...unsent])],
  );
  return rows.map(({ id }) => id);
}
