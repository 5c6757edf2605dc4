/*
 * Checks how an order is priced once part of it can't be supplied, and when an order may be
 * cancelled. The quote cases lay their own columns over a base sale, turn a map of supplied
 * quantities into supply lines and compare four figures in cents. A second set does the same in
 * francs, where rounding shows. The cancel cases match only the fields they name in the answer.
 */
import { expect, it } from 'vitest';
import { evaluateOrderCancelEligibility } from './cancel-eligibility';
import { quoteShortPick } from './short-pick';

/**
 * The total is 6000 + 3500 + 500. The 780 of tax is already inside the 6000, so adding it again
 * would upset the expected shares.
 */
const SALE = { total_cents: 10_000, shipping_cents: 500 };
const ITEMS = [
  { id: 'a', quantity: 2, subtotal_cents: 6000, tax_cents: 780 },
  { id: 'b', quantity: 1, subtotal_cents: 3500 },
];

// biome-ignore format: a table
it.each<[string, object, Record<string, number>, number[]]>([
  ['unpaid, the tax counted once', {}, { a: 1 }, [3000, 0, 0, 7000]],
  ['with its share of the discount', { discount_cents: 1000 }, { a: 1 }, [2684, 0, 0, 7316]],
  ['paid', { buyer_payment_status: 'paid' }, { a: 1 }, [3000, 0, 3000, 0]],
  ['paid below the reduced total', { amount_paid_cents: 2000 }, { a: 1 }, [3000, 0, 0, 5000]],
  ['paid above it', { amount_paid_cents: 8000 }, { a: 1 }, [3000, 0, 1000, 0]],
  ['partly with store credit', { source: '{"creditApplied":2000}' }, { a: 1 }, [3000, 0, 0, 5000]],
  ['nothing ships', {}, { a: 0, b: 0 }, [9500, 500, 0, 0]],
  ['more than was ordered', {}, { a: 5 }, [0, 0, 0, 10_000]],
])('quotes goods, shipping, refund and due: %s', (_, sale, supplied, figures) => {
  // An item left out of the map gets no supply line and ships in full: { a: 1 } keeps b whole and
  // takes half of the 6000 off a.
  const lines = Object.entries(supplied).map(([itemId, fulfilledSelectedQuantity]) => ({ itemId, fulfilledSelectedQuantity }));
  const quote = quoteShortPick({ ...SALE, ...sale }, ITEMS, lines, 'GHS');
  expect([quote.shortSupplyGoodsCents, quote.shortSupplyShippingCents, quote.refundCents, quote.remainingDueCents]).toEqual(figures);
});

// Values move in steps of 100 cents here. For a, 150 000 × 1.85 / 2 = 138 750 becomes 138 800; for
// b, 234 200 × 1.58 / 1.75 is about 211 449 and becomes 211 400.
it.each([
  [150_000, 0, 1.85, 138_800 + 211_400],
  [250_000, 72_600, 1.8, 371_100],
])('what was weighed short takes whole francs off %i, less a coupon of %i', (cents, discount_cents, supplied, due) => {
  const items = [
    { id: 'a', quantity: 2, subtotal_cents: cents },
    { id: 'b', quantity: 1.75, subtotal_cents: 234_200 },
  ];
  const supply = [
    { itemId: 'a', fulfilledSelectedQuantity: supplied },
    { itemId: 'b', fulfilledSelectedQuantity: 1.58 },
  ];
  const sale = { total_cents: cents + 234_200 - discount_cents, discount_cents };
  expect(quoteShortPick(sale, items, supply, 'XOF').remainingDueCents).toBe(due);
});

const PAID = { buyerPaid: true, storeFundsState: 'paid_out', customerId: 'c', customerName: 'Ama' };

it.each<[object, string | null, object]>([
  [{ fulfillmentStatus: ' Canceled ' }, null, { reason: 'already_cancelled' }],
  [{ fulfillmentStatus: 'Fulfilled' }, 'owner', { reason: 'delivered' }],
  [{ fulfillmentStatus: 'processing' }, 'cashier', { reason: 'processing_started' }],
  [{ fulfillmentStatus: 'shipped' }, 'manager', { eligible: true }],
  [{ fulfillmentStatus: 'lost' }, 'owner', { reason: 'processing_started' }],
  [{ paymentStatus: 'failed' }, null, { reason: 'payment_state' }],
  [{ storeFundsState: null }, null, { reason: 'paid' }],
  [PAID, null, { moneyTaken: true }],
  [{ ...PAID, customerName: 'Walk-in' }, null, { reason: 'paid_no_customer' }],
  [{ ...PAID, saleChannel: 'marketplace_b2c' }, null, { reason: 'paid' }],
])('judges the cancel of %j by %s', (order, jobRole, answer) => {
  // The row is spread last, so its fields replace these defaults, and an explicit null stays null.
  const record = { saleChannel: 'pos', storeFundsState: 'unpaid', ...order };
  expect(evaluateOrderCancelEligibility(record, { jobRole })).toMatchObject(answer);
});
