/*
 * Checks how a payment that couldn't be linked to its order is presented for a decision: how the
 * order is named, which roles may decide, and what the card says and offers. The card cases share
 * one full set of details and override single fields, so a difference in the text comes from the
 * fields that a case changes.
 */
import { describe, expect, it } from 'vitest';
import { gate } from '../../../../test/gate';
import {
  canDecideOrphanPayment,
  describeOrderForCard,
  type OrphanPaymentDetails,
  orphanPaymentCard,
} from './allocation-review';

// A receipt number wins once trimmed, and a leading # isn't doubled. A blank one falls back to the
// day, where 2000 cents add ₵20.00. 23:30Z stays 5 Mar because the day is formatted in UTC,
// whatever the machine's zone.
it.each([
  [{ receiptNumber: ' 1042 ' }, '#1042'],
  [{ receiptNumber: '#1042' }, '#1042'],
  [
    { receiptNumber: ' ', placedAt: '2026-03-05T23:30:00Z', totalCents: 2000, currency: 'GHS' },
    'the order of 5 Mar for ₵20.00',
  ],
  [{ placedAt: '2026-03-05T23:30:00Z' }, 'the order of 5 Mar'],
  [{ receiptNumber: '', placedAt: 'soon' }, null],
])('names the order %j', (order, label) => {
  expect(describeOrderForCard(order)).toBe(label);
});

it('lets only owners and managers decide', () => {
  expect([' Owner', 'MANAGER'].every((job) => canDecideOrphanPayment(gate(job)))).toBe(true);
  expect(['supervisor', 'cashier', null].some((job) => canDecideOrphanPayment(gate(job)))).toBe(false);
});

describe('the decision card', () => {
  const details: OrphanPaymentDetails = {
    customerName: '  Ama Serwaa Mensah ',
    amountCents: 15000,
    currency: 'GHS',
    paidAt: '2026-03-05T10:00:00Z',
    collectorName: 'Kofi',
    orderLabel: '#1042',
    balanceIncludesPayment: true,
    needsDecider: false,
    pendingChoice: null,
  };

  it('tells what was paid, by whom and for what', () => {
    const card = orphanPaymentCard(details);
    expect(card.title).toBe('Payment from Ama Serwaa Mensah needs a decision');
    // 15000 cents read as ₵150.00. The label starts with #, so "order" goes before it, and the
    // balance sentence takes only the first word of the trimmed name.
    expect(card.body).toBe(
      "Ama Serwaa Mensah paid ₵150.00 on 5 Mar (collected by Kofi). We couldn't link it to order #1042. Ama's balance is already correct.",
    );
    expect(card.keepAsCredit.hint).toContain("stays on Ama's account");
    expect(card.choices).toEqual(['keep_as_credit', 'try_again']);
  });

  it('does without a name, a date or an order', () => {
    const card = orphanPaymentCard({
      ...details,
      customerName: null,
      paidAt: null,
      collectorName: ' ',
      orderLabel: null,
    });
    expect(card.body).toBe(
      "A customer paid ₵150.00. We couldn't link it to the order it was for. The balance is already correct.",
    );
    expect(card.keepAsCredit.hint).toContain('stays on the account');
  });

  it('offers only the choice that waits for an owner or manager', () => {
    // Both fields are needed to narrow the choices: the pending choice counts only while a decider
    // is needed.
    const card = orphanPaymentCard({ ...details, needsDecider: true, pendingChoice: 'try_again' });
    expect(card.choices).toEqual(['try_again']);
    expect(card.notAllowed).toContain('owner or manager to be signed in on this phone');
    expect(orphanPaymentCard({ ...details, needsDecider: true }).notAllowed).toBe(
      'An owner or manager needs to decide this one.',
    );
  });
});
