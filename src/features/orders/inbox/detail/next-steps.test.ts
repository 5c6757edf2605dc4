import { expect, it, onTestFinished, vi } from 'vitest';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { registerActionSheet } from '@/components/overlays/alerts';
import { useToastStore } from '@/components/overlays/toast';
import { getLocalDb } from '@/db';
import { previewCash } from '@/lib/checkout/cash-tender';
import { planUndo } from '@/lib/sales/undo/planner';
import { assignTransaction } from '@/services/orders/assign-sale';
import { loadOpenOrder } from '@/services/orders/queue';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage, dispatchOrder, markOrderDelivered } from '@/services/orders/stages';
import { applyTicketCommand } from '@/services/orders/tickets';
import { CHEQUE, cocoaFor, expectServerToAgree, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../../server/testing';
import { goOffline } from '../../../../../test/offline';
import { deliverOne } from '../actions/deliver';
import { nextSteps, otherActions } from './offered-actions';

const { storeId, cashier, rep } = TINY;
const server = withOpenTill();

const ACCOUNT = { balanceCents: 0, olderDebts: [], chargeCents: 4000, isNamed: true, formatMoney: String };
const DEPOSIT = { ...previewCash(ACCOUNT, 1000), salePaidCents: 1000, isPartial: true };
const may = { canFulfil: true, canTakePayment: true, canViewAll: true, timezone: 'UTC', currencyCode: 'GHS' };

it.each([
  ['the rest beside a deposit', 'cash', DEPOSIT, 'tickets', ['Ticket', 'Mark delivered']],
  ['the rest beside a deposit, in a team', 'cash', DEPOSIT, 'assignment', ['Mark delivered', 'Collect payment']],
  ['cash on delivery', 'cod', {}, 'tickets', ['Mark delivered', 'Collect payment']],
  ['nothing for an order on account', 'on_account', {}, 'tickets', ['Mark delivered']],
])('whoever brings an order finds on its page the way to take %s', async (_, method, more, mode, offered) => {
  const saleId = await sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later', ...more }));
  const viewer = { ...may, storeId, userId: cashier.id, jobRole: 'manager', mode } as OrdersViewer;
  const who = { ...viewer, deviceWritable: true, online: true };
  for (const type of ['confirm_goods', 'send_out'] as const)
    await applyTicketCommand({ ticketId: saleId, storeId, command: { type }, viewer: who });
  const order = await loadOpenOrder(storeId, saleId, viewer, viewer);
  const stepsOf = (rights: object) =>
    order && nextSteps(order, null, { ...viewer, ...rights }, true).map(({ label }) => label);
  expect(stepsOf({})).toEqual(offered);
  expect(stepsOf({ canTakePayment: false })).toEqual(['Mark delivered']);
});

it.each([
  ['a team', 'assignment', []],
  ['one person', 'tickets', ['Ticket']],
])('where %s serves the orders, whoever was given one sends it out and hands it over', async (_, mode, others) => {
  const saleId = await sell(cocoaFor(4000, 'cash', 4000, { fulfillmentMode: 'deliver_later' }));
  await assignTransaction(saleId, cashier.id);
  await runSyncCycle('manual');
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  const viewer = { ...may, canFulfil: false, storeId, userId: cashier.id, jobRole: 'cashier', mode } as OrdersViewer;
  const who = { ...viewer, deviceWritable: true, online: true };
  await applyTicketCommand({ ticketId: saleId, storeId, command: { type: 'confirm_goods' }, viewer: who });
  const stepsOf = async (userId: string) => {
    const order = await loadOpenOrder(storeId, saleId, viewer, viewer);
    return order && nextSteps(order, null, { ...viewer, userId }, true).map(({ label }) => label);
  };

  const order = { storeId, saleId, actorId: cashier.id, isPos: true };
  expect([await stepsOf(cashier.id), await stepsOf(rep.id)]).toEqual([[...others, 'Dispatch'], others]);
  await dispatchOrder({ ...order, expectedDeliveryAt: new Date().toISOString() });
  expect([await stepsOf(cashier.id), await stepsOf(rep.id)]).toEqual([['Mark delivered'], []]);
  await markOrderDelivered(order);
  await expectServerToAgree(server());
  expect(server().store.get('sales', saleId)?.fulfillment_status).toBe('delivered');
});

it.each([
  ['on_account', {}, 'placed', [true, true]],
  ['cod', {}, 'placed', [true, true]],
  ['on_account', {}, 'packed', [false, false]],
  ['on_account', {}, 'shipped', [false, true]],
  ['on_account', {}, 'delivered', [false, false]],
  ['cash', {}, 'placed', [false, false]],
  ['cash', DEPOSIT, 'shipped', [false, false]],
  ['cheque', { chequeDetails: CHEQUE }, 'placed', [false, false]],
])('after the day a sales rep calls off what holds neither goods nor money: %s %o %s', async (...order) => {
  const [method, more, stage, mayCallOff] = order;
  const saleId = await sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later', ...more }));
  await (await getLocalDb()).runAsync('UPDATE sales SET fulfillment_status = ? WHERE id = ?', [stage, saleId]);
  const nextDay = new Date(Date.now() + 60_000).toISOString();
  for (const [index, shiftStartedAt] of [null, nextDay].entries()) {
    const actor = { role: 'agent', userId: cashier.id, name: null, shiftStartedAt };
    const rep = { ...may, ...actor, storeId, can: () => false } as object as OrdersViewer;
    const found = await loadOpenOrder(storeId, saleId, rep, rep);
    expect(found && otherActions(found, rep).some(({ label }) => label === 'Undo sale')).toBe(mayCallOff[index]);
    const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
    expect(sale && planUndo(sale).options.some(({ allowed }) => allowed)).toBe(mayCallOff[index]);
  }
});

it('offers to edit a booked order until it is taken up or comes short', async () => {
  const viewer = { ...may, storeId, userId: cashier.id, jobRole: 'cashier', can: () => true } as object as OrdersViewer;
  const isOffered = async (saleId: string) => {
    const order = await loadOpenOrder(storeId, saleId, viewer, viewer);
    return order && otherActions(order, viewer).some(({ label }) => label === 'Edit order');
  };
  const order = () => sell(cocoaFor(4000, 'cod', 4000, { fulfillmentMode: 'deliver_later' }));
  const [packingId, shortId] = [await order(), await order()];
  expect([await isOffered(packingId), await isOffered(shortId)]).toEqual([true, true]);
  await changeOrderStage({ storeId, saleId: packingId, stage: 'packing', isPos: true });
  const item = await readRow('sale_items', `sale_id = '${shortId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId: shortId, lines, marketplace: false, online: false });
  expect([await isOffered(packingId), await isOffered(shortId)]).toEqual([false, false]);
});

it('says of a delivered order that it waits for a network only where there is none', async () => {
  const asked = vi.fn();
  onTestFinished(registerActionSheet(asked));
  const viewer = { ...may, storeId, userId: cashier.id } as OrdersViewer;
  const deliver = async () => {
    const id = await sell(cocoaFor(4000, 'cash', 4000, { fulfillmentMode: 'deliver_later' }));
    const order = await loadOpenOrder(storeId, id, viewer, viewer);
    if (order) await deliverOne(viewer, order, vi.fn());
  };
  await deliver();
  expect([asked.mock.calls, useToastStore.getState().message]).toEqual([[], 'Order marked as Delivered']);
  goOffline();
  await deliver();
  expect(asked.mock.lastCall?.[0]).toMatchObject({ title: 'Queued for Sync' });
});
