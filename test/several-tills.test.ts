/*
 * Checks that tills which change the same sale, customer or stock, mostly while offline, end with
 * the same figures as each other and as the server. A test puts its sale on the server, opens
 * tills against it and runs actions inside a till by handing that till a callback. The order of
 * the later sync calls decides whose change the server hears first, and further rounds let the
 * earlier tills hear the rest. Balance, stock, open debts and unsent rows are then compared.
 * Amounts are in cents, the shelf starts with 24 cocoa, and a cocoa sale takes two.
 */
import { describe, expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { EARLIER_BALANCE_LINE_ID } from '@/lib/receivables/earlier-balance';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import { sumCents } from '@/lib/sales/cents';
import type { UndoCondition, UndoOptionId } from '@/lib/sales/undo/sale';
import { undoStep1 } from '@/lib/sales/undo/steps';
import { deleteCustomer, updateCustomer } from '@/services/customers/update';
import { assignTransaction } from '@/services/orders/assign-sale';
import { saveDeliveryFee } from '@/services/orders/delivery';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage, markOrderDelivered } from '@/services/orders/stages';
import { buildOrderTimelineContextLocal } from '@/services/orders/timeline';
import { listCustomerDebtLines, recordCustomerSettlement, updateChequeStatus } from '@/services/receivables';
import { loadMoneyIn } from '@/services/reports/money-in';
import { getOutstandingSalePaymentCents, settleOutstandingSalePayment } from '@/services/sales/collect';
import { CHEQUE, cocoaFor, readBalance, readCocoaStock, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { adjustFloorStock } from '@/services/stock/floor-adjustment';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { reloadOwed } from '@/services/sync/server-refresh';
import { useNoticeStore } from '@/stores/notices';
import { postCredit } from '../server/books/money/credit';
import { moveStock } from '../server/books/stock/stock';
import { TINY } from '../server/testing';
import { goOffline } from './offline';
import { openTill, type Till } from './tills';
import { touched } from './touched';

const { storeId, customerId, cashier, owner, products } = TINY;
/**
 * Called afresh as server() wherever a test needs it, so the tests share no store object through a
 * constant.
 */
const server = withOpenTill();

/**
 * One cycle both sends what this till has queued and pulls what others have sent. A till that
 * syncs before another one has sent therefore needs a further cycle to hear of it.
 */
const sync = () => runSyncCycle('manual');
/**
 * Rows that were refused count as unsent too, not just those still waiting. An empty list thus
 * means that nothing is stuck, and a failing comparison shows the error that the row was left
 * with.
 */
const readUnsent = () => readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'");
/**
 * What remains of each open debt, in the order of the service. The customer's balance is read
 * separately, so a test can notice when the two drift apart: debts of 1500 and 500 belong to a
 * balance of 2000.
 */
const readDebts = async () =>
  (await listCustomerDebtLines(storeId, customerId)).lines.map((line) => line.remainingCents);

/**
 * Runs an undo the way the screen would: load the sale as this till knows it, answer the
 * questions, post. What it gives back depends on the till's own copy, so two tills can both refund
 * the same order before they sync.
 */
async function undo(saleId: string, option: UndoOptionId, refundMethod = 'cash') {
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: MANAGER });
  if (!sale) throw new Error('no sale');
  // One of each line is prepared, but the picks are used for 'return_some' alone, and then just
  // the first. The other options get an empty list and work out the goods themselves.
  const picks = sale.lines.map(({ id }) => ({
    lineId: id,
    quantity: 1,
    condition: 'sellable' as const,
    staffPlaceId: null,
  }));
  // A fresh undoId for each call makes two undos of one sale two separate events. The connectivity
  // that was loaded is overridden, since most callers have taken their till offline and the undo
  // should still go through as if it were online.
  await postUndoSale(storeId, {
    undoId: newId(),
    sale: { ...sale, connectivity: 'online' },
    answers: {
      option,
      picks: option === 'return_some' ? picks.slice(0, 1) : [],
      refundMethod,
      reasonCode: 'wrong_item',
    },
    approval: { userId: cashier.id, role: 'manager', label: 'Manager' },
  });
}
/**
 * Declared after the function that reads it, which works because undo is first called when a test
 * runs, after the whole module has been evaluated.
 */
const MANAGER = { role: 'manager', userId: cashier.id, name: 'Ama' };

describe('goods that come back at one till', { timeout: 60_000 }, () => {
  // Reads through the same loader as the undo screen, so the tests see what a person at that till
  // would be offered.
  async function open(saleId: string) {
    const actor = { role: 'manager', userId: cashier.id, name: 'Ama' };
    const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
    if (!sale) throw new Error('no sale');
    return sale;
  }

  /** One of each line that has a condition. */
  async function giveBack(saleId: string, conditions: Record<string, UndoCondition>, role: 'manager' | 'owner') {
    // The sale is loaded anew for each return, so a second one starts from the quantities that the
    // first has already given back.
    const sale = await open(saleId);
    // Lines are matched by product name. A name without a condition yields an empty list, which
    // flatMap drops, so that line isn't part of the return.
    const picks = sale.lines.flatMap(({ id, name }) => {
      const condition = conditions[name];
      return condition ? [{ lineId: id, quantity: 1, condition, staffPlaceId: null }] : [];
    });
    await postUndoSale(storeId, {
      undoId: newId(),
      sale,
      answers: { option: 'return_some', picks, refundMethod: 'cash', reasonCode: 'wrong_item' },
      approval: { userId: role === 'owner' ? owner.id : cashier.id, role, label: role },
    });
  }

  async function readOutcome(saleId: string) {
    // Gathers all that the two tills must agree on in one object, so that a single comparison
    // covers stock, money and what the undo screen would still offer.
    const sale = await open(saleId);
    return {
      cocoa: await readCocoaStock(),
      stock: await readRows('SELECT product_id, quantity_base FROM inventory_balances ORDER BY 1, 2'),
      balance: await readBalance(),
      debts: await readDebts(),
      statuses: [sale.paymentStatus, (await readSale(saleId))?.buyer_payment_status],
      returned: Object.fromEntries(sale.lines.map((line) => [line.name, line.alreadyReturnedQuantity])),
      refundableCents: sale.refundableCents,
      drawerCashCents: sale.drawerCashCents,
      nothingLeft: undoStep1(sale).nothingLeft,
      unsent: await readUnsent(),
    };
  }

  // Two cocoa at 400 and one other at 200 make 1000. Giving back one cocoa takes off 400. Paid in
  // cash, 600 can still be refunded and nothing is owed. On account, 600 is still owed, and
  // nothing can be refunded because nothing was paid.
  it.each([
    { method: 'cash', afterOne: { balance: 0, refundableCents: 600 } },
    { method: 'on_account', afterOne: { balance: 600, refundableCents: 0 } },
  ])('are the same stock and money at another, sold for $method', async ({ method, afterOne }) => {
    // Both tills are open before the sale is made, so the second has to learn of the sale itself
    // through sync, not just of the returns.
    const [first, second] = [await openTill(server(), 'first'), await openTill(server(), 'second')];
    const cartItems = [
      { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, unit_price_cents: 400 },
      { product_id: products[1].id, product_name: 'Other', quantity: 1, unit_price_cents: 200 },
    ];
    const saleId = await first(() => sell(cocoaFor(1000, method, 1000, { cartItems })));
    async function expectBothToShow(expected: object) {
      // Read at the first till before it syncs. The figures it worked out by itself must already
      // be the ones that both tills show once the server has had its say.
      const here = await first(() => readOutcome(saleId));
      expect(here).toMatchObject(expected);
      // The first till has to go first, since its cycle sends the return that the second then
      // pulls. The unsent list is the one part that may differ from before, and it must be empty
      // afterwards.
      for (const at of [first, second]) {
        expect(await at(() => sync().then(() => readOutcome(saleId)))).toEqual({ ...here, unsent: [] });
      }
    }

    // The sale took the shelf from 24 to 22, and the one sellable cocoa brings it to 23.
    await first(() => giveBack(saleId, { Cocoa: 'sellable' }, 'manager'));
    await expectBothToShow({ ...afterOne, cocoa: 23, statuses: ['partially_refunded', 'partially_refunded'] });
    // The damaged cocoa comes off what is owed or paid but doesn't go back on the shelf, so the
    // stock stays at 23 although both cocoa have now been returned.
    await first(() => giveBack(saleId, { Cocoa: 'damaged', Other: 'sellable' }, 'owner'));
    await expectBothToShow({ cocoa: 23, balance: 0, statuses: ['refunded', 'refunded'], nothingLeft: true });
  });
});

