/*
 * Follows money that a customer's wallet paid: the server holds it in escrow, the till shows it as
 * held, and a payout sends it to the shop and turns it into money in. Sales and payments are
 * mostly set up straight at the test server, while payouts go through the till's services, by a
 * preview and then a request that repeats what the preview showed. A sync stands between a change
 * at the server and what the till then shows of it. The tests compare several readers of the same
 * money, such as the ledger, the money-in report and the day close.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { payoutBatchFrom, payoutPreviewFrom, payoutSummaryFrom } from '@/lib/payouts/answers';
import { confirmItems, type PayoutItem } from '@/lib/payouts/batch-words';
import { buildPayoutLedgerRows, payoutHeaderFigures } from '@/lib/payouts/ledger';
import { canPayOutPosEscrowRow } from '@/lib/payouts/payout-rows';
import { salesHeldHeaderCents, salesReconcileTickets } from '@/lib/sales/cover';
import type { UndoOptionId } from '@/lib/sales/undo/sale';
import { orderReportsService } from '@/services/orders/report';
import { escrowHistoryService } from '@/services/payouts/escrow-history';
import { readEscrowSales } from '@/services/payouts/escrow-sales';
import { loadPayoutMoneyPicture } from '@/services/payouts/money-picture';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { loadDayClose } from '@/services/reports/day-close';
import { fetchMerchantReportData } from '@/services/reports/merchant/data';
import { loadMoneyIn } from '@/services/reports/money-in';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import {
  getPayoutSummary,
  listCollectEscrow,
  payoutPosEscrowBatch,
  previewPayoutPosEscrowBatch,
  reconcileEscrowPayoutBatches,
} from '@/services/sales/online-payments/escrow';
import { cocoaFor, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { postCredit } from '../server/books/money/credit';
import { holdPayment, movePayments, paymentsOfSale } from '../server/books/money/escrow';
import { settleOrder } from '../server/books/orders/settle-order';
import type { Store, Writer } from '../server/data/store';
import { heldItemsOf, sendPayout } from '../server/payments/payouts';
import { PAYMENTS, takeMoney } from '../server/payments/settle';
import { TINY } from '../server/testing';
import { openTill } from './tills';

const { storeId, merchantId, customerId, cashier, products } = TINY;
const server = withOpenTill();
// The callback runs after the module has been evaluated, so it may use asMember, which is declared
// further down. Some tests take the role away, and this gives it back before the next one.
beforeEach(() => asMember({ org_role: 'admin' }));
const MANAGER = { role: 'manager', userId: cashier.id, name: 'Ama' } as const;
/**
 * Null at both ends sets no bound, so a row can't drop out of a reading because of its date.
 */
const EVER = { start: null, end: null };
/**
 * The second cycle starts once the first has finished; if the first one rejects, the second
 * doesn't run.
 */
const sync = () => runSyncCycle('manual').then(() => runSyncCycle('manual'));

const asMember = (job: object) =>
  server().store.change({}, (write) => void write.put('store_members', { id: cashier.memberId, ...job }));

/**
 * The number decides how a payout ends in these tests: with the default it is paid, with
 * 0244009991 it fails, and with 0244009992 its outcome stays unknown. The profile is verified and
 * the merchant approved, since a test that wants a refusal changes one of these things afterwards.
 */
function openForPayouts(account_number = '0244000314') {
  server().store.change({}, (write) => {
    write.put('merchants', { id: merchantId, kyc_status: 'approved' });
    write.put('payout_profiles', {
      store_id: storeId,
      account_number,
      account_name: 'Tiny Trading',
      mobile_network: 'mtn-gh',
      verification_status: 'verified',
    });
  });
}

/**
 * Puts a payment at the server as if a wallet had paid, and returns its id. The caller says what
 * it is for: a sale_id for a sale that exists, a sale_id with an order for one that is still to be
 * made, or pays_account for a collection on the customer's account.
 */
const pay = (more: object) => {
  const { store } = server();
  const payment = {
    id: newId(),
    store_id: storeId,
    customer_id: customerId,
    method: 'mobile_money',
    cashier_id: cashier.id,
  };
  store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, { ...payment, ...more })));
  return payment.id;
};

