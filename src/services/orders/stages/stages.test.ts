/*
 * Takes orders from booking to delivery, cancelling or batching, with a till on this device and a
 * test server that can be changed or made to fail. Most tests book a sale, sync or hold back the
 * sync, change something on one side, and then compare stage, stock and unsent queue rows. What
 * the device knows depends on where the sync stands among the steps, so their order is the point
 * of many cases. After each test the store is checked for drift.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { packingIdForLine } from '@/lib/ids/stable-ids';
import { authService } from '@/services/access/auth';
import { assignTransaction } from '@/services/orders/assign-sale';
import { collectCodPayment } from '@/services/orders/payment';
import { cocoaFor, expectServerToAgree, readCocoaStock, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { useCartStore } from '@/stores/cart';
import { moveSaleStock } from '../../../../server/books/money/sales';
import { closeSale } from '../../../../server/books/money/undo';
import { advanceOrder } from '../../../../server/books/orders/orders';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import {
  createFulfillmentBatch,
  getFulfillmentBatch,
  getSaleSyncState,
  listLocalFulfillmentBatches,
  markBatchPacked,
  markBatchPicked,
  reassignBatch,
} from '../batches';
import { confirmDeliveryDate } from '../delivery';
import { downloadSalesCsv } from '../sales-export';
import {
  bulkDeliveredSummary,
  dispatchOrder,
  lockDeliveryDay,
  markOrderDelivered,
  markOrdersDelivered,
  writeSaleTransition,
} from '.';
import { patchMarketplaceStatus } from './change-stage';

const { storeId, cashier, products } = TINY;
const actor = { storeId, actorId: cashier.id };
const server = withOpenTill();
afterEach(() => expectNoDrift(TINY.storeId));

/**
 * Local noon on 5 January 2027, as months count from 0.
 */
const DAY = new Date(2027, 0, 5, 12);
/**
 * Sells cocoa that is to be delivered later. The sale is for 2 base units, but booking leaves the
 * stock at 24, and it drops to 22 once the goods are taken.
 */
const book = (method = 'cash') =>
  sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' }));
const sync = () => runSyncCycle('manual');
const stageOf = async (id: string) => (await readSale(id))?.fulfillment_status;
/**
 * An empty list means that the queue has been sent in full. The error is read along so that a
 * failed expectation shows why a row is stuck.
 */
const unsent = () => readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'");
const serverStock = () =>
  server()
    .store.all('inventory_balances')
    .find((row) => row.product_id === products[0].id)?.quantity_base;

/**
 * Has no guard, unlike `deliver`, so this device writes "packed" whatever stage it holds, short of
 * cancelled. The test of a device that is behind relies on that.
 */
const pack = (saleId: string) => writeSaleTransition({ ...actor, saleId, stage: 'packed', push: { kind: 'outbox' } });
const deliver = (saleId: string, isPos = true) => markOrderDelivered({ ...actor, saleId, isPos });
const ship = (saleId: string, isPos = true) =>
  dispatchOrder({ ...actor, saleId, isPos, expectedDeliveryAt: DAY.toISOString() });
const lock = (saleId: string, isPos = true) => lockDeliveryDay({ ...actor, orders: [{ saleId, isPos }], day: DAY });
const batchOf = (saleIds: string[]) => createFulfillmentBatch({ storeId, saleIds, assignedTo: cashier.id });

/**
 * Changes the server alone, in the name of another device. This device goes on believing the order
 * is open until its next sync.
 */
function cancelElsewhere(id: string) {
  const { store } = server();
  const closing = { state: 'cancelled', at: store.now().toISOString(), by: null } as const;
  store.change({ deviceId: 'another' }, (write) => closeSale(write, store, store.get('sales', id) ?? {}, closing));
}

/**
 * Cancels the whole order by way of the undo screen's own loading and posting, with the owner's
 * approval, and so differs from voiding the sale.
 */
