import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { nowIso } from '@/lib/dates/time';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { sqlFulfillmentStatusOfTransaction, sqlIsPaymentOnly } from './sale-fulfillment';
import { writeFulfillmentStatus } from './sales-from-transactions';

// A sale stands in `sales` and in `transactions`, and the two can drift apart. Each repair puts one kind of drift right
// and gives the number of rows it changed; a second run changes nothing. With a handle it takes part in the caller's
// transaction.

/** A repair that runs often looks only at the sales that it is given. */
type Only = string | readonly string[] | undefined;
type Repair = (db?: LocalDb, only?: Only) => Promise<number>;
type RepairWork = (db: LocalDb, only: Only) => Promise<number>;

const among = (column: string, only: Only) => (only ? `AND ${column} IN (SELECT value FROM json_each(?))` : '');
const paramsOf = (only: Only) => (only ? [JSON.stringify([only].flat())] : []);

function repair(label: string, done: (rows: number) => string, work: RepairWork): Repair {
  return async (db, only) => {
    const rows = db ? await work(db, only) : await withDbTransaction((own) => work(own, only), label);
    if (rows > 0) console.log(`[${label}] ${done(rows)}`);
    return rows;
  };
}

const UNSENT = "sync_status IN ('pending', 'failed', 'processing')";

/** Sales that stayed marked as unsent after their transaction had been confirmed. */
export const reconcileSalesSyncedFlag = repair(
  'reconcileSalesSynced',
  (rows) => `Cleared stuck sales.synced on ${rows} row(s)`,
  async (db) => {
    const { changes } = await db.runAsync(
      `UPDATE sales SET synced = 1, updated_at = ?
       WHERE COALESCE(synced, 0) = 0 AND EXISTS (SELECT 1 FROM transactions till WHERE till.id = sales.id AND till.synced = 1)
         AND NOT EXISTS (
           SELECT 1 FROM sync_queue queued
           WHERE queued.entity_type IN (${SALE_RECORD_TYPES.map((type) => `'${type}'`).join(', ')}) AND queued.${UNSENT}
             AND ':' || sales.id = substr(':' || queued.entity_id, -length(sales.id) - 1))`,
      [nowIso()],
    );
    return changes;
  },
);

/** Till sales whose fulfilment status lags that of their transaction. */
export const reconcilePosFulfillmentFromMetadata = repair(
  'reconcilePosFulfillment',
  (rows) => `Aligned ${rows} POS sale(s) to transaction metadata`,
  async (db, only) => {
    const sales = await db.getAllAsync<{ id: string; status: string }>(
      `SELECT sale.id, ${sqlFulfillmentStatusOfTransaction('till.metadata')} AS status
       FROM sales sale CROSS JOIN transactions till ON till.id = sale.id
       WHERE COALESCE(sale.channel, 'in_store') = 'in_store' AND COALESCE(sale.origin_platform, 'pos') = 'pos'
         AND LOWER(status) <> LOWER(TRIM(COALESCE(sale.fulfillment_status, '')))
         AND COALESCE(sale.lifecycle_status, '') NOT IN ('cancelled', 'voided', 'returned') ${among('sale.id', only)}`,
      paramsOf(only),
    );
    await writeFulfillmentStatus(db, sales, nowIso());
    return sales.length;
  },
);

const real = (status: string) =>
  `CASE WHEN LOWER(TRIM(${status})) NOT IN ('', 'not_required') THEN TRIM(${status}) END`;

/** Online sales that lost the word of where their goods are. */
export const reconcileOnlineSaleFulfillment = repair(
  'reconcileOnlineSaleFulfillment',
  (rows) => `Restored packing status on ${rows} marketplace sale(s)`,
  async (db, only) => {
    const { changes } = await db.runAsync(
      `UPDATE sales SET updated_at = ?, lifecycle_status = COALESCE(NULLIF(lifecycle_status, ''), 'open'),
         fulfillment_status = COALESCE(
           (SELECT ${real('placed.fulfillment_status')} FROM orders placed WHERE placed.id = sales.id),
           (SELECT ${real(sqlFulfillmentStatusOfTransaction('till.metadata'))}
            FROM transactions till WHERE till.id = sales.id),
           'placed')
       WHERE LOWER(COALESCE(fulfillment_status, 'not_required')) = 'not_required'
         AND (LOWER(origin_platform) = 'marketplace' OR LOWER(channel) IN ('online_b2c', 'online_b2b'))
         AND NOT ${sqlIsPaymentOnly('source')} ${among('id', only)}`,
      [nowIso(), ...paramsOf(only)],
    );
    return changes;
  },
);

/** Transactions of the server that look as if this device still had to send them. */
export const healUnconfirmedTransactionOrphans = repair(
  'transactionOrphanHeal',
  (rows) => `Marked ${rows} server-sourced transaction(s) synced`,
  async (db) => {
    const { changes } = await db.runAsync(
      `UPDATE transactions SET synced = 1, upload_intent = 0
       WHERE ${sqlOrphanedTransaction('transactions')} AND COALESCE(upload_intent, 0) = 0`,
    );
    return changes;
  },
);

/** SQL condition: a sale that is marked as unsent and has no outbox row, whatever that row's state. */
export function sqlOrphanedTransaction(table: string): string {
  return `${table}.deleted_at IS NULL AND COALESCE(${table}.synced, 0) = 0 AND NOT EXISTS (
    SELECT 1 FROM sync_queue queued WHERE queued.entity_type = 'transactions'
      AND queued.entity_id IN (${table}.id, ${table}.store_id || ':' || ${table}.id))`;
}