/** 100.00: 30.00 that the customer brought today and had on the account, 70.00 from a wallet. */
function sellByWalletAndCredit(): string {
  const { store } = server();
  // The amount is negative because a payment lowers what the customer owes. It has to be posted
  // before the sale, which then finds 3,000 on the account.
  const credit = { id: newId(), store_id: storeId, customer_id: customerId, type: 'payment', amount_cents: -3000 };
  store.change({}, (write) => postCredit(write, store, credit));
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 1, base_quantity: 1 };
  const lines = [{ ...line, unit_price_cents: 10_000, subtotal_cents: 10_000 }];
  const sale_id = newId();
  // The wallet brings 7,000 of a total of 10,000, which leaves 3,000 for the credit posted above.
  pay({ sale_id, amount_cents: 7000, order: { lines, total_cents: 10_000, subtotal_cents: 10_000 } });
  return sale_id;
}

const ledger = async () => buildPayoutLedgerRows(await readEscrowSales(storeId, EVER), []);
/**
 * Picks two figures out of the report, so that the tests can compare them exactly with toEqual.
 */
const moneyIn = async () => {
  const { totalCents, heldCents } = await loadMoneyIn({ storeId, preset: 'today', scope: 'shop' });
  return { totalCents, heldCents };
};

/**
 * Goes both steps of a payout: it previews, then sends the profile and the amount that the preview
 * named, so the server can refuse if either has changed. A refused preview ends here with its
 * code, and nothing is sent. A caller who wants to repeat a request passes a key of its own.
 */
async function payOut(items: readonly PayoutItem[], key = newId()) {
  const { preview = {}, code } = await previewPayoutPosEscrowBatch({ storeId, items });
  if (code) return { code };
  const { payout_profile_id, amount_cents, ...rest } = payoutPreviewFrom(preview);
  const answer = await payoutPosEscrowBatch({
    storeId,
    idempotencyKey: key,
    expectedProfileId: payout_profile_id,
    expectedAmountCents: amount_cents,
    items: confirmItems({ payout_profile_id, amount_cents, ...rest }, items),
  });
  // An answer without a batch keeps batch undefined, as there is nothing to convert.
  return { ...answer, batch: answer.batch && payoutBatchFrom(answer.batch) };
}

it('holds what a wallet paid, pays it out once, and counts it on that day', async () => {
  openForPayouts();
  const id = sellByWalletAndCredit();
  await sync();
  // Of the 10,000 sold today, the 3,000 from the account are money in, and the 7,000 from the
  // wallet are held until a payout.
  expect(await moneyIn()).toEqual({ totalCents: 3000, heldCents: 7000 });
  const [row] = await ledger();
  // The net figure is the wallet's share: 10,000 less the 3,000 that never went through the
  // escrow.
  expect(row).toMatchObject({ id, grossCents: 10_000, netCents: 7000, stateLabel: 'Ready' });
  expect(payoutHeaderFigures({ rows: await ledger(), range: EVER })).toMatchObject({ cameInCents: 7000 });

  // Any later row of the customer's account leaves it held.
  server().store.change({}, (write) => settleOrder(write, server().store, id));
  await sync();
  expect(await moneyIn()).toEqual({ totalCents: 3000, heldCents: 7000 });

  const items = [{ type: 'goods', id }] as const;
  // The server carries the request out, but its answer doesn't arrive. The till has to report a
  // failure although the money has been sent.
  server().faults.next(/payout-batches$/, { kind: 'answer-lost' });
  const key = newId();
  expect(await payOut(items, key)).toMatchObject({ success: false });
  // The same key brings back the batch of the first request instead of a second payout. The
  // made-up profile id isn't held against it, since the key is already known.
  const repeat = await payoutPosEscrowBatch({
    storeId,
    idempotencyKey: key,
    expectedProfileId: 'whatever',
    expectedAmountCents: 7000,
    items,
  });
  expect(repeat.batch).toMatchObject({ status: 'paid', amount_cents: 7000 });
  // A new key is a new request, and it is refused because the sale's money is no longer held.
  expect(await payOut(items)).toMatchObject({ code: 'payout_item_not_held' });

  const second = await openTill(server(), 'second');
  // The same checks run on the till at hand and on a second one, which sent no payout itself and
  // has to learn of it from the server.
  for (const at of [<T>(work: () => Promise<T>) => work(), second]) {
    await at(async () => {
      await sync();
      expect(await moneyIn()).toEqual({ totalCents: 10_000, heldCents: 0 });
      const rows = await ledger();
      expect(rows).toMatchObject([{ stateLabel: 'Paid out', netCents: 7000 }]);
      expect(rows.some(({ record }) => canPayOutPosEscrowRow(record))).toBe(false);
    });
  }
  const { rows } = await escrowHistoryService.listActivity(storeId);
  // An array in toMatchObject must also agree in length, so this proves a single payout event: the
  // lost answer and its repeat left one entry of 7,000, not two.
  expect(rows.filter(({ eventType }) => /paid|released/.test(eventType))).toMatchObject([
    { saleId: id, amountCents: 7000 },
  ]);
});

