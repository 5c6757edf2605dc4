import { type LocalDb, withLocalDb } from '@/db';
import { insertOneRow } from '@/db/one-row';
import type { CreditTransactionRow, CustomerRow } from '@/db/schema/rows';
import { omitCustomerDerivedStats } from '@/lib/customers/customer';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { type ChequeDetails, serializeChequeDetails } from '@/lib/receivables/cheque-details';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { signedCents } from '@/lib/sales/cents';
import { BALANCE_ONLY_KEY } from '@/lib/sync/outbox/payload-keys';
import { isOnlyHere, keepLimitOfLeftCustomer } from '@/services/customers/profiles';
import type { LocalWrite } from '@/services/local-write';
import { assertChequeIsNew } from './cheques/identity';

// Whatever changes what a customer owes is a row of the ledger, and moves the running total beside it in the same
// transaction. Nothing ever adds the ledger up again.

export type PaymentType = 'payment' | 'mobile_money' | 'cheque';
export type LedgerRowType = PaymentType | 'debit' | 'adjustment';

export interface LedgerRowOptions {
  /** For a row that every device must know by the same id. */
  id?: string;
  /** The sale that the row belongs to. */
  transactionId?: string | null;
  notes?: string | null;
  recordedBy?: string | null;
  visitId?: string | null;
  chequeDetails?: ChequeDetails | null;
  /** Leaves the customer's own row unqueued, for a caller that writes several. */
  skipCustomerSync?: boolean;
}

export type WrittenLedgerRow = CreditTransactionRow & { amount_cents: number; created_at: string };

/** Above 0 the customer owes more. A cheque moves nothing until it has cleared. */
export async function recordCreditTransaction(
  write: LocalWrite,
  customerId: string,
  storeId: string,
  amountCents: number,
  type: LedgerRowType,
  options: LedgerRowOptions = {},
): Promise<WrittenLedgerRow> {
  const row = {
    id: options.id ?? newId(),
    customer_id: customerId,
    store_id: storeId,
    transaction_id: options.transactionId ?? null,
    amount_cents: signedCents(amountCents),
    type,
    notes: options.notes ?? null,
    recorded_by: options.recordedBy ?? null,
    visit_id: options.visitId ?? null,
    cheque_details: serializeChequeDetails(options.chequeDetails),
    created_at: nowIso(),
  };
  await assertChequeIsNew(write.db, row);
  await insertOneRow(write.db, 'credit_transactions', row);
  await moveBalance(write.db, customerId, creditRowBalanceAmount(row), row.created_at);

  const payload = { ...row, cheque_details: options.chequeDetails ?? null };
  await write.enqueue({ entityType: 'credit_transactions', entityId: row.id, operation: 'create', payload });
  await (options.skipCustomerSync ? queueBuyerLeftHere : queueCustomerBalance)(write, customerId);
  write.touch(['customers', 'credit_transactions']);
  return { ...row, updated_at: null, deleted_at: null };
}

/** Added in SQL, so that no writer can lose another's change. */
export async function moveBalance(db: LocalDb, customerId: string | null, cents: number, at: string): Promise<void> {
  if (cents === 0) return;
  await db.runAsync(
    'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ? WHERE id = ?',
    [cents, at, customerId],
  );
}

/** Sends the customer as the ledger left them. Nobody edited anything, so it gives way to any newer record. */
export async function queueCustomerBalance(write: LocalWrite, customerId: string): Promise<void> {
  const customer = await write.db.getFirstAsync<CustomerRow>('SELECT * FROM customers WHERE id = ?', [customerId]);
  if (!customer) return;
  const record = omitCustomerDerivedStats(customer);
  await keepLimitOfLeftCustomer(write.db, customer);
  const change = isOnlyHere(customer)
    ? { operation: 'create' as const, payload: record }
    : { operation: 'update' as const, payload: { ...record, [BALANCE_ONLY_KEY]: true } };
  await write.enqueue({ entityType: 'customers', entityId: customerId, ...change });
}

/** A customer whom only this device has goes to the server with what they buy: their debt would be saved nowhere. */
export async function queueBuyerLeftHere(write: LocalWrite, customerId: string): Promise<void> {
  const sql = 'SELECT version FROM customers WHERE id = ?';
  const buyer = await write.db.getFirstAsync<Pick<CustomerRow, 'version'>>(sql, [customerId]);
  if (buyer && isOnlyHere(buyer)) await queueCustomerBalance(write, customerId);
}

/** Newest first, deleted rows too. A limit of null gives all. */
export const getCreditHistory = (customerId: string, limit: number | null = 50): Promise<CreditTransactionRow[]> =>
  withLocalDb((db) =>
    db.getAllAsync('SELECT * FROM credit_transactions WHERE customer_id = ? ORDER BY created_at DESC LIMIT ?', [
      customerId,
      limit ?? -1,
    ]),
  );

export const getCreditTransactionById = (id: string): Promise<CreditTransactionRow | null> =>
  withLocalDb((db) => db.getFirstAsync('SELECT * FROM credit_transactions WHERE id = ?', [id]));
