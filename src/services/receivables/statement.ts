/*
 * Gathers what a customer's statement is built from. The caller passes in the sales. Their ids
 * decide which returns are read and, with the ids of the ledger rows and returns, which waiting
 * uploads count. The local part comes from the device's database alone. Refunds from the server
 * are fetched by a separate call and merged into those sources afterwards, so being offline costs
 * the statement no more than the refunds that haven't arrived here.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { returnedSaleIdSql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import { chunkList } from '@/db/sql-helpers';
import { saysNothing } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import type {
  CustomerStatementSources,
  PaymentSplitPart,
  StatementLedgerRow,
  StatementReturn,
  StatementSale,
} from '@/lib/receivables/statement';
import { lastSuccessfulSyncAtKeyForStore } from '@/lib/sync/cycle/status-keys';
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { OPEN_ROW_SQL } from '@/services/local-write';
import { listCustomerDebtLines } from './debt-lines';
import { listUseCreditHistoryGroups } from './shares/store-credit';

/** More ids would make the address too long for a server. */
const REFUND_BATCH = 100;

export interface StatementRequest {
  storeId: string;
  customerId: string;
  restricted: boolean;
  sales: readonly StatementSale[];
  cancelledSaleIds: ReadonlySet<string>;
}

/** What this device knows, in the same few statements however long the history is. */
export async function loadCustomerStatementSources(request: StatementRequest): Promise<CustomerStatementSources> {
  const { storeId, customerId, restricted, sales, cancelledSaleIds } = request;
  const creditUses = await listUseCreditHistoryGroups(customerId, storeId);
  const { unfinishedCents, unsuppliedCents } = await listCustomerDebtLines(storeId, customerId);
  return withLocalDb(async (db) => {
    const { ledger, savedBalanceCents } = await readAccount(db, customerId);
    const saleIds = sales.map(({ id }) => id);
    const returns = await readReturns(db, saleIds);
    // Whatever moves money on the statement counts as unsent while it waits: the sales, their
    // returns and the ledger rows, which is why the first two reads must come before this.
    const moneyIds = [...saleIds, ...[...ledger, ...returns].map(({ id }) => id)];
    return {
      restricted,
      sales,
      cancelledSaleIds,
      creditUses,
      ledger,
      savedBalanceCents,
      unfinishedCents,
      unsuppliedCents,
      returns,
      paymentSplits: await readSplits(db, customerId),
      pendingUploadCount: await countUnsent(db, moneyIds),
      lastSyncedAt: await readLastSync(db, storeId),
    };
  });
}

/** In one statement: a payment written between two would look like a difference. */
async function readAccount(db: ReadDb, customerId: string) {
  // The customer leads the join, so one without ledger rows still gives a single row, with the
  // saved balance and a null id. The deleted_at test stands in the ON part for the same reason: in
  // WHERE it would work on the joined rows.
  const rows = await db.getAllAsync<StatementLedgerRow & { saved: number | null }>(
    `SELECT c.credit_balance_cents AS saved, l.id, l.store_id, l.transaction_id, l.type, l.notes, l.amount_cents,
       l.cheque_details, l.recorded_by, l.visit_id, l.created_at
     FROM customers c LEFT JOIN credit_transactions l ON l.customer_id = c.id AND l.deleted_at IS NULL
     WHERE c.id = ? ORDER BY l.created_at, l.id`,
    [customerId],
  );
  // Drops that null-id row from the ledger. Each row repeats the balance, so the first is enough;
  // an unknown customer gives no rows, hence an empty ledger and 0.
  return { ledger: rows.filter(({ id }) => id), savedBalanceCents: rows[0]?.saved ?? 0 };
}

/**
 * The ids go in as one JSON parameter, so their number never meets SQLite's limit on bound
 * variables, and an empty list simply matches nothing.
 */
