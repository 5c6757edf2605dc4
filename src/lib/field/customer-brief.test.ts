/*
 * Pins the short texts of the customer brief: balance, order title, payment label and date. The
 * tables include the inputs that fall through to a default, such as NaN, a blank name and an
 * unlisted payment status.
 */
import { expect, it } from 'vitest';
import { orderItemSubtitle, owingHeadline, stopHubOrderMoneyLabel, stopHubWhenLabel } from './customer-brief';

it.each([
  [0, 'Settled', 0],
  [-2500, 'Store credit', 2500],
  [1200.4, 'Due', 1200],
  [Number.NaN, 'Settled', 0],
])('a balance of %s reads %s', (balance, label, cents) => expect(owingHeadline(balance)).toEqual({ label, cents }));

it.each([
  ['Sugar', 3, 'Sugar · +2'],
  ['Sugar', 1, 'Sugar'],
  [null, 3, '3 items'],
  [' ', 0, null],
])('an order of %s and %s items is titled %s', (name, count, title) =>
  expect(orderItemSubtitle(name, count)).toBe(title),
);

it.each([
  ['partial', 'cash', 'Partial'],
  ['refunded', 'cash', 'Returned'],
  [null, 'credit', 'On account'],
  ['pending', 'cod', 'Unpaid'],
])('an order that is %s by %s reads %s', (buyerPaymentStatus, paymentMethod, label) =>
  expect(stopHubOrderMoneyLabel({ buyerPaymentStatus, paymentMethod })).toBe(label),
);

it('a date names its year only when that is another', () => {
  // Months count from 0, so this is 1 June 2024. The texts carry no zone and are read as local
  // time, which keeps the expected days the same on any machine.
  const now = new Date(2024, 5, 1);
  expect(['2024-03-05T12:00:00', '2023-03-05T12:00:00', 'soon'].map((text) => stopHubWhenLabel(text, now))).toEqual([
    '5 Mar',
    '5 Mar 2023',
    '—',
  ]);
});
