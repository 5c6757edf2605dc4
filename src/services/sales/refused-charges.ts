import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { sumCents } from '@/lib/sales/cents';
import { type LocalWrite, settleOutboxRows } from '@/services/local-write';

/**
 * What the server refused to charge, for the customer's credit limit for one, waits here for a person. Once its sale is
 * undone there is nothing left to charge. An opposite row would leave the customer credit that nobody gave them. Gives
 * what is no longer charged.
 */
export async function dropRefusedCharges({ db }: LocalWrite, saleId: string): Promise<number> {
  const refused = await db.getAllAsync<CreditTransactionRow & { queued_id: string }>(
    `SELECT charge.*, queued.id AS queued_id FROM credit_transactions charge
     CROSS JOIN sync_queue queued ON queued.entity_id = charge.id AND queued.entity_type = 'credit_transactions'
     WHERE charge.transaction_id = ? AND charge.type = 'debit' AND queued.sync_status = 'failed'
       AND queued.retry_policy_reason IN ('needs_review', 'non_retriable')`,
    [saleId],
  );
  for (const { id, queued_id, store_id } of refused) {
    await settleOutboxRows(db, [queued_id]);
    await db.runAsync('DELETE FROM credit_transactions WHERE id = ?', [id]);
    // The balance that came with the refusal lacks the charge already. Where none came, it follows with the next sync.
    if (store_id) await markCreditReloadOwed(db, store_id);
  }
  return sumCents(refused, ({ amount_cents }) => amount_cents ?? 0);
}
