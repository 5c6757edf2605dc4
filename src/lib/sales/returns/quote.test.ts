/*
 * Checks quoteReturn on one part-paid sale, with 7 of its 10 units brought back. Each row
 * overrides parts of the sale or the request, and toMatchObject compares just the fields that the
 * row names.
 */
import { expect, it } from 'vitest';
import { quoteReturn } from './quote';

/**
 * The goods are worth 7000. The 6000 still owed comes off first, which leaves 1000 to refund.
 */
const SALE = {
  id: 's',
  customer_id: 'c',
  total_cents: 10_000,
  amount_paid_cents: 4000,
  payment_method: 'cash',
  payment_status: 'partially_paid',
  items: [{ id: 'l', quantity: 10, subtotal_cents: 10_000 }],
};
/**
 * The row has no type, so it counts as a cheque, and its negative amount is read as 6000.
 */
const CHEQUE = { payment_method: 'cheque', chequeLedgerRows: [{ amount_cents: -6000 }] };

it.each([
  [{}, {}, { outstandingReductionCents: 6000, totalRefundCents: 1000 }],
  [{}, { alreadyRefundedCents: 3500 }, { totalRefundCents: 500 }],
  [{}, { requestedRefundMethod: 'original', drawerCashCents: 300 }, { totalRefundCents: 300 }],
  [{}, { priorReturnedByLine: { l: 4 } }, { code: 'OVER_RETURN' }],
  [CHEQUE, {}, { message: 'This cheque has not cleared. No cash is handed back.' }],
  [{ ...CHEQUE, metadata: { amountReceived: 4000 } }, {}, { totalRefundCents: 1000 }],
  [{ customer_id: null }, { requestedRefundMethod: 'store_credit' }, { code: 'INELIGIBLE_SALE' }],
])('quotes 7 of 10 of a sale %j, asked with %j', (sale, request, quote) => {
  const requestedItems = [{ itemId: 'l', returnQuantity: 7 }];
  expect(quoteReturn({ sale: { ...SALE, ...sale }, requestedItems, ...request })).toMatchObject(quote);
});
