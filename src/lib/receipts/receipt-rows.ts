/*
 * Turns the items and money of a transaction into formatted text, ready to be laid out.
 * describeReceiptLine takes one item, and describeReceiptMoney builds the totals, the payment rows
 * and the notes. Both work in cents and format them last, in the currency passed in. A row that
 * doesn't apply is left out instead of printed empty.
 */
import { formatCurrencyInFull } from '@/lib/money';
import { formatObservedQuantity } from '@/lib/quantities';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import {
  buildReceiptTaxSummary,
  receiptCash,
  receiptDiscountCents,
  receiptGrandTotal,
  receiptLineRemarks,
  receiptNoteLines,
  receiptTenderAmounts,
  subtotalLabel,
} from './figures';
import { receiptPaymentMethodDisplay } from './ledger-tenders';
import { formatChequeClearanceStatus } from './payment-labels';
import type { ReceiptLineItem, ReceiptTransaction } from './receipt-data';
import { metadataOf } from './receipt-rules';

// A receipt in words, for the screen and the A4 page.

export type ReceiptRow = readonly [label: string, value: string];

/**
 * Lets a row be written as a condition followed by its content, where false or null means no row.
 */
type MaybeRow = ReceiptRow | null | false;

const present = (rows: MaybeRow[]) => rows.filter((row) => row !== null && row !== false);

/**
 * Price and amount are printed as recorded and not multiplied again. A selected quantity of 2
 * beside a quantity of 24 prints 2, which belongs with the selected unit; an empty abbreviation
 * falls back to the unit's name.
 */
export function describeReceiptLine(item: ReceiptLineItem, currencyCode?: string | null) {
  return {
    name: item.product_name,
    priceBookLabel: trimmedText(readRecord(item.metadata)?.price_book_label),
    quantity: formatObservedQuantity(item.selected_quantity ?? item.quantity),
    unit: item.selected_uom_abbreviation || item.selected_uom_name || null,
    unitPrice: formatCurrencyInFull(item.unit_price_cents, currencyCode),
    amount: formatCurrencyInFull(item.subtotal_cents, currencyCode),
    remarks: receiptLineRemarks(item).map(([label, quantity]) => `${label} ${formatObservedQuantity(quantity)}`),
  };
}

export function describeReceiptMoney(transaction: ReceiptTransaction, currencyCode?: string | null) {
  const money = (cents: number) => formatCurrencyInFull(cents, currencyCode);
  const amountRow = (label: string, cents: number): ReceiptRow => [label, money(cents)];
  const { subtotalCents, taxCents, components } = buildReceiptTaxSummary(transaction, currencyCode);
  // Without named components the whole tax goes under one plain name. Zero amounts are dropped
  // below, so an untaxed sale gets no tax row.
  const taxes = components.length > 0 ? components : [{ name: 'Tax', cents: taxCents }];
  const { delivery, cents: totalCents } = receiptGrandTotal(transaction);
  // Null means that there is nothing to say about money received, so a received 0 still gets its
  // row, while change needs to be above zero.
  const { receivedCents, changeCents } = receiptCash(transaction);
  const discountCents = receiptDiscountCents(transaction);
  const clearance = formatChequeClearanceStatus(transaction);
  const accountNote = trimmedText(metadataOf(transaction).accountReceiptNote);
  // With a total of 9000 and a discount of 1000 the column starts at 10000 and takes off 1000. The
  // subtotal is shown only when tax or delivery follows it, as it has nothing to lead up to
  // otherwise.
  return {
    totals: present([
      // Above what is taken off it, or the column wouldn't add up.
      discountCents > 0 && amountRow('Items', transaction.total_amount_cents + discountCents),
      discountCents > 0 && amountRow('Discount', -discountCents),
      (taxCents !== 0 || delivery !== null) && amountRow(subtotalLabel(discountCents, taxCents), subtotalCents),
      ...taxes.map(({ name, cents }) => cents !== 0 && amountRow(name, cents)),
      delivery && amountRow(delivery.label, delivery.cents),
    ]),
    total: money(totalCents),
    payment: present([
      ['Payment method', receiptPaymentMethodDisplay(transaction)],
      ...receiptTenderAmounts(transaction).map(({ label, cents }) => amountRow(label, cents)),
      clearance !== null && ['Cheque status', clearance],
      receivedCents !== null && amountRow('Received', receivedCents),
      changeCents > 0 && amountRow('Change', changeCents),
      ...(transaction.standing ?? []).map(({ label, cents }) => amountRow(label, cents)),
      transaction.payment_reference ? ['Reference', transaction.payment_reference] : null,
      // Or it would look like one for goods that were sold.
      isVoidStatus(transaction.status) && ['Status', transaction.status.toUpperCase()],
    ]),
    notes: [...receiptNoteLines(transaction, currencyCode), ...(accountNote?.split('\n') ?? [])],
  };
}