async function cancel(saleId: string) {
  const sale = await loadUndoSaleScreenInput({
    storeId,
    saleId,
    actor: { role: 'manager', userId: cashier.id, name: 'Ama' },
  });
  if (!sale) throw new Error('no sale');
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { option: 'cancel_whole_order', picks: [], reasonCode: 'wrong_item', refundMethod: 'cash' },
    approval: { userId: TINY.owner.id, role: 'owner', label: 'Kofi' },
  });
}

function packElsewhere(id: string) {
  const { store } = server();
  const line = store.all('sale_items').find(({ sale_id }) => sale_id === id);
  // Worked out from the sale and its line rather than drawn at random, so that the same packing
  // done on this device can be matched with it instead of counting as a second one.
  const adjustment_id = packingIdForLine(id, line?.id);
  store.change({ deviceId: 'another' }, (write) => {
    moveSaleStock(
      write,
      store,
      store.get('sales', id) ?? {},
      [{ adjustment_id, product_id: products[0].id, quantity_change: -2 }],
      'sale',
    );
    advanceOrder(write, store, id, { stage: 'packed' });
  });
}

/**
 * Starts as a synced till sale, which the server then turns into a marketplace order with a row in
 * `orders`. The second sync brings that row to the device, and without it the device would hold no
 * order record.
 */
async function marketplaceOrder(method = 'cash') {
  const id = await book(method);
  await sync();
  server().store.change({}, (write) => {
    write.put('sales', { id, origin_platform: 'marketplace', source: { platform: 'marketplace' } });
    write.put('orders', {
      id,
      store_id: storeId,
      status: 'pending',
      fulfillment_status: 'placed',
      payment_method: method,
    });
  });
  await sync();
  return id;
}

