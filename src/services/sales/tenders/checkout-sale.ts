/*
 * Carries a sale from a payment request to its saved rows. inCheckout builds the context, opens
 * the one write and hands a Checkout to the tender; the tender may read store credit through that
 * write, then calls recordTenderedSale with its money figures. That saves the sale and, where
 * there is a customer, passes along writeAccount, which adds the ledger rows, the debt and the
 * payments on older sales. Ledger rows get ids derived from the sale id, so later steps can find
 * them again. Purchase figures and older paid states may fail alone.
 */
import type { ReadDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { notePaidCart } from '@/db/marks/paid-carts';
import type { CustomerRow } from '@/db/schema/rows';
import { CART_PAID_MESSAGE } from '@/lib/cart/paid-lines';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { nowIso } from '@/lib/dates/time';
import { FailedCheckError } from '@/lib/diagnostics/report-failure';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { signedCents } from '@/lib/sales/cents';
import type { TenderRecord } from '@/lib/sales/recording/checkout-record';
import { type CheckoutLedgerRow, checkoutLedgerRowId } from '@/lib/sales/recording/ledger-rows';
import { extractSaleContext, type SaleContext } from '@/lib/sales/recording/sale-context';
import type { SaleLineInput } from '@/lib/sales/recording/sale-lines';
import { visitIdFromMetadata } from '@/lib/sales/recording/sale-metadata';
import {
  planTenderStoreCredit,
  type TenderCreditPlan,
  walkInStoreCreditRefusal,
} from '@/lib/sales/recording/store-credit';
import {
  deliveryFlagsFromMetadata,
  olderAllocationLinesOf,
  type PendingChequeDetails,
} from '@/lib/sales/recording/tender-metadata';
import type { PaymentRequest, TenderId } from '@/lib/sales/tenders';
import type { LocalWrite } from '@/services/local-write';
import {
  insertPaymentAllocationRowsInTxn,
  recordCreditTransaction,
  recordPurchase,
  refreshSalePaidStateForAllocations,
} from '@/services/receivables';
import { lastChangeOf } from '@/stores/cart/cart-store';
import { inSaleWrite, type LocalSaleInput, recordLocalSale } from '../recording/record-sale';

// What all tenders share that record their sale on this device.

const INCOMPLETE_SALE_MESSAGE = 'Could not save the sale: sale details are incomplete. Nothing was recorded.';

/** A sale inside its open write. */
export interface Checkout extends SaleContext {
  saleId: string;
  createdAt: string;
  write: LocalWrite;
}

/** A tender runs wholly in the sale's write: store credit that it reads there can't be spent in another tab meanwhile. */
export async function inCheckout<T>(
  saleId: string,
  request: PaymentRequest,
  tender: (checkout: Checkout) => Promise<T>,
  incompleteMessage = INCOMPLETE_SALE_MESSAGE,
): Promise<T> {
  const context = extractSaleContext(request);
  // Checked before the write opens, so an incomplete request never opens one.
  if (!context) throw new FailedCheckError(incompleteMessage);
  const totalCents = signedCents(context.totalCents);
  return inSaleWrite(saleId, async (write) => {
    const { cartMark: mark } = request;
    const goods = context.items.map(asCounted);
    // Without a cart mark there is nothing to note and the tender runs. With one, a false answer
    // from notePaidCart stops the checkout before the tender is called.
    if (mark && !(await notePaidCart(write.db, mark, goods, lastChangeOf(mark, goods))))
      throw new Error(CART_PAID_MESSAGE);
    return tender({ ...context, totalCents, saleId, createdAt: nowIso(), write });
  });
}

/**
 * Counts a line in its selected unit: selectedQuantity 2 with quantity 24 gives 2. Only null or
 * undefined falls back to quantity, so a 0 stays 0.
 */
const asCounted = ({ productId, selectedUomId, selectedQuantity, quantity }: SaleLineInput) => ({
  product_id: productId ?? '',
  selected_uom_id: selectedUomId,
  quantity: selectedQuantity ?? quantity,
});

type Account = Pick<CustomerRow, 'name' | 'is_default' | 'credit_balance_cents'>;

/** Null for a walk-in, and for a customer whom this device doesn't know. */
export async function readNamedAccount(db: ReadDb, customerId: string | null): Promise<Account | null> {
  const sql = 'SELECT name, is_default, credit_balance_cents FROM customers WHERE id = ?';
  const customer = customerId ? await db.getFirstAsync<Account>(sql, [customerId]) : null;
  // A missing id and an unknown id both arrive here as null, and null comes back whichever way the
  // test goes.
  return isWalkInCustomer(customer) ? null : customer;
}

/**
 * Reads the balance through the open write, so the plan rests on what the sale's own write sees.
 * An unnamed customer gives an undefined balance and a false named.
 */
export async function loadCheckoutCredit(
  checkout: Checkout,
  tender: TenderId,
): Promise<TenderCreditPlan & { named: boolean }> {
  const account = await readNamedAccount(checkout.write.db, checkout.customerId);
  const named = account !== null;
  const balanceCents = account?.credit_balance_cents;
  return { ...planTenderStoreCredit({ tender, saleTotalCents: checkout.totalCents, balanceCents, named }), named };
}

export async function assertStoreCreditIsForNamedCustomer(
  checkout: Checkout,
  creditAppliedCents: number,
  grantsStoreCredit = false,
): Promise<void> {
  // Asks what a walk-in would be told, without looking yet at who the customer is. Only when that
  // gives a refusal is the account read, and a named customer then passes.
  const refusal = walkInStoreCreditRefusal({ walkIn: true, creditAppliedCents, grantsStoreCredit });
  if (refusal && !(await readNamedAccount(checkout.write.db, checkout.customerId))) throw new Error(refusal);
}

interface Tendered extends Pick<LocalSaleInput, 'paymentMethod' | 'paymentStatus' | 'changeDueCents'> {
  amountReceivedCents: number;
  /** Added to the checkout's own. */
  metadata?: TenderRecord & { cheque_details?: PendingChequeDetails };
  ledgerRows: readonly CheckoutLedgerRow[];
  chequeDetails?: PendingChequeDetails;
  /** What is owed on account or on delivery. */
  accountDebt?: { id?: string; amountCents: number; notes: string };
  /** False leaves the customer's purchase figures alone. */
  countsAsPurchase?: boolean;
}

export async function recordTenderedSale(checkout: Checkout, tendered: Tendered): Promise<void> {
  const { write, saleId, customerId, totalCents } = checkout;
  const { ledgerRows, chequeDetails, accountDebt, countsAsPurchase = true, ...payment } = tendered;
  // The tender's keys win over the checkout's, as with a creditApplied that a plan has worked out
  // anew.
  const metadata = { ...checkout.metadata, ...tendered.metadata };
  // Order matters in this object: a tender's changeDueCents replaces the 0, and the merged
  // metadata must follow the payment spread, which still holds the tender's own part. With no
  // customer there is no callback, so ledgerRows and accountDebt are not written.
  const sale: LocalSaleInput = {
    ...checkout,
    transactionId: saleId,
    visitId: visitIdFromMetadata(metadata),
    subtotalCents: signedCents(checkout.subtotalCents),
    taxCents: signedCents(checkout.taxCents),
    taxBreakdown: metadata.tax_breakdown || null,
    changeDueCents: 0,
    ...payment,
    metadata,
    ...deliveryFlagsFromMetadata(metadata),
    inTransaction: customerId ? () => writeAccount(checkout, customerId, tendered) : undefined,
  };
  await recordLocalSale(sale, write);
  if (!customerId || !countsAsPurchase) return;
  await atBestEffort(write, 'Purchase stats were not updated after the sale was saved', () =>
    recordPurchase(write, customerId, totalCents),
  );
}

async function writeAccount(
  checkout: Checkout,
  customerId: string,
  { ledgerRows, chequeDetails, accountDebt }: Tendered,
): Promise<void> {
  const { write, saleId, storeId } = checkout;
  const ofSale = {
    transactionId: saleId,
    recordedBy: checkout.cashierId,
    visitId: visitIdFromMetadata(checkout.metadata),
    skipCustomerSync: true,
  };
  // A debt of 0 adds no row, as when store credit covers the whole sale.
  const rows = [
    ...ledgerRows.map((row) => ({ ...row, id: checkoutLedgerRowId(saleId, row.purpose) })),
    ...(accountDebt && accountDebt.amountCents > 0 ? [{ ...accountDebt, type: 'debit' as const }] : []),
  ];
  for (const { id, type, amountCents, notes } of rows) {
    // A row whose id is already there is left as it is, even a deleted one, so the same id isn't
    // charged twice. A debt without an id skips this test.
    if (id && (await write.db.getFirstAsync('SELECT 1 FROM credit_transactions WHERE id = ?', [id]))) continue;
    await recordCreditTransaction(write, customerId, storeId, amountCents, type, {
      ...ofSale,
      id,
      notes,
      ...(type === 'cheque' && { chequeDetails }),
    });
  }
  if (chequeDetails) await assertChequeRowStands(write.db, saleId);
  // Without the row that carries the money, older sales would look paid by nothing.
  if (ledgerRows.some((row) => row.purpose === 'debt-cleared')) await payOlderDebts(checkout, customerId);
}

async function assertChequeRowStands(db: ReadDb, saleId: string): Promise<void> {
  const sql = "SELECT 1 FROM credit_transactions WHERE id = ? AND deleted_at IS NULL AND LOWER(type) = 'cheque'";
  // The id is derived the same way as in writeAccount, so this finds the row only if its purpose
  // was cheque-tender.
  if (await db.getFirstAsync(sql, [checkoutLedgerRowId(saleId, 'cheque-tender')])) return;
  throw new FailedCheckError('Cheque sale did not create a cheque ledger row. Nothing was saved — try again.');
}

async function payOlderDebts(
  { write, saleId, storeId, cashierId, createdAt, metadata }: Checkout,
  customerId: string,
): Promise<void> {
  const lines = olderAllocationLinesOf(metadata);
  if (lines.length === 0) return;
  // The creditTransactionId must equal the id of the debt-cleared row that writeAccount has just
  // seen to. An error here is not caught, unlike one in the refresh below.
  await insertPaymentAllocationRowsInTxn(write, {
    storeId,
    customerId,
    creditTransactionId: checkoutLedgerRowId(saleId, 'debt-cleared'),
    paymentType: 'payment',
    lines: lines.map((line) => ({ ...line, id: stableUuidFromSeed(`vesk:checkout-alloc:${saleId}:${line.saleId}`) })),
    recordedBy: cashierId,
    createdAt,
  });
  const olderIds = lines.map((line) => line.saleId);
  await atBestEffort(write, 'older-debt paid state', (tx) =>
    refreshSalePaidStateForAllocations(storeId, olderIds, { tx }),
  );
}

/** For figures that the server sends anyway: when they fail, they fail alone and the sale stands. */
async function atBestEffort(
  write: LocalWrite,
  failure: string,
  step: (tx: LocalWrite['tx']) => Promise<unknown>,
): Promise<void> {
  // Awaited inside the try, so that a rejection ends as a warning here and doesn't reach the
  // sale's write.
  try {
    await withDbTransaction((_db, tx) => step(tx), 'checkout:figures', write.tx);
  } catch (error) {
    console.warn(`[paymentService] ${failure}`, error);
  }
}
