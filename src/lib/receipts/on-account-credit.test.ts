/*
 * Pins the tender wording of an on-account sale that store credit paid in part: the summary names
 * the credit alone with 0 or 6000 cents paid, and the order timeline puts the account in front of
 * it.
 */
import { expect, it } from 'vitest';
import { deriveOrderTimelineTenderLabel } from '@/lib/orders/timeline/tender-label';
import { deriveOrderTenderSummary } from './ledger-tenders';

it('names a sale on account by what paid it, before and after its rest is paid', () => {
  const credit = { type: 'debit', amount_cents: 3000, notes: 'Store credit applied to sale s' };
  const order = { saleId: 's', paymentMethod: 'on_account', ledger: { rows: [credit] } as never };
  expect(deriveOrderTenderSummary({ ...order, amountPaidCents: 0 })).toBe('Store credit');
  expect(deriveOrderTenderSummary({ ...order, amountPaidCents: 6000 })).toBe('Store credit');
  expect(deriveOrderTimelineTenderLabel({ ...order, amountPaidCents: 6000 }, [], String)).toBe(
    'On account · Store credit',
  );
});
