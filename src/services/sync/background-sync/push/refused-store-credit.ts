/*
 * Takes back store credit that a sale was paid with once the server has refused it. Reopening
 * first looks for traces of an earlier reopening; finding none, it deletes the spend from the
 * ledger, lowers the credit stamped on the sale, queues the sale for the server, records a debt
 * unless the buyer is a walk-in, and corrects the customer's balance, all in one transaction. The
 * missing spend row is what later marks the refusal as handled, so the deletion must stand or fall
 * with the other writes. Both paths return the same result, from which the alert text is made.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { CreditTransactionRow, SaleRow } from '@/db/schema/rows';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { nowIso } from '@/lib/dates/time';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { wholeCents } from '@/lib/sales/cents';
import { debtNoteOfSale, isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { buyerPaymentStatus, type SaleSource, stampedCredit } from '@/lib/sales/sale-paid-state';
import { readRecord } from '@/lib/values/server-row';
import { joinAsWrite, type LocalWrite } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables/ledger';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';

/**
 * A refusal with another code is ignored: both exported recovery functions return null for it.
 */
const REFUSED_STORE_CREDIT_CODES: readonly string[] = [
  'STORE_CREDIT_OVERSPEND',
  'WALK_IN_STORE_CREDIT',
  'STORE_CREDIT_CUSTOMER',
  'STORE_CREDIT_ID_REUSED',
];

/** The server refused store credit that a sale was paid with. */
export interface StoreCreditRefusal {
  code: string;
  creditTransactionId: string;
  saleId: string;
  /**
   * When absent, the amount comes from the ledger: from the spend on a first reopening, from the
   * debt on a repeat.
   */
  amountCents?: number | null;
}

export interface ReopenedStoreCredit {
  saleId: string;
  storeId: string;
  customerId: string;
  customerName: string | null;
  owedCents: number;
  walkIn: boolean;
  paymentMethod: string | null;
  /** The ledger row that the amount is owed by; a walk-in has none. */
  debtId: string | null;
  /**
   * True when the result was read back from an earlier reopening, in which case this call wrote
   * nothing and sent no event.
   */
  alreadyReopened: boolean;
}

export function refusedStoreCreditAlert({ walkIn, saleId, customerName }: ReopenedStoreCredit): string {
  const sale = `sale #${formatShortOrderReference(saleId)}`;
  return walkIn
    ? `Store credit was not applied to ${sale}. This walk-in sale still needs payment.`
    : `Store credit was not applied to ${sale}${customerName ? ` of ${customerName}` : ''}. That amount is now owed on the sale.`;
}

interface CreditedSale {
  id: string;
  storeId: string;
  customerId: string;
  customerName: string | null;
  walkIn: boolean;
  source: SaleSource;
  paymentMethod: string | null;
  buyerPaymentStatus: string;
  totalCents: number;
  paidCents: number;
}

type StoredSale = SaleRow & { customer_name: string | null; is_default: number | null };

async function readCreditedSale(db: LocalDb, { saleId, code }: StoreCreditRefusal): Promise<CreditedSale | null> {
  // The left join keeps a sale whose customer isn't stored here; name and is_default are then
  // null.
  const sale = await db.getFirstAsync<StoredSale>(
    `SELECT sale.*, customer.name AS customer_name, customer.is_default
     FROM sales sale LEFT JOIN customers customer ON customer.id = sale.customer_id WHERE sale.id = ?`,
    [saleId],
  );
  // Without a store and a customer there is nobody to owe the amount, so callers get null and
  // write nothing.
  if (!sale?.store_id || !sale.customer_id) return null;
  const customer = { is_default: sale.is_default, name: sale.customer_name };
  // The server's walk-in code decides even if the local customer doesn't look like a walk-in. The
  // status is lower-cased because it is compared with 'paid' later.
  return {
    id: saleId,
    storeId: sale.store_id,
    customerId: sale.customer_id,
    customerName: sale.customer_name,
    walkIn: code === 'WALK_IN_STORE_CREDIT' || isWalkInCustomer(customer),
    source: readRecord(sale.source) ?? {},
    paymentMethod: sale.payment_method,
    buyerPaymentStatus: (sale.buyer_payment_status ?? '').toLowerCase(),
    totalCents: sale.total_cents ?? 0,
    paidCents: sale.amount_paid_cents ?? 0,
  };
}

