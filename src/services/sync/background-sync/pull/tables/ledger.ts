import { mapRows } from '@/db/mapped-row';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import type { CustomerRow } from '@/db/schema/rows';
import { writeRows } from '@/db/write-rows';
import { chequeBalanceDelta, type LedgerAmount } from '@/lib/receivables/credit-balance';
import { resolveCreditTransactionScope } from '@/lib/receivables/credit-scope';
import { parseQueueTimestampMs as timeMs } from '@/lib/sync/review/membership-loss';
import { filledText } from '@/lib/values/server-row';
import { existingIds } from '@/services/local-write/unsent-work';
import {
  upsertPaymentAllocationRows,
  upsertPaymentBalanceAllocationRows,
  upsertUseCreditAllocationRows,
} from '@/services/sync/sync-apply/payment-allocations';
import { readUnsentIndex } from '@/services/sync/sync-apply/unsent-index';
import type { RowChange, Run, TableRule } from '../row-change';
import { rowWithTimes, storedAsSent, writeMapped, writtenBy } from './rule';

// A customer's ledger, and how its payments are split.

const CREDIT_TRANSACTIONS = mapRows('credit_transactions', {
  filledColumns: ['visit_id', 'cheque_details'],
  skipOnUpdate: ['store_id', 'created_at'],
});

const creditTransactions: TableRule = {
  ...storedAsSent('credit_transactions'),
  async write(run, changes) {
    const customers = await readCustomers(run, changes);
    const placed = await placeInOutlets(run, changes, customers);
    await moveBalances(run, placed, customers);
    await writeMapped(run, CREDIT_TRANSACTIONS, placed);
  },
};

type LedgerCustomer = Pick<CustomerRow, 'id' | 'store_id' | 'updated_at'>;

type Customers = ReadonlyMap<unknown, LedgerCustomer>;

async function readCustomers({ db }: Run, changes: readonly RowChange[]): Promise<Customers> {
  const rows = await db.getAllAsync<LedgerCustomer>(
    'SELECT id, store_id, updated_at FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(changes.map(({ row }) => row.customer_id))],
  );
  return new Map(rows.map((customer) => [customer.id, customer]));
}

/** Gives the rows with their outlet. One whose outlet can't be settled fails, and waits among the dead letters. */
async function placeInOutlets(run: Run, changes: readonly RowChange[], customers: Customers): Promise<RowChange[]> {
  const scopes = changes.map(({ row }) =>
    resolveCreditTransactionScope({
      store_id: row.store_id,
      tenant_id: row.tenant_id,
      contextStoreId: run.storeId,
      customer: { store_id: customers.get(row.customer_id)?.store_id },
    }),
  );
  const named = scopes.flatMap((scope) => (scope.ok ? [scope.storeId] : []));
  const outletsHere = await existingIds(run.db, 'stores', new Set(named));
  return changes.flatMap((change, index) => {
    const scope = scopes[index];
    if (scope?.ok && outletsHere.has(scope.storeId)) {
      return [{ ...change, row: { ...rowWithTimes(change), store_id: scope.storeId } }];
    }
    const error = scope?.ok
      ? `[INVALID_CREDIT_SCOPE] Credit transaction references an outlet that is not present locally: ${scope.storeId}`
      : `[${scope?.error.code}] ${scope?.error.message}`;
    run.outcomes.set(change, { error });
    return [];
  });
}

/**
 * Adds what the rows do to the balances that lack them, going by the rows as they stand before they are written. The
 * customer's time stays that of the server's copy: by it the next row is known to be missing there.
 */
async function moveBalances(run: Run, changes: readonly RowChange[], customers: Customers): Promise<void> {
  const stored = await run.db.getAllAsync<LedgerAmount & { id: string }>(
    `SELECT id, type, amount_cents, cheque_details FROM credit_transactions
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(changes.map(({ id }) => id))],
  );
  const known = new Map<string | null, LedgerAmount>(stored.map((row) => [row.id, row]));
  const lacksRow = await findBalancesBehind(run, customers);
  const moves = changes.flatMap((change) => {
    const cents = chequeBalanceDelta(known.get(change.id), change.row);
    known.set(change.id, change.row);
    return cents !== 0 && lacksRow(change) ? [{ cents, row: change.row }] : [];
  });
  await writeRows(
    run.db,
    'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ? WHERE id = ?',
    moves,
    ({ cents, row }) => [cents, String(row.customer_id)],
  );
}

/**
 * The server's balance of a customer holds all ledger rows that the server had when it sent it: to add them again would
 * count them twice. Only a balance that didn't come with them, or was kept for unsent money, still lacks a row.
 */
async function findBalancesBehind(run: Run, customers: Customers): Promise<(change: RowChange) => boolean> {
  const { customerIds: withUnsentMoney } = await run.openCredit();
  const onPage = new Set(
    run.changes
      .filter(({ table, row }) => table === 'customers' && row.credit_balance_cents != null)
      .flatMap((change) => (run.unsent.has(change, 'customers') ? [] : change.id)),
  );
  await noteEditsInReview(run, customers, withUnsentMoney);
  return ({ row, serverTime }) => {
    const id = filledText(row.customer_id);
    if (!id || withUnsentMoney.has(id)) return id !== null;
    if (onPage.has(id)) return false;
    const rowMs = timeMs(serverTime ?? row.updated_at ?? row.created_at);
    const balanceMs = timeMs(customers.get(id)?.updated_at);
    return rowMs === null || balanceMs === null || balanceMs < rowMs;
  };
}

/**
 * An edit that waits for a person's choice keeps the server's copy away, and gives the customer its own time. That says
 * little about which rows the balance lacks, so the accounts are loaded anew as well.
 */
async function noteEditsInReview(
  { db, storeId }: Run,
  customers: Customers,
  withUnsentMoney: ReadonlySet<string>,
): Promise<void> {
  const rows = [...customers.values()].map((customer) => ({ id: customer.id, storeId: customer.store_id }));
  const unsent = await readUnsentIndex(db, rows);
  const isInReview = rows.some((row) => !withUnsentMoney.has(row.id) && unsent.has(row, 'customers'));
  if (isInReview && storeId) await markCreditReloadOwed(db, storeId);
}

export const LEDGER_TABLES: Readonly<Record<string, TableRule>> = {
  credit_transactions: creditTransactions,
  payment_allocations: writtenBy('payment_allocations', upsertPaymentAllocationRows),
  payment_balance_allocations: writtenBy('payment_balance_allocations', upsertPaymentBalanceAllocationRows),
  use_credit_allocations: writtenBy('use_credit_allocations', upsertUseCreditAllocationRows),
};
