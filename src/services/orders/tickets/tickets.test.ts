/*
 * Takes orders through tickets, short picks and packing on a device, with a test server whose
 * store the cases can also change directly. A sync cycle carries changes between the two, so the
 * moment of each sync decides what either side knows. Most orders are for 4000 cents, which is two
 * units of 2000, from a stock of 24, and the expected figures follow from that. The cases check
 * the ticket, the stock, the customer's balance and what the server holds.
 */
import { describe, expect, it } from 'vitest';
import { sellerCashCents } from '@/lib/cash-up/summary';
import { previewCash } from '@/lib/checkout/cash-tender';
import { newId } from '@/lib/ids';
import { packedBeforeEditText } from '@/lib/orders/order-texts';
import { buildPackingPages, findPackingPage, getPackedItemCount, withLineTicked } from '@/lib/orders/packing/pages';
import { outstandingCentsOf } from '@/lib/orders/tickets/money';
import type { TicketCommand, TicketViewer } from '@/lib/orders/tickets/types';
import { apiClient } from '@/services/api';
import { listCustomerDebtLines, recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readCocoaStock,
  readSale,
  sell,
  withOpenTill,
} from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { rightsOfMicroRole } from '../../../../server/auth/micro-roles';
import { openDebtsOf } from '../../../../server/books/money/allocations';
import { moneyOf } from '../../../../server/books/money/money-in';
import { quoteSupply, recordSupply } from '../../../../server/books/orders/short-supply';
import { TINY } from '../../../../server/testing';
import { undo } from '../../../../test/undo';
import { createFulfillmentBatch, markBatchPicked } from '../batches';
import { closeFinishedBatches, packOrders, shortPickOrder } from '../packing';
import { orderReportsService } from '../report';
import { commitShortPick, previewShortPick } from '../short-pick';
import { applyTicketCommand, loadFulfilmentQueue, loadFulfilmentTicket } from '.';

const { storeId, cashier } = TINY;
const server = withOpenTill();

/**
 * Has every right, so that a case takes away just the one it is about.
 */
const viewer: TicketViewer = {
  userId: cashier.id,
  jobRole: 'manager',
  canFulfil: true,
  canTakePayment: true,
  deviceWritable: true,
  online: true,
};
/**
 * Goods to be delivered later stay in stock until the order is packed, which the stock figures
 * below rely on.
 */
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
/**
 * A cod order is booked with 4000 too, yet still has that money to collect. For an order on
 * account, 0 is passed and the whole amount becomes a debt.
 */
const book = (method = 'cod', paid = 4000) => sell(cocoaFor(4000, method, paid, LATER));
const sync = () => runSyncCycle('manual');
const ticketOf = (saleId: string) => loadFulfilmentTicket({ storeId, saleId, viewer });
const run = (ticketId: string, command: TicketCommand, other: Partial<TicketViewer> = {}) =>
  applyTicketCommand({ ticketId, storeId, command, viewer: { ...viewer, ...other } });
/**
 * Answers for the first line alone, which is enough as these orders have a single line. The line
 * id has to be read from the ticket.
 */
const supply = async (saleId: string, fulfilledSelectedQuantity: number) => [
  { itemId: String((await ticketOf(saleId))?.lines[0]?.id), fulfilledSelectedQuantity },
];
const short = async (saleId: string, quantity: number, other?: Partial<TicketViewer>) =>
  run(saleId, { type: 'short_pick', lines: await supply(saleId, quantity) }, other);

/**
 * Starts as a till order and is made a marketplace one on the server. The first sync gives the
 * server the rows to change, the second brings the change to the device.
 */
async function marketplaceOrder() {
  const id = await book();
  await sync();
  const source = { platform: 'marketplace', variant: 'b2c' };
  server().store.change({}, (write) => {
    write.put('sales', { id, origin_platform: 'marketplace', source });
    write.put('transactions', { id, metadata: { ...LATER, source } });
    write.put('orders', {
      id,
      store_id: storeId,
      status: 'pending',
      fulfillment_status: 'placed',
      payment_method: 'cod',
    });
  });
  await sync();
  return id;
}