/** What was settled with store credit later on stays; only credit spent at the till is taken back. */
export function withoutRefusedCredit(source: SaleSource, refusedCents: number): Record<string, unknown> {
  // With 1000 stamped, 300 of it settled later and 500 refused, 700 is unsettled, 200 of that
  // remains and creditApplied becomes 500. Refusing 900 leaves the settled 300, never less. The
  // older field is dropped so that its former amount can't linger beside the new one.
  const settled = wholeCents(source.useCreditSettledCents);
  const unsettled = Math.max(0, stampedCredit(source) - settled);
  const { credit_applied: _olderName, ...rest } = source;
  return { ...rest, creditApplied: Math.max(0, unsettled - Math.max(0, refusedCents)) + settled };
}

/**
 * Expects trimmed ids, since an id of blanks counts as empty only after trimming.
 */
const isUsable = ({ code, creditTransactionId, saleId }: StoreCreditRefusal): boolean =>
  REFUSED_STORE_CREDIT_CODES.includes(code) && creditTransactionId !== '' && saleId !== '';

const trimmed = (refusal: StoreCreditRefusal): StoreCreditRefusal => ({
  ...refusal,
  creditTransactionId: refusal.creditTransactionId.trim(),
  saleId: refusal.saleId.trim(),
});

/** A refusal may arrive again. Tells what was done about it the first time; null when nothing was. */
export async function recoverAlreadyReopenedStoreCredit(
  refused: StoreCreditRefusal,
): Promise<ReopenedStoreCredit | null> {
  const refusal = trimmed(refused);
  if (!isUsable(refusal)) return null;
  return withDbTransaction(async (db) => {
    // The spend is still in the ledger, so nothing has been reopened yet.
    if (await readLedgerRow(db, refusal.creditTransactionId)) return null;
    const sale = await readCreditedSale(db, refusal);
    // Credit still stamped on the sale also means that this can't be told as a finished reopening.
    if (!sale || stampedCredit(sale.source) > 0) return null;
    const ofSale = await db.getAllAsync<CreditTransactionRow>(
      `SELECT * FROM credit_transactions WHERE transaction_id = ? AND deleted_at IS NULL AND type = 'debit'
       ORDER BY created_at`,
      [sale.id],
    );
    // A debit that merely records applied store credit is not the debt. Rows come oldest first, so
    // the earliest real debt is taken.
    const debt = ofSale.find((row) => !isStoreCreditAppliedDebit(row));
    // The proof differs by buyer: a walk-in has no debt row, so the sale must not be marked paid;
    // for others the debt must exist.
    if (sale.walkIn ? sale.buyerPaymentStatus === 'paid' : !debt) return null;
    return reopened(sale, wholeCents(refusal.amountCents ?? debt?.amount_cents), debt?.id ?? null, true);
  }, `recoverAlreadyReopenedStoreCredit:${refusal.creditTransactionId}`);
}

const readLedgerRow = (db: LocalDb, id: string): Promise<CreditTransactionRow | null> =>
  db.getFirstAsync<CreditTransactionRow>('SELECT * FROM credit_transactions WHERE id = ?', [id]);

const reopened = (
  { id, storeId, customerId, customerName, walkIn, paymentMethod }: CreditedSale,
  owedCents: number,
  debtId: string | null,
  alreadyReopened: boolean,
): ReopenedStoreCredit => ({
  saleId: id,
  storeId,
  customerId,
  customerName,
  owedCents,
  walkIn,
  paymentMethod,
  debtId,
  alreadyReopened,
});

/**
 * Takes refused store credit off the sale again, so that the customer owes the amount. Doing it twice changes nothing.
 * What `inTransaction` writes stands or falls with it.
 */
