import type { LocalDb, ReadDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { sqlOutboxStillSending, sqlUnresolvedMoneyVersionConflict } from '@/db/outbox-sql';
import type { SyncQueueRow } from '@/db/schema/rows';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { resolveCreditTransactionScope } from '@/lib/receivables/credit-scope';
import { kindsThat } from '@/lib/sync/outbox/kinds';
import { GATE_B_WAITING_REASON } from '@/lib/sync/push/gate-b';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { bareId, existingIds, readUnsentRows } from '@/services/local-write/unsent-work';
import { replaceRows } from './replace-rows';

const BALANCE_TYPES = kindsThat(({ about }) => about === 'customer' || about === 'account');

export interface OpenCustomerCredit {
  /** Not those of whom only what a payment pays is unsent: it moves no money, so the server's balance holds. */
  customerIds: ReadonlySet<string>;
  creditIds: ReadonlySet<string>;
  /** Without those of whom only an edit is unsent, which waits for its author and moves no money either. */
  movedIds: ReadonlySet<string>;
  /** Of whose ledger what a payment pays holds a row. */
  sharedIds: ReadonlySet<string>;
}

/**
 * Customers and ledger rows that unsent money speaks of. Their local balance is ahead of the server's, and a payment
 * not sent yet protects both the customer and the ledger row it belongs to.
 */
export async function readOpenCustomerCreditIds(db: ReadDb): Promise<OpenCustomerCredit> {
  const changes = await db.getAllAsync<
    Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'payload' | 'retry_policy_reason'>
  >(
    `SELECT entity_type, entity_id, payload, retry_policy_reason FROM sync_queue
     WHERE entity_type IN (${sqliteInPlaceholders(BALANCE_TYPES.length)})
       AND (${sqlOutboxStillSending()} OR ${sqlUnresolvedMoneyVersionConflict()})`,
    BALANCE_TYPES,
  );
  const customerIds = new Set<string>();
  const creditIds = new Set<string>();
  const movedIds = new Set<string>();
  const sharedIds = new Set<string>();
  const note = (ids: Set<string>, value: unknown) => {
    const id = bareId(value);
    if (id) ids.add(id);
  };
  for (const change of changes) {
    if (change.entity_type === 'customers') {
      note(customerIds, change.entity_id);
      if (change.retry_policy_reason !== GATE_B_WAITING_REASON) note(movedIds, change.entity_id);
    }
    if (change.entity_type === 'credit_transactions') note(creditIds, change.entity_id);
    const payload = readRecord(change.payload);
    const isShare = change.entity_type.endsWith('_allocations');
    for (const ids of isShare ? [sharedIds] : [customerIds, movedIds]) note(ids, payload?.customer_id);
    note(creditIds, payload?.credit_transaction_id);
  }
  return { customerIds, creditIds, movedIds, sharedIds };
}

/** Such accounts are ahead of the server's. Another outlet's may wait for as long as this one is open. */
export async function hasUnsentAccountWork(db: ReadDb, storeId: string): Promise<boolean> {
  const { movedIds, sharedIds } = await readOpenCustomerCreditIds(db);
  const unsentIds = new Set([...movedIds, ...sharedIds]);
  const elsewhere = await db.getAllAsync(
    'SELECT id FROM customers WHERE id IN (SELECT value FROM json_each(?)) AND +store_id <> ?',
    [JSON.stringify([...unsentIds]), storeId],
  );
  return unsentIds.size > elsewhere.length;
}

/** A later edit takes the place of one that waits for a person's choice, so it has to begin with that one's words. */
async function readEditsInReview(db: LocalDb): Promise<string[]> {
  const rows = await db.getAllAsync<{ entity_id: string }>(
    `SELECT entity_id FROM sync_queue
     WHERE entity_type = 'customers' AND sync_status = 'failed' AND retry_policy_reason = 'needs_review'`,
  );
  return rows.flatMap((row) => bareId(row.entity_id) ?? []);
}

const CUSTOMERS = mapRows('customers', {
  aliases: { store_id: ['tenant_id'] },
  defaults: {
    total_purchases_cents: 0,
    credit_balance_cents: 0,
    total_visits: 0,
    is_default: 0,
    is_active: 1,
  },
});

export async function replaceCustomers(
  db: LocalDb,
  storeId: string,
  customers: readonly ServerRow[],
  now: string,
): Promise<void> {
  const { customerIds, movedIds } = await readOpenCustomerCreditIds(db);
  const ahead = new Set([...customerIds, ...(await readEditsInReview(db))]);
  // One whom the server leaves out was deleted. Their payments still count, and would go with them.
  const named = JSON.stringify(customers.map(({ id }) => id));
  const missing = `store_id = ? AND id NOT IN (SELECT value FROM json_each(?))
    AND id IN (SELECT customer_id FROM credit_transactions WHERE store_id = ?)`;
  const left = await db.getAllAsync<{ id: string }>(`SELECT id FROM customers WHERE ${missing}`, [
    storeId,
    named,
    storeId,
  ]);
  // Nor was one deleted whom only this device has, whatever keeps their upload.
  const unsent = await readUnsentRows(db, 'customers');
  const leftIds = left.map(({ id }) => id).filter((id) => !ahead.has(id) && !unsent.ids.has(id));
  await db.runRowsAsync(
    'UPDATE customers SET deleted_at = COALESCE(deleted_at, ?) WHERE id = ?',
    leftIds.map((id) => [now, id]),
  );
  const scope = {
    table: 'customers',
    // Of version 0 are those whom somebody chose to leave only on this device.
    where: 'store_id = ? AND version IS NOT 0 AND id NOT IN (SELECT value FROM json_each(?))',
    params: [storeId, JSON.stringify(leftIds)],
    ahead,
  };
  await replaceRows(db, scope, customers, (rows) =>
    applyMappedRows(db, CUSTOMERS, rows, now, (customer) => ({
      ...customer,
      store_id: customer.store_id ?? customer.tenant_id ?? storeId,
    })),
  );
  // Of some only the words are ahead. These may wait for days, and the ledger that comes with the balance is replaced.
  const behind = customers.filter(({ id }) => ahead.has(String(id)) && !movedIds.has(String(id)));
  await db.runRowsAsync(
    'UPDATE customers SET credit_balance_cents = ?, updated_at = ? WHERE id = ?',
    behind.map((customer) => [
      Number(customer.credit_balance_cents) || 0,
      filledText(customer.updated_at) ?? now,
      String(customer.id),
    ]),
  );
}

const CREDIT_TRANSACTIONS = mapRows('credit_transactions', {
  filledColumns: ['type'],
  defaults: { amount_cents: 0, type: 'payment', updated_at: (row, now) => filledText(row.created_at) ?? now },
});

export async function replaceCreditTransactions(
  db: LocalDb,
  storeId: string,
  credits: readonly ServerRow[],
  now: string,
): Promise<void> {
  const { creditIds: ahead } = await readOpenCustomerCreditIds(db);
  const customers = await existingIds(db, 'customers', textsOf(credits, 'customer_id'));
  const isOutletHere = (await existingIds(db, 'stores', [storeId])).has(storeId);

  const rows = credits.flatMap((credit) => {
    const id = filledText(credit.id);
    const customerId = filledText(credit.customer_id);
    if (!id || !customerId || !customers.has(customerId)) return [];
    const scope = resolveCreditTransactionScope({
      store_id: credit.store_id,
      tenant_id: credit.tenant_id,
      contextStoreId: storeId,
      customer: { store_id: storeId },
    });
    if (!scope.ok || !isOutletHere) {
      const reason = scope.ok ? `the outlet isn't on this device: ${scope.storeId}` : scope.error;
      console.warn('[LocalStoreService] Skipping credit row with invalid scope', id, reason);
      return [];
    }
    // Its sale may come later, and nobody would tell once more which it was.
    return [{ ...credit, store_id: scope.storeId }];
  });
  const scope = { table: 'credit_transactions', where: 'store_id = ?', params: [storeId], ahead };
  await replaceRows(db, scope, rows, (free) => applyMappedRows(db, CREDIT_TRANSACTIONS, free, now));
}

function textsOf(rows: readonly ServerRow[], column: string): Set<string> {
  return new Set(rows.flatMap((row) => filledText(row[column]) ?? []));
}
