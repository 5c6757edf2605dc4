/*
 * Pins the money rules of sales to literal results: how a payment spreads over debts, what a sale
 * still owes, which label it gets, what a void or return takes back and which tenders a till
 * offers. Each table feeds its rows to one test body, so a row states just the inputs its rule
 * turns on. Sums are whole cents, except the amounts typed by hand, and `String` serves as the
 * money formatter so that expected texts show them bare.
 */
import { expect, it } from 'vitest';
import type { SaleLedgerRow } from '@/lib/receivables/sale-debt';
import { formatPaymentBreakdownPlain, formatStoredPaymentBreakdown } from './allocation/breakdown-text';
import { linesFromAllocationState, validateAllocationLines } from './allocation/manual-allocation';
import { applyPaymentOldestFirst, compareSalesOldestFirst } from './allocation/oldest-first';
import { decideCodDelivery, deliveryFeeText } from './cod';
import {
  effectiveLedgerMethods,
  type MethodSources,
  methodsForTill,
  parseRemotePosPaymentPolicy,
} from './payment-policy';
import { splitCheckoutCashOldestFirst } from './recording/cash-split';
import { paymentFollowUpDueCents, type SaleLedgerSnapshot } from './sale-due';
import { moneyStatusLabelFor, type SaleMoneyFacts } from './sale-money';
import { RETURN_DEBT_REDUCTION_NOTE, returnDebtReductionCents, voidLedgerReversals } from './void-rules';

/**
 * Oldest first, 3500 in all. The earlier balance has a date but no order number, `b` the reverse,
 * and the blanks around 104 must not reach the text.
 */
const debts = [
  { saleId: '__earlier_balance__', remainingCents: 2000, createdAt: '2024-11-02' },
  { saleId: 'b', remainingCents: 1500, orderNumber: ' 104 ' },
];

it('pays the oldest debts first and says so', () => {
  const sales = [{ id: 'c', created_at: '2024-01-02' }, { id: 'b', placed_at: '2024-01-02' }, { id: 'z' }];
  // A sale without a date comes first. `b` and `c` share a day, so the id decides; a stable sort
  // by date alone would leave `c` ahead.
  expect(sales.sort(compareSalesOldestFirst).map(({ id }) => id)).toEqual(['z', 'b', 'c']);
  // 2000 clears the first debt; the other 1000 leaves 500 of the second's 1500.
  expect(
    formatPaymentBreakdownPlain(applyPaymentOldestFirst({ debts, paymentCents: 3000, owedCents: 3500 }), String),
  ).toBe(
    [
      'Payment received: 3000',
      '• Earlier balance (2 Nov) — 2000 → now Paid',
      '• Sale #104 — 1000 → now Partial, 500 left',
      'Customer still owes: 500',
    ].join('\n'),
  );
  // With `reducesDue` off, the customer still owes the full 3500, and the 500 beyond it is held
  // instead of becoming credit.
  expect(applyPaymentOldestFirst({ debts, paymentCents: 4000, owedCents: 3500, reducesDue: false })).toMatchObject({
    creditCents: 0,
    accountHoldCents: 500,
    customerStillOwesCents: 3500,
  });
  // Older debts take 3500 of the 6000 first, so this sale gets 2500 of its 5000.
  expect(
    splitCheckoutCashOldestFirst({ olderDebts: debts, saleRemainingCents: 5000, cashCents: 6000, formatMoney: String })
      .note,
  ).toBe('Paid 6000 — 3500 to older debt, 2500 to this sale. 2500 left on this sale.');
  // The reversed 900 must not count: 7000 - 5000 leaves 2000 as credit, not 1100.
  const rows = [
    { saleId: 'a', amountCents: 5000, remainingNowCents: 0 },
    { saleId: 'b', amountCents: 900, remainingNowCents: 0, status: 'reversed' },
  ];
  expect(
    formatStoredPaymentBreakdown({ rows, paymentCents: 7000, openDebtCents: 0, formatMoney: String }).lines.slice(1),
  ).toEqual(['• Sale #A — 5000 → now Paid', '• 2000 added to customer credit', 'Applied to debt']);
});