describe('a till order', () => {
  it.each([
    ['straight to the door', [deliver]],
    ['dispatched', [ship, deliver]],
    ['with a locked day', [lock, deliver]],
    ['packed, scheduled and delivered twice', [pack, (id: string) => confirmDeliveryDate(id, DAY), deliver, deliver]],
  ])('takes its stock once: %s', async (_, steps) => {
    const id = await book();
    expect(await readCocoaStock()).toBe(24);
    for (const step of steps) await step(id);
    // However many steps came before, the sale takes 2 units once: 24 becomes 22. In the last case
    // the second delivery finds the order already delivered and must not take another 2.
    expect(await readSale(id)).toMatchObject({ fulfillment_status: 'delivered', lifecycle_status: 'completed' });
    expect(await readCocoaStock()).toBe(22);
    await expectServerToAgree(server());
  });

  it('stays where it is when its goods are missing', async () => {
    const id = await book();
    server().store.change({}, (write) => {
      for (const row of server().store.all('inventory_balances'))
        write.put('inventory_balances', { ...row, quantity_base: 1 });
    });
    // Brings the lowered balance of 1 to the device, whose own stock check then refuses the sale
    // of 2.
    await sync();
    expect(await deliver(id)).toMatchObject({ status: 'blocked', message: expect.stringContaining('need 2, have 1') });
    expect(await stageOf(id)).toBe('placed');
  });

  it('is delivered only once its cash on delivery is collected', async () => {
    const [paid, unpaid] = [await book(), await book('cod')];
    // The unpaid order goes first, to show that a blocked order doesn't keep the next one from
    // being delivered.
    const run = await markOrdersDelivered({ ...actor, saleIds: [unpaid, paid], isPos: () => true });
    expect(bulkDeliveredSummary(run)?.message).toMatch(
      /^1 marked delivered\. 1 skipped \(\w{6}\): This cash-on-delivery order/,
    );
    // 24 less the 2 of the paid order. The blocked one was stopped before its stock was taken.
    expect(await readCocoaStock()).toBe(22);
    await collectCodPayment({ ...actor, saleId: unpaid, isPos: true, tender: 'cash' });
    expect(await deliver(unpaid)).toEqual({ status: 'delivered', queued: true });
    await expectServerToAgree(server());
  });

  it('is delivered when a device that missed the cancel hands it over, and stays cancelled for one that has heard', async () => {
    const id = await book();
    await sync();
    cancelElsewhere(id);
    // No sync since the cancel, so the device still sees an open order. The goods are gone, and
    // the delivery stands over the cancel on both sides.
    await deliver(id);
    await sync();
    await sync();
    expect([await stageOf(id), await readCocoaStock(), serverStock(), await unsent()]).toEqual([
      'delivered',
      22,
      22,
      [],
    ]);
    const other = await book();
    await sync();
    cancelElsewhere(other);
    // This time the device hears of the cancel before it tries. Delivering then reports a blocked
    // result, whereas dispatching throws.
    await sync();
    expect(await deliver(other)).toMatchObject({ status: 'blocked', message: 'This order was cancelled.' });
    await expect(ship(other)).rejects.toThrow('cancelled');
  });

  it.each([
    ['packs it too', pack, 'packed', 22],
    ['delivers it', deliver, 'delivered', 22],
    ['claims it', (id: string) => assignTransaction(id, cashier.id), 'packed', 22],
    ['voids it', voidTransaction, 'cancelled', 24],
    ['cancels it', cancel, 'cancelled', 24],
  ])('has the right stock when a device that missed the packing %s', async (_, step, stage, stock) => {
    const id = await book();
    await sync();
    // Done after the sync, so that the device doesn't know that 2 units have left. Packing,
    // delivering or claiming must end at 22, since 20 would mean that they were taken twice.
    // Voiding and cancelling must give them back and end at 24.
    packElsewhere(id);
    await step(id);
    await sync();
    await sync();
    expect([await stageOf(id), await readCocoaStock(), serverStock(), await unsent()]).toEqual([
      stage,
      stock,
      stock,
      [],
    ]);
  });

  it('stays cancelled when a device that missed the cancel claims it', async () => {
    const id = await book();
    await sync();
    cancelElsewhere(id);
    // Claiming moves no goods to the customer, so unlike a delivery it doesn't win over a cancel
    // the device missed.
    await assignTransaction(id, cashier.id);
    await sync();
    await sync();
    expect([await stageOf(id), await unsent()]).toEqual(['cancelled', []]);
  });

  it('is not taken back by a device that is behind', async () => {
    const id = await book();
    await sync();
    server().store.change({ deviceId: 'another' }, (write) =>
      advanceOrder(write, server().store, id, { stage: 'shipped' }),
    );
    // The device is still at "placed" and writes "packed" for itself. The server keeps "shipped",
    // and the syncs bring that stage back here with nothing left unsent.
    await pack(id);
    await sync();
    await sync();
    expect([await stageOf(id), server().store.get('sales', id)?.fulfillment_status, await unsent()]).toEqual([
      'shipped',
      'shipped',
      [],
    ]);
  });
});

