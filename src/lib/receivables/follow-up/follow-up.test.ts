/*
 * Pins the rules that decide what staff see and may do when chasing money: how cheques are filed
 * and moved on, where a due comes from, how it is parted among sales, when a payment can be
 * recorded and which sync state wins. The cases are plain data passed straight to the functions,
 * with the current day given as an argument, so the results don't depend on the clock.
 */
import { expect, it } from 'vitest';
import type { ChequeDetails } from '../cheque-details';
import { canConfirmCheque, chequeRowFromCreditRow, countChequesByFilter, nextChequeActions } from '../cheque-list';
import { paymentFollowUpDueBySale } from './due-by-sale';
import { moneyRowSyncState, moneyRowSyncStateById } from './money-sync';
import { buildPaymentFollowUpCustomerRows } from './outstanding';
import { canRecordPaymentFollowUp, paymentFollowUpTrailingMeta } from './tickets';

const NONE = {
  customer_id: null,
  store_id: null,
  transaction_id: null,
  recorded_by: null,
  visit_id: null,
  created_at: null,
};

// Today is 2026-03-10 in each case. Due the day before is overdue, due the same day is due soon,
// and eight days ahead is neither. Without a due date the cheque's own date counts, so the 17th is
// both post-dated and due soon. A bounced cheque leaves the open filters, even with a due date in
// the past.
it.each<[ChequeDetails | null, string]>([
  [null, 'all open'],
  [{ due_date: '2026-03-09' }, 'all open overdue'],
  [{ due_date: '2026-03-10' }, 'all open due_soon'],
  [{ due_date: '2026-03-18' }, 'all open'],
  [{ status: 'deposited', cheque_date: '2026-03-17' }, 'all open deposited post_dated due_soon'],
  [{ status: 'bounced', cheque_date: '2026-03-11', due_date: '2026-03-01' }, 'all bounced'],
])('files the cheque %j under: %s', (details, filters) => {
  const names = { customer_name: null, recorder_name: null };
  const row = chequeRowFromCreditRow({
    ...NONE,
    ...names,
    id: '1',
    amount_cents: -1,
    cheque_details: JSON.stringify(details),
  });
  const counts = countChequesByFilter([row], '2026-03-10');
  // Filters that count the cheque are joined in the key order of the counts, so the expected
  // strings depend on that order too.
  expect(
    Object.entries(counts)
      .flatMap(([id, count]) => (count ? id : []))
      .join(' '),
  ).toBe(filters);
});

it.each([
  ['pending', 'cashier', ['deposited']],
  ['pending', 'supervisor', ['deposited', 'bounced']],
  ['deposited', 'cashier', []],
  ['deposited', 'manager', ['cleared', 'bounced']],
  ['bounced', 'cashier', []],
  ['bounced', 'owner', ['represent']],
  ['cleared', 'owner', []],
])('offers for a %s cheque to a %s: %j', (status, role, steps) => {
  expect(nextChequeActions(status, true, canConfirmCheque(true, role))).toEqual(steps);
});

// Ben has a sale but no account in the list, so over all time his due is 0 and his row drops out.
// For the period his 3000 sorts above Ama's 2000, and her account's 5000 is ignored.
it('takes the due from the account over all time, and from the sales for a period', () => {
  const customers = [{ customerId: 'a', name: 'Ama', phone: null, customerDueCents: 5000, isActive: true }];
  const sale = { paymentMethod: 'on_account', amountPaidCents: 0 };
  const tickets = [
    { ...sale, id: '1', customerId: 'a', totalCents: 2000 },
    { ...sale, id: '2', customerId: 'b', customerName: 'Ben', totalCents: 3000 },
  ];
  const dues = (allTime: boolean) =>
    buildPaymentFollowUpCustomerRows({ customers, tickets, allTime }).map((row) => `${row.name} ${row.dueCents}`);
  expect([dues(true), dues(false)]).toEqual([['Ama 5000'], ['Ben 3000', 'Ama 2000']]);
});

it.each<[string, number, boolean, [string, number][], number[]]>([
  ['an earlier balance', 5000, true, [['charged', 2000]], [3000]],
  ['money that came in for no sale', 1500, true, [['charged', 1500]], []],
  [
    'the sales of a period',
    2700,
    false,
    [
      ['ordered', 700],
      ['charged', 2000],
    ],
    [],
  ],
])('parts a due among its sales, with %s', (_, dueCents, allTime, ofSales, beside) => {
  const ama = { customerId: 'a', name: 'Ama', phone: null, dueCents, isActive: true };
  const sale = { customerId: 'a', amountPaidCents: 0, creditAppliedCents: 0, storeFundsReceived: false, createdAt: 0 };
  // The unbooked sale stands first on purpose: over all time it must be passed over, while for a
  // period it takes its 700 before the other gets 2000.
  const tickets = [
    // Not yet booked on the account.
    { ...sale, id: 'ordered', paymentMethod: 'cod', totalCents: 700 },
    { ...sale, id: 'charged', paymentMethod: 'on_account', totalCents: 2000 },
  ];
  const due = paymentFollowUpDueBySale([ama], tickets, { ledgers: new Map(), covers: new Map() }, allTime);
  expect([[...due.centsOfSale], due.beside.map(({ cents }) => cents)]).toEqual([ofSales, beside]);
});

it('takes a payment on a part-paid sale, and none on a cancelled one', () => {
  const ticket = { paymentStatus: 'partially_paid', paymentMethod: 'cash', totalCents: 100, amountPaidCents: 40 };
  expect([canRecordPaymentFollowUp(ticket), paymentFollowUpTrailingMeta(ticket).label]).toEqual([true, 'Partial']);
  expect(canRecordPaymentFollowUp({ ...ticket, orderStatus: 'cancelled' })).toBe(false);
});

it('never lets a waiting change hide one that needs review', () => {
  // The pending row of "a" follows its failed one, so the later row must not overwrite the review
  // state.
  const states = moneyRowSyncStateById([
    { entity_id: 'a', sync_status: 'failed', retry_policy_reason: 'non_retriable' },
    { entity_id: 'a', sync_status: 'pending', retry_policy_reason: null },
    { entity_id: 'b', sync_status: 'pending', retry_policy_reason: null },
  ]);
  expect(moneyRowSyncState(states, 'b', 'a')).toBe('needs_review');
});
