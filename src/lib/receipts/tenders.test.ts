/*
 * Checks which tenders, amounts and words a sale's receipt, its checkout outcome and an account
 * receipt show. Most cases lay a few changes over CASH_SALE (GH₵132.00 due, GH₵150.00 handed
 * over), let withLedgerTenders correct the sale from its ledger rows, and then compare the
 * described lines as plain text. Ledger amounts are signed: a debit raises what the customer owes,
 * while a payment or a cheque is negative. The last cases leave the sale aside and look at store
 * credit, unfinished orders and running balances.
 */
import { expect, it } from 'vitest';
import { CHANGE_TO_CREDIT_NOTE_PREFIX, DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { buildCustomerAccountReceiptData, ledgerBalanceThroughRow } from './account-receipt';
import { type TenderRow, withLedgerTenders } from './ledger-tenders';
import { returnSheetTender } from './payment-labels';
import type { ReceiptTransaction } from './receipt-data';
import { describeReceiptMoney } from './receipt-rows';
import { describeSaleOutcome, saleOutcomeTitle } from './sale-outcome';
import { CASH_SALE } from './testing';

/**
 * The details hold no face amount here, so the amount on the receipt has to come from the ledger
 * row.
 */
const cheque = (amount_cents: number, cheque_number: string, status = 'pending') => ({
  type: 'cheque',
  amount_cents,
  cheque_details: JSON.stringify({ cheque_number, status }),
});

/**
 * Has the face amount in the details as well, above 0 while the row is negative, and leaves out
 * the status, which then counts as pending.
 */
const chequeForPart = (cents: number, cheque_number: string) => ({
  type: 'cheque',
  amount_cents: -cents,
  cheque_details: JSON.stringify({ cheque_number, amount_cents: cents }),
});

// In the last case two cheques of GH₵40.00 and GH₵10.00 become one line of GH₵50.00 under the
// number and status of the first. That number contains "$&", which a string replacement would
// expand to the matched text, so it must come out unchanged. In the card case the card gets what
// the store credit leaves: 13,200 - 3000 = 10,200.
it.each<[string, TenderRow[], string[]]>([
  ['cash', [], ['Payment method Cash', 'Received GH₵150.00', 'Change GH₵18.00']],
  ['on-account', [{ type: 'debit', amount_cents: 13_200 }], ['Payment method On account']],
  ['bank_transfer', [], ['Payment method Bank Transfer']],
  [
    'card',
    [{ type: 'debit', amount_cents: 3000, notes: 'Store credit applied to sale' }],
    ['Payment method Store credit + Card', 'Store credit GH₵30.00', 'Card GH₵102.00'],
  ],
  [
    'cash',
    [
      { type: 'payment', amount_cents: -2000 },
      cheque(-4000, '$&1', 'deposited'),
      cheque(-1000, '2'),
      { type: 'debit', amount_cents: 3000, notes: 'Store credit applied to sale' },
    ],
    [
      'Payment method Store credit + Cheque $&1 + Cash',
      'Store credit GH₵30.00',
      'Cheque $&1 GH₵50.00',
      'Cash GH₵20.00',
      'Cheque status Deposited · awaiting clearance',
    ],
  ],
])('names the tenders of a %s sale from the ledger', (payment_method, rows, lines) => {
  const { payment } = describeReceiptMoney(withLedgerTenders({ ...CASH_SALE, payment_method }, { rows }));
  expect(payment.map((row) => row.join(' '))).toEqual(lines);
});

/**
 * Both rows are payments that did not pay this sale: one went to an older debt, the other is
 * change kept as credit. Only the prefix of the note tells them from an ordinary payment.
 */
const olderDebt = { type: 'payment', amount_cents: -3000, notes: `${DEBT_CLEARED_NOTE_PREFIX} sale` };
const keptChange = { type: 'payment', amount_cents: -800, notes: `${CHANGE_TO_CREDIT_NOTE_PREFIX} sale` };

// What cheque and cash leave open is still due: 13,200 - 3000 - 5000 = 5200. The two cash sales of
// 2000 differ only in the older debt row: with it the receipt states how much cash went to the
// sale, without it the method alone is enough.
it.each<[string, number, TenderRow[], string[]]>([
  [
    'cheque',
    5000,
    [cheque(-8200, '778')],
    ['Payment method Cheque 778 + Cash', 'Cheque 778 GH₵82.00', 'Cash GH₵50.00'],
  ],
  [
    'cheque',
    5000,
    [chequeForPart(3000, '779')],
    ['Payment method Cheque 779 + Cash', 'Cheque 779 GH₵30.00', 'Cash GH₵50.00', 'Still due GH₵52.00'],
  ],
  [
    'cheque',
    0,
    [chequeForPart(3000, '780')],
    ['Payment method Cheque 780', 'Cheque 780 GH₵30.00', 'Still due GH₵102.00'],
  ],
  ['cash', 2000, [olderDebt, { type: 'debit', amount_cents: 11_200 }], ['Payment method Cash', 'Cash GH₵20.00']],
  ['cash', 2000, [{ type: 'debit', amount_cents: 11_200 }], ['Payment method Cash']],
  ['cash', 13_200, [keptChange], ['Payment method Cash', 'Cash GH₵132.00']],
])('gives as cash of a %s sale the %i that went to it', (payment_method, salePaidCents, rows, lines) => {
  // For other methods this is false, and spreading false adds no key.
  const split = payment_method === 'cheque' && { splitCashReceivedCents: salePaidCents };
  // The new metadata replaces that of CASH_SALE as a whole, so its 15,000 received and 1800 change
  // can't leak into these cases.
  const sale = { ...CASH_SALE, payment_method, metadata: { salePaidCents, ...split } };
  const { payment } = describeReceiptMoney(withLedgerTenders(sale, { rows }));
  // The status lines are dropped because only the amounts matter here; the table above covers a
  // status.
  expect(payment.map((row) => row.join(' ')).filter((line) => !line.startsWith('Cheque status'))).toEqual(lines);
});

// A case that sets metadata loses the received cash and the change of CASH_SALE. The cheque amount
// is what the cash leaves, 13,200 - 5000 = 8200, unless the cheque's details state their own.
// Applied credit comes off in the same way: 13,200 - 3200 = 10,000.
it.each<[Partial<ReceiptTransaction>, string]>([
  [{}, 'Change due GH₵18.00'],
  [{ metadata: { amountReceived: 13_200, change: 0 } }, 'Paid GH₵132.00'],
  [{ metadata: { amountReceived: 10_000, debtAmount: 3200 } }, 'Still owed on this sale GH₵32.00'],
  [{ payment_method: 'card' }, 'Paid GH₵132.00'],
  [{ payment_method: 'on_account', metadata: { debtAmount: 12_000 } }, 'Charged to account GH₵120.00'],
  [{ payment_method: 'cheque', metadata: { amountReceived: 5000 } }, 'Taken by cheque GH₵82.00'],
  [{ payment_method: 'cheque', metadata: { cheque_details: { amount_cents: 5200 } } }, 'Taken by cheque GH₵52.00'],
  [{ payment_method: 'cod' }, 'To pay on delivery GH₵132.00'],
  [{ payment_method: 'cod', metadata: { creditApplied: 3200 } }, 'To pay on delivery GH₵100.00'],
  [{ payment_method: 'on_account', metadata: { creditApplied: 3200 } }, 'Charged to account GH₵100.00'],
])('tells the cashier of %j: %s', (changes, words) => {
  const { label, amount } = describeSaleOutcome({ ...CASH_SALE, ...changes });
  expect(`${label} ${amount}`).toBe(words);
});

// The metadata still claims 8200 of applied credit, but the ledger has a plain debit of that
// amount. The ledger wins, so 13,200 - 5000 = 8200 is owed.
it('says after the server has refused its store credit that the sale owes that', () => {
  const metadata = { amountReceived: 5000, salePaidCents: 5000, creditApplied: 8200 };
  const rows = [{ type: 'debit', amount_cents: 8200, notes: 'Part payment sale' }];
  const sale = withLedgerTenders({ ...CASH_SALE, metadata }, { rows });
  const { label, amount } = describeSaleOutcome(sale);
  expect(`${label} ${amount}`).toBe('Still owed on this sale GH₵82.00');
  expect(describeReceiptMoney(sale).notes).toEqual(['GH₵82.00 added to customer debit']);
});

// All the cash cleared an older debt, which leaves the whole sale owed although its full price was
// handed over.
it('says where the cash went that a sale still lacks', () => {
  const metadata = { amountReceived: 13_200, debtCleared: 13_200, debtAmount: 13_200 };
  expect(describeSaleOutcome({ ...CASH_SALE, metadata }).detail).toBe(
    'GH₵132.00 paid toward earlier balance · GH₵132.00 total',
  );
});

it.each([
  ['cheque', 'deposited', 0, 'not cleared'],
  ['cheque', 'cleared', 0, null],
  ['cheque', 'bounced', 500, null],
  ['cash', 'bounced', 0, 'bounced'],
])('a return of a %s sale with a %s cheque and %i in cash warns: %s', (paymentMethod, status, amountReceived, note) => {
  // The cheque carries what the cash leaves of the total: with 500 in cash it is 2000 - 500 =
  // 1500.
  const metadata = { amountReceived, cheque_details: { status, amount_cents: 2000 - amountReceived } };
  expect(returnSheetTender({ paymentMethod, totalCents: 2000, metadata }).statusNote).toBe(note);
});

it('calls an order booked, and no sale complete', () => {
  const titles = [{}, { fulfillment_mode: 'deliver_later' }].map((metadata) =>
    saleOutcomeTitle({ ...CASH_SALE, metadata }),
  );
  expect(titles).toEqual(['Sale complete', 'Order booked']);
});

// Tokens such as pay_key are stripped from the note, yet a "·" that the person typed stays. A
// balance below zero reads as store credit, one above zero as due, and null adds no balance line.
// In the last case the breakdown's own closing line about what is owed gives way to the store
// credit.
it.each([
  ['added_to_credit · pay_key:k-1 · For March · rent', -1250, 'Notes: For March · rent\nStore credit: GH₵12.50\n'],
  ['pay_key:k-1', 300, 'Due: GH₵3.00, GH₵2.00 of it for unfinished orders\n'],
  ['use_credit:sale-1', 0, 'Account balance: GH₵0.00\n'],
  [null, null, ''],
  [null, -3000, 'Sale #1 → now Paid\nStore credit: GH₵30.00\n', 'Sale #1 → now Paid\nCustomer still owes: GH₵0.00'],
])(
  'an account receipt shows of %j only what the person wrote, with a balance of %j',
  (notes, balance, footer, breakdownText = '') => {
    const creditTx = { id: 'row', amount_cents: -5000, type: 'payment', notes };
    const customer = { id: 'ama' };
    const account = { balanceAfterCents: balance, paidLater: { unfinishedCents: 200, unsuppliedCents: 0 } };
    const built = buildCustomerAccountReceiptData({ customer, creditTx, ...account, breakdownText });
    // The row holds -5000, and the receipt shows the payment as a positive total.
    expect([built.receiptData.total, built.customFooter]).toEqual([5000, `${footer}Thank you for your business!\n`]);
  },
);

// The pending cheque of 4000 leaves the balance at 10,000, and the payment then brings it to 7000.
// The id "3" belongs to no row and gives null, not the final balance.
it('walks a balance past a cheque that has not cleared', () => {
  const rows = [{ type: 'debit', amount_cents: 10_000 }, cheque(-4000, '1'), { type: 'payment', amount_cents: -3000 }];
  const ledger = rows.map((row, at) => ({ ...row, id: String(at) }));
  expect(['0', '1', '2', '3'].map((id) => ledgerBalanceThroughRow(ledger, id))).toEqual([10_000, 10_000, 7000, null]);
});