/**
 * Records a decision straight on the server under another device id. The device hears nothing of
 * it until its next sync.
 */
async function decideElsewhere(id: string, quantity: number) {
  const [{ store }, lines] = [server(), await supply(id, quantity)];
  const sale = store.get('sales', id) ?? {};
  store.change({ deviceId: 'another' }, (write) =>
    recordSupply(write, store, sale, quoteSupply(store, sale, lines), 'theirs'),
  );
}

describe('a cash-on-delivery ticket', () => {
  // Being online and having been uploaded vary independently, since the figures must come out the
  // same whichever way the short pick travels.
  it.each([
    ['offline, before it was uploaded', false, false],
    ['offline', false, true],
    ['online, before it was uploaded', true, false],
    ['online', true, true],
  ])('is supplied short, collected and completed: %s', async (_, online, isUploaded) => {
    const before = await readBalance();
    const id = await book();
    if (isUploaded) await sync();
    // One of two units is supplied: 4000 - 2000 leaves 2000 due, and nothing was paid yet that
    // could be refunded.
    expect(await short(id, 1, { online })).toMatchObject({ effects: [{ remainingDueCents: 2000, refundCents: 0 }] });
    await run(id, { type: 'confirm_goods' });
    // Refused for the money, and the refusal leaves the stage alone: the ticket still proposes
    // sending the order out.
    expect(await run(id, { type: 'complete' })).toMatchObject({
      reason: { reason: 'cod_unpaid' },
      ticket: { codDelivery: { owedCents: 2000 }, next: { command: { type: 'send_out' } } },
    });
    expect(await run(id, { type: 'settle', method: 'cash' })).toMatchObject({
      effects: [{ kind: 'payment_recorded', cents: 2000 }],
    });
    // Nothing is outstanding after the first payment, so a second tap can't take the money twice.
    expect(await run(id, { type: 'settle', method: 'cash' })).toMatchObject({ status: 'rejected' });
    expect(await run(id, { type: 'complete' })).toMatchObject({ status: 'applied', ticket: { next: null } });
    // Only the supplied unit has left, 24 - 1 = 23, and the debt of the order is gone from the
    // balance.
    expect([await readCocoaStock(), await readBalance()]).toEqual([23, before]);
    await expectServerToAgree(server());
    expect(server().store.get('sales', id)?.short_supply_goods_cents).toBe(2000);
    expect((await ticketOf(id))?.lines).toMatchObject([{ fulfilledSelectedQuantity: 1, lineTotalCents: 2000 }]);
    // The cash-up expects the 2000 that was taken from the cashier, not the 4000 that was booked.
    expect(sellerCashCents(moneyOf(server().store, storeId), cashier.id, () => true)).toBe(2000);
    expect(await loadFulfilmentQueue({ storeId, viewer })).toEqual([]);
  });

  // Each row runs one command on a fresh order that is neither packed nor paid, with the rights in
  // the second column changed. The patterns tell the reasons apart, so a refusal on other grounds
  // fails the row.
  it.each<[TicketCommand, Partial<TicketViewer>, RegExp]>([
    [{ type: 'confirm_goods' }, { canFulfil: false }, /permission to fulfil/],
    [{ type: 'short_pick', lines: [] }, { canFulfil: false }, /permission to fulfil/],
    [{ type: 'confirm_goods' }, { deviceWritable: false }, /must sync/],
    [{ type: 'settle', method: 'cash' }, { canTakePayment: false }, /permission to take payment/],
    [{ type: 'settle', method: 'card' }, {}, /method is not available/],
    [{ type: 'settle', method: 'on_account' }, {}, /^On account is not available/],
    [{ type: 'complete', codOverrideReason: '' }, {}, /must be paid in full/],
    [{ type: 'send_out' }, {}, /not available on this ticket yet/],
  ])('refuses %j for %j', async (command, other, message) => {
    expect(await run(await book(), command, other)).toMatchObject({
      status: 'rejected',
      reason: { message: expect.stringMatching(message) },
    });
  });

  it('that was paid early gets its short goods as credit, and no refund besides', async () => {
    const id = await book();
    await run(id, { type: 'settle', method: 'cash' });
    // The order was paid in full, so the missing 2000 is owed to the customer. It goes to the
    // balance, which falls to -2000; a refund besides would give it back twice.
    expect(await short(id, 1)).toMatchObject({ effects: [{ refundCents: 0, remainingDueCents: 0 }] });
    expect(await readBalance()).toBe(-2000);
    await expectServerToAgree(server());
  });

  it('from the marketplace is cancelled when nothing ships, and owes nothing', async () => {
    const id = await marketplaceOrder();
    // A till order is refused in this situation. Here the pick is applied, and the cancelled order
    // no longer has a ticket.
    expect(await short(id, 0)).toMatchObject({ ticket: null, effects: [{ anythingShips: false }] });
    await sync();
    await expectServerToAgree(server());
    // All 24 units are still there, as nothing was packed, and the 4000 no longer stands on the
    // customer.
    expect([await readCocoaStock(), await readBalance()]).toEqual([24, 0]);
  });

  it('from the marketplace needs the server for its short pick and its money', async () => {
    const id = await marketplaceOrder();
    // The refusal must leave no decision behind, or the same pick made online on the next line
    // would be turned down.
    expect(await short(id, 1, { online: false })).toMatchObject({ reason: { reason: 'needs_connection' } });
    await short(id, 1);
    await run(id, { type: 'confirm_goods' });
    expect(await run(id, { type: 'settle', method: 'cash' })).toMatchObject({ effects: [{ cents: 2000 }] });
    // Completed straight after packing and payment: sending out is proposed by the ticket but
    // isn't a condition.
    expect(await run(id, { type: 'complete' })).toMatchObject({ status: 'applied' });
    await sync();
    await expectServerToAgree(server());
    expect(await readBalance()).toBe(0);
  });
});

