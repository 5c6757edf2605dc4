/*
 * Checks how an order's payment is worded and how much is still owed. The cases start from a paid
 * or an unpaid order and change only the fields that matter, or add a ledger with cheques. They
 * fix which fact wins when several speak at once, such as a return over a cancellation. The last
 * two tests cover the label of the payment method.
 */
import { expect, it } from 'vitest';
import {
  commercialPresentationWithResolvedOwed,
  commercialWhenSaleHeaderFullyPaid,
  deriveOrderCommercialPresentation,
  type OrderMoney,
  orderPaymentMethodLabel,
} from './commercial-presentation';

/**
 * The other orders here are spread from this one, so a change to it reaches them all.
 */
const PAID = { saleId: 's', totalCents: 1000, amountPaidCents: 1000, paymentMethod: 'cash' };
const OWED = { ...PAID, amountPaidCents: 0, paymentMethod: 'on_account' };

/**
 * The header says paid in full, while the ledger holds a debit of 1000 and a cheque of -1000 for
 * each status given. `balanceCents` stays 1000 whatever the statuses are, so a different amount
 * owed can only come from reading the cheques.
 */
const byCheque = (...statuses: string[]): OrderMoney => ({
  ...PAID,
  paymentMethod: 'cheque',
  ledger: {
    rows: [
      { type: 'debit', amount_cents: 1000 },
      ...statuses.map((status) => ({ type: 'cheque', amount_cents: -1000, cheque_details: { status } })),
    ],
    collectedCents: 0,
    balanceCents: 1000,
    allocatedOutsideLedgerCents: 0,
    linkedAllocatedToSaleCents: 0,
    creditSettledCents: 0,
  },
});

// With 400 of 1000 paid, 600 is owed. A full refund outranks a cancellation, whereas a partial one
// leaves the order 'Paid'. A pending cheque outranks a bounced one and still owes the whole 1000;
// a cleared one owes nothing.
it.each<[OrderMoney, string, number]>([
  [PAID, 'Paid', 0],
  [OWED, 'Unpaid', 1000],
  [{ ...OWED, amountPaidCents: 400 }, 'Partial', 600],
  [{ ...OWED, paymentStatus: 'refunded', lifecycleStatus: 'cancelled' }, 'Returned', 0],
  [{ ...OWED, orderStatus: 'Canceled' }, 'Cancelled', 0],
  [{ ...PAID, paymentStatus: 'partially_refunded', lifecycleStatus: 'cancelled' }, 'Paid', 0],
  [byCheque('bounced', 'pending'), 'Pending cheque', 1000],
  [byCheque('bounced'), 'Cheque bounced', 1000],
  [byCheque('cleared'), 'Paid', 0],
  [{ ...PAID, paymentMethod: 'card', storeFundsStatus: 'held_in_escrow' }, 'Card held in escrow', 0],
])('tells how sale %# stands', (order, statusLabel, owedCents) => {
  const shown = deriveOrderCommercialPresentation(order);
  expect(shown).toMatchObject({ statusLabel, owedCents });
});

it('lets neither a paid header nor an owed amount outweigh a return, a void or a cheque', () => {
  const undone = [
    { ...PAID, paymentStatus: 'refunded' },
    { ...PAID, lifecycleStatus: 'voided' },
  ];
  // All four have a header paid in full, 1000 of 1000, and must still come back unchanged.
  for (const order of [...undone, byCheque('pending'), byCheque('bounced')]) {
    const shown = deriveOrderCommercialPresentation(order);
    expect(commercialWhenSaleHeaderFullyPaid(order, shown)).toEqual(shown);
  }
  // The 300 owed turns the paid order into 'partial' but leaves the refunded and the voided one as
  // they were.
  const resolved = { owedCents: 300, allocationsIncomplete: false, allocationsIncompleteMessage: null };
  const keys = [...undone, PAID].map((order) => commercialPresentationWithResolvedOwed(order, resolved).key);
  expect(keys).toEqual(['returned', 'cancelled', 'partial']);
});

it('calls cheques deposited only when all that wait are', () => {
  expect(orderPaymentMethodLabel(byCheque('deposited', 'bounced'))).toBe('Deposited · awaiting clearance · Cheque');
  // The pending cheque still waits and isn't deposited, so the label falls back to 'Issued'; a
  // bounced one no longer waits and doesn't count.
  expect(orderPaymentMethodLabel(byCheque('deposited', 'pending'))).toBe('Issued · Cheque');
});

it('names the cash beside store credit', () => {
  // Only the note speaks of store credit in this order, so the label hinges on its text.
  const rows = [{ type: 'debit', amount_cents: 400, notes: 'Store credit applied to sale sale' }];
  const order = {
    ...PAID,
    paymentMethod: 'cash',
    ledger: { ...byCheque('cleared').ledger, rows } as OrderMoney['ledger'],
  };
  // With 600 paid beside the 400 of credit the label names cash too; with 0 it doesn't, though the
  // method still says cash.
  const labels = [600, 0].map((amountPaidCents) => orderPaymentMethodLabel({ ...order, amountPaidCents }));
  expect(labels).toEqual(['Store credit + Cash', 'Store credit']);
});
