/*
 * Checks the rules for cheques, shares, debts and payment wording by calling each function
 * directly with small literal inputs. Most cases are table rows whose last column is the expected
 * result, so a new rule usually needs just a new row. Amounts are in cents, and the expected
 * values show how a sum is divided between lines as well as its total.
 */
import { expect, it } from 'vitest';
import { banksForStoreCountry } from './cheque-banks';
import { applyChequeStatus, CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE, type ChequeStatus } from './cheque-details';
import { canCancelReceivedCheque } from './cheque-rights';
import { applyCustomerDueCover, earlierBalanceLines } from './debt-lines';
import { recordPaymentConfirmSentence } from './payment-wording';
import { splitCreditAndMoneyLines } from './settlement';
import { CHEQUE_RESPLIT_NOTE, canReopenShare } from './shares';

// Columns are the present status, the wanted one and the refusal. ' Cleared ' proves that spaces
// and capitals in a stored status don't matter, and 'lost' that an unknown status is refused with
// a message that depends on the target.
it.each<[string | undefined, ChequeStatus, string]>([
  [undefined, 'cleared', 'Cheques must be marked deposited before clearing.'],
  ['deposited', 'cancelled', 'Only an issued cheque can be cancelled.'],
  [' Cleared ', 'bounced', 'This cheque is already finished.'],
  ['bounced', 'deposited', 'This cheque is already finished.'],
  ['lost', 'bounced', 'Bounce is only allowed while the cheque is still open.'],
  ['lost', 'deposited', 'Cannot mark this cheque as deposited.'],
])('a cheque that is %s cannot become %s', (status, to, message) => {
  expect(() => applyChequeStatus({ status }, to, 'now')).toThrow(message);
});

// A cashier needs both the right to process payments and to have recorded the cheque. A supervisor
// needs neither, but once the cheque is deposited even an owner is refused.
it.each([
  [{ role: 'supervisor' }, true],
  [{ role: 'owner', status: 'deposited' }, false],
  [{ role: 'cashier', canProcessPayments: true, recordedById: 'me' }, true],
  [{ role: 'cashier', canProcessPayments: true, recordedById: 'other' }, false],
  [{ role: 'cashier', recordedById: 'me' }, false],
])('who may cancel a cheque: %j', (ask, may) => {
  // The spread supplies what differs in each row, while the asking user stays 'me', so
  // recordedById decides whether the cheque is their own.
  expect(canCancelReceivedCheque({ userId: 'me', ...ask })).toBe(may);
});

it('offers the banks of Ghana when none are listed, and any bank elsewhere', () => {
  expect(banksForStoreCountry([], '')).toHaveLength(24);
  expect(banksForStoreCountry([], 'NG').map(({ name }) => name)).toEqual(['Other']);
});

// The third column says whether holds of a bounced cheque may be used again. It helps only a
// reversed share without a note: 'Sale voided' stays closed, and so does an applied share.
it.each([
  ['reversed', CHEQUE_RESPLIT_NOTE, false, true],
  ['reversed', CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE, false, true],
  ['reversed', null, false, false],
  ['reversed', null, true, true],
  ['reversed', 'Sale voided', true, false],
  ['applied', CHEQUE_RESPLIT_NOTE, true, false],
])('reopens a %s share noted %j', (status, server_note, afterBounce, may) => {
  expect(canReopenShare({ status, server_note }, afterBounce)).toBe(may);
});

it('covers what waits before what can be paid', () => {
  const debts = [
    { pickableCents: 3000, awaitingCents: 1000 },
    { pickableCents: 3000, awaitingCents: 0 },
  ];
  // The debts come to 7000 but only 5000 is due, so 2000 is covered: first the 1000 that waits,
  // then 1000 of the first debt's 3000. What remains, 2000 and 3000, adds up to the 5000 due.
  expect(applyCustomerDueCover(debts, 5000)).toEqual([
    { pickableCents: 2000, awaitingCents: 0, coveredCents: 2000 },
    { pickableCents: 3000, awaitingCents: 0, coveredCents: 0 },
  ]);
});

it('explains an earlier balance to the pesewa', () => {
  const opening = { notes: 'Opening', other_outlet: 0, amount_cents: 5000, created_at: null };
  // The breakdown, 5000 less 1000, explains the whole 4000. The two lines then share it: 3500 can
  // be paid now and 500 waits.
  expect(earlierBalanceLines(4000, [opening], 500)).toMatchObject([
    {
      remainingCents: 3500,
      breakdown: [
        { label: 'Opening balance', cents: 5000 },
        { label: 'Less earlier payments', cents: -1000 },
      ],
    },
    { remainingCents: 500, lineKey: 'awaiting:balance', pickable: false },
  ]);
});

it('spends store credit before money', () => {
  const lines = [
    { saleId: 'a', amountCents: 1000 },
    { saleId: 'b', amountCents: 2000 },
  ];
  // Credit of 1500 pays all of a and 500 of b, and money pays b's other 1500. The last 500 of the
  // money has no debt to go to and is in neither list.
  expect(splitCreditAndMoneyLines({ useCredit: true, creditBudgetCents: 1500, moneyCents: 2000, lines })).toEqual({
    creditLines: [lines[0], { saleId: 'b', amountCents: 500 }],
    moneyLines: [{ saleId: 'b', amountCents: 1500 }],
  });
});

it.each([
  [0, 2000, 0, -2000, "Add ₵20 to Ama's credit. New credit: ₵20."],
  [0, 2050, 2, 500, 'Use ₵20.50 cash to pay 2 sales. Ama will owe ₵5. Credit left: ₵0.'],
  [0, 0, 1, 0, 'Nothing to record for Ama.'],
  [
    1000,
    0,
    1,
    -300,
    "Use credit to pay 1 sale (₵10). This sale is now paid. Ama's credit stays ₵3 because this sale was already taken off it.",
  ],
  [
    1000,
    500,
    2,
    -1500,
    'Use credit (₵10) and ₵5 cash to pay 2 sales (₵15). These sales are now paid. Ama will owe ₵0. Credit stays ₵15: these sales were already taken off it, and the ₵5 cash is what changed the balance.',
  ],
])(
  'says what credit of %i and money of %i will do',
  (creditCents, moneyCents, salesCount, balanceAfterCents, sentence) => {
    // No tender or currency is passed, so the expected sentences also fix the defaults: "cash" and
    // the cedi sign.
    const payment = { customerName: 'Ama', creditCents, moneyCents, salesCount, balanceAfterCents };
    expect(recordPaymentConfirmSentence(payment)).toBe(sentence);
  },
);