// The last column holds the steps after sending out. Settling is among them only where money is
// due at the door; an order on account is handed over while still owed.
it.each([
  ['to be paid at the door', () => book(), ['settle', 'complete']],
  ['on account', () => book('on_account', 0), ['complete']],
  ['paid', () => book('cash'), ['complete']],
  ['from the marketplace', marketplaceOrder, ['settle', 'complete']],
])('an order is sent out before it is paid and handed over: %s', async (_, place, atTheDoor) => {
  const id = await place();
  const followed: (string | undefined)[] = [];
  // Follows the ticket's own proposal until it has none. A step that changes nothing comes back as
  // a noop and fails the expectation, so the loop can't go round on the same command.
  for (let next = (await ticketOf(id))?.next; next; next = (await ticketOf(id))?.next) {
    followed.push(next.command.type);
    expect(await run(id, next.command)).toMatchObject({ status: 'applied' });
  }
  expect(followed).toEqual(['confirm_goods', 'send_out', ...atTheDoor]);
});

it('leaves the cancelling of a till order to Undo sale', async () => {
  const id = await book('cash');
  // The charges show that the refusal came before anything was recorded as short.
  expect(await short(id, 0)).toMatchObject({
    reason: { reason: 'needs_undo' },
    ticket: { charges: { shortSupplyCents: 0 } },
  });
});

it('puts a payment for an order on account on that order, not on an older debt', async () => {
  // The older debt of 1000 is there to attract the payment: spread over the oldest debts first,
  // 1000 of the 4000 would go to it and the order would keep asking for 1000.
  await sell(cocoaFor(1000, 'on_account', 0));
  const id = await book('on_account', 0);
  await run(id, { type: 'confirm_goods' });
  const paid = await run(id, { type: 'settle', method: 'cash' });
  expect(paid).toMatchObject({ effects: [{ kind: 'credit_payment_recorded', cents: 4000 }] });
  expect(paid.ticket?.actions.map(({ command }) => command.type)).not.toContain('settle');
  // 1000 + 4000 - 4000 leaves just the older debt.
  expect(await readBalance()).toBe(1000);
  await expectServerToAgree(server());
});

const account = { balanceCents: 0, olderDebts: [], chargeCents: 4000, isNamed: true, formatMoney: String };
/**
 * Pays a part in cash and leaves the rest on the customer's account: 1000 of 4000 leaves a debt of
 * 3000.
 */
