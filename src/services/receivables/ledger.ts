import type { LocalDb } from '@/db';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { enqueue } from '@/services/local-write';

/** A movement on a customer's account that is no cheque. Above 0 the customer owes more. */
export type LedgerEntry = Pick<
  CreditTransactionRow,
  'id' | 'customer_id' | 'store_id' | 'transaction_id' | 'amount_cents' | 'type' | 'notes' | 'recorded_by' | 'visit_id'
>;

/** Writes the row, moves the customer's balance by it, and queues it. Part of the caller's transaction. */
export async function appendLedgerEntry(db: LocalDb, entry: LedgerEntry): Promise<void> {
  const row = { ...entry, cheque_details: null, created_at: nowIso() };
  const columns = Object.keys(row);
  await db.runAsync(
    `INSERT INTO credit_transactions (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row),
  );
  await db.runAsync(
    'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ? WHERE id = ?',
    [creditRowBalanceAmount(row), row.created_at, row.customer_id],
  );
  await enqueue(
    { entityType: 'credit_transactions', entityId: row.id, operation: 'create', payload: row },
    { db, assertPolicy: false },
  );
}