describe('two tills that take a customer’s money offline while a third changes her phone', { timeout: 60_000 }, () => {
  // The numbers are positions in acts: 0 and 1 are the payments, 2 is the new phone. The till of
  // the phone still holds the old balance of 9000, so its change must not carry that figure over
  // the payments, whenever it arrives.
  it.each([
    { when: 'before', order: [2, 0, 1] },
    { when: 'between', order: [0, 2, 1] },
    { when: 'after', order: [0, 1, 2] },
  ])('all stand when the phone arrives $when the payments', async ({ order }) => {
    const saleId = await sell(cocoaFor(9000, 'on_account'));
    await sync();
    const phone = '+233245550199';
    const acts: (() => Promise<unknown>)[] = [
      () => settleOutstandingSalePayment({ saleId, storeId, amountCents: 2000 }),
      () => settleOutstandingSalePayment({ saleId, storeId, amountCents: 3000, collectType: 'mobile_money' }),
      () => updateCustomer(customerId, touched({ phone })),
    ];
    const tills: Till[] = [];
    // Each act happens at a till of its own. Since the acts stay offline, the tills opened later
    // haven't heard of the earlier ones and still see the whole debt.
    for (const [index, act] of acts.entries()) {
      const at = await openTill(server(), `till${index}`);
      await at(() => {
        goOffline();
        return act();
      });
      tills.push(at);
    }
    // Proves that the acts did stay offline. Had one been sent at once, the sync order below would
    // no longer decide anything.
    expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(9000);
    // The first round sends all three changes in the order under test. The second lets the tills
    // that went early pull what came after them.
    for (const index of [...order, ...order]) await tills[index]?.(sync);

    // 9000 less the payments of 2000 and 3000 leaves 4000, and the phone is kept in the same row.
    const customer = { phone, credit_balance_cents: 4000 };
    expect(server().store.get('customers', customerId)).toMatchObject(customer);
    for (const at of tills) {
      await at(async () => {
        expect(await readUnsent()).toEqual([]);
        expect(await readRow('customers', `id = '${customerId}'`)).toMatchObject(customer);
        expect(await readDebts()).toEqual([4000]);
        expect(await readSale(saleId)).toMatchObject({ amount_paid_cents: 5000 });
      });
    }
  });

  it('tell of it where both took all that she owed', async () => {
    const saleId = await sell(cocoaFor(9000, 'on_account'));
    await sync();
    const tills = [await openTill(server(), 'first'), await openTill(server(), 'second')];
    // Both see 9000 owed and take all of it, so 18,000 is paid in total.
    for (const at of tills) {
      await at(() => {
        goOffline();
        return settleOutstandingSalePayment({ saleId, storeId, amountCents: 9000 });
      });
    }
    for (const at of tills) await at(sync);
    // Both payments are real money and both stand: 9000 less 18,000 is -9000, a credit for the
    // customer.
    expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(-9000);
    // The list must hold this one notice and no second one, because the comparison also checks the
    // length. The 90.00 is the part that was paid too much.
    expect(useNoticeStore.getState().notices).toMatchObject([
      { title: 'Paid twice', message: expect.stringMatching(/customer’s account\. Sale #\w{6} of .+, GH₵90\.00\.$/) },
    ]);
  });
});

describe('two tills that decide about one order without hearing of each other', { timeout: 60_000 }, () => {
  const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  // Books two cocoa for later delivery. The sync puts the order on the server, against which the
  // tills are opened afterwards. The goods stay on the shelf until the order is packed or handed
  // over, so the stock is still 24.
  const book = async (method: string) => {
    const saleId = await sell(cocoaFor(2000, method, 2000, LATER));
    await sync();
    return saleId;
  };

  /** Each till acts offline, then they sync in turn. All must show the server's balance, and the same stock. */
  async function inTurn(...acts: (() => Promise<unknown>)[]) {
    const tills: Till[] = [];
    // All tills are opened before the first act, so that none of them starts out knowing what
    // another did.
    for (const index of acts.keys()) tills.push(await openTill(server(), `till${index}`));
    for (const [index, act] of acts.entries()) {
      await tills[index]?.(() => {
        goOffline();
        return act();
      });
    }
    // Tills send in the order of the arguments, so the first act is the first that the server
    // hears. The further rounds bring the later acts back to the earlier tills, and give a till
    // the chance to send what it still has after a pull.
    for (const at of [...tills, ...tills, ...tills]) await at(sync);
    const read = async () => ({
      balance: await readBalance(),
      cocoa: await readCocoaStock(),
      unsent: await readUnsent(),
    });
    const shown: Awaited<ReturnType<typeof read>>[] = [];
    const moves: unknown[] = [];
    for (const at of tills) {
      shown.push(await at(read));
      // Equal totals could hide different movements, so the rows behind the stock are compared
      // too, by id and quantity.
      moves.push(await at(() => readRows('SELECT id, quantity_change FROM inventory_adjustments ORDER BY id')));
    }
    // Each till is held against the first one, and then the first against the server. Together
    // that covers the balance at every till, and callers need to check just the one result that is
    // returned.
    expect(shown).toEqual(tills.map(() => shown[0]));
    expect(moves).toEqual(tills.map(() => moves[0]));
    expect(shown[0]?.balance).toBe(server().store.get('customers', customerId)?.credit_balance_cents);
    return shown[0];
  }

  const cancel = (saleId: string) => undo(saleId, 'cancel_whole_order');

  /** One of the two that were ordered. */
  async function supplyOne(saleId: string) {
    // The order has a single line, so the first row found is the one to pick.
    const itemId = String((await readRow('sale_items', `sale_id = '${saleId}'`))?.id);
    const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
    // One of two is set aside and the other is recorded as short. This refunds nothing by itself:
    // the order still counts for its full 2000 until 'refund_unsupplied' is run.
    await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  }

  const pack = (saleId: string) =>
    changeOrderStage({ ...{ saleId, storeId, actorId: cashier.id }, isPos: true, stage: 'packed' });
  const packAndCancel = (saleId: string) => pack(saleId).then(() => cancel(saleId));

  const packAndVoid = (saleId: string) => pack(saleId).then(() => voidTransaction(saleId));

  const cancelAndAssign = (saleId: string) => cancel(saleId).then(() => assignTransaction(saleId, owner.id));

  // An order to be paid on delivery gets its money first and is marked as delivered afterwards.
  // Other orders go straight to delivered, as they were paid or put on account when they were
  // booked.
  async function handOver(saleId: string) {
    const order = { storeId, actorId: cashier.id, saleId, isPos: true };
    if ((await readSale(saleId))?.payment_method === 'cod') await collectCodPayment({ ...order, tender: 'cash' });
    await markOrderDelivered(order);
  }

  // In these cases the goods stay in the shop and no money is taken. The balance must come back to
  // 0 and the shelf to 24, though the charge is taken off at two tills and a packed order also has
  // goods to put back.
  it.each([
    { what: 'supplied short, then packed and cancelled', first: supplyOne, second: packAndCancel },
    {
      what: 'cancelled twice, once after a short pick',
      first: cancel,
      second: (id: string) => supplyOne(id).then(() => cancel(id)),
    },
    { what: 'cancelled twice, and assigned after that', first: cancel, second: cancelAndAssign },
    { what: 'cancelled twice, once after it was packed', first: cancel, second: packAndCancel },
    { what: 'voided twice, once after it was packed', first: voidTransaction, second: packAndVoid },
  ])('leave nothing on the account of an order that was $what', async ({ first, second }) => {
    const id = await book('cod');
    const shown = await inTurn(
      () => first(id),
      () => second(id),
    );
    expect(shown).toEqual({ balance: 0, cocoa: 24, unsent: [] });
  });

  it('owe the older sale again that a cancel had paid, once the other has handed the order over, and read who called it off', async () => {
    const olderId = await sell(cocoaFor(1500, 'on_account'));
    const id = await book('cash');
    // The cancel put 1500 of the 2000 it gave back towards the older sale. Once the order turns
    // out to be handed over, that 1500 counts for the order again, so the older sale is unpaid and
    // the order lacks the other 500.
    const shown = await inTurn(
      () => cancel(id),
      () => handOver(id),
    );
    // 1500 and 500 make the 2000. Two cocoa left with the older sale and two with the order: 24 -
    // 4 = 20.
    expect(shown).toEqual({ balance: 2000, cocoa: 20, unsent: [] });
    expect(await readDebts()).toEqual([1500, 500]);
    expect(await readSale(olderId)).toMatchObject({ buyer_payment_status: 'unpaid' });
    const { timeline } = await buildOrderTimelineContextLocal(storeId, id, 'GHS');
    expect(timeline).toContainEqual(
      expect.objectContaining({ title: 'Called off elsewhere, but handed over', actorName: 'Kofi Boateng' }),
    );
  });

  /** Its goods were taken when it was placed, and only the order itself tells of its way. */
  async function bookOnline() {
    // Starts as a plain cash sale, so 2000 is paid and the shelf is already down to 22 before it
    // becomes an online order.
    const id = await sell(cocoaFor(2000, 'cash'));
    await sync();
    const { store } = server();
    const placed = { id, fulfillment_status: 'placed', source: { platform: 'marketplace', variant: 'b2c' } };
    // The server turns the sale into a marketplace order under the same id. The sale and the order
    // row both start as 'placed', and the sync after this brings the change to the till.
    store.change({}, (write) => {
      write.put('sales', { ...placed, origin_platform: 'marketplace', lifecycle_status: 'open' });
      write.put('orders', { ...placed, store_id: storeId, customer_id: customerId, status: 'pending' });
    });
    await sync();
    return id;
  }

  it.each(['first', 'last'])(
    'owe an online order that was handed over and refunded, heard of $0',
    async (handedOver) => {
      const id = await bookOnline();
      const acts = [
        () => markOrderDelivered({ storeId, actorId: cashier.id, saleId: id, isPos: false }),
        () => cancel(id),
      ];
      // The two acts are the same in both cases, and just the order in which the server hears them
      // changes. The array is made anew for each case, so reversing it in place does no harm.
      const shown = await inTurn(...(handedOver === 'first' ? acts : acts.reverse()));
      // The customer has the goods and also got the 2000 back, so 2000 is owed and the two cocoa
      // stay off the shelf. The hand-over wins over the cancel whichever comes first.
      expect(shown).toEqual({ balance: 2000, cocoa: 22, unsent: [] });
      expect(server().store.get('orders', id)).toMatchObject({ fulfillment_status: 'delivered', status: 'completed' });
    },
  );

  it('owe once what a cancel had paid back that came too late, also when the order was assigned after it', async () => {
    const id = await book('cash');
    // The cancel arrives after the hand-over, and the assignment that follows it must not charge
    // the refunded 2000 a second time.
    const shown = await inTurn(
      () => handOver(id),
      () => cancelAndAssign(id),
    );
    expect(shown).toEqual({ balance: 2000, cocoa: 22, unsent: [] });

    // The drawer holds what is paid again. A void would give it back once more.
    await sync();
    await expect(voidTransaction(id)).rejects.toThrow('paid back already');
    const money = { amountCents: 2000, type: 'payment' } as const;
    // The customer pays the 2000 that is owed again. It is recorded as a payment to the account,
    // not as a second sale.
    await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: 'again' });
    await sync();
    const drawer = drawerCashOf(await loadMoneyIn({ storeId, preset: 'all', scope: 'shop' }));
    // 2000 from the sale and 2000 from the account, less the 2000 refunded, leave 2000 in the
    // drawer, which is the price of the order once.
    expect(drawer).toMatchObject({ salesCents: 2000, accountsCents: 2000, refundsCents: 2000 });
  });

  it('ask for no more than is owed when an order was paid back and handed over, and its customer had credit', async () => {
    const id = await book('on_account');
    const money = { amountCents: 3000, type: 'payment' } as const;
    // The order put 2000 on the account, so a payment of 3000 covers it and leaves a credit of
    // 1000.
    await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: 'too much' });
    await sync();
    const shown = await inTurn(
      () => cancel(id),
      () => handOver(id),
    );
    // The refund leaves the order's 2000 to be paid again, and the credit of 1000 covers half of
    // it. The balance and the list of debts must both say 1000, not 2000.
    expect(shown).toEqual({ balance: 1000, cocoa: 22, unsent: [] });
    expect(await readDebts()).toEqual([1000]);
  });

  it('say what is paid of an order that was paid back after the door, and handed over', async () => {
    const id = await book('cod');
    const order = { storeId, actorId: cashier.id, saleId: id, isPos: true };
    // Collected and synced before the tills are opened, so both know that the order is paid when
    // one cancels it and the other delivers it.
    await collectCodPayment({ ...order, tender: 'cash' });
    await sync();
    await inTurn(
      () => cancel(id),
      () => markOrderDelivered(order),
    );
    // The 2000 from the door was given back, so this 500 is all that now counts as paid for the
    // order.
    const money = { amountCents: 500, type: 'payment' } as const;
    await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: 'a part' });
    await sync();
    expect(await readSale(id)).toMatchObject({ buyer_payment_status: 'partially_paid', amount_paid_cents: 500 });
  });

  it('owe an order that was handed over, though two others had paid back what was taken at the door', async () => {
    const id = await book('cod');
    const order = { storeId, actorId: cashier.id, saleId: id, isPos: true };
    await collectCodPayment({ ...order, tender: 'cash' });
    await sync();
    // 2000 came in at the door and each cancel gave 2000 back. The customer keeps goods worth
    // 2000, so 2000 + 4000 - 2000 = 4000 is owed.
    const shown = await inTurn(
      () => cancel(id),
      () => markOrderDelivered(order),
      () => cancel(id),
    );
    expect(shown).toEqual({ balance: 4000, cocoa: 22, unsent: [] });
  });

  it('ask for no more than is owed when both took money for what the customer owed from before', async () => {
    // A debt that belongs to no sale: the balance is set on the server without anything that
    // explains it.
    server().store.change({}, (write) => write.put('customers', { id: customerId, credit_balance_cents: 1000 }));
    await book('on_account');
    // The keys differ, so the two payments count as two and not as a repeat of one.
    const pay = (idempotencyKey: string) => () => {
      const money = { amountCents: 1000, type: 'payment' } as const;
      return recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey });
    };
    // 1000 from before and 2000 for the order, less two payments of 1000, leave 1000. The second
    // payment finds the old debt already paid and goes towards the order, whose line must then
    // show 1000 and not 2000.
    const shown = await inTurn(pay('one'), pay('other'));
    expect(shown).toEqual({ balance: 1000, cocoa: 24, unsent: [] });
    expect(await readDebts()).toEqual([1000]);
  });

  it.each([
    [1200, 200],
    [1100, 400],
  ])('count an older debt as paid once when one took %i for it and the other %i', async (first, other) => {
    const { store } = server();
    const debt = { id: newId(), store_id: storeId, customer_id: customerId, type: 'debit', amount_cents: 1200 };
    // The opening debt is booked on the server as a debit of 1200, so that there is a row for it
    // and not just a higher balance.
    store.change({}, (write) => postCredit(write, store, { ...debt, notes: 'Opening balance' }));
    const pay = (amountCents: number) => () => {
      const money = { amountCents, type: 'payment' } as const;
      const idempotencyKey = `pays ${amountCents}`;
      return recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey });
    };
    const shown = await inTurn(pay(first), pay(other));
    expect(shown).toMatchObject({ balance: 1200 - first - other, unsent: [] });
    const { events } = await loadMoneyIn({ storeId, preset: 'all', scope: 'shop' });
    // Adds up the money by what it was for. The old debt may take no more than its 1200, however
    // the two payments were split between the tills.
    const sums = ['old_debts', 'credit_topup'].map((source) =>
      sumCents(
        events.filter((event) => event.source === source),
        ({ amountCents }) => amountCents,
      ),
    );
    // With 1200 and 200, the whole 200 becomes credit. With 1100 and 400, 100 of the 400 still
    // pays the debt and 300 becomes credit.
    expect(sums).toEqual([1200, first + other - 1200]);
  });

  it.each([
    { sendsFirst: 56_000, sendsLast: 10_000 },
    { sendsFirst: 10_000, sendsLast: 56_000 },
  ])('list debts that add up to the due when $sendsFirst and $sendsLast were taken for one debt', async (money) => {
    const { store } = server();
    const debt = { id: newId(), store_id: storeId, customer_id: customerId, type: 'debit', amount_cents: 51_980 };
    store.change({}, (write) => postCredit(write, store, { ...debt, notes: 'Opening balance' }));
    const saleId = await sell(cocoaFor(7910, 'on_account'));
    const orderId = await sell(cocoaFor(14_660, 'on_account', 14_660, LATER));
    await sync();
    const pay = (amountCents: number) => () => {
      // The opening debt has no sale of its own, so the line refers to it by a fixed id. A line
      // can't take more than the debt: 56,000 puts 51,980 on it and leaves 4020 over, while 10,000
      // goes to it entirely.
      const lines = [{ saleId: EARLIER_BALANCE_LINE_ID, amountCents: Math.min(amountCents, 51_980) }];
      const taken = { amountCents, type: 'payment', lines } as const;
      return recordCustomerSettlement({ storeId, customerId, money: taken, idempotencyKey: newId() });
    };
    const shown = await inTurn(pay(money.sendsFirst), pay(money.sendsLast));
    // The debts are 51,980 + 7910 + 14,660 = 74,550, and 66,000 was paid, which leaves 8550.
    expect(shown).toMatchObject({ balance: 8550, unsent: [] });
    expect(await readDebts()).toEqual([8550]);
    // After the old debt, 14,020 of the money is left. The older sale takes 7910 of it and the
    // order the other 6110, so the order still lacks 8550, whichever till sent first.
    expect([await readSale(saleId), await readSale(orderId)]).toMatchObject([
      { buyer_payment_status: 'paid', amount_paid_cents: 7910 },
      { buyer_payment_status: 'partially_paid', amount_paid_cents: 6110 },
    ]);
  });

  // Takes the one cheque on record through both steps in turn, deposited before cleared. It needs
  // no sale id and ignores the one that the test passes to it.
  const clearCheque = async () => {
    const id = String((await readRow('credit_transactions', "type = 'cheque'"))?.id);
    for (const step of ['deposited', 'cleared'] as const) await updateChequeStatus(id, step, { userId: cashier.id });
  };
  const byCheque = { ...LATER, chequeDetails: { ...CHEQUE, amountCents: 1000 } };
  it.each([
    {
      what: 'a cheque clears for another order',
      // handOver returns nothing, so otherId is of no use in this case. That does no harm, as
      // clearCheque finds the cheque by its type.
      first: () => sell(cocoaFor(1000, 'cheque', 1000, byCheque)).then(handOver),
      after: clearCheque,
    },
    { what: 'another sale is voided', first: () => sell(cocoaFor(1000, 'on_account')), after: voidTransaction },
  ])('ask for no more than is owed at the door when both took the same debt, and $what', async ({ first, after }) => {
    const otherId = String(await first());
    const saleId = await sell(cocoaFor(1500, 'on_account'));
    const orderId = await book('cod');
    const pay = () => {
      const taken = { amountCents: 1500, type: 'payment', lines: [{ saleId, amountCents: 1500 }] } as const;
      return recordCustomerSettlement({ storeId, customerId, money: taken, idempotencyKey: newId() });
    };
    // Both tills take 1500 for the same sale. One of the payments is therefore free to cover other
    // debts, first of all the other sale of 1000.
    await inTurn(pay, pay);
    await sync();
    // The cheque or the void settles the other sale by itself, so the 1000 that had gone to it is
    // free again and has to move on to the order.
    await after(otherId);
    for (let cycle = 0; cycle < 3; cycle += 1) await sync();
    // 1000 + 1500 + 2000 was charged. The two payments take off 3000 and the cheque or the void
    // another 1000, which leaves 500. The amount to ask for at the door must be the same 500.
    expect([await readBalance(), await getOutstandingSalePaymentCents(orderId)]).toEqual([500, 500]);
  });

  it('tell no money as store credit that paid a sale, though a colleague had taken the older debt before it', async () => {
    const { store } = server();
    const debt = { id: newId(), store_id: storeId, customer_id: customerId, type: 'debit', amount_cents: 1200 };
    store.change({}, (write) => postCredit(write, store, { ...debt, notes: 'Opening balance' }));
    const pay = (amountCents: number) => () => {
      const money = { amountCents, type: 'payment' } as const;
      return recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: newId() });
    };
    // The second till sees 1200 and its own new sale of 300, and takes 1500 for both. The first
    // till's 1200 reaches the server before that, so the older debt is already gone by then.
    await inTurn(pay(1200), async () => {
      await sell(cocoaFor(300, 'on_account'));
      await pay(1500)();
    });
    // Payments are stored as negative amounts, which is how the 1500 is found. Part of it did pay
    // the sale of 300, so its notes must not call it credit.
    const paid = store.all('credit_transactions').find((row) => row.amount_cents === -1500);
    expect(paid?.notes).not.toContain('added_to_credit');
  });

  it('keep off the shelf no more than was handed over, though another had packed all and called it off', async () => {
    const id = await book('cash');
    // The first till takes both cocoa when it packs and puts them back when it cancels. The second
    // hands over one, and that is the one that must be gone in the end: 24 - 1 = 23.
    const shown = await inTurn(
      () => packAndCancel(id),
      () => supplyOne(id).then(() => handOver(id)),
    );
    // The 2000 was given back, and the cocoa that came short hasn't been refunded, so the full
    // 2000 is owed.
    expect(shown).toEqual({ balance: 2000, cocoa: 23, unsent: [] });
  });

  it.each([
    { supplied: 0, heard: 'before' },
    { supplied: 1, heard: 'before' },
    { supplied: 0, heard: 'after' },
  ])(
    'keep on the shelf what only the other had packed, heard of $heard the hand-over of $supplied of 2',
    async ({ supplied, heard }) => {
      const lines = [products[0], products[1]].map(({ id }) => {
        return { product_id: id, product_name: id, quantity: 2, unit_price_cents: 500 };
      });
      const id = await sell(cocoaFor(2000, 'cash', 2000, { ...LATER, cartItems: lines }));
      await sync();
      const [giver, other] = [await openTill(server(), 'giver'), await openTill(server(), 'other')];
      await giver(async () => {
        goOffline();
        // An order of two lines needs the product in the query as well. The second product is
        // supplied in full, so that there is something to hand over even when no cocoa is
        // supplied.
        const item = await readRow('sale_items', `sale_id = '${id}' AND product_id = '${products[0].id}'`);
        const short = [{ itemId: String(item?.id), fulfilledSelectedQuantity: supplied }];
        await commitShortPick({ storeId, saleId: id, lines: short, marketplace: false, online: false });
        await pack(id);
      });
      await other(() => {
        goOffline();
        return pack(id);
      });
      // The short pick reaches the server first. The other till packed both cocoa without knowing
      // of it, and its packing arrives either now or after the hand-over.
      await giver(sync);
      if (heard === 'before') await other(sync);
      await giver(() => {
        goOffline();
        return handOver(id);
      });
      for (const at of [giver, other, giver, other]) await at(sync);
      // What the customer got decides, not what the other till had packed: the stock is 24 when
      // none was supplied and 23 when one was.
      for (const at of [giver, other]) expect(await at(readCocoaStock)).toBe(24 - supplied);
      // At 500 apiece, the goods that came short are worth 1000 when none of the two was supplied
      // and 500 when one was.
      expect(server().store.get('sales', id)).toMatchObject({ short_supply_goods_cents: 500 * (2 - supplied) });
    },
  );

  it('see a voided order that one had sent out as cancelled, also when both void it', async () => {
    const id = await book('cash');
    const sent = { ...{ saleId: id, storeId, actorId: cashier.id }, isPos: true, stage: 'shipped' } as const;
    // Each till ships before it voids, so the server hears of a shipment again after the first
    // void. That late 'shipped' must not replace 'cancelled'.
    await inTurn(
      async () => {
        await changeOrderStage(sent);
        await voidTransaction(id);
      },
      async () => {
        await changeOrderStage(sent);
        await voidTransaction(id);
      },
    );
    expect(await readSale(id)).toMatchObject({ lifecycle_status: 'voided', fulfillment_status: 'cancelled' });
  });

  const agreeOnFee = (saleId: string) => saveDeliveryFee(saleId, 300);
  it.each([
    { when: 'before', first: agreeOnFee, second: pack },
    { when: 'after', first: pack, second: agreeOnFee },
  ])('keep a delivery fee that arrives $when the packing', async ({ first, second }) => {
    const id = await book('cash');
    const shown = await inTurn(
      () => first(id),
      () => second(id),
    );
    // Packing takes the two cocoa off the shelf, which makes 22. The fee and the stage are changed
    // at different tills, and neither may overwrite the other with its older copy of the sale.
    expect(shown).toEqual({ balance: 0, cocoa: 22, unsent: [] });
    expect(server().store.get('sales', id)).toMatchObject({ shipping_cents: 300, fulfillment_status: 'packed' });
  });

  it.each([
    { option: 'refund_unsupplied', cocoa: 23 },
    { option: 'return_some', cocoa: 24 },
  ] as const)(
    'give back once what came short or was supplied, and owe what was paid back twice: $option',
    async ({ option, cocoa }) => {
      const id = await book('cash');
      // One cocoa is handed over and one came short, so the stock is 23 when the tills start.
      // Either option then concerns one cocoa worth 1000.
      await supplyOne(id);
      await handOver(id);
      await sync();
      const shown = await inTurn(
        () => undo(id, option),
        // Whoever has touched an order hasn't handed over a parcel of their own.
        () => assignTransaction(id, owner.id).then(() => undo(id, option)),
      );
      // Both tills paid 1000 back, but just one refund was due, so the other 1000 is owed. A
      // refund for goods that came short leaves the shelf at 23, and the one return that counts
      // makes it 24.
      expect(shown).toEqual({ balance: 1000, cocoa, unsent: [] });
      expect(server().store.get('sales', id)).toMatchObject({ buyer_payment_status: 'partially_refunded' });
    },
  );

  it('owe what was paid back twice, though both had collected for the order at the door', async () => {
    const id = await book('cod');
    // Both tills collect 2000, hand the order over, take everything back and pay 2000 out, without
    // knowing of each other.
    const bringBack = () => handOver(id).then(() => undo(id, 'return_everything'));
    expect(await inTurn(bringBack, bringBack)).toEqual({ balance: 2000, cocoa: 24, unsent: [] });
    const drawer = drawerCashOf(await loadMoneyIn({ storeId, preset: 'all', scope: 'shop' }));
    // The money from the door counts once and the refunds count twice: 4000 out against 2000 in.
    // The difference is the 2000 that the customer owes.
    expect(drawer).toMatchObject({ accountsCents: 2000, refundsCents: 4000 });
  });

  it('owe the older sale once, which both a cancel and a refund of missing goods had paid with a part', async () => {
    await sell(cocoaFor(500, 'on_account'));
    const id = await book('cash');
    await supplyOne(id);
    await sync();
    // The cancel puts 500 of its 2000 on the older sale and the refund 500 of its 1000. The
    // remaining 1500 and 500 equal the 2000 that had been paid for the order, so the older sale is
    // left as the one debt of 500. Its two cocoa are the ones that are gone.
    const shown = await inTurn(
      () => cancel(id),
      () => undo(id, 'refund_unsupplied'),
    );
    expect(shown).toEqual({ balance: 500, cocoa: 22, unsent: [] });
  });

  it('take the rest back of an order that one called off, while the other refunded what it lacked and handed it over', async () => {
    const id = await book('cash');
    const shown = await inTurn(
      () => cancel(id),
      async () => {
        await supplyOne(id);
        await undo(id, 'refund_unsupplied');
        await handOver(id);
      },
    );
    // Of the 20.00 that were paid, 30.00 went back.
    expect(shown).toEqual({ balance: 2000, cocoa: 23, unsent: [] });
    // Brings back the one cocoa that was handed over, which takes its 1000 off the account and
    // fills the shelf to 24. The 1000 that is still owed is what was refunded beyond the 2000
    // paid.
    await undo(id, 'return_everything');
    await sync();
    expect([await readBalance(), await readCocoaStock(), await readUnsent()]).toEqual([1000, 24, []]);
  });

  it('take back all that one handed over, though the other had supplied less', async () => {
    const id = await book('cash');
    // The short pick arrives first and says one, while the other till gave out two and took two
    // back. Were the return cut down to one, the shelf would stay at 23.
    const shown = await inTurn(
      () => supplyOne(id),
      () => handOver(id).then(() => undo(id, 'return_everything')),
    );
    expect(shown).toEqual({ balance: 0, cocoa: 24, unsent: [] });
  });

  it.each([
    { did: 'packed', serve: pack },
    { did: 'handed over', serve: handOver },
  ])('take back all that one handed over, though its goods arrive last and the other $did less', async ({ serve }) => {
    const id = await book('cash');
    const [giver, other] = [await openTill(server(), 'giver'), await openTill(server(), 'other')];
    // This till does everything offline and sends nothing yet, so the short pick of the other till
    // is on the server before it.
    await giver(async () => {
      goOffline();
      await handOver(id);
      await undo(id, 'return_everything');
    });
    await other(async () => {
      await supplyOne(id);
      await serve(id);
      await sync();
    });
    // Refuses the goods once while the rest of the till's queue may go through. The refusal can be
    // retried, so the second cycle of the giver sends them after everything else.
    server().refusals.next('inventory', { retriable: true, error: 'Not now.' });
    for (const at of [giver, giver, other, giver]) await at(sync);
    for (const at of [giver, other])
      expect(await at(async () => [await readBalance(), await readCocoaStock(), await readUnsent()])).toEqual([
        0,
        24,
        [],
      ]);
  });

  it('take back all that one handed over, though the other, who comes later, had packed less', async () => {
    const id = await book('on_account');
    // The full hand-over is heard first, so the later one, with just one cocoa, must not bring the
    // other back to the shelf: the stock stays at 22.
    const shown = await inTurn(
      () => handOver(id),
      () => supplyOne(id).then(() => handOver(id)),
    );
    expect(shown).toEqual({ balance: 2000, cocoa: 22, unsent: [] });
    await sync();
    // The return now has to cover both cocoa. Working from the later short pick, it would bring
    // back one and leave part of the 2000 on the account.
    await undo(id, 'return_everything');
    await sync();
    expect([await readBalance(), await readCocoaStock(), await readUnsent()]).toEqual([0, 24, []]);
    expect(server().store.get('sales', id)).toMatchObject({ lifecycle_status: 'returned' });
  });

  it.each(['after', 'before'])(
    'owe nothing for what was refunded as missing and never came, though the other, heard of $0 the refund, had packed it',
    async (heard) => {
      const id = await book('cash');
      const [giver, other] = [await openTill(server(), 'giver'), await openTill(server(), 'other')];
      const refund = async () => {
        await supplyOne(id);
        await undo(id, 'refund_unsupplied');
      };
      // Packs both cocoa, including the one that the giver is about to refund as missing.
      await other(() => {
        goOffline();
        return pack(id);
      });
      await giver(async () => {
        goOffline();
        await refund();
        // In the 'after' case the refund is on the server before the packing arrives. In the other
        // case it stays at the giver until the rounds below.
        if (heard === 'after') await sync();
      });
      await other(sync);
      await giver(() => {
        goOffline();
        return handOver(id);
      });
      for (const at of [giver, other, giver, other]) await at(sync);
      for (const at of [giver, other])
        expect(await at(async () => [await readBalance(), await readCocoaStock(), await readUnsent()])).toEqual([
          0,
          23,
          [],
        ]);
    },
  );

  it('take its money at the door once, though one of them knew of a payment', async () => {
    const id = await book('cod');
    const collect = (tender: 'cash' | 'mobile_money') =>
      collectCodPayment({ storeId, saleId: id, isPos: true, tender });
    const money = { amountCents: 500, type: 'payment' } as const;
    const shown = await inTurn(
      () => collect('cash'),
      async () => {
        // This till knows of 500 that the first one hasn't heard of, so it has less left to
        // collect at the door.
        await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: 'early' });
        await collect('mobile_money');
      },
    );
    // The cash of 2000 settles the order, and the collection at the other till doesn't count on
    // top of it. The early 500 stays as credit, and the goods are still in the shop.
    expect(shown).toEqual({ balance: -500, cocoa: 24, unsent: [] });
  });

  it.each(['cancelled', 'handed over'])(
    'end as %s where one called it off before the other’s cash from the door was booked',
    async (end) => {
      const id = await book('cod');
      const [giver, other] = [await openTill(server(), 'giver'), await openTill(server(), 'other')];
      await giver(async () => {
        // Holds back the booking of the cash once, so the other till cancels while the server
        // hasn't got that money yet. The retry comes with a later sync of the giver.
        server().refusals.next('credit_transactions', { retriable: true, error: 'Not now.' });
        await collectCodPayment({ storeId, saleId: id, isPos: true, tender: 'cash' });
        await sync();
      });
      await other(() => cancel(id).then(sync));
      await giver(async () => {
        if (end === 'handed over') await markOrderDelivered({ storeId, actorId: cashier.id, saleId: id, isPos: true });
        await sync();
      });
      for (const at of [giver, other]) {
        await at(sync);
        // A hand-over outweighs the cancel, so the order is completed. Without one the cancel
        // stands, although the cash is booked after it.
        const state = end === 'cancelled' ? 'cancelled' : 'completed';
        // The state is kept in two tables, in columns of different names, and they must agree at
        // both tills.
        const till = await at(() => readRow('transactions', `id = '${id}'`));
        expect(till).toMatchObject({ payment_status: state });
        expect(await at(() => readSale(id))).toMatchObject({ lifecycle_status: state });
        expect(await at(readUnsent)).toEqual([]);
      }
    },
  );

  it('have the goods back once when both void it', async () => {
    const id = await sell(cocoaFor(2000, 'cash'));
    await sync();
    const shown = await inTurn(
      () => voidTransaction(id),
      () => voidTransaction(id),
    );
    // The sale left 22 on the shelf, and one void puts two back. If both counted, there would be
    // 26.
    expect(shown).toEqual({ balance: 0, cocoa: 24, unsent: [] });
  });
});