const readReturns = (db: ReadDb, saleIds: readonly string[]) =>
  db.getAllAsync<StatementReturn>(
    `SELECT back.id, ${returnedSaleIdSql('back')} AS sale_id, back.total_cents, back.metadata, back.created_at
     FROM ${returnsTableSql('back')}
     WHERE ${standingReturnSql('back')} AND ${returnedSaleIdSql('back')} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(saleIds)],
  );

async function readSplits(db: ReadDb, customerId: string): Promise<Map<string, PaymentSplitPart[]>> {
  // CROSS JOIN makes SQLite read the customer's ledger rows first and look up the shares of each.
  // ?1 is numbered because both halves of the union use the one bound customer id.
  const from = (table: string, saleId: string) =>
    `SELECT l.id AS paymentId, ${saleId} AS saleId, a.amount_cents AS amountCents, a.status,
       a.server_note AS serverNote, a.created_at
     FROM credit_transactions l CROSS JOIN ${table} a ON a.credit_transaction_id = l.id
     WHERE l.customer_id = ?1 AND a.deleted_at IS NULL`;
  // A union is sorted by its result columns: the sixth is created_at, so the shares of both tables
  // end up in one order of time, which groupBy then sees.
  const shares = await db.getAllAsync<Omit<PaymentSplitPart, 'earlierBalance'> & { paymentId: string }>(
    `${from('payment_allocations', 'a.sale_id')} UNION ALL ${from('payment_balance_allocations', 'NULL')} ORDER BY 6`,
    [customerId],
  );
  // The second table has no sale to name and selects NULL, and that null is what marks a share as
  // paid on the earlier balance.
  const parts = shares.map((share) => ({ ...share, earlierBalance: !share.saleId }));
  return groupBy(parts, (part) => part.paymentId);
}

/** Sales and returns wait under "outlet:sale", ledger rows under their own id. */
const RECORD_ID_SQL = "substr(entity_id, instr(entity_id, ':') + 1)";

/**
 * Counts records, not queue rows: a sale with two open entries is one. An id without a colon stays
 * whole, since instr gives 0 and substr then starts at 1.
 */
async function countUnsent(db: ReadDb, ids: readonly string[]): Promise<number> {
  const row = await db.getFirstAsync<{ count: number }>(
    `SELECT COUNT(DISTINCT ${RECORD_ID_SQL}) AS count FROM sync_queue
     WHERE ${OPEN_ROW_SQL} AND ${RECORD_ID_SQL} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
  return row?.count ?? 0;
}

async function readLastSync(db: ReadDb, storeId: string): Promise<string | null> {
  const stored = (await readAppState(db, lastSuccessfulSyncAtKeyForStore(storeId))) ?? '';
  // The stored text may be milliseconds or a date. "1700000000000" is taken as a number and gives
  // 2023-11-14T22:13:20.000Z; an ISO text is NaN as a number and goes to Date.parse. Nothing
  // stored gives 0, then NaN, and so null.
  const time = Number(stored) || Date.parse(stored);
  return time ? new Date(time).toISOString() : null;
}

const isReturn = (row: unknown): row is StatementReturn =>
  isRecord(row) &&
  typeof row.total_cents === 'number' &&
  [row.id, row.sale_id, row.created_at].every((text) => typeof text === 'string');

/** None where the server can't be asked: the statement then stands on what the device has. */
export async function fetchStatementRefunds(
  { storeId, customerId }: Pick<StatementRequest, 'storeId' | 'customerId'>,
  saleIds: readonly string[],
  signal?: AbortSignal,
): Promise<StatementReturn[]> {
  const path = `/stores/${encodeURIComponent(storeId)}/customers/${encodeURIComponent(customerId)}/statement-refunds`;
  const refunds: StatementReturn[] = [];
  for (const ids of chunkList(saleIds, REFUND_BATCH)) {
    // Asked anew before each batch, as the connection may go in between. What earlier batches
    // brought is kept.
    if (signal?.aborted || !(await isOnline())) break;
    try {
      // 250 sales make three requests, of 100, 100 and 50 ids.
      const answer = await apiClient.get(`${path}?ids=${encodeURIComponent(ids.join(','))}`, undefined, { signal });
      if (isRecord(answer) && Array.isArray(answer.data)) refunds.push(...answer.data.filter(isReturn));
    } catch (error) {
      // An abort during a request is thrown on, and so is an error that saysNothing turns down.
      // Any other error ends the loop with the refunds fetched so far.
      if (signal?.aborted || !saysNothing(error)) throw error;
      break;
    }
  }
  // One that is here is known, also where it was called off and counts no more.
  const here = await withLocalDb((db) =>
    db.getAllAsync<{ id: string }>('SELECT id FROM transactions WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(refunds.map(({ id }) => id)),
    ]),
  );
  return refunds.filter(({ id }) => !here.some((known) => known.id === id));
}

/** Adds the returns that haven't reached this device. */
export function withServerRefunds(sources: CustomerStatementSources, refunds: readonly StatementReturn[]) {
  // The sources may have been read at another moment than the check in fetchStatementRefunds, so
  // ids are compared once more; a return listed twice would count twice.
  const known = new Set(sources.returns.map(({ id }) => id));
  const further = refunds.filter(({ id }) => !known.has(id));
  // With nothing to add, the same object goes back, so a comparison by identity sees no change.
  return further.length > 0 ? { ...sources, returns: [...sources.returns, ...further] } : sources;
}
