import { describe, expect, it } from 'vitest';
import { createCheckoutAttemptGate } from './attempt-gate';
import { formatCheckoutCashPreview } from './cash-sentence';
import { type CashSale, previewCash, quickAmounts } from './cash-tender';
import { calculateChangeBreakdown } from './change';
import { cleanReceivedText, receivedCentsOf, resolveCheckoutChargeCents } from './checkout-money';
import { checkoutTenderIds } from './tender-steps';

const formatMoney = (cents: number) => String(cents / 100);
const DEBTS = [
  { saleId: 'oldest', remainingCents: 2000 },
  { saleId: 'newer', remainingCents: 1500 },
];

describe('cash on a sale of 42.50', () => {
  const cases: [string, Partial<CashSale>, number, boolean, object][] = [
    [
      'a walk-in gets change and keeps no credit',
      { isNamed: false, balanceCents: -900 },
      5000,
      true,
      { change: 750, newCredit: 0, creditApplied: 0 },
    ],
    [
      'too little stays owed',
      { balanceCents: 1000 },
      3000,
      false,
      { newCredit: 1250, isPartialPayment: true, remainingDebt: 2250 },
    ],
    [
      'too much pays a debt without lines',
      { balanceCents: 2000 },
      5000,
      false,
      { debtCleared: 750, change: 0, remainingDebt: 1250 },
    ],
    [
      'too much is no money for what a cheque is about to pay',
      { balanceCents: 2000, laterCents: 1500 },
      5000,
      false,
      { debtCleared: 500, change: 250, remainingDebt: 1500 },
    ],
    [
      'change is kept as credit',
      {},
      5000,
      true,
      { change: 0, newCredit: 750, changeToCredit: true, remainingCredit: 750 },
    ],
    [
      'change that is kept is owed no more',
      { balanceCents: 2000, laterCents: 2000 },
      5000,
      true,
      { newCredit: 750, remainingDebt: 1250 },
    ],
    [
      'store credit pays first',
      { balanceCents: -3000 },
      2000,
      false,
      { creditApplied: 3000, cashDue: 1250, change: 750 },
    ],
    [
      'the oldest debt is paid before the sale',
      { balanceCents: 3500, olderDebts: DEBTS },
      2500,
      false,
      {
        appliedToThisSaleCents: 0,
        newCredit: 4250,
        remainingDebt: 5250,
        olderAllocationLines: [
          { saleId: 'oldest', amountCents: 2000 },
          { saleId: 'newer', amountCents: 500 },
        ],
      },
    ],
    [
      'an order is paid before all debts',
      { balanceCents: 3500, olderDebts: DEBTS, isOrder: true },
      5000,
      false,
      { appliedToThisSaleCents: 4250, debtCleared: 750, change: 0, remainingDebt: 2750 },
    ],
    [
      'only what debts and sale leave is change',
      { balanceCents: 3500, olderDebts: DEBTS },
      8000,
      false,
      { debtCleared: 3500, change: 250, remainingDebt: 0 },
    ],
  ];
  it.each(cases)('%s', (_, sale, received, keep, expected) => {
    const whole = { chargeCents: 4250, isNamed: true, balanceCents: 0, olderDebts: [], formatMoney, ...sale };
    expect(previewCash(whole, received, keep)).toMatchObject(expected);
  });

  it('is offered with the debt that no cheque covers yet', () => {
    const sale = { chargeCents: 4250, isNamed: true, balanceCents: 3500, laterCents: 1500, formatMoney };
    const offer = quickAmounts({ ...sale, olderDebts: DEBTS.slice(0, 1) }, 'GHS').find(
      ({ kind }) => kind === 'clear_debt',
    );
    expect(offer).toMatchObject({ amountCents: 6250, description: 'Bill 42.5 + debit 20' });
  });
});

it.each([
  [{ receivedCents: 0 }, 'Cash clears older debt first, then this sale.'],
  [
    { olderCents: 2000, dueAfterCents: 900 },
    '20 received: all of it clears older debt. This sale stays unpaid. Customer will owe 9.',
  ],
  [
    { olderCents: 2000, dueAfterCents: 900, unfinishedCents: 400 },
    '20 received: all of it clears older debt. This sale stays unpaid. Customer will owe 9, 4 of it for unfinished orders.',
  ],
  [
    { olderCents: 500, thisSaleCents: 1000, changeCents: 500 },
    '20 received: 5 clears older debt, 10 pays this sale, 5 change. Customer owes nothing.',
  ],
])('says what the cash does: %j', (figures, sentence) => {
  const nothing = {
    olderCents: 0,
    thisSaleCents: 0,
    changeCents: 0,
    dueAfterCents: 0,
    unfinishedCents: 0,
    unsuppliedCents: 0,
    chequeCents: 0,
  };
  const sale = { receivedCents: 2000, cashDueCents: 1000, hasOlderDebt: true, keepChangeAsCredit: false, formatMoney };
  expect(formatCheckoutCashPreview({ ...sale, ...nothing, ...figures })).toBe(sentence);
});

it.each<[string, number, string?]>([
  ['1,000', 100_000],
  ['7,50', 750],
  ['1.2.3', 123],
  ['₵ 19.99', 1999],
  ['.', 0],
  ['10.000', 1_000_000, 'XOF'],
])('reads %s as typed', (typed, cents, currency) => {
  const shown = [...typed].reduce((field, sign) => cleanReceivedText(field + sign, currency), '');
  expect(receivedCentsOf(shown)).toBe(cents);
});

it('counts change in the fewest pieces', () => {
  expect(Object.fromEntries(calculateChangeBreakdown(4770))).toEqual({
    '₵20': 2,
    '₵5': 1,
    '₵2': 1,
    '50p': 1,
    '20p': 1,
  });
  expect([...calculateChangeBreakdown(100_300, 'XOF')]).toEqual([
    ['F\u00a0CFA\u00a01\u00a0000', 1],
    ['F\u00a0CFA\u00a01', 3],
  ]);
});

it('never charges below nothing, nor more for a negative coupon', () => {
  expect([resolveCheckoutChargeCents(1000, 1500), resolveCheckoutChargeCents(1000.9, -5)]).toEqual([0, 1000]);
});

it('lets one tap through at a time, and none after the sale', () => {
  const gate = createCheckoutAttemptGate();
  expect([gate.claim(), gate.claim()]).toEqual([true, false]);
  gate.release();
  expect(gate.claim()).toBe(true);
  gate.commit();
  gate.release();
  expect(gate.claim()).toBe(false);
});

it.each([
  ['cash cod card', 'take_now', false, true, 'cash card'],
  ['cash cod card', 'deliver_later', true, false, 'cash cod card on_account'],
  ['cash cheque', 'take_now', true, false, 'cash cheque on_account'],
  ['cash', 'take_now', true, true, 'cash on_account cheque'],
])('offers of %s for %s', (allowed, fulfillmentMode, hasCustomer, chequeCheckoutEnabled, offered) => {
  const ids = checkoutTenderIds({ allowed: allowed.split(' '), fulfillmentMode, hasCustomer, chequeCheckoutEnabled });
  expect(ids.join(' ')).toBe(offered);
});
