/*
 * Checks which orders the queue lists, for whom, and what each still owes. The tests sell through
 * the till's own services, change the order by delivery, payment, return or assignment, and read
 * it back as a list and as one opened order. Several repeat their checks before and after a sync
 * cycle, so that the figures worked out on the device must survive the exchange with the server.
 * `server()` reaches the server's store, which two tests write to directly to bring in a change
 * this device didn't make.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { DEFAULT_QUEUE_FILTERS, filterQueue, type QueueFilters, queueQueryOf } from '@/lib/orders/queue/filters';
import { assignTransaction } from '@/services/orders/assign-sale';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables/payments';
import { CHEQUE, cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { repairOrderQueue } from '@/services/sync/sync-apply/order-repairs';
import { PAYMENTS, takeMoney } from '../../../server/payments/settle';
import { TINY } from '../../../server/testing';
import { loadOpenOrder, loadOrderQueue } from './queue';
import { markOrderDelivered } from './stages';
import { loadFulfilmentQueue } from './tickets';

const server = withOpenTill();
const { storeId, customerId, walkInId, cashier, owner } = TINY;
const FORMATS = { timezone: 'Africa/Accra', currencyCode: 'GHS' };
/**
 * Shares the cashier's user id, which is why `active: 'mine'` in the last test finds the order
 * assigned to that cashier.
 */
const MANAGER = { userId: cashier.id, jobRole: 'manager', canViewAll: true };

/**
 * Narrows twice, as filters and viewer shape the query and `filterQueue` then applies the filters
 * again with the search text. The ids come back sorted, so an expectation of several ids has to be
 * sorted too.
 */
async function listed(changes: Partial<QueueFilters>, search = '', viewer = MANAGER) {
  const filters = { ...DEFAULT_QUEUE_FILTERS, ...changes };
  await repairOrderQueue(storeId);
  const orders = await loadOrderQueue({ storeId, ...queueQueryOf(filters, viewer) }, 'today', FORMATS);
  return filterQueue(orders, filters, search)
    .map(({ id }) => id)
    .sort();
}

it('lists what is still to be delivered or paid, to those whose it is', async () => {
  const book = (method: string) => sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later' }));
  // Sold without `deliver_later`. Its id isn't kept because none of the lists below may contain
  // it.
  await sell(cocoaFor(4000, 'cash'));
  const [fresh, settled, owing] = [await book('cash'), await book('cash'), await book('on_account')];
  // After this, `fresh` is paid but not delivered, `settled` is both, and `owing` is delivered but
  // not paid. Each list below tells these three apart.
  for (const saleId of [settled, owing]) await markOrderDelivered({ storeId, saleId, actorId: null, isPos: true });

  expect(await listed({})).toEqual([fresh, owing].sort());
  expect(await listed({ hideSettled: false })).toEqual([fresh, settled, owing].sort());
  expect(await listed({ active: 'placed' })).toEqual([fresh]);
  expect(await listed({ payment: 'pending' })).toEqual([owing]);
  // The search ignores case and outer spaces. `settled` was delivered as well, but the default
  // filters have already hidden it.
  expect(await listed({}, ' DELIVERED ')).toEqual([owing]);
  expect(await listed({}, '024 000 0099')).toEqual([fresh, owing].sort());

  // Neither sold these orders nor was given them. The list and the single order are checked
  // separately because they refuse by different means, one through the query and the other by
  // returning null.
  const colleague = { userId: 'somebody-else', jobRole: 'cashier', canViewAll: false };
  expect(await listed({}, '', colleague)).toEqual([]);
  expect(await loadOpenOrder(storeId, owing, colleague, FORMATS)).toBeNull();
  expect(await loadOpenOrder(storeId, owing, MANAGER, FORMATS)).toMatchObject({ owedCents: 4000 });
});

const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };

it.each(['on_account', 'cod'])('an order (%s) that was paid in parts owes the rest', async (method) => {
  const saleId = await sell(cocoaFor(10_000, method, 10_000, LATER));
  await runSyncCycle('manual');
  // What is left after each payment of 4000: 10,000 − 4000 = 6000, then 6000 − 4000 = 2000.
  for (const owedCents of [6000, 2000]) {
    const allocationLines = [{ saleId, amountCents: 4000 }];
    const payment = { storeId, customerId, recordedBy: cashier.id, amountCents: 4000, allocationLines };
    await recordCustomerPaymentWithAllocations({ ...payment, type: 'payment' });
    // The empty step checks the device's own figures before anything is exchanged; the second step
    // checks them again after a sync.
    for (const step of [async () => {}, () => runSyncCycle('manual')]) {
      await step();
      expect(await loadOpenOrder(storeId, saleId, MANAGER, FORMATS)).toMatchObject({ owedCents });
      // Matching against an array of one also proves that the queue holds no second order.
      expect(await loadOrderQueue({ storeId }, 'today', FORMATS)).toMatchObject([{ owedCents }]);
    }
  }
});

it('an order that a waiting cheque pays a part of still owes all', async () => {
  // The cheque covers 6000 of 10,000, but while it waits it counts for nothing, so 10,000 is
  // expected below and not 4000.
  const chequeDetails = { ...CHEQUE, amount_cents: 6000, amountCents: 6000 };
  const saleId = await sell(cocoaFor(10_000, 'cheque', 10_000, { ...LATER, chequeDetails }));
  for (const step of [async () => {}, () => runSyncCycle('manual')]) {
    await step();
    expect(await loadOpenOrder(storeId, saleId, MANAGER, FORMATS)).toMatchObject({ owedCents: 10_000 });
    expect(await loadOrderQueue({ storeId }, 'today', FORMATS)).toMatchObject([{ owedCents: 10_000 }]);
  }
});

/**
 * Delivers the order, then returns one unit of its first line. The sale is loaded after the
 * delivery, so the undo starts from the delivered state and the pick carries the line's real id.
 */
async function deliverAndTakeOneBack(saleId: string) {
  const actor = { role: 'manager', userId: owner.id, name: 'Ama' } as const;
  await markOrderDelivered({ storeId, saleId, actorId: null, isPos: true });
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null }] as const;
  const answers = { option: 'return_some', picks, reasonCode: 'wrong_item' } as const;
  const approval = { ...actor, role: 'owner', label: 'Ama' } as const;
  await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
}

it('an order of which a part came back owes what nobody has paid of the rest', async () => {
  // The returned unit is worth 2000, which leaves 2000 of the 4000 to pay. On account nobody has
  // paid yet, so ₵20.00 is owed; 1000 in cash leaves ₵10.00; 4000 in cash more than covers the
  // rest, so there is no hint.
  for (const [method, paidCents, owedHint] of [
    ['on_account', 4000, '₵20.00 owed'],
    ['cash', 1000, '₵10.00 owed'],
    ['cash', 4000, null],
  ] as const) {
    // False when `paidCents` is 4000, and spreading false adds no fields to the sale.
    const part = paidCents < 4000 && { isPartial: true, salePaidCents: paidCents, debtCleared: 0 };
    const saleId = await sell(cocoaFor(4000, method, paidCents, { ...LATER, ...part }));
    await deliverAndTakeOneBack(saleId);
    for (const step of [async () => {}, () => runSyncCycle('manual')]) {
      await step();
      expect(await loadOpenOrder(storeId, saleId, MANAGER, FORMATS)).toMatchObject({ owedHint });
      const queue = await loadOrderQueue({ storeId }, 'today', FORMATS);
      // Looked up by id, since the orders of the earlier rounds are in the same outlet. A missing
      // order fails here too, also where the hint is null.
      expect(queue.find(({ id }) => id === saleId)).toMatchObject({ owedHint });
    }
  }
});