export async function reopenRefusedStoreCreditSpend(
  refused: StoreCreditRefusal,
  { inTransaction }: { inTransaction?: (db: LocalDb) => Promise<void> } = {},
): Promise<ReopenedStoreCredit | null> {
  const refusal = trimmed(refused);
  if (!isUsable(refusal)) return null;
  const earlier = await recoverAlreadyReopenedStoreCredit(refusal);
  // A repeat ends here without running `inTransaction`; the caller can tell by alreadyReopened.
  if (earlier) return earlier;
  const result = await withDbTransaction(async (db, tx) => {
    const spend = await readLedgerRow(db, refusal.creditTransactionId);
    const sale = await readCreditedSale(db, refusal);
    // Both rows are read again inside this transaction. If either is gone, nothing is written and
    // `inTransaction` isn't run.
    if (!spend || !sale) return null;
    const owedCents = wholeCents(refusal.amountCents ?? spend.amount_cents);
    const now = nowIso();
    // The row is removed outright, not marked deleted, because a repeat is recognised by its
    // absence.
    await db.runAsync('DELETE FROM credit_transactions WHERE id = ?', [spend.id]);
    await takeCreditOffSale(db, sale, owedCents, now);
    const debtId = sale.walkIn ? null : await writeDebt(joinAsWrite(db, tx), sale, spend, owedCents);
    // Negating takes back what the deleted row contributed: a contribution of -2000 adds 2000. A
    // null balance counts as 0.
    await db.runAsync(
      'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ? WHERE id = ?',
      [-creditRowBalanceAmount(spend), now, sale.customerId],
    );
    // Runs last, so it sees the sale, ledger and balance already corrected; if it throws, they are
    // rolled back too.
    await inTransaction?.(db);
    return reopened(sale, owedCents, debtId, false);
  }, `reopenRefusedStoreCreditSpend:${refusal.creditTransactionId}`);
  // Sent after the transaction, and not for a repeat, which has changed no table.
  if (result) {
    const tables = ['sales', 'customers', 'credit_transactions'];
    localDataEvents.emit({ source: 'background-sync', reason: 'store-credit-refused', tables });
  }
  return result;
}

/** The server has the sale with the credit on it. Untold, it would show the sale as paid to every till, this one too. */
async function takeCreditOffSale(db: LocalDb, sale: CreditedSale, refusedCents: number, now: string): Promise<void> {
  const { id, storeId } = sale;
  const source = withoutRefusedCredit(sale.source, refusedCents);
  // Worked out from the reduced credit, so the status no longer counts the refused amount as paid.
  const status = buyerPaymentStatus(sale.totalCents, sale.paidCents, stampedCredit(source));
  await db.runAsync('UPDATE sales SET source = ?, buyer_payment_status = ?, updated_at = ? WHERE id = ?', [
    JSON.stringify(source),
    status,
    now,
    id,
  ]);
  // Carries the same status and time as the local row. The source stays an object here, while the
  // column above holds it as JSON text.
  const payload = { id, store_id: storeId, source, buyer_payment_status: status, updated_at: now };
  // The transaction's db is handed on so that the queued update belongs to the same unit as the
  // local one.
  await syncService.enqueue(
    { entityType: 'sales', entityId: id, operation: 'update', payload },
    { db, assertPolicy: false },
  );
}

async function writeDebt(
  write: LocalWrite,
  sale: CreditedSale,
  spend: CreditTransactionRow,
  owedCents: number,
): Promise<string> {
  // The id is derived from the spend's id, so the same refused spend gives the same debt id each
  // time. Who recorded it and during which visit are carried over from the spend, which must
  // therefore be read before it is deleted.
  const debt = await recordCreditTransaction(write, sale.customerId, sale.storeId, owedCents, 'debit', {
    id: stableUuidFromSeed(`vesk:refused-store-credit:${spend.id}`),
    transactionId: sale.id,
    notes: debtNoteOfSale(sale.paymentMethod, sale.id),
    recordedBy: spend.recorded_by,
    visitId: spend.visit_id,
    skipCustomerSync: true,
  });
  return debt.id;
}
