/*
 * Pins how a ticket's total is split into parts, and how a gap between a customer's tickets and
 * the account's due is spread over those tickets. The table cases lay a few fields over a shared
 * ticket and an empty ledger, then compare the parts that matter to the case. They also demand
 * that nothing is left for review, so a case fails when some of its total stays unexplained. The
 * last test calls the cover function directly, without ledgers.
 */
import { expect, it } from 'vitest';
import { type SalesCoverTicket, salesCreditCoverByTicket, salesTicketParts } from './cover';
import type { SaleLedgerSnapshot } from './sale-due';

/**
 * The id has to match the key of the ledger map built below, and the customer the key of the
 * account dues. Otherwise the ticket is measured against no ledger or no balance.
 */
const ticket = (fields: Partial<SalesCoverTicket>): SalesCoverTicket => ({
  id: 'sale',
  customerId: 'ama',
  totalCents: 10_000,
  amountPaidCents: 0,
  creditAppliedCents: 0,
  paymentMethod: 'on_account',
  storeFundsReceived: false,
  createdAt: 1,
  ...fields,
});
const NOTHING = {
  rows: [],
  collectedCents: 0,
  balanceCents: 0,
  allocatedOutsideLedgerCents: 0,
  linkedAllocatedToSaleCents: 0,
  creditSettledCents: 0,
};

// In the store credit case, 7800 less 4333 returned leaves 3467. With 2500 of that still due,
// credit explains only 967 of the 3500 applied.
it.each<[string, Partial<SalesCoverTicket>, Partial<SaleLedgerSnapshot>, object]>([
  [
    'a part return of a paid sale',
    { paymentMethod: 'cash', amountPaidCents: 10_000, storeFundsReceived: true, paymentStatus: 'partially_refunded' },
    { returnedCents: 2500 },
    { returnedCents: 2500, receivedCents: 7500 },
  ],
  [
    'a later payment that the paid figure holds already',
    { paymentMethod: 'cash', amountPaidCents: 5000 },
    {
      rows: [{ type: 'debit', amount_cents: 7000, notes: 'Partial payment for sale sale' }],
      collectedCents: 2000,
      allocatedOutsideLedgerCents: 2000,
    },
    { receivedCents: 5000, stillDueCents: 5000 },
  ],
  [
    'a part return that gave back some of the store credit, while a cheque is open',
    { paymentMethod: 'cheque', totalCents: 7800, creditAppliedCents: 3500, paymentStatus: 'partially_refunded' },
    {
      rows: [
        { type: 'debit', amount_cents: 3500, notes: 'Store credit applied to sale sale' },
        { type: 'debit', amount_cents: 4300, notes: 'Cheque sale sale' },
        { type: 'cheque', amount_cents: -4300, cheque_details: '{"status":"pending"}' },
        { type: 'adjustment', amount_cents: -1800, notes: 'Return: goods taken off amount owed' },
      ],
      returnedCents: 4333,
    },
    { returnedCents: 4333, creditUsedCents: 967, stillDueCents: 2500 },
  ],
  [
    'a cheque for a part, of which nothing is paid yet',
    { paymentMethod: 'cheque', totalCents: 7800 },
    {
      rows: [
        { type: 'debit', amount_cents: 7800, notes: 'Cheque sale sale' },
        { type: 'cheque', amount_cents: -5000, cheque_details: '{"status":"pending"}' },
      ],
    },
    { receivedCents: 0, stillDueCents: 7800 },
  ],
  [
    'cash beside a cheque that is for more than the goods that stayed',
    { paymentMethod: 'cheque', totalCents: 13_500, amountPaidCents: 6000, paymentStatus: 'partially_refunded' },
    {
      rows: [
        { type: 'debit', amount_cents: 7500, notes: 'Cheque sale sale' },
        { type: 'cheque', amount_cents: -7500, cheque_details: '{"status":"pending"}' },
        { type: 'adjustment', amount_cents: -4500, notes: 'Return: goods taken off amount owed' },
      ],
      returnedCents: 4500,
    },
    { returnedCents: 4500, receivedCents: 6000, stillDueCents: 3000 },
  ],
  [
    'an order on delivery that came short after store credit had paid it',
    { paymentMethod: 'cod', totalCents: 2100, creditAppliedCents: 2100, unpaidShortSupplyCents: 1050 },
    { rows: [{ type: 'debit', amount_cents: 2100, notes: 'Store credit applied to sale sale' }] },
    { notSuppliedCents: 1050, creditUsedCents: 1050 },
  ],
])('explains %s', (_, sale, ledger, parts) => {
  const ledgers = new Map([['sale', { ...NOTHING, ...ledger }]]);
  expect(salesTicketParts(ticket(sale), ledgers)).toMatchObject({ ...parts, needsReviewCents: 0 });
});

// The tickets come to 8000 against a due of 6000, so 2000 has to go. It comes off 'old', which
// drops from 4000 to 2000. 'to come' has the earliest date but is only packed, so its turn is
// last.
it('takes what the account no longer carries off the oldest ticket, and off an unfinished order last', () => {
  const tickets = [
    ticket({ id: 'to come', totalCents: 1000, createdAt: 0, fulfillmentStatus: 'packed' }),
    ticket({ id: 'new', totalCents: 3000, createdAt: 2 }),
    ticket({ id: 'old', totalCents: 4000 }),
  ];
  const remaining = (needing?: Set<string>) =>
    [...salesCreditCoverByTicket(tickets, new Map(), new Map([['ama', 6000]]), needing).values()].map(
      (cover) => cover.remainingCents,
    );
  // The covers come back in paying order, not in the order of the input: old, new, to come.
  expect(remaining()).toEqual([2000, 3000, 1000]);
  // An empty set means that no customer needs cover, so the tickets stay whole. Leaving the set
  // out applies the account's due to everybody.
  expect(remaining(new Set())).toEqual([4000, 3000, 1000]);
});