describe('a marketplace order', () => {
  it('that a rep hands over stays on their visit, also once the server has spoken', async () => {
    const id = await marketplaceOrder();
    const visit = { visitId: newId(), customerId: TINY.customerId, startedAt: DAY.toISOString() };
    useCartStore.setState({ activeVisit: { ...visit, bagLocationId: null, ownerUserId: cashier.id } });
    expect(await deliver(id, false)).toMatchObject({ status: 'delivered' });
    // The visit is over before the sync, so the id found afterwards can only come from what was
    // stored at the handover.
    useCartStore.setState({ activeVisit: null });
    await sync();
    expect(server().store.get('sales', id)).toMatchObject({ fulfillment_visit_id: visit.visitId });
    expect(await readSale(id)).toMatchObject({ fulfillment_visit_id: visit.visitId });
  });

  // Without a clear answer from the server the delivery is kept on the device and queued. The last
  // case is answered, if slowly, and so leaves nothing to send. After "answer-lost" the server may
  // have made the change already, and sending it again must do no harm.
  it.each([
    [{ kind: 'no-answer' }, true],
    [{ kind: 'answer-lost' }, true],
    [{ kind: 'status', status: 500 }, true],
    [{ kind: 'status', status: 401 }, true],
    [{ kind: 'not-json', status: 404 }, true],
    [{ kind: 'slow', ms: 0 }, false],
  ] as const)('is delivered after %o (queued: %s)', async (fault, queued) => {
    const id = await marketplaceOrder();
    server().faults.always(/\/status$/, fault);
    // A session that has run out isn't renewed on such a line.
    server().faults.always(/\/auth\/refresh$/, { kind: 'no-answer' });
    expect(await deliver(id, false)).toEqual({ status: 'delivered', queued });
    expect(await unsent()).toMatchObject(queued ? [{ entity_type: 'orders' }] : []);
    // The faults match paths that end in `/status` or `/auth/refresh`, and the queued order
    // reaches the server without them.
    await sync();
    expect([server().store.get('sales', id)?.fulfillment_status, await unsent()]).toEqual(['delivered', []]);
  });

  it('stays unchanged and uncounted when the server refuses', async () => {
    const id = await marketplaceOrder();
    // The device hasn't synced since, so the refusal comes from the server. Nothing may be written
    // or queued here after it.
    cancelElsewhere(id);
    expect(await lock(id, false)).toMatchObject({ locked: [], skipped: [{ message: 'This order was cancelled.' }] });
    expect([await stageOf(id), await unsent()]).toEqual(['placed', []]);
  });

  it('stays unchanged when the server has ended the session of who delivers it', async () => {
    const id = await marketplaceOrder();
    const { store } = server();
    store.change({}, (write) => {
      for (const session of store.all('sessions')) write.put('sessions', { id: session.id, revoked_at: '2026-01-01' });
    });
    expect(await deliver(id, false)).toMatchObject({ status: 'blocked' });
    expect([await stageOf(id), await unsent()]).toEqual(['placed', []]);
    // Gives the device a valid session again after the one above was revoked.
    await authService.login({ phone: cashier.phone, passcode: cashier.passcode });
  });

  it('stays unchanged when who delivers it has left the outlet', async () => {
    const id = await marketplaceOrder();
    // The same 401 as in the table above, but with a reason in its body. That makes it a refusal
    // to report, not a failure to queue and try again.
    const body = { error: 'Your access to this outlet was removed.', reason: 'revoked' };
    server().faults.always(/\/status$/, { kind: 'status', status: 401, body });
    expect(await deliver(id, false)).toMatchObject({ status: 'blocked', message: body.error });
    expect([await stageOf(id), await unsent()]).toEqual(['placed', []]);
  });

  it('is dispatched only with the server, whose answer it keeps', async () => {
    const id = await marketplaceOrder();
    server().faults.always(/\/dispatch$/, { kind: 'no-answer' });
    // Unlike a delivery, a marketplace dispatch isn't queued when the server can't be reached: it
    // fails, and can be repeated once the line is back.
    await expect(ship(id, false)).rejects.toThrow('requires an internet connection');
    server().faults.clear();
    await ship(id, false);
    expect(await readRow('orders', `id = '${id}'`)).toMatchObject({
      status: 'shipped',
      buyer_confirmation_required: 1,
    });
  });

  it('is not moved by a cashier, nor delivered unpaid by a device that believes it paid', async () => {
    const id = await marketplaceOrder('cod');
    // Calls the server directly, past the device's own check of the money, to show that the server
    // makes that check as well.
    await expect(patchMarketplaceStatus({ saleId: id, storeId, stage: 'delivered' })).rejects.toThrow(
      "isn't fully paid",
    );
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await expect(ship(id, false)).rejects.toMatchObject({ statusCode: 403 });
    expect(await lock(id, false)).toMatchObject({ locked: [] });
  });

  it('has its cash on delivery taken once', async () => {
    const id = await marketplaceOrder('cod');
    // Two taps for one debt. The customer's balance must end at 0, where a second payment would
    // show.
    for (const _tap of [1, 2]) await collectCodPayment({ ...actor, saleId: id, isPos: false, tender: 'mobile_money' });
    expect(await deliver(id, false)).toEqual({ status: 'delivered', queued: false });
    await expectServerToAgree(server());
    expect(server().store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(0);
  });
});

describe('a batch', () => {
  it.each([
    ['the server', true],
    ['the device', false],
  ])('of %s moves no order backwards', async (_, isUploaded) => {
    const [first, ahead] = [await book(), await book()];
    if (isUploaded) await sync();
    // Asking again with the same orders must return the batch that exists, not a second one.
    const { batch, createdLocally } = await batchOf([first, ahead]);
    // The answer was lost, and the person asks again.
    if (isUploaded) expect((await batchOf([first, ahead])).batch.id).toBe(batch.id);
    // A batch made at the server carries no `createdLocally` at all, hence undefined and not
    // false.
    expect([createdLocally, await getSaleSyncState(storeId, [first, ahead])]).toEqual(
      isUploaded ? [undefined, 'all_synced'] : [true, 'all_unsynced'],
    );
    await sync();
    expect((await getFulfillmentBatch(storeId, batch.id)).aggregate).toMatchObject([
      { total_base_qty: 4, order_count: 2 },
    ]);
    // Sent ahead by itself before the batch is picked. Picking and packing must then move `first`
    // alone and leave this one at "shipped".
    await ship(ahead);
    await reassignBatch(storeId, batch.id, TINY.owner.id);
    await markBatchPicked(storeId, batch.id);
    expect([await stageOf(first), await stageOf(ahead)]).toEqual(['packing', 'shipped']);
    await markBatchPacked(storeId, batch.id);
    // 24 less 2 for each order: one taken at its dispatch, the other when the batch was packed.
    expect([await stageOf(first), await stageOf(ahead), await readCocoaStock()]).toEqual(['packed', 'shipped', 20]);
    await expectServerToAgree(server());
    expect(await listLocalFulfillmentBatches(storeId)).toMatchObject([
      { status: 'packed', assigned_to: TINY.owner.id, order_count: 2 },
    ]);
    // 1 for a batch of uploaded orders, 0 for one made on the device, which stays there even after
    // a sync.
    expect(server().store.all('fulfillment_batches')).toHaveLength(Number(isUploaded));
  });

  it('is not packed, at the server either, when the stock serves each order but not all', async () => {
    const saleIds = [await book(), await book()];
    await sync();
    const { batch } = await batchOf(saleIds);
    await markBatchPicked(storeId, batch.id);
    const { store } = server();
    store.change({}, (write) => {
      // 3 units serve either order of 2, but after the first only 1 is left for the second.
      // Checking the orders one by one against the full stock would miss this.
      for (const row of store.all('inventory_balances')) write.put('inventory_balances', { ...row, quantity_base: 3 });
    });
    await sync();
    await expect(markBatchPacked(storeId, batch.id)).rejects.toThrow('need 2, have 1');
    expect(store.get('fulfillment_batches', batch.id)?.status).toBe('packing');
  });

  it('is refused for a mix of uploaded orders and others, and for a cashier', async () => {
    const uploaded = await book();
    await sync();
    // The second order is booked after the sync, so the server doesn't know it yet, and the batch
    // could be made neither there nor on the device.
    await expect(batchOf([uploaded, await book()])).rejects.toThrow('Some selected orders have uploaded');
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await expect(batchOf([uploaded])).rejects.toMatchObject({ statusCode: 403 });
    await expect(downloadSalesCsv({ storeId })).rejects.toThrow('could not generate');
  });
});

it('exports the sales of the chosen days', async () => {
  const id = await book();
  await sync();
  expect((await downloadSalesCsv({ storeId })).content).toContain(id);
  // The end date lies before the sale, so the file must leave it out.
  expect((await downloadSalesCsv({ storeId, endDate: new Date(2020, 0, 1) })).content).not.toContain(id);
});
