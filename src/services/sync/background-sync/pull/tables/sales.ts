/*
 * Applies pulled till sales and what hangs on them, such as lines, payments and receipts. A
 * transaction is written with its items first; then its row in `sales` is made where it is missing
 * and given the fulfilment status found in the transaction's metadata. Sales, their lines and
 * transactions are held back by the sale's id, while rows of `transaction_items` never wait.
 * Carrying the status over relies on the page's `sales` rows having been applied before its
 * `transactions`.
 */
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr } from '@/lib/values/server-row';
import { fulfillmentStatusOfTransaction } from '@/services/sync/sync-apply/sale-fulfillment';
import { upsertSaleLinesFromSync, upsertSalesFromSync } from '@/services/sync/sync-apply/sales';
import { writeFulfillmentStatus, writeSalesFromTransactions } from '@/services/sync/sync-apply/sales-from-transactions';
import { applyTillSales, applyTransactionItems } from '@/services/sync/sync-apply/till-sales';
import type { RowChange, Run, TableRule } from '../row-change';
import { withSavepoint } from '../savepoint';
import { neverHeld, rowWithTimes, storedAsSent } from './rule';

// A till sale stands in `transactions` and in `sales` under one id. While either has unsent work, the server's copies
// of both wait.

const isUnsentSale: TableRule['isHeld'] = ({ unsent }, change) => unsent.isUnsentSale(change);

const timeOf = ({ serverTime, row }: RowChange, now: string): string =>
  serverTime ?? filledText(row.updated_at) ?? filledText(row.created_at) ?? now;

const sales: TableRule = {
  ...storedAsSent('sales'),
  async write({ db, now }, changes) {
    // The version of the change goes before that of the row. If both are missing, or the one found
    // is 0, the sale gets 1, since `0 || 1` is 1: the writer is never handed a zero.
    const incoming = changes.map((change) => ({
      row: change.row,
      version: numberOr(change.pulled.version, numberOr(change.row.version, 1)) || 1,
      timestamp: timeOf(change, now),
    }));
    await upsertSalesFromSync(db, incoming);
  },
  isHeld: isUnsentSale,
};

const saleItems: TableRule = {
  ...storedAsSent('sale_items'),
  async write({ db, now, projection }, changes) {
    const lines = changes.map((change) => ({ row: change.row, timestamp: timeOf(change, now) }));
    await upsertSaleLinesFromSync(db, lines, projection);
  },
  isHeld: ({ unsent }, { row, storeId }) => unsent.isUnsentSale({ id: filledText(row.sale_id), storeId }),
};

const transactions: TableRule = {
  ...storedAsSent('transactions'),
  async write(run, changes) {
    // Items are taken only from a change that isn't a repeat, and only those entries that are
    // objects. The unsent flag goes along because a repeat gets past `isHeld` and may land on a
    // sale that still has unsent work.
    const pulled = changes.map((change) => ({
      row: rowWithTimes(change),
      items: !isRepeat(change) && Array.isArray(change.row.items) ? change.row.items.filter(isRecord) : [],
      isUnsent: run.unsent.isUnsentSale(change),
    }));
    await applyTillSales(run.db, pulled, run.now);
    try {
      // The till side is already written at this point. The savepoint lets a failure undo the
      // commerce side alone, and the catch keeps it from failing the whole batch of transactions.
      await withSavepoint(run.db, () => bringSalesAlong(run, changes));
    } catch (error) {
      console.warn('[backgroundSync] missing-sale materialize from transaction failed', error);
    }
  },
  isHeld: (page, change) => !isRepeat(change) && isUnsentSale(page, change),
};

/** An "upsert" only repeats the sale's header. It is written over an unsent sale too, which stays unsent. */
const isRepeat = ({ operation }: RowChange) => operation === 'upsert';

/** Makes the commerce side where it is missing, and tells it where the goods are. */
async function bringSalesAlong(run: Run, changes: readonly RowChange[]): Promise<void> {
  for (const [storeId, ofOutlet] of groupBy(changes, (change) => change.storeId)) {
    await writeSalesFromTransactions(run.db, { storeId, saleIds: ofOutlet.flatMap(({ id }) => id ?? []) });
  }
  // Comes after the loop, since the status is compared with rows of `sales` that the loop may only
  // just have made.
  await mirrorFulfillment(run, changes);
}

async function mirrorFulfillment({ db, now, changes: page }: Run, changes: readonly RowChange[]): Promise<void> {
  // The page's sales have been written already. One that changed after its transaction did knows better.
  const newest = new Map<string | null, string>();
  // Later entries overwrite earlier ones, so the map names the table that changed last for an id.
  // With `transactions` and then `sales` for one id it holds 'sales', and that transaction's
  // status isn't carried over; the other way round it is.
  for (const { table, id } of page) if (table === 'sales' || table === 'transactions') newest.set(id, table);

  const pulled = new Map<string, { id: string; status: string; updatedAt: string }>();
  for (const { id, row } of changes) {
    const status = fulfillmentStatusOfTransaction(row.metadata);
    const updatedAt = filledText(row.updated_at) ?? filledText(row.created_at) ?? now;
    if (id && status && newest.get(id) !== 'sales') pulled.set(id, { id, status, updatedAt });
  }
  if (pulled.size === 0) return;
  const stored = await db.getAllAsync<{ id: string; status: string }>(
    `SELECT id, LOWER(TRIM(COALESCE(fulfillment_status, ''))) AS status FROM sales
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...pulled.keys()])],
  );
  // An id without a row in `sales` drops out here, and so does a status that differs only in case:
  // 'Ready' from the server matches a stored 'ready'.
  const changed = stored.flatMap(({ id, status }) => {
    const next = pulled.get(id);
    return next && next.status.toLowerCase() !== status ? [next] : [];
  });
  await writeFulfillmentStatus(db, changed, now);
}

/** Lines that come by themselves, outside of their sale. */
const transactionItems: TableRule = {
  ...storedAsSent('transaction_items'),
  async write({ db, now }, changes) {
    await applyTransactionItems(db, changes.map(rowWithTimes), now);
  },
  isHeld: neverHeld,
};

export const SALE_TABLES: Readonly<Record<string, TableRule>> = {
  sales,
  sale_items: saleItems,
  transactions,
  transaction_items: transactionItems,
  sale_returns: storedAsSent('sale_returns'),
  sale_price_adjustments: storedAsSent('sale_price_adjustments'),
  payments: storedAsSent('payments'),
  receipts: storedAsSent('receipts'),
  fiscal_events: storedAsSent('fiscal_events'),
  cash_ups: storedAsSent('cash_ups'),
};