it('counts what a wallet paid some days ago on the day on which it is paid out', async () => {
  openForPayouts();
  // Fakes the date alone, so that real timers keep running, and sets it back by three days. It
  // must be undone before the payout, which belongs to today.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3 * 86_400_000 });
  const id = sellByWalletAndCredit();
  vi.useRealTimers();
  await payOut([{ type: 'goods', id }]);
  await sync();
  // The 3,000 from the account were money in three days ago. Today counts the 7,000 of the payout,
  // although the wallet paid them on that earlier day too.
  expect(await moneyIn()).toEqual({ totalCents: 7000, heldCents: 0 });
});

it.each([
  ['0244009991', 'failed', 'Failed', true],
  ['0244009992', 'unknown', 'Processing', false],
])('a payout to %s is %s', async (number, status, label, isPayable) => {
  openForPayouts(number);
  const id = sellByWalletAndCredit();
  expect(await payOut([{ type: 'goods', id }])).toMatchObject({ batch: { status } });
  // Asks once more for the outcome. A batch that is still unknown must stay closed to another
  // payout, as its money may be on the way; a failed one may be tried again.
  await reconcileEscrowPayoutBatches(storeId);
  await sync();
  const [row] = await ledger();
  expect([row?.stateLabel, row && canPayOutPosEscrowRow(row.record)]).toEqual([label, isPayable]);
  // Neither outcome is a payout that arrived, so the money still counts as held in both rows.
  expect((await moneyIn()).heldCents).toBe(7000);
});

/**
 * What happens at the server between the preview and the request.
 */
type Change = (write: Writer, store: Store, saleId: string) => unknown;

// Each row names the change, the code of the refusal and the change itself. Null means that the
// refusal comes without a code, as when the member has lost the role. In the row "larger" another
// 500 is held for the same sale, so 7,500 meets an expected 7,000.
it.each<[string, string | null, Change]>([
  [
    'sent by somebody else',
    'payout_item_reserved',
    (write, store) =>
      sendPayout(write, store, { id: newId(), storeId, actorId: cashier.id, items: heldItemsOf(store, storeId) }),
  ],
  [
    'disputed',
    'payout_item_not_held',
    (write, store, id) =>
      movePayments(write, store, paymentsOfSale(store, id), { escrow_status: 'disputed', payout_status: 'on_hold' }),
  ],
  [
    'larger',
    'payout_amount_changed',
    (write, store, id) => holdPayment(write, store, { id: newId(), store_id: storeId, sale_id: id, amount_cents: 500 }),
  ],
  [
    'for another number',
    'payout_profile_changed',
    (write) => write.put('payout_profiles', { store_id: storeId, account_number: '0244000271' }),
  ],
  [
    'paused',
    'payout_hold',
    (write) => write.put('payout_profiles', { store_id: storeId, verification_status: 'held' }),
  ],
  ['not allowed any more', null, (write) => write.put('store_members', { id: cashier.memberId, org_role: null })],
])('sends nothing of a payout that is %s since it was shown', async (_what, code, change) => {
  // With this number a batch stays unresolved. That matters for the row in which somebody else
  // pays first: the sale is then reserved, whereas a batch that was paid would make it no longer
  // held.
  openForPayouts('0244009992');
  const items = [{ type: 'goods', id: sellByWalletAndCredit() }] as const;
  const { preview = {} } = await previewPayoutPosEscrowBatch({ storeId, items });
  const seen = payoutPreviewFrom(preview);
  const { store } = server();
  store.change({}, (write) => void change(write, store, items[0].id));
  // Counted after the change, because one of the changes creates a batch itself. The refused
  // request must add none to it.
  const sent = store.all('escrow_batches').length;
  const answer = await payoutPosEscrowBatch({
    storeId,
    idempotencyKey: newId(),
    expectedProfileId: seen.payout_profile_id,
    expectedAmountCents: seen.amount_cents,
    items,
  });
  expect(answer).toMatchObject({ success: false, code });
  expect(store.all('escrow_batches')).toHaveLength(sent);
});

