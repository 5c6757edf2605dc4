/*
 * Each road plays a sale or an order through the real services, part of it yesterday and part
 * today, against a test server. The day's close, dashboard and money-in report are then read for
 * both days, before and after a sync, and must give the same figures. The server's own drawer is
 * held against their sum. The tests after the table look at single rules: voids after a count,
 * wallet money without a debt, what is left to collect, and payments that only look like sales.
 */
import { describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { previewCash } from '@/lib/checkout/cash-tender';
import { newId } from '@/lib/ids';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { markOrderDelivered } from '@/services/orders/stages';
import { recordCustomerSettlement, updateChequeStatus } from '@/services/receivables';
import { loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { loadDayClose } from '@/services/reports/day-close';
import { loadMoneyIn } from '@/services/reports/money-in';
import { listDayTotals } from '@/services/reports/sales';
import { codDeliveryRemainingCents, settleOutstandingSalePayment } from '@/services/sales/collect';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { postCredit } from '../server/books/money/credit';
import { moneyOf } from '../server/books/money/money-in';
import { heldItemsOf, sendPayout } from '../server/payments/payouts';
import { PAYMENTS, takeMoney } from '../server/payments/settle';
import { TINY } from '../server/testing';
import { goOffline } from './offline';
import { undo } from './undo';

// Money that moves after its sale's checkout: each day's drawer holds what was really put into it.

const { storeId, customerId, walkInId, cashier } = TINY;
const server = withOpenTill();
/**
 * Spread into a sale, this makes it an order that is delivered later. Both spellings are given.
 */
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
/**
 * One cycle after the other: what the first one sends can have effects on the server that the
 * second one brings back.
 */
const sync = () => runSyncCycle('manual').then(() => runSyncCycle('manual'));

function yesterday<T>(work: () => Promise<T>, daysBack = 1): Promise<T> {
  // Only Date is replaced, so promises and real timers go on as usual. The clock is put back even
  // when the work fails. Calls can't be nested: the inner one would end the outer one's day too
  // early.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - daysBack * 86_400_000 });
  return work().finally(() => vi.useRealTimers());
}

// Every sale is of 100.00.
const order = (method: string, customer_id: string = customerId) =>
  sell(cocoaFor(10_000, method, 10_000, { ...LATER, customer_id }));

/**
 * Owes nothing and is charged 100.00. A balance below zero is credit, as in payWithSpentCredit.
 */
const ACCOUNT = { balanceCents: 0, olderDebts: [], chargeCents: 10_000, isNamed: true, formatMoney: String };

/**
 * Pays 60.00 of 100.00 in cash, which leaves 40.00 open. With LATER it is an order instead of
 * goods taken at once.
 */
function payInPart(more = {}) {
  const counted = previewCash(ACCOUNT, 6000, false);
  return sell(cocoaFor(10_000, 'cash', 6000, { ...counted, salePaidCents: 6000, isPartial: true, ...more }));
}

/** 50.00 that she brought yesterday, and spent at another till since. This one hasn't heard of that. */
async function holdSpentCredit() {
  const money = { amountCents: 5000, type: 'payment' } as const;
  const payer = { storeId, customerId, recordedBy: cashier.id };
  await yesterday(() => recordCustomerSettlement({ ...payer, money, idempotencyKey: newId() }));
  // The till must hold the credit before the server spends it.
  await sync();
  const { store } = server();
  const spent = { id: newId(), store_id: storeId, customer_id: customerId, type: 'debit', amount_cents: 5000 };
  // Posted on the server with no sync after it, so the till goes on believing in the 50.00.
  store.change({}, (write) => postCredit(write, store, spent));
}

/** 50.00 is left to pay, of which she gives 80.00. */
async function payWithSpentCredit() {
  await holdSpentCredit();
  // The till counts 50.00 of credit, so of the 80.00 it gives 30.00 back as change. The drawer
  // gains 50.00, and that is what the table expects even once the server refuses the credit.
  const counted = previewCash({ ...ACCOUNT, balanceCents: -5000 }, 8000, false);
  return sell(cocoaFor(10_000, 'cash', 8000, { ...counted, salePaidCents: 8000 }));
}

/** 40.00 in cash and a cheque for the rest, in whose place a wallet pays. The cheque clears all the same. */
async function payChequeTwice() {
  const cheque = { cheque_number: '7', bank_code: 'gcb', amount_cents: 6000, cheque_date: '2026-03-01' };
  const split = { isPartial: true, splitCashReceivedCents: 4000, salePaidCents: 4000 };
  const chequeDetails = { ...cheque, due_date: '2026-03-08' };
  const saleId = await sell(cocoaFor(10_000, 'cheque', 6000, { chequeDetails, ...split }));
  // The wallet pays the very 60.00 that the cheque was for.
  await payByWallet(saleId, 6000);
  const [row] = await readRows("SELECT id FROM credit_transactions WHERE type = 'cheque'");
  // The steps are taken in this order, one awaited after the other. Money in is then 40.00 in
  // cash, 60.00 from the wallet and 60.00 by cheque: 160.00, with only the 40.00 in the drawer.
  for (const step of ['deposited', 'cleared'] as const)
    await updateChequeStatus(String(row?.id), step, { userId: cashier.id });
}

/** A wallet pays an order, and a till that hasn't heard of it takes the cash at the door. */
async function payOrderTwice() {
  const saleId = await order('cod');
  await sync();
  // Not payByWallet, which would sync and so tell the till. Here both payments are taken, and
  // money in comes to 200.00 with 100.00 of it in the drawer.
  takeFromWallet(saleId, 10_000);
  await collect(saleId);
  await sync();
}

const deliver = (saleId: string) => markOrderDelivered({ storeId, actorId: cashier.id, saleId, isPos: true });

/**
 * Hands the id on, as the helpers below do, so that the steps of a road can be nested.
 */
async function collect(saleId: string) {
  await collectCodPayment({ storeId, saleId, actorId: cashier.id, isPos: true, tender: 'cash' });
  return saleId;
}

/** One of its two tins. */
const supplyHalf = (saleId: string) => supply(1, saleId);

async function supply(tins: number, saleId: string) {
  const db = await getLocalDb();
  // Takes the first line it finds, which is enough for sales with a single line.
  const line = await db.getFirstAsync<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ?', [saleId]);
  const lines = [{ itemId: String(line?.id), fulfilledSelectedQuantity: tins }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  return saleId;
}

/**
 * The quantity is the new total and no difference: at 50.00 a tin, 3 makes an order of 150.00 and
 * 1 an order of 50.00. It syncs first so that the edit starts from what the server knows, and
 * again to send it.
 */
async function edit(quantity: number, orderId: string) {
  await sync();
  const { items } = await loadRepBookingEditContext(storeId, orderId);
  const edited = items.map(({ id }) => ({ id, quantity }));
  await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  await sync();
  return orderId;
}

/**
 * No amount is passed; the service works out the rest. After payInPart that is 40.00, after an
 * edit from two tins to three 50.00.
 */
const settle = (saleId: string) => settleOutstandingSalePayment({ storeId, saleId, recordedBy: cashier.id });

function takeFromWallet(sale_id: string, amount_cents: number): void {
  const { store } = server();
  const payment = { id: newId(), store_id: storeId, method: 'mobile_money', cashier_id: cashier.id };
  // The payment is stored and booked in one change, from the row that put gives back. The till
  // knows nothing of it before its next sync.
  store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, { ...payment, sale_id, amount_cents })));
}

