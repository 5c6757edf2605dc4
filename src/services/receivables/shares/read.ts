/*
 * Answers, from the local database, which money paid a sale and over which debts a payment was
 * split. The queries are put together from small SQL builders, which rely on fixed aliases: ct for
 * the ledger row and pa for the share. A payment reaches a sale either through a share or, with no
 * share there, by naming the sale itself; the two lists are kept apart so that no payment shows up
 * in both. Store credit has its own two lists, one for the checkout and one for later settlement.
 * Deleted shares and ledger rows are left out throughout.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { allocationInStoreSql } from '@/db/outlet-scope-sql';
import { EARLIER_BALANCE_LINE_ID } from '@/lib/receivables/earlier-balance';
import type {
  LegacySaleLinkedPayment,
  SalePaymentApplication,
  SaleStoreCreditApplied,
  SaleUseCreditApplication,
} from '@/lib/receivables/sale-payments';
import type { ShareStatus } from '@/lib/receivables/shares';
import { wholeCents } from '@/lib/sales/cents';
import { paidSaleIdOf } from '@/lib/sales/recording/ledger-rows';
import { STORE_CREDIT_APPLIED_NOTE_PREFIX } from '@/lib/sales/sale-charge';

export type { LegacySaleLinkedPayment, SalePaymentApplication, SaleStoreCreditApplied, SaleUseCreditApplication };

// Which money paid a sale, and how a payment was split.

const list = <Row>(sql: string, id: string) => withLocalDb((db) => db.getAllAsync<Row>(sql, [id]));

/**
 * Blank text becomes NULL, so that a COALESCE around it moves on to the next choice.
 */
const filled = (sql: string) => `NULLIF(TRIM(${sql}), '')`;
/**
 * ROUND gives a floating-point number in SQLite; the cast makes it an integer.
 */
const cents = (sql: string) => `CAST(ROUND(${sql}) AS INTEGER)`;

/**
 * Full name, then username, email and phone, the first that isn't blank. A missing half of the
 * name counts as empty text, because joining NULL would lose the other half: 'Ana' with no last
 * name gives 'Ana'. NULL if there is no such user.
 */
const userName = (idColumn: string) =>
  `(SELECT COALESCE(${filled("COALESCE(first_name, '') || ' ' || COALESCE(last_name, '')")}, ${filled('username')},
     ${filled('email')}, ${filled('phone')}) FROM users WHERE users.id = ${idColumn})`;

/**
 * Falls back to the stored id, so a recorder whose user row isn't on this device still shows as
 * something.
 */
const recorderLabel = (row: string) =>
  `COALESCE(${userName(`${row}.recorded_by`)}, ${row}.recorded_by) AS recordedByLabel`;

/**
 * Needs the ledger row under the alias ct. The signed amount keeps the ledger's sign, while each
 * query adds its own amountCents for what counts towards the sale.
 */
const PAYMENT_COLUMNS = `ct.id AS creditTransactionId, ct.created_at AS paymentCreatedAt, ct.type AS paymentType,
  ct.notes AS paymentNotes, ${cents('ct.amount_cents')} AS signedAmountCents, ct.cheque_details AS chequeDetails`;

/** Shares of every status, the oldest payment first. */
export const listSalePaymentApplications = (saleId: string) =>
  list<SalePaymentApplication>(
    `SELECT ${PAYMENT_COLUMNS}, pa.id AS allocationId, ${cents('pa.amount_cents')} AS amountCents,
       LOWER(TRIM(pa.status)) AS status, ${recorderLabel('pa')}, ${userName('ct.recorded_by')} AS paymentRecordedByLabel,
       pa.created_at AS allocationCreatedAt, pa.updated_at AS allocationUpdatedAt, ${filled('pa.server_note')} AS serverNote
     FROM payment_allocations pa JOIN credit_transactions ct ON ct.id = pa.credit_transaction_id AND ct.deleted_at IS NULL
     WHERE pa.sale_id = ? AND pa.deleted_at IS NULL ORDER BY ct.created_at, pa.created_at`,
    saleId,
  );

/**
 * Ends inside an open WHERE, so callers go on with AND. The sale is ?1, which lets a query name it
 * more than once with a single bound value. Status isn't looked at here: a share that was taken
 * back still counts as a share unless the caller narrows it.
 */
const SHARES_ON_SALE = `FROM payment_allocations pa
  WHERE pa.sale_id = ?1 AND pa.deleted_at IS NULL AND ${allocationInStoreSql('pa')}`;

/** Payments that name the sale and have no share on it. What was taken with it and went to other debts is none of them. */
export async function listLegacySaleLinkedLedgerPayments(saleId: string): Promise<LegacySaleLinkedPayment[]> {
  // Payments lower the balance and so are negative in the ledger; ABS gives the amount paid. One
  // whose share on this sale was reversed stays out, as the share list shows it already.
  const payments = await list<LegacySaleLinkedPayment>(
    `SELECT ${PAYMENT_COLUMNS}, ABS(${cents('ct.amount_cents')}) AS amountCents, ${recorderLabel('ct')}
     FROM credit_transactions ct WHERE ct.transaction_id = ?1 AND ct.deleted_at IS NULL AND ct.amount_cents < 0
       AND ct.type IN ('payment', 'mobile_money', 'cheque')
       AND NOT EXISTS (SELECT 1 ${SHARES_ON_SALE} AND pa.credit_transaction_id = ct.id) ORDER BY ct.created_at`,
    saleId,
  );
  // Whether the payment really paid the sale it names is read from its id together with that name,
  // so this is settled after the query.
  return payments.filter(({ creditTransactionId: id }) => paidSaleIdOf({ id, transaction_id: saleId }));
}

