import { withLocalDb } from '@/db';
import { customerDueViewerBookSql } from '@/db/owner-book-sql';
import { customerDueScopeFromSalesRepViewerId, type OwnerBookScope } from '@/lib/customers/owner-book';
import type { PendingChequeItem } from '@/lib/receivables/cheque-list';
import { CUSTOMER_HAS_DUE_PREDICATE_C, customerDueCents } from '@/lib/receivables/customer-due';
import { type CollectionDue, formatCollectionAge } from '@/lib/receivables/follow-up/collections-due';
import type { CustomerOutstandingRow } from '@/lib/receivables/follow-up/outstanding';
import type { AccountDebts } from '@/lib/receivables/payment-plan';
import { signedCents } from '@/lib/sales/cents';
import { trimmedText } from '@/lib/values/words';
import { survivorOf } from '@/services/customers/move-rows';
import { listCustomerPendingCheques } from './cheques/list';
import { type DebtLineOptions, listCustomerDebtLines } from './debt-lines';

export const DEBTOR_TABLES = ['customers', 'credit_transactions', 'customer_service_covers'];

interface DebtorRow {
  id: string;
  name: string | null;
  phone: string | null;
  credit_balance_cents: number | null;
}

function readDebtors<More>(storeId: string, scope: OwnerBookScope | undefined, columns: string, condition = '') {
  const book = customerDueViewerBookSql(scope);
  return withLocalDb((db) =>
    db.getAllAsync<DebtorRow & More>(
      `SELECT c.id, c.name, c.phone, c.credit_balance_cents, ${columns} FROM customers c
       WHERE c.store_id = ? AND ${CUSTOMER_HAS_DUE_PREDICATE_C} ${condition} ${book.listSql}
       ORDER BY c.credit_balance_cents DESC, c.name COLLATE NOCASE`,
      [storeId, ...book.params],
    ),
  );
}

const debtorOf = (row: DebtorRow) => ({
  customerId: row.id,
  name: trimmedText(row.name) ?? 'Customer',
  phone: row.phone,
  dueCents: customerDueCents(row.credit_balance_cents),
});

/** The largest due first. A customer who was deleted owes all the same. */
export async function listCustomerOutstandingRows(
  storeId: string,
  scope?: OwnerBookScope,
): Promise<CustomerOutstandingRow[]> {
  const rows = await readDebtors<{ is_active: number | null }>(storeId, scope, 'c.is_active');
  const chequesOf = new Map<string, PendingChequeItem[]>();
  for (const cheque of rows.length > 0 ? await listCustomerPendingCheques(storeId) : []) {
    chequesOf.set(cheque.customerId, [...(chequesOf.get(cheque.customerId) ?? []), cheque]);
  }
  return rows.map((row) => ({
    ...debtorOf(row),
    isActive: row.is_active === 1,
    pendingCheques: chequesOf.get(row.id) ?? [],
  }));
}

// The plus keeps the search on the customer's index: on the outlet's it would walk the whole ledger for each debtor.
const OPEN_SINCE = `(SELECT MIN(+ct.created_at) FROM credit_transactions ct WHERE ct.customer_id = c.id
  AND +ct.store_id = c.store_id AND ct.deleted_at IS NULL AND +ct.type = 'debit' AND ct.amount_cents > 0) AS open_since`;

export async function listCollectionsDue(
  storeId: string,
  now = new Date(),
  options: { bookScope?: OwnerBookScope; salesRepViewerId?: string | null; includeDeleted?: boolean } = {},
): Promise<CollectionDue[]> {
  const scope = options.bookScope ?? customerDueScopeFromSalesRepViewerId(options.salesRepViewerId);
  const condition = options.includeDeleted ? '' : 'AND c.deleted_at IS NULL';
  const rows = await readDebtors<{ open_since: string | null }>(storeId, scope, OPEN_SINCE, condition);
  return rows.map((row) => ({
    ...debtorOf(row),
    openSince: row.open_since,
    ...formatCollectionAge(row.open_since, now),
  }));
}

export interface PaymentAccount extends AccountDebts {
  id: string;
  name: string;
  phone: string | null;
  cheques: PendingChequeItem[];
}

/** All that taking a customer's money needs to know, also of one who was deleted. */
export async function readPaymentAccount(
  storeId: string,
  payerId: string,
  options: Pick<DebtLineOptions, 'chequeClears'> = {},
): Promise<PaymentAccount> {
  const customerId = survivorOf(payerId);
  const [row, debts, debtsForCredit, cheques] = await Promise.all([
    withLocalDb((db) =>
      db.getFirstAsync<DebtorRow>(
        'SELECT id, name, phone, credit_balance_cents FROM customers WHERE id = ? AND store_id = ?',
        [customerId, storeId],
      ),
    ),
    listCustomerDebtLines(storeId, customerId, options),
    listCustomerDebtLines(storeId, customerId, { ...options, includeCoveredForCredit: true }),
    listCustomerPendingCheques(storeId, customerId),
  ]);
  if (!row) throw new Error('Customer not found for this outlet.');
  const { name, phone } = debtorOf(row);
  return {
    id: row.id,
    name,
    phone,
    balanceCents: signedCents(row.credit_balance_cents),
    debts,
    debtsForCredit,
    cheques,
  };
}
