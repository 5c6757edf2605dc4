/*
 * Collects the sales, ledger rows and allocations from which the money of some days is worked out.
 * `readMoneyBooks` leads: the pending keys come first, because the mappers need them, then sales
 * placed before the window but paid or cancelled in it, then those placed within it, slice by
 * slice. The earliest of the older sales decides how far back the ledger is read, and the
 * allocations are found by the ids of the ledger rows. The SQL constants share numbered
 * parameters: ?1 is the store, ?2 and ?3 are bounds in time.
 */
import { type ReadDb, type SqlValue, withLocalDb } from '@/db';
import { fundedAtSql, jsonKeySql, settledCreditSql } from '@/db/sale-sql';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { paddedUtcWindow, slicesOf } from '@/lib/reports/business-range';
import { MONEY_LEDGER_TYPES } from '@/lib/reports/money-in/methods';
import {
  mapAllocation,
  mapLedgerRow,
  mapLegacy,
  mapSale,
  type PendingKeys,
  pendingKeyOf,
} from '@/lib/reports/money-in/stored-rows';
import type { MoneyInBooks, MoneyInLedgerRow, MoneyInSale } from '@/lib/reports/money-in/types';
import { voidReversalNote } from '@/lib/sales/void-rules';
import { kindsThat } from '@/lib/sync/outbox/kinds';

// The rows that money in is worked out from: for reports, and for the drawer that a refund is paid from.

type Read = (sql: string, params: readonly SqlValue[]) => Promise<Record<string, unknown>[]>;

/**
 * Opens the local database for each query by itself. A caller that needs all reads on one
 * connection passes its own `db` to `readMoneyBooks`.
 */
const readOutside: Read = (sql, params) => withLocalDb((db) => db.getAllAsync(sql, params));

const PAYING_TYPES = kindsThat(({ pays }) => pays);

/** Without the outbox everything counts as sent: the figures themselves don't hang on it. */
export async function loadPendingKeys(read: Read = readOutside): Promise<PendingKeys> {
  const rows = await read(
    `SELECT entity_type, entity_id FROM sync_queue
     WHERE entity_type IN (${sqliteInPlaceholders(PAYING_TYPES.length)})
       AND sync_status IN ('pending', 'failed', 'processing')`,
    PAYING_TYPES,
  ).catch(() => []);
  return new Set(rows.map((row) => pendingKeyOf(String(row.entity_type), String(row.entity_id))));
}

/**
 * Refers to the alias `s`, so each query that uses it must give its table that name;
 * `transactions` and `credit_transactions` do so too.
 */
const CUSTOMER_NAME = '(SELECT name FROM customers WHERE id = s.customer_id) AS customer_name';
const handedOverSql = (column: string) =>
  `${jsonKeySql(column, 'amountReceivedCents')}, ${jsonKeySql(column, 'amount_received_cents')}`;

/** As `takenAtTillCents` reads it. */
const TAKEN_AT_TILL = `(SELECT MIN(COALESCE(${handedOverSql('metadata')}),
    MAX(0, COALESCE(${jsonKeySql('metadata', 'originalTotal')}, total_cents) - COALESCE(${jsonKeySql('metadata', 'creditApplied')}, 0)))
  FROM transactions WHERE id = s.id)`;

const VOIDED_BY = `IIF(lifecycle_status = 'voided', (SELECT ${jsonKeySql('metadata', 'voided_by')} FROM transactions WHERE id = s.id), NULL)`;

/**
 * `checkout_paid_cents` takes the first figure found: the sale's source, its transaction, then the
 * paid mark. The transaction's figure is capped by what was due: 5000 handed over on a total of
 * 4500 with 500 credit gives MIN(5000, 4000) = 4000. SQLite's MIN of several values is null if one
 * of them is, so a transaction without an amount received passes on to the paid mark.
 */
const SALES = `SELECT id, placed_at, store_funds_received_at, cancelled_at, cashier_id, customer_id, payment_method, store_funds_status,
    lifecycle_status, amount_paid_cents, total_cents, source, escrow_status, payout_status, escrow_cents, ${CUSTOMER_NAME},
    short_supply_goods_cents, short_supply_shipping_cents,
    ${VOIDED_BY} AS voided_by, version,
    ${settledCreditSql('s')} AS settled_credit_cents,
    COALESCE(${handedOverSql('source')}, ${TAKEN_AT_TILL},
      (SELECT prior_amount_paid_cents FROM sale_allocation_paid_marks WHERE sale_id = s.id)) AS checkout_paid_cents
  FROM sales s WHERE store_id = ?1 AND deleted_at IS NULL`;

/**
 * Only transactions that have no sale under the same id, so nothing is read from both tables.
 */
const LEGACY_SALES = `SELECT id, created_at, cashier_id, customer_id, payment_method, payment_status, total_cents, metadata,
    ${CUSTOMER_NAME}
  FROM transactions s WHERE store_id = ?1 AND NOT EXISTS (SELECT 1 FROM sales WHERE id = s.id) AND deleted_at IS NULL`;

/**
 * Each pair holds the condition for `sales` first and for old transactions second, the order in
 * which `readSales` unpacks them. The placed range excludes its end, so a sale on the border of
 * two slices is read once. The unary plus keeps SQLite from using an index for that column,
 * leaving the choice to the other term.
 */
const WHEN = {
  placed: ['placed_at >= ?2 AND placed_at < ?3', 'created_at >= ?2 AND created_at < ?3'],
  /** Placed before the window, and paid within it. */
  funded: [
    'store_funds_received_at > placed_at AND store_funds_received_at BETWEEN ?2 AND ?3 AND +placed_at < ?2',
    `${fundedAtSql()} BETWEEN ?2 AND ?3 AND +created_at < ?2`,
  ],
};