async function payByWallet(saleId: string, cents: number) {
  // The server has to know the sale before money can be booked on it; the second sync tells the
  // till.
  await sync();
  takeFromWallet(saleId, cents);
  await sync();
}

/** Onto the account, which pays its sales. */
async function payAccountByWallet(cents: number) {
  await sync();
  const { store } = server();
  // It names no sale but the account. In the table 140.00 pays the 40.00 left of yesterday's sale
  // and the 100.00 of today's order.
  const payer = { store_id: storeId, customer_id: customerId, cashier_id: cashier.id, pays_account: true };
  const payment = { ...payer, id: newId(), method: 'mobile_money', amount_cents: cents };
  store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, payment)));
  await sync();
}

async function payOut() {
  const { store } = server();
  // The items are what the server holds for the store at this moment, so the wallet's money must
  // have arrived before.
  const payout = { id: newId(), storeId, actorId: cashier.id, items: heldItemsOf(store, storeId) };
  store.change({}, (write) => sendPayout(write, store, payout));
  await sync();
}

/**
 * The method is null where nothing was paid and so nothing is to be given back.
 */
const cancel = (saleId: string, refundMethod: string | null) => undo('cancel_whole_order', saleId, refundMethod);
/** Of an order that got one of its two tins. */
async function refundMissing(saleId: string) {
  // Needs supplyHalf before it: with one of two tins missing, 50.00 of 100.00 goes back in cash.
  await undo('refund_unsupplied', saleId, 'cash');
  return saleId;
}

