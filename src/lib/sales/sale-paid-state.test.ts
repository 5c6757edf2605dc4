/*
 * Checks how payments and store credit that arrive after the checkout change what a sale says of
 * its payment. The table starts from one owing sale of 1000 cents, overrides parts of the sale,
 * the summed shares or the ledger, and compares the buyer's status alone. The two cases after it
 * cover taking back an earlier marking and keeping the credit stamp right when it is applied
 * repeatedly.
 */
import { expect, it } from 'vitest';
import { type PayableSale, planPaidState, type SaleMoney, withSettledCredit } from './sale-paid-state';

/**
 * Both the sale's `updated_at` and the mark's time, so by default the sale looks untouched since
 * it was marked.
 */
const MARKED_AT = '2026-03-01T10:00:00.000Z';
const OWING: PayableSale = {
  total_cents: 1000,
  amount_paid_cents: 0,
  buyer_payment_status: 'unpaid',
  store_funds_status: 'not_received',
  payment_method: 'on_account',
  lifecycle_status: 'completed',
  updated_at: MARKED_AT,
};
const PAID = { amount_paid_cents: 1000, buyer_payment_status: 'paid', store_funds_status: 'received' };
/**
 * A row with `is_split` 1 is left out of the debt, because its shares are already in `moneyCents`.
 */
const row = (type: string, amount_cents: number, more = {}) => ({ type, amount_cents, is_split: 0, ...more });
const money = (given: Partial<SaleMoney>): SaleMoney => ({
  moneyCents: 0,
  useCreditCents: 0,
  creditCents: 0,
  ledger: [row('debit', 1000)],
  ...given,
});

/**
 * Must not count as debt. If it did, the case with 600 paid after credit would still owe 400 + 600
 * - 600 = 400.
 */
const spent = row('debit', 400, { notes: 'Store credit applied to sale s1' });

// Each row holds a name, changes to the sale, changes to the money and the expected status. In the
// case without a debt the server's 500 and the shares' 500 are the same money: 1000 - max(500,
// 500) leaves 500, where adding them would leave 0. In the case paid back since, 2000 - 1000 is
// the full total again, hence "unpaid".
it.each<[string, Partial<PayableSale>, Partial<SaleMoney>, string | undefined]>([
  ['money and store credit together', {}, { moneyCents: 600, useCreditCents: 400 }, 'paid'],
  ['the rest of a part payment', { amount_paid_cents: 700 }, { moneyCents: 300, ledger: [row('debit', 300)] }, 'paid'],
  ['the rest after credit at the till', {}, { moneyCents: 600, ledger: [spent, row('debit', 600)] }, 'paid'],
  ['the rest after a collection', {}, { moneyCents: 600, ledger: [row('debit', 1000), row('payment', 400)] }, 'paid'],
  ['a half that the server has counted', { amount_paid_cents: 500 }, { moneyCents: 500 }, 'partially_paid'],
  ['the same without a debt', { amount_paid_cents: 500 }, { moneyCents: 500, ledger: [] }, 'partially_paid'],
  [
    'a half whose payment names the sale',
    {},
    { moneyCents: 500, ledger: [row('debit', 1000), row('payment', -500, { is_split: 1 })] },
    'partially_paid',
  ],
  [
    'a half beside a waiting cheque',
    {},
    { moneyCents: 500, ledger: [row('debit', 1000), row('cheque', -500)] },
    'partially_paid',
  ],
  ['what was paid back since', {}, { moneyCents: 1000, ledger: [row('debit', 1000), row('debit', 1000)] }, 'unpaid'],
  ['nothing any more', { buyer_payment_status: 'partially_paid' }, {}, 'unpaid'],
  ['nothing, on a sale paid otherwise', PAID, {}, undefined],
  ['all, on a refunded sale', { buyer_payment_status: 'refunded' }, { moneyCents: 1000 }, undefined],
  ['all, on a cancelled sale', { lifecycle_status: 'cancelled' }, { moneyCents: 1000 }, undefined],
])('shares of %s', (_what, sale, given, status) => {
  // The `?.` turns a null plan into undefined, which is what the rows expect for sales that shares
  // don't affect.
  expect(planPaidState({ ...OWING, ...sale }, null, money(given))?.state.buyer_payment_status).toBe(status);
});

it('undoes its own marking only while nobody has touched the sale', () => {
  const mark = { prior_amount_paid_cents: 200, marked_payment_method: 'on_account', marked_at: MARKED_AT };
  // No shares are passed, so a valid mark leads back to the 200 paid before it, and a mark that no
  // longer fits gives no plan.
  const undo = (since: Partial<PayableSale>) => planPaidState({ ...OWING, ...PAID, ...since }, mark, money({}));
  expect(undo({})).toEqual({
    state: { buyer_payment_status: 'partially_paid', amount_paid_cents: 200, store_funds_status: 'not_received' },
    priorPaidCents: null,
  });
  expect(undo({ payment_method: 'cash' })).toBeNull();
  // Somebody paid it from their phone in the same moment.
  expect(undo({ store_funds_status: 'in_escrow' })).toBeNull();
  expect(undo({ updated_at: '2026-03-01T10:00:01.000Z' })).toBeNull();
  // The server's copy, on a till whose clock is ahead.
  expect(undo({ updated_at: '2026-03-01T09:00:00.000Z' })).toBeNull();
});

it('stamps settled credit on top of what was spent at the till', () => {
  const stamped = withSettledCredit({ credit_applied: 500 }, 300) ?? {};
  expect(stamped).toMatchObject({ creditApplied: 800, useCreditSettledCents: 300 });
  // Settling the same 300 again changes nothing. With 0 the old 300 comes off the 800 and the 500
  // from the till remains.
  expect(withSettledCredit(stamped, 300)).toBeNull();
  expect(withSettledCredit(stamped, 0)).toMatchObject({ creditApplied: 500, useCreditSettledCents: 0 });
});
