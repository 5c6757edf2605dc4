/*
 * Reads a customer's ledger rows that aren't deleted, and the balance stored on the customer, from
 * the local database.
 */
import { withLocalDb } from '@/db';
import type { BalanceRow } from '@/lib/receivables/running-balance';

/** Oldest first. */
export const loadCustomerLedgerRows = (customerId: string): Promise<BalanceRow[]> =>
  withLocalDb((db) =>
    db.getAllAsync<BalanceRow>(
      `SELECT id, created_at AS createdAt, CAST(ROUND(COALESCE(amount_cents, 0)) AS INTEGER) AS amountCents,
         COALESCE(type, '') AS type, cheque_details AS chequeDetails
       FROM credit_transactions WHERE customer_id = ? AND deleted_at IS NULL ORDER BY created_at, id`,
      [customerId],
    ),
  );

export async function loadStoredCustomerBalanceCents(customerId: string): Promise<number | null> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ cents: number | null }>('SELECT credit_balance_cents AS cents FROM customers WHERE id = ?', [
      customerId,
    ]),
  );
  // An unknown customer and an empty balance both give null, so neither passes for a balance of 0.
  // A fraction is rounded: 1250.4 becomes 1250.
  return row?.cents == null ? null : Math.round(row.cents);
}
