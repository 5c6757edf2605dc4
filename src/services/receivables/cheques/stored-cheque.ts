import type { ReadDb } from '@/db';
import { updateOneRow } from '@/db/one-row';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { type ChequeDetails, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { chequeBalanceDelta } from '@/lib/receivables/credit-balance';
import type { LocalWrite } from '@/services/local-write';
import { moveBalance } from '../ledger';

export async function readCheque(db: ReadDb, id: string) {
  const row = await db.getFirstAsync<CreditTransactionRow>(
    "SELECT * FROM credit_transactions WHERE id = ? AND type = 'cheque' AND deleted_at IS NULL",
    [id],
  );
  if (!row) throw new Error('Cheque not found');
  return { row, details: parseChequeDetails(row.cheque_details) };
}

interface ChequeUpdate {
  details: ChequeDetails;
  at: string;
  amountCents?: number;
  /** The new attempt, when a bounced cheque is presented again. */
  attemptId?: string;
}

/** Writes and queues a cheque that was read in the same transaction, so that nothing can have come in between. */
export async function saveCheque(
  write: LocalWrite,
  before: CreditTransactionRow,
  { details, at, amountCents, attemptId }: ChequeUpdate,
): Promise<CreditTransactionRow> {
  const amount_cents = amountCents ?? before.amount_cents;
  const changes = { cheque_details: JSON.stringify(details), amount_cents, updated_at: at };
  const after = { ...before, ...changes };
  await updateOneRow(write.db, 'credit_transactions', before.id, changes);
  await moveBalance(write.db, before.customer_id, chequeBalanceDelta(before, after), at);
  const payload = { ...after, cheque_details: details, cheque_represent_attempt_id: attemptId };
  await write.enqueue({ entityType: 'credit_transactions', entityId: before.id, operation: 'update', payload });
  write.touch(['credit_transactions']);
  return after;
}
