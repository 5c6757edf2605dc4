/*
 * Plays through sales that are undone in part or in full, and checks that the customer's account
 * reads the same wherever it is shown. Each story sells, perhaps takes a payment, and undoes; then
 * the balance on the customer's page, the debt lines, the dues on the purchases and the statement
 * are compared. The comparison is repeated after two sync cycles. A last test looks at the
 * statement of somebody who sees only their own sales.
 */
import { expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { buildCustomerStatement } from '@/lib/receivables/statement';
import type { UndoAnswers } from '@/lib/sales/undo/steps';
import { loadCustomerPage } from '@/services/customers/page';
import { listCustomerDebtLines, recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { CHEQUE, cocoaFor, sell, withOpenTill } from '../testing';
import { loadUndoSaleScreenInput, postUndoSale } from '../undo';
import { loadCustomerHistory } from './customer-history';

withOpenTill();
const { storeId, customerId, cashier, owner } = TINY;
const currency = 'GHS';
/**
 * Both spellings of the key are set, so that a reader of either one finds it.
 */
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };

/** One of the two tins, unless the answers say otherwise. */
async function undo(saleId: string, answers: Partial<UndoAnswers> = {}) {
  // Loaded right before posting, so the undo works with the payments made up to then.
  const sale = await loadUndoSaleScreenInput({
    storeId,
    saleId,
    actor: { role: 'manager', userId: cashier.id, name: 'Ama' },
  });
  if (!sale) throw new Error('no sale');
  // By default one sellable unit of the first line comes back for cash. The answers are spread
  // last, so a story can replace any of these.
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: {
      option: 'return_some',
      picks: [{ lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null }],
      reasonCode: 'wrong_item',
      refundMethod: 'cash',
      ...answers,
    },
    approval: { userId: cashier.id, role: 'manager', label: 'Ama' },
  });
}

/**
 * The payment names no sale; it is made for the customer, after the sale on account.
 */
async function sellAndPay(paidCents: number, metadata = {}) {
  const saleId = await sell(cocoaFor(10_000, 'on_account', 10_000, metadata));
  await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: paidCents, type: 'payment' });
  return saleId;
}

/**
 * Gathers the same debt from four places. Purchases with nothing due are dropped, which makes them
 * comparable with the debt lines. The page gives false if it didn't load as an object, and that
 * matches no balance.
 */
async function readAccount() {
  const page = await loadCustomerPage(storeId, customerId, cashier.id);
  const { purchases, sources } = await loadCustomerHistory({ storeId, customerId });
  const statement = buildCustomerStatement(sources, { currency });
  const { salesCents, returnsCents, paymentsCents, refundsCents, adjustmentsCents } = statement;
  return {
    page: typeof page === 'object' && page.customer.credit_balance_cents,
    closing: statement.closingCents,
    debtLines: (await listCustomerDebtLines(storeId, customerId)).lines.map((line) => line.remainingCents),
    purchases: purchases.flatMap(({ dueCents }) => (dueCents === 0 ? [] : [dueCents])),
    totals: [salesCents, returnsCents, paymentsCents, refundsCents, adjustmentsCents],
    warnings: statement.warnings,
  };
}

// Totals: sales, returns, payments, refunds, adjustments.
it.each<[story: string, balance: number, totals: number[], happen: () => Promise<unknown>]>([
  ['an unpaid sale', 5000, [10_000, 5000, 0, 0, 0], async () => undo(await sell(cocoaFor(10_000, 'on_account')))],
  ['a sale paid in part', 2000, [10_000, 5000, 3000, 0, 0], async () => undo(await sellAndPay(3000))],
  [
    'a sale paid for the most part',
    -3000,
    [10_000, 5000, 8000, 0, 0],
    async () => undo(await sellAndPay(8000), { refundMethod: null }),
  ],
  ['a cash sale', 0, [2000, 1000, 2000, 1000, 0], async () => undo(await sell(cocoaFor(2000, 'cash')))],
  [
    'a cash sale, for store credit',
    -1000,
    [2000, 1000, 2000, 0, 0],
    async () => undo(await sell(cocoaFor(2000, 'cash')), { refundMethod: 'store_credit' }),
  ],
  [
    'a cash sale, with an older debt',
    2000,
    [5000, 1000, 2000, 0, 0],
    async () => {
      // The 1000 for the returned tin goes against the older debt, although cash was asked for:
      // 3000 - 1000 leaves 2000, and refunds stay 0.
      await sell(cocoaFor(3000, 'on_account'));
      await undo(await sell(cocoaFor(2000, 'cash')));
    },
  ],
  [
    'a sale paid in part at the till',
    2000,
    [10_000, 5000, 3000, 0, 0],
    async () => undo(await sell(cocoaFor(10_000, 'cash', 3000, { isPartial: true, newCredit: 7000 }))),
  ],
  [
    'a sale paid with change that was kept',
    0,
    [5000, 1500, 5000, 1500, 0],
    async () => {
      // The first sale costs 2000 and takes in 2500, so 500 stays as credit. The second is paid
      // with 2500 and that credit. Payments are thus 5000 for sales of 5000, and half of the
      // second sale, 1500, goes back in cash.
      await sell(cocoaFor(2000, 'cash', 2500, { changeToCredit: true, newCredit: 500 }));
      await undo(await sell(cocoaFor(3000, 'cash', 2500, { creditApplied: 500 })));
    },
  ],
  [
    'a sale whose cheque is handed back',
    0,
    [3000, 3000, 0, 0, 0],
    async () =>
      undo(await sell(cocoaFor(3000, 'cheque', 3000, { chequeDetails: CHEQUE })), { option: 'return_everything' }),
  ],
  [
    'an order paid in part and called off',
    0,
    [4000, 0, 7000, 3000, 0],
    async () => {
      // So that the drawer holds the refund.
      await sell(cocoaFor(4000, 'cash'));
      // The cancelled order drops out of the sales, which leaves the 4000 of the cash sale. Its
      // 3000 shows up as both a payment and a refund: 4000 - 7000 + 3000 is 0.
      await undo(await sellAndPay(3000, LATER), { option: 'cancel_whole_order' });
    },
  ],
])('page, debt lines and statement agree after goods came back on %s', async (_, balance, totals, happen) => {
  // In each row the balance is sales - returns - payments + refunds, as in 10,000 - 5000 - 8000 =
  // -3000.
  await happen();
  // A balance below zero is the customer's credit, so no debt line and no purchase may still be
  // due.
  const owed = balance > 0 ? [balance] : [];
  const agreed = { page: balance, closing: balance, debtLines: owed, purchases: owed, totals, warnings: [] };
  expect(await readAccount()).toEqual(agreed);
  // Figures that hold just until the device has synced would show up here, and the second cycle
  // must not shift them either.
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readAccount()).toEqual(agreed);
});

it("takes no return on a colleague's sale off the purchases of somebody who sees only their own", async () => {
  // Half of 10,000 came back, so the customer owes 5000. The owner made neither the sale nor the
  // return and sees 0 for both, yet the closing balance stays the customer's real one. The visible
  // entries can't add up to it, hence reconciled is false.
  await undo(await sell(cocoaFor(10_000, 'on_account')));
  const { sources } = await loadCustomerHistory({ storeId, customerId, cashierId: owner.id });
  expect(buildCustomerStatement(sources, { currency })).toMatchObject({
    salesCents: 0,
    returnsCents: 0,
    closingCents: 5000,
    reconciled: false,
  });
});