async function deliverHalf() {
  // Paid in full and delivered with one tin, the refund for the other still open.
  const saleId = await supplyHalf(await order('cash'));
  await deliver(saleId);
  return saleId;
}

const takeBack = (saleId: string, refundMethod: string) => undo('return_everything', saleId, refundMethod);

/** In whole cedis: net sales, money in, and the drawer. */
type Day = [net: number, moneyIn: number, drawer: number];

// biome-ignore format: a table
const ROADS: [name: string, road: () => Promise<unknown>, yesterday: Day, today: Day][] = [
  ['a paid order is delivered', async () => deliver(await yesterday(() => order('cash'))), [100, 100, 100], [0, 0, 0]],
  ['an order is collected at the door', async () => deliver(await collect(await order('cod'))), [0, 0, 0], [100, 100, 100]],
  ["yesterday's order is collected", async () => deliver(await collect(await yesterday(() => order('cod')))), [100, 0, 0], [0, 100, 100]],
  ["a walk-in's order is collected", async () => deliver(await collect(await yesterday(() => order('cod', walkInId)))), [100, 0, 0], [0, 100, 100]],
  ['the rest of a part payment comes in cash', async () => settle(await yesterday(payInPart)), [100, 60, 60], [0, 40, 40]],
  ['a collection reaches the server a day late', () => yesterday(async () => collect(await order('cod', walkInId))), [100, 100, 100], [0, 0, 0]],
  ['goods come back for store credit', async () => takeBack(await yesterday(() => sell(cocoaFor(10_000, 'cash'))), 'store_credit'), [100, 100, 100], [-100, 0, 0]],
  ['goods that come back pay an order', async () => { const sold = await yesterday(() => sell(cocoaFor(10_000, 'cash'))); await yesterday(() => order('cod')); await takeBack(sold, 'cash'); }, [200, 100, 100], [-100, 0, 0]],
  ['store credit beside cash is refused', payWithSpentCredit, [0, 50, 50], [100, 50, 50]],
  ['store credit on a collected order is refused', async () => { await holdSpentCredit(); await collect(await order('cod')); }, [0, 50, 50], [100, 50, 50]],
  ['a collected order is voided', async () => voidTransaction(await collect(await yesterday(() => order('cod')))), [0, 0, 0], [0, 0, 0]],
  ['goods paid in part come back for cash', async () => takeBack(await yesterday(payInPart), 'cash'), [100, 60, 60], [-100, 0, -60]],
  ['the rest comes from a wallet', async () => payByWallet(await yesterday(payInPart), 4000), [100, 60, 60], [0, 40, 0]],
  ['an order is paid from a wallet', async () => payByWallet(await yesterday(() => order('cod')), 10_000), [100, 0, 0], [0, 100, 0]],
  ['a wallet pays all that is owed', async () => { await yesterday(payInPart); await order('cod'); await payAccountByWallet(14_000); }, [100, 60, 60], [100, 140, 0]],
  ["a walk-in's wallet money is paid out", async () => { await payByWallet(await yesterday(() => order('cod', walkInId)), 10_000); await payOut(); }, [100, 0, 0], [0, 100, 0]],
  ['it had paid for half of an order, as the rest was missing', async () => { await yesterday(async () => payByWallet(await supplyHalf(await order('cod', walkInId)), 5000)); await payOut(); }, [100, 0, 0], [0, 50, 0]],
  ['half of what it paid turns out missing, and is refunded', async () => { const id = await yesterday(() => order('cod', walkInId)); await payByWallet(id, 10_000); await payOut(); await deliver(await refundMissing(await supplyHalf(id))); }, [100, 0, 0], [-50, 100, -50]],
  ['an unpaid order is cancelled', async () => cancel(await yesterday(() => order('cod')), null), [0, 0, 0], [0, 0, 0]],
  ['a paid order is cancelled for cash', async () => cancel(await yesterday(() => order('cash')), 'cash'), [0, 100, 100], [0, 0, -100]],
  ['a paid order is cancelled for credit', async () => cancel(await order('cash'), 'store_credit'), [0, 0, 0], [0, 100, 100]],
  ['an order paid in part is cancelled', async () => cancel(await yesterday(() => payInPart(LATER)), 'store_credit'), [0, 60, 60], [0, 0, 0]],
  ['a collected order is cancelled for cash', async () => cancel(await collect(await order('cod')), 'cash'), [0, 0, 0], [0, 100, 0]],
  ['a short order is collected', async () => deliver(await collect(await supplyHalf(await yesterday(() => order('cod'))))), [100, 0, 0], [0, 50, 50]],
  ["a walk-in's short order is collected", async () => deliver(await collect(await supplyHalf(await order('cod', walkInId)))), [0, 0, 0], [100, 50, 50]],
  ['a collected order turns out short', async () => supplyHalf(await collect(await order('cod'))), [0, 0, 0], [100, 100, 100]],
  ["a walk-in's collected order turns out short", async () => deliver(await supplyHalf(await collect(await order('cod', walkInId)))), [0, 0, 0], [100, 100, 100]],
  ['what it lacks is refunded', async () => deliver(await refundMissing(await supplyHalf(await collect(await yesterday(() => order('cod', walkInId)))))), [100, 0, 0], [-50, 100, 50]],
  ['a paid order turns out short', async () => deliver(await supplyHalf(await order('cash'))), [0, 0, 0], [100, 100, 100]],
  ['a short paid order is cancelled', async () => cancel(await supplyHalf(await order('cash')), 'cash'), [0, 0, 0], [0, 100, 0]],
  ['what a paid order lacks is refunded', async () => deliver(await refundMissing(await supplyHalf(await yesterday(() => order('cash'))))), [100, 100, 100], [-50, 0, -50]],
  ['all of a short order comes back', async () => takeBack(await refundMissing(await yesterday(deliverHalf)), 'cash'), [100, 100, 100], [-100, 0, -100]],
  ['it is cancelled after that refund', async () => cancel(await refundMissing(await supplyHalf(await yesterday(() => order('cash')))), 'cash'), [0, 100, 100], [0, 0, -100]],
  ['a short order paid in part is cancelled', async () => cancel(await supplyHalf(await payInPart(LATER)), 'cash'), [0, 0, 0], [0, 60, 0]],
  ['a short collected order is cancelled', async () => cancel(await collect(await supplyHalf(await order('cod'))), 'cash'), [0, 0, 0], [0, 50, 0]],
  ['a cheque clears that a wallet has paid', payChequeTwice, [0, 0, 0], [100, 160, 40]],
  ['an order is paid by wallet and at the door', payOrderTwice, [0, 0, 0], [100, 200, 100]],
  ['an order is edited to more, paid with change', async () => edit(3, await yesterday(() => sell(cocoaFor(10_000, 'cash', 12_000, { ...LATER, originalTotal: 10_000 })))), [150, 100, 100], [0, 0, 0]],
  ['an order is edited to more, paid, and edited to less', async () => { const id = await edit(3, await yesterday(() => order('cash'))); await settle(id); await edit(1, id); }, [50, 100, 100], [0, 50, 50]],
  ['a paid order is edited to less', async () => edit(1, await yesterday(() => order('cash'))), [50, 100, 100], [0, 0, 0]],
  ['a paid order is edited to less and voided', async () => voidTransaction(await edit(1, await yesterday(() => order('cash')))), [0, 50, 50], [0, 0, 0]],
];