// The two refusals are separate checks. 20.01 is a cent over its line's 2000 though the total fits
// 3001; 20 and 10.02 each fit their line but add up to 3002. In the first row neither the currency
// sign nor the half cent may cause a refusal.
it.each([
  ['₵20', '10.005', undefined],
  ['20.01', '', 'An amount exceeds that line’s remaining balance'],
  ['20', '10.02', 'Allocated total exceeds the payment amount'],
])('checks a payment of 30.01 split by hand into %s and %s', (first, second, message) => {
  const lines = linesFromAllocationState(
    debts,
    { __earlier_balance__: true, b: true },
    { __earlier_balance__: first, b: second },
  );
  const remainingBySaleId = new Map(debts.map((debt) => [debt.saleId, debt.remainingCents]));
  // `toEqual` ignores undefined properties, so an accepted result may come without a `message`
  // key.
  expect(validateAllocationLines({ paymentCents: 3001, lines, remainingBySaleId })).toEqual({ ok: !message, message });
});

/**
 * Ledger signs: a charge is positive, and what pays it off is negative.
 */
const debit = (amount_cents: number) => ({ type: 'debit', amount_cents });
const cheque = (status: string) => ({ type: 'cheque', amount_cents: -3000, cheque_details: { status } });

// The sale's total stays 10,000, so rows differ by ledger and sums. Where the same 2000 is both
// collected and allocated outside the ledger it counts once: 10,000 - 2000 - 1000 short supply =
// 7000. The cleared cheque likewise comes off once, 5000 - 3000 = 2000, although it is in the
// ledger and among the linked allocations.
it.each<[string, string, SaleLedgerRow[], Partial<SaleLedgerSnapshot>, number]>([
  [
    'a return lowers it',
    'on_account',
    [debit(10_000), { type: 'adjustment', amount_cents: -4000, notes: RETURN_DEBT_REDUCTION_NOTE }],
    {},
    6000,
  ],
  ['so does store credit', 'on_account', [debit(10_000)], { creditSettledCents: 2500 }, 7500],
  ['also on the rest of a part payment', 'cash', [debit(4000)], { creditSettledCents: 2500 }, 1500],
  ['short supply doesn’t', 'on_account', [debit(10_000)], { shortSupplyCents: 1000 }, 10_000],
  [
    'shares and short supply do',
    'Cash on delivery',
    [debit(10_000)],
    { collectedCents: 2000, allocatedOutsideLedgerCents: 2000, shortSupplyCents: 1000 },
    7000,
  ],
  [
    'what was collected before it was edited to more does',
    'cod',
    [debit(6000), { type: 'payment', amount_cents: -6000 }, debit(4000)],
    { collectedCents: 6000 },
    4000,
  ],
  ['a waiting cheque is what is followed up', 'cash', [debit(5000), cheque('pending')], {}, 3000],
  ['a bounced one paid nothing', 'cash', [debit(5000), cheque('bounced')], {}, 5000],
  [
    'a cleared one counts once',
    'cheque',
    [debit(5000), { ...cheque('cleared'), allocated: true }],
    { linkedAllocatedToSaleCents: 3000 },
    2000,
  ],
])('what a sale of 100.00 still owes: %s (%s)', (_name, paymentMethod, rows, sums, dueCents) => {
  const none = {
    collectedCents: 0,
    balanceCents: 0,
    allocatedOutsideLedgerCents: 0,
    linkedAllocatedToSaleCents: 0,
    creditSettledCents: 0,
  };
  // `sums` is spread last so that a row's figures replace the zeros.
  expect(
    paymentFollowUpDueCents(
      { id: 's', totalCents: 10_000, paymentMethod },
      new Map([['s', { ...none, rows, ...sums }]]),
    ),
  ).toBe(dueCents);
});

