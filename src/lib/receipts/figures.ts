import { formatCurrencyInFull, isCfaFranc, payableCents } from '@/lib/money';
import { bookSavingsCents } from '@/lib/pricing/book-savings';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { spreadCents } from '@/lib/sales/undo/goods';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readTaxComponents, type TaxComponentAmount } from '@/lib/tax';
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { chequeDetailsOf, formatSalePaymentMethodLabel, resolveCashChequeSplit } from './payment-labels';
import type { ReceiptLineItem, ReceiptTransaction, TenderAmountLine } from './receipt-data';
import { buildReceiptAccountNoteLines, getReceiptAccountMovements, metadataOf } from './receipt-rules';

// The amounts of a receipt, for paper, page and screen alike.

export interface ReceiptTaxSummary {
  subtotalCents: number;
  taxCents: number;
  components: { code: string; name: string; cents: number }[];
}

/** A sale keeps its tax to the hundredth, for the reports. On a receipt in francs it is whole, as all else there. */
export function taxBreakdownOf(transaction: ReceiptTransaction, currencyCode?: string | null): TaxComponentAmount[] {
  const breakdown = transaction.tax_breakdown ?? metadataOf(transaction).tax_breakdown;
  const components = readTaxComponents(isRecord(breakdown) ? breakdown.components : null);
  if (!isCfaFranc(currencyCode)) return components;
  const exact = components.map(({ cents }) => cents);
  const whole = payableCents(
    sumCents(exact, (cents) => cents),
    currencyCode,
  );
  const shares = spreadCents(whole, exact, currencyCode);
  return components.map((component, index) => ({ ...component, cents: shares[index] ?? 0 }));
}

/** Below 0 for a return. What is only worked out from the lines never is: a discount is no tax. */
export function buildReceiptTaxSummary(
  transaction: ReceiptTransaction,
  currencyCode?: string | null,
): ReceiptTaxSummary {
  const metadata = metadataOf(transaction);
  const total = transaction.total_amount_cents;
  const components = taxBreakdownOf(transaction, currencyCode)
    .filter(({ code, cents }) => code && cents !== 0)
    .map(({ code, name, cents }) => ({ code: code.toUpperCase(), name, cents }));
  const stated = [transaction.tax_cents, metadata.tax_cents].find((cents) => typeof cents === 'number');
  const beyondLines = total - sumCents(transaction.items, (item) => numberOr(item.subtotal_cents, 0));
  const exactCents = signedCents(stated ?? (sumCents(components, ({ cents }) => cents) || wholeCents(beyondLines)));
  const taxCents = payableCents(exactCents, currencyCode);
  const beforeTax = wholeCents(metadata.subtotal_cents) || signedCents(total - exactCents);
  return { subtotalCents: beforeTax + exactCents - taxCents, taxCents, components };
}

/** Taken off the lines as a whole: without it they would come to more than the total. */
export const receiptDiscountCents = (transaction: ReceiptTransaction): number =>
  wholeCents(transaction.discount_cents ?? metadataOf(transaction).coupon_discount_cents);

/** What of a line came back, or was never handed over. */
export const receiptLineRemarks = (item: ReceiptLineItem): [label: string, quantity: number][] => {
  const remarks: [string, number][] = [
    ['Returned', numberOr(item.returned_quantity, 0)],
    ['Not supplied', numberOr(item.unsupplied_quantity, 0)],
  ];
  return remarks.filter(([, quantity]) => quantity > 0);
};

/** What the sale did to the customer's account, and what they saved by their partner's prices and coupon. */
export function receiptNoteLines(transaction: ReceiptTransaction, currencyCode?: string | null): string[] {
  // Calling a sale off takes back all that it did to the account.
  if (isVoidStatus(transaction.status)) return [];
  const savedCents = receiptDiscountCents(transaction) + bookSavingsCents(transaction.items, currencyCode);
  const money = (cents: number) => formatCurrencyInFull(cents, currencyCode);
  const isSale = transaction.total_amount_cents > 0;
  return [
    ...(isSale && savedCents > 0 ? [`You saved ${money(savedCents)}`] : []),
    ...buildReceiptAccountNoteLines(transaction, money, transaction.standing !== undefined),
  ];
}