/**
 * Gives net sales, money in and the drawer in the order of Day, turned from cents into whole
 * cedis. On the way it checks that the dashboard and the day's close agree on net sales. The
 * checks are soft, so one wrong figure doesn't hide the others.
 */
async function readDay(preset: string): Promise<number[]> {
  const period = { storeId, preset, scope: 'shop' };
  const { totals, drawer, heldCents } = await loadDayClose(storeId, period);
  expect.soft((await loadDashboardStats(period)).netSales).toBe(totals.netCents);
  // What is money in already isn't held as well.
  expect.soft(heldCents).toBe(0);
  return [totals.netCents, (await loadMoneyIn(period)).totalCents, drawer.expectedCents].map((cents) => cents / 100);
}

describe.each(ROADS)('when %s', (_, road, before, today) => {
  // This sale is five days back, outside both days that are read, yet its 100.00 lies in the
  // drawer for the roads that pay cash back.
  it('each day has its own money, before and after the sync, and the server expects the same cash', async () => {
    // No more cash is paid back than the drawer has.
    await yesterday(() => sell(cocoaFor(10_000, 'cash')), 5);
    await road();
    // The same figures are asked for twice: first from what the till has worked out, then after
    // the server has had its say. Some roads sync on their way, so "unsent" means whatever they
    // haven't sent by their end.
    expect.soft([await readDay('yesterday'), await readDay('today')], 'unsent').toEqual([before, today]);
    await sync();
    expect.soft([await readDay('yesterday'), await readDay('today')], 'synced').toEqual([before, today]);
    // A period that takes in both days and the sale before them: two reports must name the same
    // sum received.
    const month = { storeId, preset: 'last30Days', scope: 'shop' };
    const { totals } = await loadDayClose(storeId, month);
    expect.soft(totals.receivedCents).toBe((await loadMoneyIn(month)).dayClose.receivedCents);
    // The server's figure isn't cut into days, so the first 100.00 is added. For a part payment
    // whose rest comes in cash that is 100 + 60 + 40 = 200.
    expect.soft(drawerCashOf(moneyOf(server().store, storeId)).expectedCents / 100).toBe(100 + before[2] + today[2]);
  });
});