const bookInPart = (cents: number) =>
  sell(
    cocoaFor(4000, 'cash', cents, {
      ...LATER,
      ...previewCash(account, cents, false),
      salePaidCents: cents,
      isPartial: true,
    }),
  );

/**
 * Settled at the door before the short pick, so the money for the missing half has already been
 * taken.
 */
async function bookPaidWalkIn() {
  const saleId = await sell(cocoaFor(4000, 'cod', 4000, { ...LATER, customer_id: TINY.walkInId }));
  await run(saleId, { type: 'settle', method: 'cash' });
  return saleId;
}

// The numbers are what is still asked, what of the missing half stands on the account, and what of
// it was paid. With a quarter paid, 1000 goes towards the supplied 2000, so 1000 is asked and the
// missing 2000 is all debt. With three quarters paid, 3000 covers the supplied half and 1000 of
// the missing one, which leaves 1000 of it on the account.
it.each([
  ['paid', () => book('cash'), 0, 0, 2000],
  ['on account', () => book('on_account', 0), 2000, 2000, 0],
  ['paid by a quarter', () => bookInPart(1000), 1000, 2000, 0],
  ['paid by three quarters', () => bookInPart(3000), 0, 1000, 1000],
  ['to be paid at the door', () => book(), 2000, 0, 0],
  ['that a walk-in has paid at the door', bookPaidWalkIn, 0, 0, 2000],
])('tells where the money for the missing half is, of an order %s', async (_, place, asked, onAccount, paid) => {
  const id = await place();
  await short(id, 1);
  // Checked before and after a sync, because the figures worked out on the device must survive
  // what comes back from the server.
  for (const step of [async () => {}, sync]) {
    await step();
    const ticket = await ticketOf(id);
    expect(ticket && outstandingCentsOf(ticket.money)).toBe(asked);
    expect(ticket?.charges).toMatchObject({ unsuppliedOnAccountCents: onAccount, unsuppliedPaidCents: paid });
    // The debt splits without remainder into what is asked and what belongs to missing goods. A
    // quarter paid gives 1000 + 2000 = 3000.
    expect(await readBalance()).toBe(asked + onAccount);
    const { purchases } = await loadCustomerHistory({ storeId, customerId: ticket?.customerId ?? '' });
    // The customer's history has to name the same paid amount as the ticket.
    expect(purchases).toMatchObject([{ id, unsuppliedPaidCents: paid }]);
  }
});

it('asks for what an order on account needs, also after the missing half was taken off it', async () => {
  const saleId = await book('on_account', 0);
  await short(saleId, 1);
  const approver = { userId: cashier.id, role: 'manager' } as const;
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { ...approver, name: 'Ama' } });
  const missing = sale?.lines.find((line) => line.notSupplied);
  // Fails with a plain message if the short pick left no missing line, and narrows both values for
  // the code below.
  if (!sale || !missing) throw new Error('Nothing is missing.');
  const picks = [{ lineId: missing.id, quantity: 1, condition: 'sellable', staffPlaceId: null }] as const;
  // Takes the missing unit off the account, which brings the debt from 4000 down to 2000.
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { option: 'refund_unsupplied', picks, reasonCode: 'wrong_item' },
    approval: { ...approver, label: 'Ama' },
  });
  // Still 2000: the missing goods must not be subtracted a second time from a debt that has
  // already fallen by them.
  expect(await ticketOf(saleId)).toMatchObject({
    money: { outstandingCents: 2000 },
    charges: { unsuppliedOnAccountCents: 0, unsuppliedPaidCents: 0 },
  });
  await run(saleId, { type: 'settle', method: 'cash' });
  await sync();
  // The device and the server must each reach zero, so the payment of 2000 closed exactly what was
  // left.
  expect([await readBalance(), server().store.get('customers', TINY.customerId)?.credit_balance_cents]).toEqual([0, 0]);
});