// Several facts can hold at once, so the rows fix which wins: a refund over a dispute, full credit
// over `buyerPaid`, a payout over `buyerPaid`.
it.each<[SaleMoneyFacts, string]>([
  [{ paymentStatus: 'refunded', storeFundsState: 'disputed' }, 'Returned'],
  [{ storeFundsState: 'held_in_escrow', paymentMethod: 'cash-on-delivery' }, 'In escrow · CoD due'],
  [{ amountPaidCents: 400 }, 'Partial'],
  [{ creditAppliedCents: 1000, buyerPaid: true }, 'Covered by credit'],
  [{ buyerPaid: true, storeFundsState: 'paid_out' }, 'Paid out'],
])('labels %j as %s', (sale, label) => {
  expect(moneyStatusLabelFor({ totalCents: 1000, ...sale })).toBe(label);
});

it('undoes only what moved the balance, and lets no unpaid order be delivered', () => {
  // Only `a` is to be reversed. The pending cheque has not moved the balance yet, and `d` is
  // itself a reversal, known by how its note begins.
  const rows = [
    { id: 'a', ...debit(5000) },
    { id: 'c', ...cheque('pending') },
    { id: 'd', ...debit(1), notes: 'Void reversal of x' },
  ];
  expect(voidLedgerReversals(rows)).toEqual([{ originalId: 'a', amountCents: -5000, notes: 'Void reversal of a' }]);
  // The return asks for 5000, but only 10,000 - 4000 paid - 3000 already taken off = 3000 is still
  // owed.
  expect(
    returnDebtReductionCents({
      quoteOutstandingReductionCents: 5000,
      totalCents: 10_000,
      amountPaidCents: 4000,
      priorReductionCents: 3000,
    }),
  ).toBe(3000);
  // One owed cent is enough to refuse, even with the right to override and a reason given.
  expect(decideCodDelivery({ owedCents: 1, canOverride: true, overrideReason: 'A good customer' }).ok).toBe(false);
});

/**
 * `barter` is no known tender and must not turn up in any result below.
 */
const policy = parseRemotePosPaymentPolicy({ global_enabled: ['cash', 'mobile_money', 'barter'] });
const answered: MethodSources['allowed'] = { methods: ['cash', 'cod'], cachedAt: 100 };

// The newer word wins: an override of 99 yields to the answer cached at 100, one of 100 doesn't.
// `card` drops out because the policy doesn't enable it, and if nothing is left the till falls
// back to cash. An empty `ledger_enabled` means none, while a missing one leaves the policy's own
// list.
it.each<[unknown, number | null, MethodSources['allowed'], string[], string[]]>([
  [null, null, null, ['cash'], ['cheque', 'mobile_money']],
  [['card', 'mobile_money'], 99, answered, ['cash', 'cod'], ['cheque', 'mobile_money']],
  [{ methods: ['card', 'mobile_money'], ledger_enabled: [] }, 100, answered, ['mobile_money'], []],
  [{ methods: ['card'], ledger_enabled: ['cheque', 'cash'] }, null, null, ['cash'], ['cheque']],
])('offers tenders for the override %j of %s', (override, overrideUpdatedAt, allowed, methods, ledger) => {
  expect(methodsForTill({ policy, override, overrideUpdatedAt, allowed })).toEqual(methods);
  expect(effectiveLedgerMethods(policy, override)).toEqual(ledger);
});

it('names the sum to ask for at the door', () => {
  // The sum is named only when goods are owed too: 100 + 40 = 140.
  expect([0, 100].map((owedCents) => deliveryFeeText(String, 40, owedCents))).toEqual([
    'The delivery fee of 40 comes on top.',
    'The delivery fee of 40 comes on top: 140 in all.',
  ]);
});