/** Placed and paid before the window, and called off within it. */
const CANCELLED = `cancelled_at BETWEEN ?2 AND ?3 AND +placed_at < ?2
  AND NOT COALESCE(+store_funds_received_at BETWEEN ?2 AND ?3, FALSE)`;

async function readSales(read: Read, [ofSale, ofLegacy]: string[], params: string[], pending: PendingKeys) {
  const sales = await read(`${SALES} AND ${ofSale}`, params);
  const legacy = await read(`${LEGACY_SALES} AND ${ofLegacy}`, params);
  return [...sales.map((row) => mapSale(row, pending)), ...legacy.map((row) => mapLegacy(row, pending))];
}

/**
 * A reversal is known by its note alone: the fixed text followed by the id of the row it undoes,
 * on the same transaction. Changing the wording of that note would leave earlier reversals
 * unrecognised.
 */
const IS_REVERSED = `s.transaction_id IS NOT NULL AND EXISTS (SELECT 1 FROM credit_transactions reversal
  WHERE reversal.transaction_id = s.transaction_id AND reversal.deleted_at IS NULL
    AND reversal.notes = '${voidReversalNote('')}' || s.id)`;

const LEDGER = `SELECT s.*, ${CUSTOMER_NAME}, ${IS_REVERSED} AS is_reversed FROM credit_transactions s WHERE store_id = ?1 AND deleted_at IS NULL`;

/** Up to now, whatever the period: a later payment may be the very money that a sale of the period calls received. */
async function readLedger(
  read: Read,
  storeId: string,
  since: string,
  pending: PendingKeys,
): Promise<MoneyInLedgerRow[]> {
  // The second half adds cheques written before `since`, unless they also cleared before it; one
  // not cleared yet is kept. The halves are split at `created_at`, so no row comes twice.
  const rows = await read(
    `${LEDGER} AND type IN (SELECT value FROM json_each(?3)) AND created_at >= ?2
     UNION ALL ${LEDGER} AND type IN ('cheque', 'check') AND created_at < ?2
       AND COALESCE(${jsonKeySql('cheque_details', 'cleared_at')}, ?2) >= ?2
     ORDER BY created_at`,
    [storeId, since, JSON.stringify(MONEY_LEDGER_TYPES)],
  );
  return rows.map((row) => mapLedgerRow(row, pending));
}

async function readShares(read: Read, table: string, ledger: readonly MoneyInLedgerRow[]) {
  // A table name can't be bound as a parameter, so it goes into the text; the callers pass fixed
  // names.
  const sql = `SELECT * FROM ${table} WHERE credit_transaction_id IN (SELECT value FROM json_each(?)) ORDER BY created_at, rowid`;
  return (await read(sql, [JSON.stringify(ledger.map((row) => row.id))])).map(mapAllocation);
}

/** All of the outlet: who voids a sale gives back what somebody else may have counted. */
export const readCashCounts = (
  db: ReadDb,
  storeId: string,
): Promise<{ seller_user_id: string; period_end: string }[]> =>
  db.getAllAsync(
    'SELECT seller_user_id, period_end FROM cash_ups WHERE store_id = ? AND deleted_at IS NULL ORDER BY period_end',
    [storeId],
  );

/** Reads every row that money of these days may come from, and some hours around them. The rules say which day a row counts for. */
export async function readMoneyBooks(
  storeId: string,
  dates: readonly string[],
  { pace, db }: { pace?: () => Promise<void>; db?: ReadDb } = {},
): Promise<MoneyInBooks> {
  const read: Read = db ? (sql, params) => db.getAllAsync(sql, params) : readOutside;
  const pending = await loadPendingKeys(read);
  const today = new Date().toISOString().slice(0, 10);
  // Without dates the window is that of today, by UTC.
  const { startIso, endIso } = paddedUtcWindow(dates[0] ?? today, dates.at(-1) ?? today);
  const fundedLater = await readSales(read, WHEN.funded, [storeId, startIso, endIso], pending);
  // Leaves out sales whose funds arrived in the window, as the query before has read those. The
  // COALESCE there matters for unpaid sales: a null date would otherwise make the whole condition
  // null and drop them.
  const cancelledLater = await read(`${SALES} AND ${CANCELLED}`, [storeId, startIso, endIso]);

  const earlier = [...fundedLater, ...cancelledLater.map((row) => mapSale(row, pending))];
  const sales: MoneyInSale[] = [...earlier];
  // Each slice runs up to the start of the next, and the last up to `endIso`. Three slices give s0
  // to s1, s1 to s2 and s2 to the end, so the padded hours don't overlap.
  const starts = slicesOf(dates).map(([first = today]) => paddedUtcWindow(first, first).startIso);
  for (const [slice, start] of starts.entries()) {
    // Awaited before each slice, which lets the caller spread a long range over time.
    await pace?.();
    for (const sale of await readSales(read, WHEN.placed, [storeId, start, starts[slice + 1] ?? endIso], pending)) {
      sales.push(sale);
    }
  }

  // Payments for an older sale may lie before the window, so the ledger begins with the earliest
  // such sale. The timestamps are compared as text, which needs them all in the same ISO form.
  const since = earlier.reduce((first, { placedAt }) => (placedAt < first ? placedAt : first), startIso);
  const ledger = await readLedger(read, storeId, since, pending);
  const allocations = await readShares(read, 'payment_allocations', ledger);
  const balanceAllocations = await readShares(read, 'payment_balance_allocations', ledger);
  return { sales, ledger, allocations, balanceAllocations };
}