describe('the last goods of a warehouse, packed at two tills', { timeout: 60_000 }, () => {
  const depotId = newId();
  // Stock is kept for each product at each location, and the server's key is made of store,
  // product and location.
  const stockOfDepot = () =>
    server().store.get('inventory_balances', `${storeId}:${products[0].id}:${depotId}`)?.quantity_base;
  // Books a delivery on the server itself, so a till hears of it no sooner than its next sync.
  const receive = (quantity: number) => {
    const { store } = server();
    const delivery = {
      id: newId(),
      storeId,
      productId: products[0].id,
      locationId: depotId,
      change: quantity,
      type: 'received',
    };
    store.change({}, (write) => moveStock(write, store, delivery));
  };

  it.each(['cancelled', 'packed again'])(
    'leave one order to be %s, also after the server’s version was kept',
    async (then) => {
      const depot = { code: 'depot', name: 'Depot', location_type: 'warehouse', is_sellable: true, is_active: true };
      server().store.change({}, (write) =>
        write.put('inventory_locations', {
          ...depot,
          id: depotId,
          store_id: storeId,
          merchant_id: TINY.merchantId,
          served_store_ids: [storeId],
        }),
      );
      // Enough for one of the two orders below, each of which wants two cocoa from the depot.
      receive(2);
      await sync();
      const fromDepot = {
        fulfillmentMode: 'deliver_later',
        fulfillment_mode: 'deliver_later',
        fulfillment_source_type: 'warehouse',
        fulfillment_source_location_id: depotId,
        cartItems: [
          { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, unit_price_cents: 1000 },
          { product_id: products[1].id, product_name: 'Sugar', quantity: 1, unit_price_cents: 0 },
        ],
      };
      // Both orders go on account, which makes a balance of 4000 that a cancel would bring down to
      // 2000.
      const ids = [
        await sell(cocoaFor(2000, 'on_account', 2000, fromDepot)),
        await sell(cocoaFor(2000, 'on_account', 2000, fromDepot)),
      ];
      await sync();
      const tills = [await openTill(server(), 'till0'), await openTill(server(), 'till1')];
      const step = (saleId: string, stage: 'packed' | 'shipped') =>
        changeOrderStage({ ...{ saleId, storeId, actorId: cashier.id }, isPos: true, stage });
      for (const [index, at] of tills.entries()) {
        await at(async () => {
          goOffline();
          const saleId = String(ids[index]);
          const sugar = await readRow('sale_items', `sale_id = '${saleId}' AND product_id = '${products[1].id}'`);
          // The depot was given no sugar, so that line is set to 0 before packing. The cocoa is
          // then the one thing the two orders compete for.
          const lines = [{ itemId: String(sugar?.id), fulfilledSelectedQuantity: 0 }];
          await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
          return step(saleId, 'packed');
        });
      }
      // The first till takes the last two cocoa. The second is refused as a result, which is why
      // the rest of the test deals with tills[1] and ids[1].
      for (const at of tills) await at(sync);
      expect(stockOfDepot()).toBe(0);
      const id = String(ids[1]);
      await tills[1]?.(async () => {
        const [refused] = await readRows("SELECT id, last_error FROM sync_queue WHERE sync_status <> 'synced'");
        expect(refused).toMatchObject({ last_error: 'Insufficient stock at location' });
        // Gives up the refused packing in favour of what the server has, so this till must stop
        // counting the order's goods as taken.
        await syncService.resolveReviewKeepServer(String(refused?.id));
        // It loads the stock anew in the background, and a pull that this overtakes leaves the rest to the next one.
        await reloadOwed(storeId);
        await sync();
        // The delivery comes before the next sync, so the till knows of the new stock when it
        // ships the order.
        if (then === 'packed again') receive(5);
        await sync();
        if (then === 'packed again') await step(id, 'shipped');
        else await undo(id, 'cancel_whole_order');
        await sync();
        await sync();
        expect(await readUnsent()).toEqual([]);
        expect(await readBalance()).toBe(then === 'cancelled' ? 2000 : 4000);
      });
      // Of the five that were delivered, the order takes two and leaves three. When it is
      // cancelled instead, nothing was delivered, and the depot stays at 0.
      expect(stockOfDepot()).toBe(then === 'cancelled' ? 0 : 3);
      // Else goods that come back later wouldn't be put on the shelf.
      expect(server().store.get('sales', id)?.stock_missing).toBe(then === 'cancelled');
    },
  );
});

