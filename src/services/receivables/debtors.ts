/*
 * Finds the customers of an outlet who owe, for a list with their waiting cheques and for one with
 * the age of their debt, and reads the account of a single payer. Both lists go through one query
 * that takes the due from the running total on the customer's row. The ledger and the shares serve
 * only to date the debt, in subqueries that lean on the outer row `c`. The payer's account is read
 * apart from these, with the debts that money and store credit may pay.
 */
import { withLocalDb } from '@/db';
import { customerDueViewerBookSql } from '@/db/owner-book-sql';
import { customerDueScopeFromSalesRepViewerId, type OwnerBookScope } from '@/lib/customers/owner-book';
import type { PendingChequeItem } from '@/lib/receivables/cheque-list';
import { CUSTOMER_HAS_DUE_PREDICATE_C, customerDueCents } from '@/lib/receivables/customer-due';
import { type CollectionDue, formatCollectionAge } from '@/lib/receivables/follow-up/collections-due';
import type { CustomerOutstandingRow } from '@/lib/receivables/follow-up/outstanding';
import type { AccountDebts } from '@/lib/receivables/payment-plan';
import { signedCents } from '@/lib/sales/cents';
import { STORE_CREDIT_APPLIED_NOTE_PREFIX } from '@/lib/sales/sale-charge';
import { trimmedText } from '@/lib/values/words';
import { survivorOf } from '@/services/customers/move-rows';
import { listCustomerPendingCheques } from './cheques/list';
import { type DebtLineOptions, listCustomerDebtLines } from './debt-lines';
import { HAS_LIVE_SHARE_SQL, IS_REAL_MONEY_SQL } from './open-sales';

export const DEBTOR_TABLES = ['customers', 'credit_transactions', 'customer_service_covers'];

interface DebtorRow {
  id: string;
  name: string | null;
  phone: string | null;
  credit_balance_cents: number | null;
}

/**
 * `columns` and `condition` go into the SQL as they are, so they must be fixed text of the code
 * and hold no `?`: one in `columns` would take the store's id, and one in `condition` the first
 * value of the book.
 */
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
  // One read for the whole outlet, grouped here, instead of a query for each debtor. It is skipped
  // when nobody owes, and cheques of customers who aren't in `rows` drop out below.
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

// Read one by one in the order of the customer's index, from the end where the answer is. The plus keeps off other indexes.
const CHARGES = `FROM credit_transactions charge WHERE charge.customer_id = c.id AND +charge.store_id = c.store_id
  AND charge.deleted_at IS NULL AND charge.amount_cents > 0 AND charge.created_at IS NOT NULL`;

/**
 * The earliest debit, whether or not it has been paid since. It gives the age, not the date of the
 * oldest unpaid sale.
 */
const OPEN_SINCE = `(SELECT charge.created_at ${CHARGES} AND +charge.type = 'debit' ORDER BY charge.created_at LIMIT 1)`;

/**
 * SUM over no rows is NULL, which would turn the whole of OWED_ON_SALE into NULL, hence the 0.
 * There, a ledger row below 0 with a live share is left out, because the shares are what comes
 * off: counted both ways, a payment of 2000 would take 4000 from its sale.
 */
const sharesSql = (table: string) => `COALESCE((SELECT SUM(share.amount_cents) FROM ${table} share
  WHERE share.sale_id = charge.transaction_id AND share.status = 'applied' AND share.deleted_at IS NULL), 0)`;

/** Of the charge's sale as a whole: an order that was edited has several charges. */
const OWED_ON_SALE = `MAX(0, (SELECT SUM(ct.amount_cents) FROM credit_transactions ct
    WHERE ct.transaction_id = charge.transaction_id AND ct.deleted_at IS NULL AND ${IS_REAL_MONEY_SQL}
      AND COALESCE(ct.notes, '') NOT LIKE '${STORE_CREDIT_APPLIED_NOTE_PREFIX}%'
      AND NOT (ct.amount_cents < 0 AND ${HAS_LIVE_SHARE_SQL}))
  - ${sharesSql('payment_allocations')} - ${sharesSql('use_credit_allocations')})`;

/**
 * Keeps one charge for each sale, as OWED_ON_SALE already speaks for the whole sale. With charges
 * of 9000 and 1000 and 2000 paid, the sale owes 8000; taking both charges would add up to 16000.
 * The id settles which is first when two have the same time.
 */
const IS_FIRST_OF_SALE = `+charge.transaction_id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM credit_transactions first
  WHERE first.transaction_id = charge.transaction_id AND first.deleted_at IS NULL AND first.amount_cents > 0
    AND (first.created_at, first.id) < (charge.created_at, charge.id))`;

/** The day that the customer's account shows: a charge may be written after its sale. */
const OWED_SINCE = `COALESCE((SELECT COALESCE(sale.placed_at, sale.created_at) FROM sales sale
  WHERE sale.id = charge.transaction_id), charge.created_at)`;

/** From the newest sale back, until they make up the due. What they don't explain has stood since before them. */
const OLDEST_UNPAID = `COALESCE(
  (SELECT ${OWED_SINCE} FROM (
     SELECT charge.transaction_id, charge.created_at,
       SUM(${OWED_ON_SALE}) OVER (ORDER BY charge.created_at DESC, charge.id DESC ROWS UNBOUNDED PRECEDING) AS owed_cents
     ${CHARGES} AND ${IS_FIRST_OF_SALE}) charge
   WHERE owed_cents >= c.credit_balance_cents LIMIT 1),
  (SELECT ${OWED_SINCE} ${CHARGES} AND (charge.transaction_id IS NULL OR ${OWED_ON_SALE} > 0)
   ORDER BY charge.created_at LIMIT 1))`;

/**
 * Leaves out deleted customers unless asked, unlike listCustomerOutstandingRows. `now` only sets
 * the moment from which the age is counted.
 */
export async function listCollectionsDue(
  storeId: string,
  now = new Date(),
  options: { bookScope?: OwnerBookScope; salesRepViewerId?: string | null; includeDeleted?: boolean } = {},
): Promise<CollectionDue[]> {
  // A given `bookScope` wins, and `salesRepViewerId` is then not looked at.
  const scope = options.bookScope ?? customerDueScopeFromSalesRepViewerId(options.salesRepViewerId);
  const condition = options.includeDeleted ? '' : 'AND c.deleted_at IS NULL';
  // OLDEST_UNPAID adds up what the sales owe from the newest back until it reaches the due. If one
  // sale owes 8000 and the due is 8000, that sale gives the date. If the due is 8500, no sale
  // reaches it, and the oldest charge without a sale, or whose sale still owes, gives it.
  const rows = await readDebtors<{ open_since: string | null; oldest_unpaid_at: string | null }>(
    storeId,
    scope,
    `${OPEN_SINCE} AS open_since, ${OLDEST_UNPAID} AS oldest_unpaid_at`,
    condition,
  );
  return rows.map((row) => ({
    ...debtorOf(row),
    openSince: row.open_since,
    oldestUnpaidAt: row.oldest_unpaid_at,
    ...formatCollectionAge(row.open_since, now),
  }));
}

/**
 * `balanceCents` keeps its sign, unlike `dueCents` in the lists: below 0 it is the store credit
 * that the customer holds.
 */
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
  // Every read below uses the survivor of a merge, so the `id` that comes back can differ from
  // `payerId`.
  const customerId = survivorOf(payerId);
  // The debts are read twice because only the list for store credit asks for covered ones too. All
  // this is for planning: recordCustomerSettlement reads the balance again inside its own write.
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
  // A customer of another outlet counts as not found too, since the query asks for both ids.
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