it('pays an account collection out beside the sales, and only for whoever may', async () => {
  openForPayouts();
  sellByWalletAndCredit();
  // No sale_id here: the money goes to the customer's account, so it is listed as a collection and
  // not as a sale.
  const reference = pay({ pays_account: true, amount_cents: 2500 });
  await sync();
  expect((await listCollectEscrow(storeId)).payments).toMatchObject([{ payment_ref: reference, amount_cents: 2500 }]);
  // 7,000 from the sale and 2,500 from the collection make 9,500.
  expect(await loadPayoutMoneyPicture(storeId, EVER)).toMatchObject({ heldCents: 9500, sentCents: 0 });
  const { summary = {} } = await getPayoutSummary(storeId);
  expect(payoutSummaryFrom(summary)).toMatchObject({ available: { cents: 9500, count: 2 }, gate: { ok: true } });
  const all = await previewPayoutPosEscrowBatch({ storeId, selectAll: true });
  expect(all.preview).toMatchObject({ amount_cents: 9500, item_count: 2, masked_account_number: '•••• 0314' });
  const ever = { from: '2000-01-01', to: '2100-01-01' };
  const board = await fetchMerchantReportData(merchantId, 'escrow_board', ever);
  // Without a comparer, sort goes by text. That works here because both amounts have four digits.
  expect(board.rows?.map((row) => Reflect.get(row, 'escrow_net_cents')).sort()).toEqual([2500, 7000]);
  const funds = await fetchMerchantReportData(merchantId, 'funds_status', ever);
  // This report counts the sale alone: one transaction of 7,000, without the collection of 2,500.
  expect(funds.rows).toMatchObject([{ status: 'In escrow', tx_count: 1, amount_cents: 7000 }]);
  // Takes the role away at the server, with the money still held, so that the refusal can come
  // from the missing right alone.
  asMember({ org_role: null });
  expect(await previewPayoutPosEscrowBatch({ storeId, selectAll: true })).toMatchObject({ success: false });
});

it('pays out what a wallet paid for an undone sale: the shop itself has given the customer their money', async () => {
  openForPayouts();
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 1, base_quantity: 1 };
  const lines = [{ ...line, unit_price_cents: 5000, subtotal_cents: 5000 }];
  const order = { lines, total_cents: 5000, subtotal_cents: 5000 };
  const [voided, calledOff] = [newId(), newId()];
  pay({ sale_id: voided, amount_cents: 5000, order });
  // Marked for later delivery, so that it is an order that can still be called off; the other sale
  // is voided instead.
  pay({ sale_id: calledOff, amount_cents: 5000, order: { ...order, delivers_later: true } });
  await sync();
  await voidTransaction(voided);
  const sale = await loadUndoSaleScreenInput({ storeId, saleId: calledOff, actor: MANAGER });
  if (!sale) throw new Error('no sale');
  const answers = {
    option: 'cancel_whole_order',
    picks: [],
    refundMethod: 'store_credit',
    reasonCode: 'other',
  } as const;
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { ...answers, otherText: 'Moved away' },
    approval: { ...MANAGER, label: 'Ama' },
  });
  await sync();

  // Undoing a sale doesn't touch the wallet's money: both rows stay ready to be paid out.
  expect(await ledger()).toMatchObject([{ stateLabel: 'Ready' }, { stateLabel: 'Ready' }]);
  // A void takes a sale's money out of the day, on both sides. The customer of the other one has it as store credit.
  expect(await moneyIn()).toEqual({ totalCents: 0, heldCents: 5000 });
  const items = [voided, calledOff].map((id) => ({ type: 'goods', id }) as const);
  expect(await payOut(items)).toMatchObject({ batch: { status: 'paid', amount_cents: 10_000 } });
  await sync();
  // The batch moved 10,000, but the day shows 5,000: the voided sale stays out of it even after
  // its money has arrived.
  expect(await moneyIn()).toEqual({ totalCents: 5000, heldCents: 0 });
});

/**
 * Goes from the orders to their ledgers and covers, and from these to the header figures, so the
 * tests check the same sums that the three helpers work out for Sales.
 */
const readSalesList = async () => {
  const { orders } = await orderReportsService.getSnapshot({ storeId });
  const { ledgers, covers } = await loadSalesMoney(storeId, orders);
  const { receivedCents, outstandingCents } = salesReconcileTickets(orders, ledgers, covers);
  return { heldCents: salesHeldHeaderCents(orders, ledgers), receivedCents, outstandingCents };
};

/**
 * Two pieces at 5,000, so that one can come back and leave the other sold. What the caller adds
 * goes into the order, not into the payment. The sync brings the sale to the till, where it is
 * undone.
 */