it('two people who open the same product’s stock before they hear of each other have it once', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  const [desk, back] = [await openTill(server(), 'desk'), await openTill(server(), 'back')];
  const { id: productId } = await desk(async () => {
    const product = await createProduct({ storeId, name: 'Milo', priceCents: 900 });
    await sync();
    return product;
  });
  const entry = { mode: 'add', reason: 'found', notes: '', isOpening: true } as const;
  for (const [till, quantity] of [
    [desk, 10],
    [back, 12],
  ] as const) {
    await till(async () => {
      // The sync brings the product to the second till. The first till's opening stock was entered
      // offline and hasn't been sent, so neither knows of the other's entry.
      await sync();
      goOffline();
      expect(await adjustFloorStock({ ...entry, storeId, productId, quantity, units: [] })).toBeNull();
    });
  }
  // The back goes first, so its opening stock of 12 is the one that counts.
  for (const till of [back, desk, back]) {
    await till(sync);
    expect(await till(readUnsent)).toEqual([]);
  }
  const stock = () => readRows(`SELECT quantity_base FROM inventory_balances WHERE product_id = '${productId}'`);
  // The desk's 10 is neither added, which would make 22, nor left in its queue as an error.
  for (const till of [back, desk]) expect(await till(stock)).toEqual([{ quantity_base: 12 }]);
});