/**
 * Of 120.00 given for a sale of 100.00, the change of 20.00 stays as credit. The void below takes
 * all 120.00 out of the drawer.
 */
const CREDIT = { changeToCredit: true, newCredit: 2000 };
/**
 * 60.00 by cheque and 40.00 in cash. A void takes just the cash out of the drawer.
 */
const splitCheque = () => {
  const cheque = { cheque_number: '7', bank_code: 'gcb', amount_cents: 6000, cheque_date: '2026-03-01' };
  const split = { isPartial: true, splitCashReceivedCents: 4000, salePaidCents: 4000 };
  return sell(cocoaFor(10_000, 'cheque', 6000, { chequeDetails: { ...cheque, due_date: '2026-03-08' }, ...split }));
};

// cashBack is in whole cedis, and is what was paid in notes, not the price: 60 for a sale paid in
// part, 0 for one on account or from a wallet.
it.each<[name: string, sold: () => Promise<string>, cashBack: number]>([
  ['a cash sale', () => sell(cocoaFor(10_000, 'cash')), 100],
  ['a sale with change kept as credit', () => sell(cocoaFor(10_000, 'cash', 12_000, CREDIT)), 120],
  ['a sale paid in part', payInPart, 60],
  ['a sale by cheque and cash', splitCheque, 40],
  ['a sale on account', () => sell(cocoaFor(10_000, 'on_account')), 0],
  ['an order that was collected', async () => collect(await order('cod')), 100],
  ["a walk-in's order that was collected", async () => collect(await order('cod', walkInId)), 100],
  ['an order paid from a wallet', () => order('cod').then((id) => payByWallet(id, 10_000).then(() => id)), 0],
])('%s that is voided after it was counted takes its cash out of the next drawer', async (_, sold, cashBack) => {
  const saleId = await yesterday(sold);
  await sync();
  // The count ends an hour ago, so yesterday's sale lies within it and the void that follows lies
  // after it.
  const period = {
    period_start: new Date(0).toISOString(),
    period_end: new Date(Date.now() - 3_600_000).toISOString(),
  };
  const count = { id: newId(), store_id: storeId, seller_user_id: cashier.id, ...period };
  server().store.change({}, (write) =>
    write.put('cash_ups', { ...count, cash_expected_cents: 0, cash_counted_cents: 0 }),
  );
  // The count was written on the server alone. Without this sync the till would void a sale that
  // it takes for uncounted.
  await sync();
  await voidTransaction(saleId);
  const expected = async () => (await loadCashUpSummary(storeId, cashier.id)).cashExpectedCents / 100;
  // Asked three times: before the void is sent, after the sync, and without a network. The ways to
  // the figure may differ, the figure may not.
  const unsent = await expected();
  await sync();
  const fromServer = await expected();
  goOffline();
  // Below zero, as the sale's cash left with the earlier count. It is written 0 - cashBack because
  // toEqual tells -0 from 0, and a plain minus would give -0 where no cash goes back.
  expect([unsent, fromServer, await expected()]).toEqual([0, 0, 0].map(() => 0 - cashBack));
});