/** Store credit that was spent at the checkout. */
export const listSaleStoreCreditApplied = (saleId: string) =>
  list<SaleStoreCreditApplied>(
    `SELECT ct.id AS creditTransactionId, ABS(${cents('ct.amount_cents')}) AS amountCents,
       ct.created_at AS paymentCreatedAt, ${recorderLabel('ct')}
     FROM credit_transactions ct WHERE ct.transaction_id = ? AND ct.deleted_at IS NULL AND ct.type = 'debit'
       AND TRIM(ct.notes) LIKE '${STORE_CREDIT_APPLIED_NOTE_PREFIX}%' ORDER BY ct.created_at`,
    saleId,
  );

/** Store credit that settled the sale later. */
export const listSaleUseCreditApplications = (saleId: string) =>
  list<SaleUseCreditApplication>(
    `SELECT uca.id, MAX(0, ${cents('uca.amount_cents')}) AS amountCents, uca.created_at AS createdAt, ${recorderLabel('uca')}
     FROM use_credit_allocations uca WHERE uca.sale_id = ? AND uca.deleted_at IS NULL AND uca.status = 'applied'
     ORDER BY uca.created_at`,
    saleId,
  );

/**
 * True if the share's sale is in the given table under the same store and customer. The outer
 * query must call the share pa, and the condition goes into the SQL as it stands, so it must be
 * fixed text.
 */
const isSaleOfShare = (table: string, condition = '') =>
  `EXISTS (SELECT 1 FROM ${table} sale WHERE sale.id = pa.sale_id AND sale.store_id = pa.store_id
    AND sale.customer_id = pa.customer_id ${condition})`;

export async function sumAppliedAllocationsForSale(saleId: string): Promise<number> {
  // EXISTS and not a join: a sale held in both tables would otherwise have its shares added twice.
  // With no share the sum is NULL, which wholeCents receives.
  const [sum] = await list<{ cents: number | null }>(
    `SELECT SUM(pa.amount_cents) AS cents ${SHARES_ON_SALE} AND pa.status = 'applied'
       AND (${isSaleOfShare('sales')} OR ${isSaleOfShare('transactions', 'AND sale.deleted_at IS NULL')})`,
    saleId,
  );
  return wholeCents(sum?.cents);
}

export async function creditTransactionIdsWithAllocations(saleId: string): Promise<Set<string>> {
  // Comparing with the empty string also drops NULL ids, since NULL never passes a WHERE.
  const sql = `SELECT pa.credit_transaction_id AS id ${SHARES_ON_SALE} AND pa.credit_transaction_id <> ''`;
  return new Set((await list<{ id: string }>(sql, saleId)).map(({ id }) => id));
}

export interface PaymentShareLine {
  /** Or the earlier balance's line id. */
  saleId: string;
  /**
   * Null when the till has no row for the sale or its reference is blank, as for an earlier
   * balance.
   */
  orderRef: string | null;
  amountCents: number;
  status: string;
  serverNote?: string;
}

export async function listCreditTransactionAllocations(paymentId: string): Promise<PaymentShareLine[]> {
  // The second argument is SQL, either a column name or a quoted literal. Balance shares have no
  // sale column, so the literal line id stands in for it and both tables fit one UNION.
  const from = (table: string, saleId: string) =>
    `SELECT ${saleId} AS sale_id, amount_cents, status, server_note, created_at FROM ${table}
     WHERE credit_transaction_id = ?1 AND deleted_at IS NULL`;
  const shares = await list<Omit<PaymentShareLine, 'serverNote'> & { serverNote: string | null }>(
    `SELECT share.sale_id AS saleId, ${filled('till.payment_ref')} AS orderRef, ${cents('share.amount_cents')} AS amountCents,
       LOWER(TRIM(share.status)) AS status, ${filled('share.server_note')} AS serverNote
     FROM (${from('payment_allocations', 'sale_id')}
       UNION ALL ${from('payment_balance_allocations', `'${EARLIER_BALANCE_LINE_ID}'`)}) share
     LEFT JOIN transactions till ON till.id = share.sale_id ORDER BY share.created_at`,
    paymentId,
  );
  // The note is left off altogether when there is none, in place of a null.
  return shares.map(({ serverNote, ...line }) => (serverNote ? { ...line, serverNote } : line));
}

export interface ShareScope {
  storeId: string;
  customerId: string;
  status: ShareStatus;
}

/**
 * Without a scope, a live share of any status in either table is enough. With one, store, customer
 * and status must match too, and a share on a sale needs that sale in the sales table.
 */
export async function hasShares(db: ReadDb, paymentId: string, scope?: ShareScope): Promise<boolean> {
  // Numbered parameters let both halves of the UNION share one list of values. The list below must
  // grow with this text, as ?2 to ?4 exist only with a scope.
  const inScope = scope ? 'AND pa.store_id = ?2 AND pa.customer_id = ?3 AND pa.status = ?4' : '';
  const from = (table: string) =>
    `SELECT 1 FROM ${table} pa WHERE pa.credit_transaction_id = ?1 AND pa.deleted_at IS NULL ${inScope}`;
  const share = await db.getFirstAsync(
    `${from('payment_allocations')} ${scope ? `AND ${isSaleOfShare('sales')}` : ''}
     UNION ALL ${from('payment_balance_allocations')} LIMIT 1`,
    scope ? [paymentId, scope.storeId, scope.customerId, scope.status] : [paymentId],
  );
  return share !== null;
}

export const creditTransactionHasAllocationRows = (paymentId: string, scope?: ShareScope): Promise<boolean> =>
  withLocalDb((db) => hasShares(db, paymentId, scope));
