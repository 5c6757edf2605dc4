/*
 * Takes over the server's record of a cheque after a change to it was refused. The row handed in
 * is checked first, then one database transaction overwrites the stored details and amount, moves
 * the customer's balance by the difference and, where a clearance was refused, reverses what the
 * cheque had paid. Each check that fails returns false with nothing written. The change event goes
 * out after the transaction has returned, so listeners read the finished state.
 */
import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE } from '@/lib/receivables/cheque-details';
import { chequeAffectsBalance, chequeBalanceDelta } from '@/lib/receivables/credit-balance';
import { numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import { joinAsWrite, OPEN_ROW_SQL } from '@/services/local-write';
import { moveBalance } from '@/services/receivables/ledger';
import { setAllocationsStatusForCreditTransaction } from '@/services/receivables/shares/write';
import { localDataEvents } from '@/stores/local-data-events';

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
  // A server row without an id is accepted; one with another id is not.
  if (!serverRow || !details || (serverRow.id != null && String(serverRow.id) !== id)) return false;
  // The parsed details replace the raw ones, because adoptCheque stringifies them: details that
  // came as JSON text would otherwise be encoded twice.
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

/**
 * Without an attempt, the stored details aren't compared with queued ones and no allocations are
 * reversed.
 */
export const adoptServerChequeAfterRejectedCancel = (id: string, serverRow: ServerRow | null | undefined) =>
  adoptServerChequeLifecycle(id, serverRow);

/**
 * The order matters: the first two tables are announced for every adoption, the rest when there
 * was an attempt.
 */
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

  // An amount the server leaves out keeps the stored one: with 5000 stored and none sent, 5000
  // stays.
  const next = {
    type: 'cheque',
    amount_cents: numberOr(server.amount_cents, numberOr(stored.amount_cents, 0)),
    cheque_details: JSON.stringify(server.cheque_details),
  };
  if (next.cheque_details === stored.cheque_details && next.amount_cents === stored.amount_cents) return false;
  const now = nowIso();
  // The details read above are matched again, so a row that has changed or been deleted is left
  // alone. IS also matches null details, where = would match nothing.
  const { changes } = await db.runAsync(
    `UPDATE credit_transactions SET cheque_details = ?, amount_cents = ?, updated_at = ?
     WHERE id = ? AND deleted_at IS NULL AND cheque_details IS ?`,
    [next.cheque_details, next.amount_cents, now, id, stored.cheque_details],
  );
  if (changes === 0) return false;

  // The difference is taken from the row as read before the update, and is applied after the
  // update is known to have hit.
  await moveBalance(db, stored.customer_id, chequeBalanceDelta(stored, next), now);
  // The cheque counted towards the balance here, but by the server's details it doesn't.
  const isClearanceRefused =
    attempt && chequeAffectsBalance(stored.cheque_details) && !chequeAffectsBalance(next.cheque_details);
  if (isClearanceRefused) await setSharesAside(db, tx, stored);
  return true;
}

/**
 * A field that the server leaves out is no evidence against the row. tenant_id wins over store_id
 * when both are sent.
 */
function isOfSomebodyElse(stored: CreditTransactionRow, server: ServerRow): boolean {
  const outlet = server.tenant_id ?? server.store_id;
  return (
    (server.customer_id != null && server.customer_id !== stored.customer_id) ||
    (outlet != null && outlet !== stored.store_id)
  );
}

/** One form for details that were stored, queued or parsed. */
const textOf = (details: unknown): string => JSON.stringify(readRecord(details));

/** What the cheque paid is owed again. The server never took these shares as paid, and must not get them now. */
async function setSharesAside(db: LocalDb, tx: QueueToken, { id, store_id }: CreditTransactionRow): Promise<void> {
  await setAllocationsStatusForCreditTransaction(joinAsWrite(db, tx), id, 'reversed', store_id ?? '', {
    onlyFromStatus: 'applied',
    note: CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE,
    localOnly: true,
  });
  // Queued writes that would still report these shares as applied are removed. Table names can't
  // be bound as parameters, so they come from this fixed list, and they double as the entity type.
  for (const table of ['payment_allocations', 'payment_balance_allocations']) {
    await db.runAsync(
      `DELETE FROM sync_queue WHERE entity_type = ? AND ${OPEN_ROW_SQL}
         AND entity_id IN (SELECT id FROM ${table} WHERE credit_transaction_id = ?)
         AND json_extract(payload, '$.status') = 'applied'`,
      [table, id],
    );
  }
}