it('money from a wallet that pays no debt is store credit', async () => {
  // No sale was made here, so there is nothing for the 30.00 to pay.
  await payAccountByWallet(3000);
  const { bySource } = await loadMoneyIn({ storeId, preset: 'today', scope: 'shop' });
  expect(bySource).toContainEqual(expect.objectContaining({ key: 'credit_topup', cents: 3000 }));
});

it('a void names the money that a walk-in paid, and none for goods that were missing', async () => {
  // One of two tins came, so 50.00 was collected at the door. The void must name that sum and not
  // the 100.00 first ordered.
  const id = await collect(await supplyHalf(await order('cod', walkInId)));
  expect(await voidTransaction(id)).toMatchObject({ toGiveBackCents: 5000 });
  // Of 60.00 that were paid, 10.00 have been credit since the edit.
  expect(await voidTransaction(await edit(1, await payInPart(LATER)))).toMatchObject({ toGiveBackCents: 5000 });
});

it('asks no more at the next door than is owed, after half of an order came that was paid ahead', async () => {
  const [paid, next] = [await order('cod'), await order('cod')];
  // The line ties the payment to the first order; the second stays unpaid for now.
  const money = { amountCents: 10_000, type: 'payment', lines: [{ saleId: paid, amountCents: 10_000 }] } as const;
  await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: newId() });
  await sync();
  await deliver(await supplyHalf(paid));
  await sync();
  // Half of the first order is missing, which frees 50.00 of the 100.00 paid for it. That goes
  // towards the second: 100.00 - 50.00 = 50.00.
  expect(await codDeliveryRemainingCents(next)).toBe(5000);
});

it('a payment on account that is kept like a sale is a sale in no report', async () => {
  // The amounts differ so that a wrong sum shows which one slipped in: 1.20 would be the second,
  // 1.04 the third.
  const ids = [await sell(cocoaFor(100, 'cash')), await sell(cocoaFor(20, 'cash')), await sell(cocoaFor(4, 'cash'))];
  // Two ways to mark such a payment: the second keeps its row in sales and is told by its source,
  // the third has just a transaction, told by its metadata.
  await (await getLocalDb()).execAsync(`UPDATE sales SET source = '{"type":"account_collect"}' WHERE id = '${ids[1]}';
    DELETE FROM sales WHERE id = '${ids[2]}'; UPDATE transactions SET metadata = '{"payment_only":true}' WHERE id = '${ids[2]}'`);
  expect(await readDay('today')).toEqual([1, 1, 1]);
  // The day is taken from the report itself, so that both reports are asked about the same
  // business date.
  const [today = ''] = (await loadMoneyIn({ storeId, preset: 'today', scope: 'shop' })).businessDates;
  const totals = await listDayTotals({ storeId, startBusinessDate: today, endBusinessDate: today });
  expect(totals).toMatchObject([{ netCents: 100, txCount: 1 }]);
});
