import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { chequeAffectsBalance, chequeBalanceDelta } from '@/lib/receivables/credit-balance';
import { numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import { refreshSalePaidStateForAllocations } from '@/services/receivables/sale-paid-state';
import { localDataEvents } from '@/stores/local-data-events';

export const CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE = 'The server declined clearance for this cheque attempt.';

/** The cheque as it stood in the refused outbox row. */
export interface ChequeAttempt {
  queuedDetails: unknown;
}

/**
 * The server refused a change of a cheque: its own record of the cheque is taken over, and with it what the cheque does
 * to the customer's balance. False when there is nothing to take over, or when the cheque has been changed here since.
 */
export async function adoptServerChequeLifecycle(
  id: string,
  serverRow: ServerRow | null | undefined,
  attempt?: ChequeAttempt,
): Promise<boolean> {
  const details = readRecord(serverRow?.cheque_details);
  if (!serverRow || !details || (serverRow.id != null && String(serverRow.id) !== id)) return false;
  const adopted = await withDbTransaction(
    (db, tx) => adoptCheque(db, tx, id, { ...serverRow, cheque_details: details }, attempt),
    `adoptServerChequeAfterRejectedCancel:${id}`,
  );
  if (!adopted) return false;
  localDataEvents.emit({
    source: 'background-sync',
    reason: attempt ? 'cheque-attempt-reconciled' : 'cheque-cancel-rejected',
    tables: attempt ? ATTEMPT_TABLES : ATTEMPT_TABLES.slice(0, 2),
  });
  return true;
}

export const adoptServerChequeAfterRejectedCancel = (id: string, serverRow: ServerRow | null | undefined) =>
  adoptServerChequeLifecycle(id, serverRow);

const ATTEMPT_TABLES = [
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'sales',
  'transactions',
];

async function adoptCheque(
  db: LocalDb,
  tx: QueueToken,
  id: string,
  server: ServerRow,
  attempt: ChequeAttempt | undefined,
): Promise<boolean> {
  const stored = await db.getFirstAsync<CreditTransactionRow>('SELECT * FROM credit_transactions WHERE id = ?', [id]);
  if (stored?.type !== 'cheque' || isOfSomebodyElse(stored, server)) return false;
  if (attempt && textOf(stored.cheque_details) !== textOf(attempt.queuedDetails)) return false;

  const next = {
    type: 'cheque',
    amount_cents: numberOr(server.amount_cents, numberOr(stored.amount_cents, 0)),
    cheque_details: JSON.stringify(server.cheque_details),
  };
  if (next.cheque_details === stored.cheque_details && next.amount_cents === stored.amount_cents) return false;
  const now = nowIso();
  const { changes } = await db.runAsync(
    `UPDATE credit_transactions SET cheque_details = ?, amount_cents = ?, updated_at = ?
     WHERE id = ? AND deleted_at IS NULL AND cheque_details IS ?`,
    [next.cheque_details, next.amount_cents, now, id, stored.cheque_details],
  );
  if (changes === 0) return false;

  const moved = chequeBalanceDelta(stored, next);
  if (moved !== 0 && stored.customer_id) {
    await db.runAsync(
      'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ? WHERE id = ?',
      [moved, now, stored.customer_id],
    );
  }
  const isClearanceRefused =
    attempt && chequeAffectsBalance(stored.cheque_details) && !chequeAffectsBalance(next.cheque_details);
  if (isClearanceRefused) {
    await refreshSalePaidStateForAllocations(stored.store_id ?? '', await setSharesAside(db, id, now), { tx });
  }
  return true;
}

function isOfSomebodyElse(stored: CreditTransactionRow, server: ServerRow): boolean {
  const outlet = server.tenant_id ?? server.store_id;
  return (
    (server.customer_id != null && server.customer_id !== stored.customer_id) ||
    (outlet != null && outlet !== stored.store_id)
  );
}

/** One form for details that were stored, queued or parsed. */
const textOf = (details: unknown): string => JSON.stringify(readRecord(details));

/** What the cheque paid is owed again. Only here: the server never took these shares as paid. Gives their sales. */
async function setSharesAside(db: LocalDb, id: string, now: string): Promise<string[]> {
  const shares = await db.getAllAsync<{ sale_id: string }>(
    "SELECT sale_id FROM payment_allocations WHERE credit_transaction_id = ? AND status = 'applied' AND deleted_at IS NULL",
    [id],
  );
  for (const table of ['payment_allocations', 'payment_balance_allocations']) {
    await db.runAsync(
      `UPDATE ${table} SET status = 'reversed', updated_at = ?,
         server_note = CASE WHEN COALESCE(server_note, '') = '' THEN ? ELSE server_note || char(10) || ? END
       WHERE credit_transaction_id = ? AND status = 'applied' AND deleted_at IS NULL`,
      [now, CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE, CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE, id],
    );
  }
  return shares.map(({ sale_id }) => sale_id);
}