it('a count of the shelf stands, whether sales from before it were unheard of or arrive afterwards', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  const [counting, selling] = [await openTill(server(), 'counting'), await openTill(server(), 'selling')];
  const sellOffline = (till: Till) =>
    till(async () => {
      goOffline();
      await sell(cocoaFor(1000, 'cash'));
    });
  // The stock before any of the sales, called S below. The till that counts is next told of no
  // sale but its own.
  const stock = Number(await counting(readCocoaStock));
  await selling(() => sell(cocoaFor(1000, 'cash')).then(sync));
  await sellOffline(selling);
  await sellOffline(counting);
  // Three sales of two cocoa came before the count, so S - 6 are on the shelf, though this till
  // has heard of just one of them and shows S - 2.
  const entry = { mode: 'set', quantity: stock - 6, reason: 'physical_count', notes: '' } as const;
  const set = () => adjustFloorStock({ ...entry, storeId, productId: products[0].id, units: [] });
  await counting(async () => expect(await set()).toBeNull());
  await sellOffline(selling);
  // The till that counts syncs first, so the refusal meets its own sale from before the count,
  // which then has to be sent again later.
  server().refusals.next('transactions', { retriable: true, error: 'Not now.' });
  for (const till of [counting, selling, counting, selling]) await till(sync);
  // The sale after the count takes two more: S - 6 - 2 = S - 8. The three sales from before it
  // must not be taken off again, however late they arrive.
  for (const till of [counting, selling]) expect(await till(readCocoaStock)).toBe(stock - 8);
});

it.each(['debt', 'removal'])(
  'a customer who buys on account while another till removes them stays: the %s is last',
  async (last) => {
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
    const [selling, desk] = [await openTill(server(), 'selling'), await openTill(server(), 'desk')];
    await selling(async () => {
      goOffline();
      await sell(cocoaFor(1000, 'on_account'));
    });
    // This till hasn't heard of the purchase, so to it the customer owes nothing when it removes
    // them.
    await desk(async () => {
      goOffline();
      await deleteCustomer(customerId);
    });
    // The second till in the list sends last and so decides which case is tested. The first one
    // syncs again to hear the outcome.
    for (const till of last === 'debt' ? [desk, selling, desk] : [selling, desk, selling]) await till(sync);
    // The debt of 1000 keeps the customer in both orders. If the removal had arrived first, it has
    // to be taken back, at the till that made it as well.
    const customer = { is_active: 1, deleted_at: null, credit_balance_cents: 1000 };
    for (const till of [selling, desk]) {
      expect(await till(() => readRow('customers', `id = '${customerId}'`))).toMatchObject(customer);
      expect(await till(readUnsent)).toEqual([]);
    }
  },
);