/** Below "Discount" a subtotal would be what is left of the items, and this is without tax. */
export const subtotalLabel = (discountCents: number, taxCents: number): string =>
  discountCents > 0 && taxCents > 0 ? 'Before tax' : 'Subtotal';

const DELIVERY_LABELS = new Map<unknown, string>([
  ['courier_direct', 'Delivery (courier)'],
  ['store_absorb', 'Delivery (absorbed)'],
]);

export const STILL_DUE = 'Still due';

/** The fee of a delivery, if there is one, what the customer pays the shop in all, and how much of that is still to come. */
export function receiptGrandTotal(transaction: ReceiptTransaction) {
  const metadata = metadataOf(transaction);
  const feeCents = wholeCents(metadata.shippingCents ?? metadata.shipping_cents);
  const settlement = metadata.deliverySettlement ?? metadata.delivery_settlement;
  const includesDelivery = feeCents > 0 && settlement === 'store_collect';
  const cents = transaction.total_amount_cents + (includesDelivery ? feeCents : 0);
  const due = transaction.standing?.find(({ label }) => label === STILL_DUE);
  return {
    delivery: feeCents > 0 ? { label: DELIVERY_LABELS.get(settlement) ?? 'Delivery', cents: feeCents } : null,
    includesDelivery,
    cents,
    dueCents: transaction.standing ? (due?.cents ?? 0) : cents,
  };
}

/** What was paid with each tender, where there was more than the method says. */
export function receiptTenderAmounts(transaction: ReceiptTransaction): TenderAmountLine[] {
  const { chequeCents, restCents } = chequeTenderOf(transaction);
  const isForPart = wordOf(transaction.payment_method) === 'cheque' && restCents > 0;
  // A later copy says what is due by then.
  const due = isForPart && !transaction.standing ? [{ label: STILL_DUE, cents: restCents }] : [];
  const fromLedger = metadataOf(transaction).receiptTenderAmountLines;
  if (Array.isArray(fromLedger) && fromLedger.length > 0) {
    const paid = fromLedger
      .filter(isRecord)
      .map(({ label, cents }) => ({ label: String(label), cents: signedCents(cents) }));
    return [...paid, ...due];
  }
  const alone = {
    cashCents: 0,
    chequeCents,
    chequeLabel: formatSalePaymentMethodLabel('cheque', transaction.metadata),
  };
  const split = resolveCashChequeSplit(transaction) ?? (isForPart ? alone : null);
  if (!split) return [];
  return [
    ...(split.cashCents > 0 ? [{ label: 'Cash', cents: split.cashCents }] : []),
    { label: split.chequeLabel, cents: split.chequeCents },
    ...due,
  ];
}

/** What a cheque sale was paid with, and what stays on the customer's account beside the cheque. */
export function chequeTenderOf(sale: ReceiptTransaction) {
  const cashCents = resolveCashChequeSplit(sale)?.cashCents ?? 0;
  const credit = getReceiptAccountMovements(sale).find(({ kind }) => kind === 'store_credit_applied');
  const askedCents = wholeCents(sale.total_amount_cents - (credit?.amountCents ?? 0) - cashCents);
  const chequeCents = signedCents(chequeDetailsOf(metadataOf(sale))?.amount_cents) || askedCents;
  return { cashCents, chequeCents, restCents: wholeCents(askedCents - chequeCents) };
}

/** What crossed the counter in a cash sale. */
export function receiptCash(transaction: ReceiptTransaction): { receivedCents: number | null; changeCents: number } {
  const { amountReceived, change } = metadataOf(transaction.payment_method === 'cash' ? transaction : {});
  return {
    receivedCents: amountReceived == null ? null : signedCents(amountReceived),
    changeCents: wholeCents(change),
  };
}
