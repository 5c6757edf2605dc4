import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { clearCreditReloadOwed, markCreditReloadOwed, readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { refreshSalePaidStateForAllocations } from '@/services/receivables/sale-paid-state';
import { readOpenCustomerCreditIds } from '@/services/sync/local-store/customers';
import { applyServerCreditSnapshot } from '@/services/sync/local-store/server-snapshots';
import type { BootstrapPayload } from '@/services/sync/store/bootstrap-payload';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { localDataEvents } from '@/stores/local-data-events';

const ATTEMPTS = 3;

/** Each with the columns that tell that a row was written. */
const CREDIT_TABLES = {
  customers: 'credit_balance_cents, total_purchases_cents',
  credit_transactions: 'amount_cents, cheque_details',
  payment_allocations: 'amount_cents, status',
  payment_balance_allocations: 'amount_cents, status',
  use_credit_allocations: 'amount_cents, status',
};

/**
 * Loads the outlet's customer accounts anew from the server: balances, their ledger, and how payments are split. An
 * account with unsent work is ahead of the server's, so the reload then stays owed until that work has gone.
 */
export async function refreshCreditFromServer(storeId: string): Promise<void> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const before = await withDbTransaction((db) => beginReload(db, storeId), `creditReload:${storeId}:before`);
    if (!before) return;
    if (!(await takeServersAccounts(storeId, await getBootstrapData(storeId), before))) continue;
    const tables = [...Object.keys(CREDIT_TABLES), 'sales'];
    localDataEvents.emit({ source: 'background-sync', reason: 'credit-reload', tables });
    return;
  }
  throw new Error('The customer accounts kept changing while they were loaded.');
}

interface Before {
  accounts: string;
  owed: string | null;
}

/** Null while unsent work stands in the way. */
async function beginReload(db: LocalDb, storeId: string): Promise<Before | null> {
  if (!(await readCreditReloadOwed(db, storeId))) await markCreditReloadOwed(db, storeId);
  if (await hasUnsentWork(db, storeId)) return null;
  return { accounts: await readAccounts(db, storeId), owed: await readCreditReloadOwed(db, storeId) };
}

/**
 * False, with nothing written, when an account changed during the download: what was pulled or recorded meanwhile may be
 * newer than the snapshot, and no pull brings it a second time.
 */
function takeServersAccounts(storeId: string, snapshot: BootstrapPayload, before: Before): Promise<boolean> {
  const credits = snapshot.missingLists.includes('credit_transactions') ? null : snapshot.credit_transactions;
  const allocations = {
    paymentAllocations: snapshot.payment_allocations,
    paymentBalanceAllocations: snapshot.payment_balance_allocations,
    useCreditAllocations: snapshot.use_credit_allocations,
  };
  const skipIfPending = async (db: LocalDb) =>
    (await hasUnsentWork(db, storeId)) || (await readAccounts(db, storeId)) !== before.accounts;

  return withDbTransaction(async (db, tx) => {
    const paidBefore = await readSharesBySale(db, storeId);
    const { customers } = snapshot;
    const taken = await applyServerCreditSnapshot(storeId, customers, credits, allocations, { skipIfPending, tx });
    if (taken < customers.length) return false;
    const changed = [...(await readSharesBySale(db, storeId))].filter(([id, cents]) => cents !== paidBefore.get(id));
    const saleIds = changed.map(([id]) => id);
    await refreshSalePaidStateForAllocations(storeId, saleIds, { tx });
    await clearCreditReloadOwed(db, storeId, before.owed);
    return true;
  }, `creditReload:${storeId}`);
}

/** Another outlet's may wait for as long as this one is open. */
async function hasUnsentWork(db: LocalDb, storeId: string): Promise<boolean> {
  const { movedIds, sharedIds } = await readOpenCustomerCreditIds(db);
  const unsentIds = new Set([...movedIds, ...sharedIds]);
  const elsewhere = await db.getAllAsync(
    'SELECT id FROM customers WHERE id IN (SELECT value FROM json_each(?)) AND +store_id <> ?',
    [JSON.stringify([...unsentIds]), storeId],
  );
  return unsentIds.size > elsewhere.length;
}

/** A text that is another once a row was written. */
async function readAccounts(db: LocalDb, storeId: string): Promise<string> {
  const states = Object.entries(CREDIT_TABLES).map(
    ([table, columns]) =>
      `(SELECT json_group_array(json_array(id, ${columns}, updated_at, deleted_at)) FROM ${table} WHERE store_id = ?1)`,
  );
  const row = await db.getFirstAsync<{ state: string }>(`SELECT ${states.join(' || ')} AS state`, [storeId]);
  return row?.state ?? '';
}

/** What its shares pay of each sale that has any. */
async function readSharesBySale(db: LocalDb, storeId: string): Promise<Map<string, number>> {
  const sharesIn = (table: string) =>
    `SELECT sale_id, amount_cents * (status = 'applied' AND deleted_at IS NULL) AS cents FROM ${table} WHERE store_id = ?1`;
  const rows = await db.getAllAsync<{ sale_id: string; cents: number }>(
    `SELECT sale_id, TOTAL(cents) AS cents
     FROM (${sharesIn('payment_allocations')} UNION ALL ${sharesIn('use_credit_allocations')}) GROUP BY sale_id`,
    [storeId],
  );
  return new Map(rows.map(({ sale_id, cents }) => [sale_id, cents]));
}