it('asks for nothing once all that came of an order on account was brought back', async () => {
  const id = await book('on_account', 0);
  await short(id, 1);
  await run(id, { type: 'confirm_goods' });
  await run(id, { type: 'complete' });
  // The one unit that was supplied comes back, which takes its 2000 off the debt of 4000.
  await undo('return_some', id, null, 1);
  const ticket = await ticketOf(id);
  expect(ticket && outstandingCentsOf(ticket.money)).toBe(0);
  // The other 2000 is for goods that never came. It stays on the account but isn't asked for on
  // the ticket.
  expect(ticket?.charges.unsuppliedOnAccountCents).toBe(2000);
  const { dueCents, unsuppliedCents } = await listCustomerDebtLines(storeId, TINY.customerId);
  expect([dueCents, unsuppliedCents]).toEqual([2000, 2000]);
});

// The last column is what is left to ask in cash: 4000 less the cheque.
it.each([
  ['all of it', 4000, 0],
  ['a part of it', 1000, 3000],
])('asks for no cash that a waiting cheque brings, which is for %s', async (_, amountCents, asked) => {
  const chequeDetails = { ...CHEQUE, amountCents };
  const id = await sell(cocoaFor(4000, 'cheque', amountCents, { ...LATER, chequeDetails }));
  await run(id, { type: 'confirm_goods' });
  const ticket = await ticketOf(id);
  expect(ticket && outstandingCentsOf(ticket.money)).toBe(asked);
  // With nothing left to ask, settling isn't offered at all.
  expect(ticket?.actions.some(({ command }) => command.type === 'settle')).toBe(asked > 0);
  if (asked > 0) await run(id, { type: 'settle', method: 'cash' });
  // Rejected in both rows: at once where the cheque covers everything, and after the 3000 in cash
  // where it doesn't.
  expect(await run(id, { type: 'settle', method: 'cash' })).toMatchObject({ status: 'rejected' });
  // The cheque hasn't cleared, so its amount remains a debt even when the ticket asks for nothing.
  expect(await readBalance()).toBe(amountCents);
  await expectServerToAgree(server());
});

it('says until it is delivered that it was packed as it had been before somebody changed it', async () => {
  const id = await book('on_account', 0);
  await sync();
  const items = (await ticketOf(id))?.lines.map((line) => ({ id: line.id, quantity: 1 }));
  // Cuts the order to one unit on the server only. With no sync before the next line, the device
  // packs the two units it still knows of.
  await apiClient.patch(`/orders/${id}/booking`, { store_id: storeId, items, customer_confirmed: true });
  await run(id, { type: 'confirm_goods' });
  await sync();
  await sync();
  const told = async () => {
    const ticket = await ticketOf(id);
    return ticket && packedBeforeEditText(ticket);
  };
  expect(await told()).toMatch(/what was packed counts/);
  await run(id, { type: 'complete' });
  // Once the order is delivered, the notice must go away.
  expect(await told()).toBeNull();
});