async function sellTwoByWallet(more = {}) {
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, base_quantity: 2 };
  const lines = [{ ...line, unit_price_cents: 5000, subtotal_cents: 10_000 }];
  const sale_id = newId();
  pay({ sale_id, amount_cents: 10_000, order: { lines, total_cents: 10_000, subtotal_cents: 10_000, ...more } });
  await sync();
  return sale_id;
}

/**
 * The sale is made at the till, so the first sync has to take it to the server before a payment
 * can name it there. The second brings the payment back.
 */
async function sellOnAccount(walletCents: number) {
  const sale_id = await sell(cocoaFor(10_000, 'on_account'));
  await sync();
  pay({ sale_id, amount_cents: walletCents });
  await sync();
  return sale_id;
}

// What a wallet paid on the account is money in at once, and isn't held as well.
it.each<[string, () => Promise<string>, UndoOptionId, held: number, received: number, owed: number]>([
  ['a part of a sale comes back', sellTwoByWallet, 'return_some', 10_000, 0, 0],
  ['all of a sale comes back', sellTwoByWallet, 'return_everything', 10_000, 0, 0],
  ['an order is called off', () => sellTwoByWallet({ delivers_later: true }), 'cancel_whole_order', 10_000, 0, 0],
  ['a part of a sale on account comes back', () => sellOnAccount(4000), 'return_some', 0, 4000, 1000],
])('holds the same on Sales as in the day close when %s', async (_, road, option, heldCents, receivedCents, owed) => {
  openForPayouts();
  const saleId = await road();
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: MANAGER });
  if (!sale) throw new Error('no sale');
  // One piece is picked in each row, also where the option takes the whole sale back.
  const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null } as const];
  const answers = { option, picks, refundMethod: 'store_credit', reasonCode: 'wrong_item' };
  await postUndoSale(storeId, { undoId: newId(), sale, answers, approval: { ...MANAGER, label: 'Ama' } });
  await sync();
  // In the row on account, 10,000 were sold and 4,000 paid; the returned piece takes 5,000 off the
  // debt, which leaves 1,000 owed.
  expect(await readSalesList()).toEqual({ heldCents, receivedCents, outstandingCents: owed });
  // The day close works its figure out on a road of its own, and must arrive at the same one.
  expect((await loadDayClose(storeId, { preset: 'today' })).heldCents).toBe(heldCents);

  // What is still owed doesn't come in with it.
  await payOut([{ type: 'goods', id: saleId }]);
  await sync();
  expect(await readSalesList()).toMatchObject({ heldCents: 0, outstandingCents: owed });
});

it('keeps cash that paid a part out of the escrow', async () => {
  openForPayouts();
  const sale_id = await sell(cocoaFor(10_000, 'on_account'));
  await sync();
  pay({ sale_id, amount_cents: 4000 });
  await sync();
  // Just the wallet's 4,000 are in the ledger; the other 6,000 are still owed.
  expect(await ledger()).toMatchObject([{ netCents: 4000, stateLabel: 'Ready' }]);
  // Settles the remaining 6,000 at the till. The sale then counts as fully paid, and its funds as
  // received.
  await settleOutstandingSalePayment({ saleId: sale_id, storeId, recordedBy: cashier.id });
  await sync();
  expect(await readSale(sale_id)).toMatchObject({ amount_paid_cents: 10_000, store_funds_status: 'received' });
});

it('pays out what a till has prompted for, whatever order it was for', async () => {
  openForPayouts();
  const id = sellByWalletAndCredit();
  const online = { origin_platform: 'marketplace', source: { platform: 'marketplace', variant: 'b2c' } };
  // Turns the finished sale into a marketplace order after the wallet has paid, so that the
  // payment itself is the same as in the other tests.
  server().store.change({}, (write) => write.put('sales', { id, ...online }));
  await sync();
  const [row] = await ledger();
  // With no row at all the expression is undefined, which fails here as well.
  expect(row && canPayOutPosEscrowRow(row.record)).toBe(true);
  expect(await payOut([{ type: 'goods', id }])).toMatchObject({ batch: { status: 'paid' } });
});

it('names a reading that failed, and doesn’t say that nothing is held', async () => {
  // Fails one of the two readings each time. The error must be reported for collections alone,
  // while the reading of goods still counts as good.
  server().faults.always(/collect-escrow/, { kind: 'status', status: 500 });
  expect(await loadPayoutMoneyPicture(storeId, EVER)).toMatchObject({ sourceErrors: { goods: false, collect: true } });
});
