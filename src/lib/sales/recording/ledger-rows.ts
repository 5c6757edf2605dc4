import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { trimmedText } from '@/lib/values/words';
import { sumCents, wholeCents } from '../cents';
import { saleChargeNote, storeCreditAppliedNote } from '../sale-charge';

// What a checkout writes on the customer's account.

export type CheckoutLedgerPurpose =
  'credit-applied' | 'partial-remainder' | 'debt-cleared' | 'change-to-credit' | 'cheque-sale' | 'cheque-tender';

export interface CheckoutLedgerRow {
  /** Names the row within its sale, and makes its id. */
  purpose: CheckoutLedgerPurpose;
  /** Above 0 the customer owes more, or holds less credit. */
  amountCents: number;
  type: 'debit' | 'payment' | 'cheque';
  notes: string;
}

export const checkoutLedgerIdSeed = (saleId: string, purpose: CheckoutLedgerPurpose): string =>
  `vesk:checkout-ledger:${saleId}:${purpose}`;

export const checkoutLedgerRowId = (saleId: string, purpose: CheckoutLedgerPurpose): string =>
  stableUuidFromSeed(checkoutLedgerIdSeed(saleId, purpose));

const BEYOND_THE_SALE: readonly CheckoutLedgerPurpose[] = ['debt-cleared', 'change-to-credit'];

/** The sale that a ledger row's money pays. What the same cash cleared of older debts, or left as credit, names it too. */
export function paidSaleIdOf(row: { id?: unknown; transaction_id?: unknown }): string | null {
  const saleId = trimmedText(row.transaction_id);
  return saleId && BEYOND_THE_SALE.every((purpose) => checkoutLedgerRowId(saleId, purpose) !== row.id) ? saleId : null;
}

export const DEBT_CLEARED_NOTE_PREFIX = 'Overpayment applied to clear debt on transaction';
export const CHANGE_TO_CREDIT_NOTE_PREFIX = 'Change deposited to store credit from transaction';

/** No row for an amount of nothing. */
function rowOf(
  purpose: CheckoutLedgerPurpose,
  type: CheckoutLedgerRow['type'],
  amount: unknown,
  notes: string,
): CheckoutLedgerRow[] {
  const cents = wholeCents(amount);
  return cents > 0 ? [{ purpose, amountCents: type === 'debit' ? cents : -cents, type, notes }] : [];
}

interface Checkout {
  transactionId: string;
  creditAppliedCents?: number;
  /** Cash that went to older debts. */
  debtClearedCents?: number;
}

const creditAppliedRow = ({ transactionId, creditAppliedCents }: Checkout) =>
  rowOf('credit-applied', 'debit', creditAppliedCents, storeCreditAppliedNote(transactionId));

const debtClearedRow = ({ transactionId, debtClearedCents }: Checkout) =>
  rowOf('debt-cleared', 'payment', debtClearedCents, `${DEBT_CLEARED_NOTE_PREFIX} ${transactionId}`);

interface CashCheckout extends Checkout {
  isPartial?: boolean;
  /** The change that becomes store credit, or the rest of a part payment when the total isn't given. */
  newCreditCents?: number;
  changeToCredit?: boolean;
  totalCents?: number;
  amountReceivedCents?: number;
}

export function cashCheckoutLedgerRows(sale: CashCheckout): CheckoutLedgerRow[] {
  const { transactionId: saleId, isPartial } = sale;
  const keptChange = !isPartial && sale.changeToCredit ? sale.newCreditCents : 0;
  return [
    ...creditAppliedRow(sale),
    ...rowOf('partial-remainder', 'debit', isPartial ? unpaidRestCents(sale) : 0, saleChargeNote('partial', saleId)),
    ...debtClearedRow(sale),
    ...rowOf('change-to-credit', 'payment', keptChange, `${CHANGE_TO_CREDIT_NOTE_PREFIX} ${saleId}`),
  ];
}

function unpaidRestCents(sale: CashCheckout): number {
  if (!Number.isFinite(sale.totalCents)) return wholeCents(sale.newCreditCents);
  return wholeCents(sale.totalCents) - wholeCents(sale.amountReceivedCents) - wholeCents(sale.creditAppliedCents);
}

export function chequeCheckoutLedgerRows(
  sale: Checkout & { saleChargeCents?: number; chequeAmountCents: number; chequeNumber: string },
): CheckoutLedgerRow[] {
  const { chequeAmountCents, saleChargeCents = chequeAmountCents } = sale;
  return [
    ...creditAppliedRow(sale),
    ...debtClearedRow(sale),
    ...rowOf('cheque-sale', 'debit', saleChargeCents, saleChargeNote('cheque', sale.transactionId)),
    ...rowOf('cheque-tender', 'cheque', chequeAmountCents, `Cheque tender ${sale.chequeNumber}`),
  ];
}

/** What the rows add to the due at once: a cheque moves it only when it clears. */
export const checkoutLedgerDueDeltaCents = (rows: readonly CheckoutLedgerRow[]): number =>
  sumCents(rows, (row) => (row.type === 'cheque' ? 0 : row.amountCents));