describe('a short pick', () => {
  // Spread first in the calls below, so that an `online: false` written after it wins.
  const online = { storeId, marketplace: false, online: true };

  it('is previewed without a trace, and recorded once when its answer gets lost', async () => {
    const saleId = await book('cash');
    await sync();
    const lines = await supply(saleId, 1);
    expect(await previewShortPick({ saleId, storeId, lines })).toMatchObject({ refundCents: 2000 });
    // A preview must not write: the server has no short supply for the sale yet.
    expect(server().store.get('sales', saleId)?.short_supply_goods_cents).toBeUndefined();
    // The request gets through and only its answer is lost, so the device can't tell whether the
    // decision was taken.
    server().faults.always(/fulfillment-adjustments$/, { kind: 'answer-lost' });
    expect(await commitShortPick({ ...online, saleId, lines })).toMatchObject({ quote: { refundCents: 2000 } });
    server().faults.clear();
    // Another server may call what it has a refusal.
    server().refusals.next('fulfillment_adjustments', { message: 'This order already has a short-pick decision.' });
    await expectServerToAgree(server());
    // One decision, although the device had to send it again without knowing that the first had
    // arrived.
    expect(server().store.all('fulfillment_decisions')).toHaveLength(1);
  });

  it.each([true, false])('by a packer who takes no money leaves nothing unsent, online: %s', async (isOnline) => {
    const saleId = await book();
    await sync();
    const packer = { role: 'storekeeper', pack_rights: rightsOfMicroRole('orders') };
    // The role is changed on the server, and the sync after it lets the device know before the
    // pick is made.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, ...packer }));
    await sync();
    await commitShortPick({ ...online, saleId, lines: await supply(saleId, 1), online: isOnline });
    await expectServerToAgree(server());
    // The debt of 4000 falls by the missing 2000, although this member takes no money.
    expect(await readBalance()).toBe(2000);
  });

  it('that leaves nothing of an order leaves nothing to pay on it', async () => {
    const saleId = await book();
    await commitShortPick({ ...online, saleId, lines: await supply(saleId, 0), online: false });
    await sync();
    // A payment of 500 with no allocation given looks for open debts by itself, and the emptied
    // order must not be one of them.
    await recordCustomerPaymentWithAllocations({
      storeId,
      customerId: TINY.customerId,
      amountCents: 500,
      type: 'payment',
    });
    await expectServerToAgree(server());
    expect(openDebtsOf(server().store, TINY.customerId)).toEqual([]);
    expect(server().store.get('sales', saleId)).toMatchObject({ buyer_payment_status: 'unpaid', amount_paid_cents: 0 });
    // Nothing was owed, so the 500 stays as credit and is allocated to no sale.
    expect([await readBalance(), server().store.all('payment_allocations')]).toEqual([-500, []]);
  });

  it('is decided once on the device too, and credited once', async () => {
    const saleId = await book();
    await short(saleId, 1, { online: false });
    // Goes to the writer directly, so it is the writer's own rule that is tested and not the
    // ticket's check.
    const again = commitShortPick({ ...online, saleId, lines: await supply(saleId, 0), online: false });
    await expect(again).rejects.toThrow('already has a short-pick decision');
    // Credited once: 4000 - 2000. The refused second decision, which supplies nothing, would have
    // brought it to 0.
    expect(await readBalance()).toBe(2000);
    expect(await readRows('SELECT fulfilled_selected_quantity AS supplied FROM sale_items')).toEqual([{ supplied: 1 }]);
    await expectServerToAgree(server());
  });

  it('made offline gives way to an earlier one, and takes its credit back', async () => {
    const saleId = await book();
    await sync();
    // The other decision supplies both units and reaches the server first; the device decides on
    // one without knowing of it.
    await decideElsewhere(saleId, 2);
    await short(saleId, 1, { online: false });
    expect(await readBalance()).toBe(2000);
    await sync();
    await sync();
    // The device had taken 2000 off the debt for its own pick. As the earlier decision stands,
    // that credit is reversed and the full 4000 is due.
    expect(await readBalance()).toBe(4000);
    expect(await ticketOf(saleId)).toMatchObject({
      codDelivery: { owedCents: 4000 },
      lines: [{ fulfilledSelectedQuantity: 2 }],
    });
    await expectServerToAgree(server());
  });

  it('puts no stock back for a sale that was carried away from the till', async () => {
    // Booked without LATER, so both units left the stock at the sale: 24 - 2 = 22. Supplying one
    // must not raise that to 23.
    const saleId = await sell(cocoaFor(4000, 'cash'));
    await commitShortPick({ ...online, saleId, lines: await supply(saleId, 1), online: false });
    await sync();
    expect(await readCocoaStock()).toBe(22);
  });

  it('is refused to a cashier whose batch it is not', async () => {
    const saleId = await book();
    await sync();
    // Changed on the server with no sync after it, so the server is the one to refuse.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    const lines = await supply(saleId, 1);
    await expect(commitShortPick({ ...online, saleId, lines })).rejects.toMatchObject({ statusCode: 403 });
    // Offline the same pick is accepted on the device, and is turned down only when it is sent.
    await commitShortPick({ ...online, saleId, lines, online: false });
    await sync();
    expect(server().store.get('sales', saleId)?.short_supply_goods_cents).toBeUndefined();
    // The debt on the server is untouched, since a refused pick must not bring its credit through
    // either.
    expect(server().store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(4000);
  });
});

describe('a packing page', () => {
  // Books the orders, puts them in one batch and marks it picked, with syncs between so that both
  // sides have them. The status is a function because the cases read it again after each step.
  async function picked(count: number) {
    const saleIds: string[] = [];
    while (saleIds.length < count) saleIds.push(await book('cash'));
    await sync();
    const { batch } = await createFulfillmentBatch({ storeId, saleIds, assignedTo: cashier.id });
    await markBatchPicked(storeId, batch.id);
    await sync();
    const { orders } = await orderReportsService.getSnapshot({ storeId, statuses: ['packing'] });
    return { orders, status: () => server().store.get('fulfillment_batches', batch.id)?.status };
  }
  // The empty supply map means that no order is packed short unless a case gives one.
  const packing = { storeId, actorId: cashier.id, online: true, day: new Date(2027, 0, 5), supply: new Map() };

  it('of a batch that was made without a line can be packed short by whoever was given it, on any device', async () => {
    const saleId = await book();
    await createFulfillmentBatch({ storeId, saleIds: [saleId], assignedTo: cashier.id });
    await sync();
    // Takes the batch off the device alone; the server keeps it.
    await readRows('DELETE FROM fulfillment_batches RETURNING id');
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    // Without canFulfil, and with the role of cashier on the server, the general right can't be
    // what lets the commands through.
    const theirs = { canFulfil: false, online: false };
    expect(await short(saleId, 1, theirs)).toMatchObject({ status: 'applied' });
    expect(await run(saleId, { type: 'confirm_goods' }, theirs)).toMatchObject({ status: 'applied' });
    await sync();
    await sync();
    expect(server().store.get('sales', saleId)?.short_supply_goods_cents).toBe(2000);
    expect(server().store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(2000);
  });

  it('closes its batch with the last order, and the server has the proposed day', async () => {
    const { orders, status } = await picked(2);
    await packOrders({ ...packing, orders: orders.slice(0, 1), online: false });
    await closeFinishedBatches({ storeId, orders });
    // One of the two orders is still to be packed, so trying to close the batch must change
    // nothing.
    expect(status()).toBe('packing');
    await packOrders({ ...packing, orders: orders.slice(1) });
    await closeFinishedBatches({ storeId, orders });
    // Two orders of two units have left: 24 - 4 = 20.
    expect([status(), await readCocoaStock()]).toEqual(['packed', 20]);
    await expectServerToAgree(server());
    // The day is passed as local midnight and is expected at local noon.
    const proposed = { proposedDeliveryAt: new Date(2027, 0, 5, 12).toISOString(), deliveryDateLocked: false };
    for (const { id } of orders) expect(server().store.get('transactions', id)?.metadata).toMatchObject(proposed);
  });

  it('takes the stock of what a colleague has decided meanwhile', async () => {
    const { orders } = await picked(1);
    // No sync follows, so the device still believes that both units are to be packed.
    await decideElsewhere(String(orders[0]?.id), 1);
    expect(await packOrders({ ...packing, orders })).toEqual({ packed: 1, cancelled: 0 });
    // One unit is taken, 24 - 1 = 23, as the colleague decided; the device's own idea would have
    // given 22.
    expect(await readCocoaStock()).toBe(23);
    await expectServerToAgree(server());
  });

  it('records no short pick that promises more than there is', async () => {
    const [order] = (await picked(1)).orders;
    const { store } = server();
    store.change({}, (write) => {
      for (const row of store.all('inventory_balances')) write.put('inventory_balances', { ...row, quantity_base: 0 });
    });
    await sync();
    // Even the reduced pick needs one unit, and the balances were set to zero and synced
    // beforehand.
    await expect(order && shortPickOrder(order, await supply(order.id, 1), true)).rejects.toThrow('need 1, have 0');
  });

  it("stays open when the customer's next order comes in, whose goods aren't ticked yet", async () => {
    // Sorted by id, so that which order counts as the earlier one doesn't depend on how the
    // snapshot lists them.
    const orders = (await picked(2)).orders.sort((a, b) => a.id.localeCompare(b.id));
    const pageOf = (some: typeof orders) => buildPackingPages(some)[0] ?? expect.unreachable();
    const [earlier, later, both] = [pageOf(orders.slice(0, 1)), pageOf(orders.slice(1)), pageOf(orders)];
    // Someone who has the later order's page open must still find it once the two orders share a
    // page.
    expect(findPackingPage([both], later.id)).toBe(both);
    const [line = expect.unreachable()] = earlier.aggregatedItems;
    const ticked = withLineTicked(earlier, line, {}, true);
    // The tick was made for the two units of the first order. On the joint page the line stands
    // for four, so the old tick doesn't count there.
    expect([earlier, both].map((page) => getPackedItemCount(page, ticked))).toEqual([1, 0]);
  });

  it('keeps its ticks when another order gives it another id, and when that order leaves', async () => {
    const orders = (await picked(2)).orders.sort((a, b) => a.id.localeCompare(b.id));
    const [first = expect.unreachable(), own = expect.unreachable()] = orders;
    // Given another product, so that the line of `own` keeps its quantity on the joint page and
    // only the page's id changes.
    const other = { ...first, items: first.items.map((item) => ({ ...item, productId: 'other' })) };
    const [alone = expect.unreachable()] = buildPackingPages([own]);
    const [joined = expect.unreachable()] = buildPackingPages([other, own]);
    expect(joined.id).not.toBe(alone.id);
    const [line = expect.unreachable()] = alone.aggregatedItems;
    // The tick belongs to the goods, not to the page id, so it carries over to the joint page.
    expect(getPackedItemCount(joined, withLineTicked(alone, line, {}, true))).toBe(1);
    const later = withLineTicked(joined, line, {}, true);
    expect(getPackedItemCount(alone, later)).toBe(1);
    // Unticking carries over in the same way: taken off on the joint page, the line is open on the
    // single page too.
    expect(getPackedItemCount(alone, withLineTicked(joined, line, later, false))).toBe(0);
  });

  it('adds up bags whether or not a line names them, but no cartons to them', async () => {
    const { orders } = await picked(3);
    // One entry for each of the three orders: no unit named, a bag, and a carton with a conversion
    // factor.
    const units = [{}, { selectedUomName: 'Bag' }, { selectedUomName: 'Carton', conversionFactor: 12 }];
    const ordered = orders.map((order, at) => ({
      ...order,
      items: order.items.map((item) => ({ ...item, ...units[at] })),
    }));
    // The unnamed unit and the named bag are the same, so 2 + 2 = 4 from two orders; the carton
    // keeps its own line.
    const bags = { unit: 'Bag', quantity: 4, orderCount: 2 };
    expect(buildPackingPages(ordered)[0]?.aggregatedItems).toMatchObject([bags, { unit: 'Carton', quantity: 2 }]);
  });

  it('packs nothing when the stock serves each order but not all', async () => {
    const { orders } = await picked(2);
    const { store } = server();
    store.change({}, (write) => {
      // Three units serve either order of two but not both: after the first, one is left, which is
      // where "need 2, have 1" comes from.
      for (const row of store.all('inventory_balances')) write.put('inventory_balances', { ...row, quantity_base: 3 });
    });
    await sync();
    await expect(packOrders({ ...packing, orders })).rejects.toThrow('need 2, have 1');
    expect(await readCocoaStock()).toBe(3);
    // The first order would have fitted, yet it stays unpacked as well: the orders are packed
    // together or not at all.
    for (const { id } of orders) expect((await readSale(id))?.fulfillment_status).toBe('packing');

    // Nothing was decided either, so what there is can still be shared out.
    const [last = expect.unreachable()] = orders.slice(-1);
    // The last order is given one unit, so 2 + 1 uses up the three exactly.
    const shared = new Map([[last.id, await supply(last.id, 1)]]);
    expect(await packOrders({ ...packing, orders, supply: shared })).toEqual({ packed: 2, cancelled: 0 });
    expect(await readCocoaStock()).toBe(0);
    await expectServerToAgree(server());
  });
});