it('a walk-in’s order that a wallet has paid owes nothing once a part came back', async () => {
  const saleId = await sell(cocoaFor(4000, 'cod', 4000, { ...LATER, customer_id: walkInId }));
  // The server has to know the sale before a payment can be put against it there.
  await runSyncCycle('manual');
  const { store } = server();
  const payment = { id: newId(), store_id: storeId, sale_id: saleId, method: 'mobile_money', amount_cents: 4000 };
  // The payment is written on the server only, so the device learns of it with the next sync. It
  // must do so before the return, or the order would still look unpaid then.
  store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, { ...payment, cashier_id: cashier.id })));
  await runSyncCycle('manual');
  await deliverAndTakeOneBack(saleId);
  // 4000 was paid and only 2000 is left to pay for; the surplus must show as 0, not as a negative
  // debt.
  expect(await loadOpenOrder(storeId, saleId, MANAGER, FORMATS)).toMatchObject({ owedCents: 0 });
});

it('is done with an order that was delivered and came back whole, whoever had paid it', async () => {
  const actor = { role: 'manager', userId: owner.id, name: 'Ama' } as const;
  for (const method of ['on_account', 'cash']) {
    const saleId = await sell(cocoaFor(4000, method, 4000, LATER));
    await markOrderDelivered({ storeId, saleId, actorId: null, isPos: true });
    const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
    if (!sale) throw new Error('no sale');
    const answers = { option: 'return_everything', picks: [], reasonCode: 'wrong_item' } as const;
    const approval = { ...actor, role: 'owner', label: 'Ama' } as const;
    await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
  }
  for (const step of [async () => {}, () => runSyncCycle('manual')]) {
    await step();
    // Both orders leave the default list, yet `hideSettled: false` still finds them: they are
    // finished, not gone.
    expect(await listed({})).toEqual([]);
    expect(await listed({ hideSettled: false })).toHaveLength(2);
    // The viewer gets every permission here, so an empty result can't come from a missing right.
    expect(
      await loadFulfilmentQueue({
        storeId,
        viewer: { ...MANAGER, canFulfil: true, canTakePayment: true, deviceWritable: true, online: true },
      }),
    ).toEqual([]);
  }
});

it('shows an order to whoever was given it, also once a till that had not heard of that has sent it on', async () => {
  const saleId = await sell(cocoaFor(4000, 'on_account', 4000, { ...LATER, institutionName: 'City Hospital' }));
  await runSyncCycle('manual');
  // Kept from before the assignment, to prove further down that the server hadn't heard of it at
  // that point.
  const { metadata } = server().store.get('transactions', saleId) ?? {};
  await assignTransaction(saleId, cashier.id);
  // The seller becomes the owner on the device and on the server. Otherwise the cashier would see
  // the order as its seller, and the test would say nothing about the assignment.
  const seller = { cashier_id: owner.id };
  await (await getLocalDb()).execAsync(`UPDATE sales SET cashier_id = '${owner.id}'`);
  // Written as another device's change while the assignment is still unsent, so the next sync has
  // to bring both together without losing `assignedTo`.
  server().store.change({ deviceId: 'x' }, (write) => write.put('sales', { id: saleId, ...seller }));
  await runSyncCycle('manual');
  expect(server().store.get('transactions', saleId)?.metadata).toMatchObject({ assignedTo: cashier.id });
  expect(metadata).not.toHaveProperty('assignedTo');

  const rider = { userId: cashier.id, jobRole: 'cashier', canViewAll: false };
  expect(await listed({ active: 'mine' })).toEqual([saleId]);
  expect(await listed({}, '', rider)).toEqual([saleId]);
  expect(await loadOpenOrder(storeId, saleId, rider, FORMATS)).not.toBeNull();
  expect(await listed({ payment: 'org:City Hospital' })).toEqual([saleId]);
  expect(await listed({ payment: 'org:Another' })).toEqual([]);
});
