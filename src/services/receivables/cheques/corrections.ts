import { updateOneRow } from '@/db/one-row';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import {
  applyChequeCancel,
  CHEQUE_REASON_REQUIRED_MESSAGE,
  type ChequeActor,
  type ChequeDetails,
  chequeStatus,
  DUPLICATE_CHEQUE_MESSAGE,
  signedBy,
} from '@/lib/receivables/cheque-details';
import {
  applyChequeDetailEdit,
  type ChequeDetailInput,
  chequeDetailInputOf,
  chequeFaceCents,
  signedChequeLedgerAmount,
  validateChequeDetailEditInput,
  withChequeDetailsSnapshot,
} from '@/lib/receivables/cheque-edit';
import { chequeDetailEditDisabledReason, normalizeChequeCancelReason } from '@/lib/receivables/cheque-rights';
import { type Changes, laidOver } from '@/lib/values/changes';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { applyChequeAllocationStatus } from './clearance';
import { assertChequeIsNew } from './identity';
import { readCheque, saveCheque } from './stored-cheque';

// Mending, cancelling and removing a cheque. None of those that allow it counts in the balance.

export function updateChequeDetails(
  id: string,
  changes: Changes<ChequeDetailInput>,
  actor: ChequeActor & { role?: string | null },
): Promise<CreditTransactionRow> {
  const change = { reason: 'cheque-detail-edit', tables: [], label: `updateChequeDetails:${id}` };
  return writeLocally(change, async (write) => {
    if (!actor.userId?.trim()) throw new Error('You must be signed in to edit this cheque.');
    const { row, details } = await readCheque(write.db, id);
    const checked = validateChequeDetailEditInput(laidOver(chequeDetailInputOf(details, row.amount_cents), changes));
    if (!checked.ok) throw new Error(checked.message);
    const refusal = chequeDetailEditDisabledReason(actor.role, chequeStatus(details));
    if (refusal) throw new Error(refusal);

    const amountCents = signedChequeLedgerAmount(row.amount_cents, checked.value.amount_cents);
    await assertChequeIsNew(write.db, { ...row, amount_cents: amountCents, cheque_details: checked.value });
    const at = nowIso();
    const edited = applyChequeDetailEdit(details, checked.value, actor, at, chequeFaceCents(details, row.amount_cents));
    if (row.transaction_id?.trim()) await refreshCopiesOnSale(write, row.transaction_id.trim(), edited);
    return saveCheque(write, row, { details: edited, at, amountCents });
  });
}

const COPIES = [
  ['sales', 'source'],
  ['transactions', 'metadata'],
] as const;

async function refreshCopiesOnSale({ db, touch }: LocalWrite, saleId: string, details: ChequeDetails): Promise<void> {
  for (const [table, column] of COPIES) {
    const sale = await db.getFirstAsync(`SELECT ${column} FROM ${table} WHERE id = ?`, [saleId]);
    if (sale) await updateOneRow(db, table, saleId, { [column]: withChequeDetailsSnapshot(sale[column], details) });
    touch([table]);
  }
}

export function cancelReceivedCheque(
  id: string,
  input: ChequeActor & { reason: string },
): Promise<CreditTransactionRow> {
  return writeLocally({ reason: 'cheque-cancel', tables: [], label: `cancelReceivedCheque:${id}` }, (write) =>
    cancelCheque(write, id, input),
  );
}

export async function cancelCheque(
  write: LocalWrite,
  id: string,
  input: ChequeActor & { reason: string; undoId?: string },
): Promise<CreditTransactionRow> {
  const reason = normalizeChequeCancelReason(input.reason);
  if (!reason) throw new Error(CHEQUE_REASON_REQUIRED_MESSAGE);
  if (!input.userId?.trim()) throw new Error('You must be signed in to cancel this cheque.');
  const { row, details } = await readCheque(write.db, id);
  if (chequeStatus(details) === 'cancelled') return row;
  if (chequeStatus(details) === 'deposited') {
    throw new Error('A deposited cheque cannot be cancelled. If the bank returns it, mark it bounced.');
  }
  const at = nowIso();
  // Where the server has refused to record it, the cheque comes to it as a cancelled one.
  await write.db.runAsync(
    "DELETE FROM sync_queue WHERE entity_type = 'credit_transactions' AND entity_id = ? AND sync_status = 'failed' AND last_error = ?",
    [id, DUPLICATE_CHEQUE_MESSAGE],
  );
  const saved = await saveCheque(write, row, {
    details: applyChequeCancel(details, at, input, reason, input.undoId),
    at,
  });
  await applyChequeAllocationStatus(write, row, 'cancelled');
  return saved;
}

/** The row stays, marked as deleted and with the name of whoever did it. */
export function deleteCancelledCheque(id: string, actor: ChequeActor): Promise<void> {
  const change = { reason: 'cheque-delete', tables: ['credit_transactions'], label: `deleteCancelledCheque:${id}` };
  return writeLocally(change, async ({ db, enqueue }) => {
    const { row, details } = await readCheque(db, id);
    if (chequeStatus(details) !== 'cancelled') throw new Error('Only a cancelled cheque can be deleted.');
    const now = nowIso();
    const audited = { ...details, delete_audit: signedBy(actor, now) };
    const changes = { cheque_details: JSON.stringify(audited), deleted_at: now, updated_at: now };
    await updateOneRow(db, 'credit_transactions', id, changes);
    const { customer_id, store_id } = row;
    const payload = { id, customer_id, store_id, cheque_details: audited, deleted_at: now };
    await enqueue({ entityType: 'credit_transactions', entityId: id, operation: 'delete', payload });
  });
}
