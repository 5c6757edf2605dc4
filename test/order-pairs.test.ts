/*
 * Sells orders at one till, lets two other tills act on them apart, syncs them in a chosen order
 * and compares the server and both tills with an outcome worked out by hand. `pairsOf` picks the
 * pairs of acts, `tryPairs` seeds the server and runs them, `watch` measures the cash that an act
 * moved, and `truthOf` turns these deeds into the endings that are allowed. The order of calls
 * matters: the sale has to be synced before the two tills open, and both have to act before either
 * syncs. The later tests play single stories with the same helpers.
 */
import { describe, expect, it } from 'vitest';
import { chunkList } from '@/db/sql-helpers';
import { newId } from '@/lib/ids';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import { planUndo } from '@/lib/sales/undo/planner';
import type { UndoOptionId } from '@/lib/sales/undo/sale';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { saveDeliveryFee } from '@/services/orders/delivery';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage, markOrderDelivered } from '@/services/orders/stages';
import { listCustomerDebtLines, recordCustomerSettlement } from '@/services/receivables';
import { loadMoneyIn } from '@/services/reports/money-in';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { CHEQUE, cocoaFor, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { moveStock } from '../server/books/stock/stock';
import { PAYMENTS, stillOwed, takeMoney } from '../server/payments/settle';
import { TINY } from '../server/testing';
import { findDriftAfterSync } from './drift';
import { goOffline, goOnline } from './offline';
import { openTill, type Till } from './tills';

// Every two things that two tills can do to one order without hearing of each other, whichever syncs first. What must
// hold in the end follows from what each handed over, took in and gave back, and never from what the server has booked.

const { storeId, cashier } = TINY;
const server = withOpenTill();
const sync = () => runSyncCycle('manual');

/** An order of two tins for 20.00, with a customer and a product of its own: many are tried on the same tills. */
interface Order {
  /**
   * Empty until the sale is made: `tryPairs` lists its orders first and fills this in from
   * `sellTins`.
   */
  id: string;
  customerId: string;
  productId: string;
}

const MANAGER = { role: 'manager', userId: cashier.id, name: 'Ama' };

/**
 * Undoes the sale from what the current till knows of it, so two tills may work from different
 * lines and payments. A cancel sends no picks; other options send one tin per line, which is the
 * `back: 1` that `ACTS` declares for `return_some`. The refund method is null when the till sees
 * nothing to refund, as for an order that hasn't been paid.
 */
async function undo({ id: saleId }: Order, option: UndoOptionId, refundMethod: 'cash' | 'store_credit') {
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: MANAGER });
  if (!sale) throw new Error('no sale');
  const isCancel = option.startsWith('cancel');
  const picks = sale.lines.map(({ id }) => ({
    lineId: id,
    quantity: 1,
    condition: 'sellable' as const,
    staffPlaceId: null,
  }));
  await postUndoSale(storeId, {
    undoId: newId(),
    sale: { ...sale, connectivity: 'online' },
    answers: {
      option,
      picks: isCancel ? [] : picks,
      refundMethod: sale.refundableCents > 0 ? refundMethod : null,
      reasonCode: 'wrong_item',
    },
    approval: { userId: cashier.id, role: 'manager', label: 'Manager' },
  });
}

/**
 * Marks one tin of the line as found. The orders of `tryPairs` have a single line of two tins, so
 * the first row found by `sale_id` is the one meant, and one tin is then missing.
 */
async function supplyOne({ id: saleId }: Order) {
  const itemId = String((await readRow('sale_items', `sale_id = '${saleId}'`))?.id);
  await commitShortPick({
    storeId,
    saleId,
    lines: [{ itemId, fulfilledSelectedQuantity: 1 }],
    marketplace: false,
    online: false,
  });
}

/**
 * Acts are handed the order and not its way to pay, so this asks the current till's own copy of
 * the sale.
 */
const isCod = async ({ id }: Order) => (await readSale(id))?.payment_method === 'cod';

async function collect(order: Order) {
  const of = { storeId, saleId: order.id };
  if (await isCod(order)) await collectCodPayment({ ...of, actorId: cashier.id, isPos: true, tender: 'cash' });
  else await settleOutstandingSalePayment({ ...of, recordedBy: cashier.id });
}

const pack = ({ id: saleId }: Order) =>
  changeOrderStage({ saleId, storeId, actorId: cashier.id, isPos: true, stage: 'packed' });

/**
 * Cash on delivery is collected before the order is marked delivered, so this deed's `tookIn`
 * holds the money as well. Other orders are handed over without a payment here.
 */
async function handOver(order: Order) {
  if (await isCod(order)) await collect(order);
  const result = await markOrderDelivered({ storeId, actorId: cashier.id, saleId: order.id, isPos: true });
  // A refusal comes back as a result and not as an exception. Without this throw `watch` would
  // record a handover, and `truthOf` would expect goods to be gone that are still there.
  if (result.status !== 'delivered') throw new Error(result.message);
}

/**
 * Sets each line of the order to the same quantity: two lines at `editTo(2)` make four tins, which
 * is the `gone: 4` of a case further down.
 */
const editTo =
  (quantity: number) =>
  async ({ id: orderId }: Order) => {
    // The acts of `tryPairs` start offline, and an edit has to reach the server. The till stays
    // online afterwards, which is why the loop there calls `goOffline` again before the next
    // order.
    goOnline(server().url);
    const { items } = await loadRepBookingEditContext(storeId, orderId);
    const edited = items.map(({ id }) => ({ id, quantity }));
    await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  };

/**
 * Pays on the customer's account and doesn't name an order. The key is new at each call, so
 * `pay500` at both tills makes two payments, 1000 in all. `pay3000` is more than the two tins
 * cost: on account it leaves the customer at 2000 - 3000 = -1000.
 */
const pay =
  (amountCents: number) =>
  ({ customerId }: Order) =>
    recordCustomerSettlement({
      storeId,
      customerId,
      recordedBy: cashier.id,
      money: { amountCents, type: 'payment' },
      idempotencyKey: newId(),
    });

/**
 * Books the payment straight into the server's store, past the till, which hears of it at a later
 * sync. The part is taken of what is owed at that moment: with 2000 open, half is 1000.
 */
const payByWallet =
  (part: number) =>
  async ({ id: sale_id }: Order) => {
    const { store } = server();
    const amount_cents = stillOwed(store, store.get('sales', sale_id) ?? {}) * part;
    // The throw makes `watch` fail, so the order ends with fewer than two deeds and isn't judged.
    if (amount_cents <= 0) throw new Error('nothing owed');
    const payment = { id: newId(), store_id: storeId, method: 'mobile_money', cashier_id: cashier.id };
    store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, { ...payment, sale_id, amount_cents })));
  };

/**
 * What an act does to the goods and the bill is declared here by hand, so that `truthOf` needn't
 * ask the code under test. The figures have to be changed together with `run`. Cash isn't
 * declared, since `watch` measures it.
 */
interface Act {
  /**
   * Compared by identity in two places, with `collect` and with `ACTS.returnCredit.run`. Wrapping
   * either in a new function would change what is expected.
   */
  run: (order: Order) => Promise<unknown>;
  /** How many tins it packs, and whether the customer has them then. */
  packs?: number;
  /**
   * One deed with this set makes the order count as gone, and a cancel or void by the other till
   * then doesn't close it.
   */
  handsOver?: boolean;
  /** Tins that come back, and tins that are refunded as missing. */
  back?: number;
  /**
   * Takes one missing tin off the bill for each deed that has it, up to the number that is
   * missing.
   */
  refundsMissing?: boolean;
  /**
   * The two kinds differ in cash: two cancels both pay out, while a void that meets another
   * closing act counts as one payout with it.
   */
  callsOff?: 'cancel' | 'void';
  /** What the order is agreed to be, or to get. */
  ordered?: number;
  supplied?: number;
}

/**
 * The first name of a pair acts at till0 and the second at till1. An act that declares nothing but
 * `run`, such as `fee`, is expected to leave the goods and the bill as they were. The order of the
 * keys decides which pairs a quick run takes, so an act put in the middle shifts them.
 */
const ACTS: Record<string, Act> = {
  pack: {
    run: pack,
    packs: 2,
  },
  deliver: { run: handOver, packs: 2, handsOver: true },
  short: { run: supplyOne, supplied: 1 },
  shortDeliver: {
    // The short pick has to come first, so that the parcel handed over holds one tin.
    run: (order) => supplyOne(order).then(() => handOver(order)),
    packs: 1,
    handsOver: true,
    supplied: 1,
  },
  cancelCash: { run: (order) => undo(order, 'cancel_whole_order', 'cash'), callsOff: 'cancel' },
  cancelCredit: { run: (order) => undo(order, 'cancel_whole_order', 'store_credit'), callsOff: 'cancel' },
  void: { run: ({ id }) => voidTransaction(id), callsOff: 'void' },
  collect: { run: collect },
  collectCancel: {
    // One deed with both movements of cash: what was collected is in `tookIn` and what the cancel
    // gave back is in `paidOut`.
    run: (order) => collect(order).then(() => undo(order, 'cancel_whole_order', 'cash')),
    callsOff: 'cancel',
  },
  pay500: { run: pay(500) },
  pay3000: { run: pay(3000) },
  editLess: { run: editTo(1), ordered: 1 },
  editMore: { run: editTo(3), ordered: 3 },
  fee: { run: ({ id }) => saveDeliveryFee(id, 300) },
  walletAll: { run: payByWallet(1) },
  walletHalf: { run: payByWallet(0.5) },
  returnOne: {
    run: (order) => handOver(order).then(() => undo(order, 'return_some', 'cash')),
    packs: 2,
    handsOver: true,
    back: 1,
  },
  returnCredit: {
    run: (order) => handOver(order).then(() => undo(order, 'return_some', 'store_credit')),
    packs: 2,
    handsOver: true,
    back: 1,
  },
  // All that it packed, also where the other parcel was smaller.
  returnAll: {
    run: (order) => handOver(order).then(() => undo(order, 'return_everything', 'cash')),
    packs: 2,
    handsOver: true,
    back: 2,
  },
  refundMissing: {
    // The tin has to be recorded as missing before there is something unsupplied to refund.
    run: (order) => supplyOne(order).then(() => undo(order, 'refund_unsupplied', 'cash')),
    supplied: 1,
    refundsMissing: true,
  },
};

/** What a till's drawer took in and paid out for a customer. */
async function drawerOf({ customerId }: Order) {
  // The report covers the whole shop and all time, so its lines are narrowed to the customer. In
  // `tryPairs` that is the same as the order, because each order has its own customer.
  const money = await loadMoneyIn({ storeId, preset: 'all', scope: 'shop' });
  const own = (lines: typeof money.events) => lines.filter((line) => line.customerId === customerId);
  const { salesCents, accountsCents, refundsCents } = drawerCashOf({
    events: own(money.events),
    refunds: own(money.refunds),
  });
  return { in: salesCents + accountsCents, out: refundsCents };
}

/** How a till says that an order stands: what is out, what the drawer kept, and what its customer owes. */
async function standingOf(order: Order) {
  const drawer = await drawerOf(order);
  const shelf = await readRow('inventory_balances', `product_id = '${order.productId}'`);
  const customer = await readRow('customers', `id = '${order.customerId}'`);
  // 24 is the opening stock that `tryPairs` books for each product, so `out` means something only
  // for its orders; the single stories look at `drawer` and `owes` alone. The keys have to keep
  // the order they have in `truthOf`, as the two are compared as JSON text. A row that isn't there
  // gives NaN, which JSON writes as null, and so matches no outcome.
  return {
    out: 24 - Number(shelf?.quantity_base),
    drawer: drawer.in - drawer.out,
    owes: Number(customer?.credit_balance_cents),
  };
}

/**
 * An act that went through, with the cash it moved at its own till, measured before that till
 * heard of the other's.
 */
interface Deed extends Act {
  tookIn: number;
  paidOut: number;
}

/**
 * Reads the drawer before and after the act and keeps the difference. If the act fails the promise
 * rejects, and no deed is recorded.
 */
async function watch(order: Order, act: Act): Promise<Deed> {
  const before = await drawerOf(order);
  await act.run(order);
  const after = await drawerOf(order);
  // An edit is made online, and moves no money: the till only hasn't heard yet what was paid before it.
  if (act.ordered) return { ...act, tookIn: 0, paidOut: 0 };
  // An act may shrink the takings instead of adding a refund. If `in` falls from 2000 to 0 and
  // `out` stays 0, `takenBack` is 2000, which makes `tookIn` 0 and `paidOut` 2000: the same as a
  // refund of that sum.
  const takenBack = Math.max(0, before.in - after.in);
  return { ...act, tookIn: after.in - before.in + takenBack, paidOut: after.out - before.out + takenBack };
}

const TIN = 1000;

/** What a sale of two tins puts into the drawer at once. */
const AT_CHECKOUT: Record<string, number> = { cash: 2 * TIN, cheque: 800 };

const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };

/**
 * A cheque sale is split into 800 in cash and a cheque over the other 1200, and just the 800 count
 * as paid. The cheque number is ignored for other methods.
 */
function sellTins(method: string, chequeNumber: string, metadata: object): Promise<string> {
  const cash = Number(AT_CHECKOUT.cheque);
  const split = { isPartial: true, splitCashReceivedCents: cash, salePaidCents: cash };
  const cheque = { ...metadata, ...split, chequeDetails: { ...CHEQUE, chequeNumber } };
  if (method === 'cheque') return sell(cocoaFor(2 * TIN, method, 2 * TIN - cash, cheque));
  return sell(cocoaFor(2 * TIN, method, 2 * TIN, metadata));
}
const sum = (numbers: readonly number[]) => numbers.reduce((total, one) => total + one, 0);

/** What must hold after the two, as somebody would tell it who saw both. */
function truthOf(method: string, deeds: readonly Deed[], walletCents: number) {
  // A single handover decides that the goods are gone. For `void` and `deliver` on a cod order
  // that gives two tins out, 2000 in the drawer and nothing owed, whichever till syncs first.
  const isGone = deeds.some(({ handsOver }) => handsOver);
  const closers = deeds.filter(({ callsOff }) => callsOff);
  const isCalledOff = closers.length > 0 && !isGone;
  // Where one hands over what another has only packed, the customer has the first.
  const parcels = deeds.flatMap(({ packs, handsOver }) => (packs && (handsOver || !isGone) ? [packs] : []));
  const back = sum(deeds.map((deed) => deed.back ?? 0));
  // Deeds stand in the order in which they were done, and edits go to the server at once, so the
  // last one holds: `editLess` and then `editMore` leaves three tins, whatever the order of
  // syncing.
  const ordered = deeds.findLast((deed) => deed.ordered)?.ordered;

  // Two tills that collect at the door mean the same money, as they mean one void; what a cancel pays out it pays out.
  const isOneCollection = method === 'cod' && deeds.every(({ run, handsOver }) => run === collect || handsOver);
  // Take a cash order of 2000 that both tills close and pay back. With a void among them one
  // payout counts, and the drawer ends at 2000 - 2000 = 0. Two cancels count twice: the drawer is
  // at -2000 and the customer owes 2000.
  const isOneVoid = isCalledOff && closers.length === 2 && closers.some(({ callsOff }) => callsOff === 'void');
  const tookIn = deeds.map((deed) => deed.tookIn);
  const paidOut = deeds.map((deed) => deed.paidOut);
  // Gives one figure for each drawer that is allowed. Two cod handovers that took 2000 each give
  // 2000 twice and not 4000; `collect` beside `shortDeliver` allows 2000 or 1000. Otherwise the
  // takings are added up into a single figure.
  const drawers = (isOneCollection ? tookIn : [sum(tookIn)]).map(
    (cents) => (AT_CHECKOUT[method] ?? 0) + cents - (isOneVoid ? Math.max(...paidOut) : sum(paidOut)),
  );

  // What the order costs in the end, in cents, if this parcel is the one that counts; undefined
  // means that nothing was packed. An order called off costs nothing, so what was paid and not
  // given back becomes credit.
  function worth(parcel: number | undefined): number {
    if (isCalledOff) return 0;
    // A parcel says for itself how much was supplied. Without one, a short pick by either till
    // leaves one tin, and with neither nothing counts as missing.
    const supplied = parcel ?? (deeds.some((deed) => deed.supplied) ? 1 : undefined);
    // Packed by the lines that its till knew, an order becomes what was packed.
    const lines = parcel && ordered ? parcel : (ordered ?? 2);
    const missing = supplied === undefined ? 0 : Math.max(0, lines - supplied);
    // Missing tins leave a cod bill by themselves, but other bills only as far as they were
    // refunded. After `short` alone an order on account still costs 2000, and with `refundMissing`
    // it costs 1000. Both tills refunding the same tin still take off one, because `missing` is
    // the limit.
    const isOffBill =
      method === 'cod' ? missing : Math.min(missing, deeds.filter((deed) => deed.refundsMissing).length);
    return (lines - isOffBill - back) * TIN;
  }
  // Two people may hand over one order, one of them a part of it. The books follow either.
  const outcomes = (parcels.length > 0 && !isCalledOff ? parcels : [undefined]).flatMap((parcel) =>
    drawers.map((drawer) => ({
      out: (parcel ?? 0) - back,
      drawer,
      owes: worth(parcel) - drawer - walletCents,
    })),
  );
  // Parcels and drawers are combined freely: `deliver` and `shortDeliver` on a cod order have two
  // of each, which makes four outcomes.
  return { isGone, isCalledOff, outcomes };
}

/** Gives what is wrong in the end. */
async function tryPairs({ method, first, isDebtLate }: PairRun, pairs: readonly (readonly [string, string])[]) {
  const { store } = server();
  const orders: (Order & { name: string; acts: [Act, Act] })[] = [];
  // Seeds a customer and a product per pair, so that balances, stock and cash of one order can't
  // mix with those of another in the same batch.
  store.change({}, (write) => {
    for (const [a, b] of pairs) {
      const [customerId, productId, openingId] = [newId(), newId(), newId()];
      const [left, right] = [ACTS[a], ACTS[b]];
      if (!left || !right) throw new Error(`no such acts: ${a}, ${b}`);
      const product = store.get('products', TINY.products[0].id);
      write.put('customers', {
        id: customerId,
        store_id: storeId,
        name: `${a} ${b}`,
        is_active: true,
        credit_balance_cents: 0,
      });
      // The copy gets its own `sku` and no barcode, which it would otherwise share with the
      // product it is copied from.
      write.put('products', { ...product, id: productId, name: `${a} ${b}`, sku: productId, barcode: null });
      write.put('store_products', { store_id: storeId, product_id: productId, is_active: true });
      // These 24 tins are what `standingOf` subtracts from; the two numbers have to change
      // together.
      moveStock(write, store, {
        id: openingId,
        storeId,
        productId,
        change: 24,
        type: 'received',
        reference: { type: 'opening', id: openingId },
      });
      orders.push({ id: '', customerId, productId, name: `${method}: ${a}, ${b}`, acts: [left, right] });
    }
  });
  const selling = await openTill(server(), 'selling');
  const { refusals } = server();
  // Turns down as many debt entries as there are orders, one for each sale. They can be retried,
  // so they stay with the selling till and go out in one of its later syncs.
  if (isDebtLate) refusals.next('credit_transactions', { retriable: true, error: 'Not now.' }, orders.length);
  await selling(async () => {
    for (const order of orders) {
      const cartItems = [{ product_id: order.productId, product_name: order.name, quantity: 2, unit_price_cents: TIN }];
      order.id = await sellTins(method, order.productId, { ...LATER, customer_id: order.customerId, cartItems });
    }
    await sync();
  });
  // Refusals that weren't used up would otherwise hit the entries of the two tills.
  refusals.clear();

  // Opened after the selling till has synced, because nothing else brings them the sale before
  // they act offline.
  const tills: Till[] = [await openTill(server(), 'till0'), await openTill(server(), 'till1')];
  const deeds = new Map<Order, Deed[]>(orders.map((order) => [order, []]));
  const wallets = new Map<Order, number>();
  for (const [index, at] of tills.entries()) {
    await at(async () => {
      for (const order of orders) {
        const act = order.acts[index];
        // Adds up the payments that the server holds for the sale. It is read after the act and
        // before either till syncs, and the reading after till1's act replaces the one after
        // till0's, so payments by wallet at both are in it.
        const paid = () => sum(store.having(PAYMENTS, 'sale_id', order.id).map((row) => Number(row.amount_cents)));
        // Repeated for each order, since an edit in the act before leaves the till online.
        goOffline();
        // What can't be done to such an order says nothing of two tills.
        if (act)
          await watch(order, act).then(
            (deed) => deeds.get(order)?.push(deed),
            () => {},
          );
        wallets.set(order, paid());
      }
    });
  }
  // With `first` 0 the selling till leads, and a late debt arrives before the news of the others.
  // With 1 it comes last, and the debt arrives after them.
  const inTurn = first === 0 ? [selling, ...tills] : [...tills.toReversed(), selling];
  // In the first round a till can't hear what those after it are about to send. The further rounds
  // bring that back, and send again what was refused.
  for (const at of [...inTurn, ...inTurn, ...inTurn]) await at(sync);

  const wrong: string[] = [];
  for (const order of orders) {
    const done = deeds.get(order) ?? [];
    // One of the acts was refused, so the two never met on this order.
    if (done.length < 2) continue;
    const truth = truthOf(method, done, wallets.get(order) ?? 0);
    const balance = Number(store.get('customers', order.customerId)?.credit_balance_cents);
    const sale = store.get('sales', order.id) ?? {};
    const isClosed = ['cancelled', 'voided'].includes(String(sale.lifecycle_status));
    // The server has to agree on whether the order is closed, and an order that was handed over
    // has to stand as delivered, also when the other till cancelled it.
    if (isClosed !== truth.isCalledOff || (truth.isGone && sale.fulfillment_status !== 'delivered'))
      wrong.push(`${order.name}: ${sale.lifecycle_status}, ${sale.fulfillment_status}`);
    const door = store
      .having('credit_transactions', 'transaction_id', order.id)
      .filter(({ type }) => type === 'payment');
    const shares = store
      .having('payment_allocations', 'sale_id', order.id)
      .filter(({ status }) => status === 'applied');
    const paid = sum(shares.map((row) => Number(row.amount_cents))) - sum(door.map((row) => Number(row.amount_cents)));
    // Of 3000 paid on a bill of 2000, no more than 2000 may be booked to the sale; the rest is the
    // customer's credit. An order without applied shares is passed over.
    if (!isClosed && shares.length > 0 && paid > Number(sale.total_cents)) wrong.push(`${order.name}: pays ${paid}`);
    const isOpen = ['unpaid', 'partially_paid'].includes(String(sale.buyer_payment_status));
    // The customer has this one order, so balance and status have to tell the same story: somebody
    // who owes can't have a paid sale, and somebody who owes nothing can't have an open one.
    if (!isClosed && (balance > 0 ? sale.buyer_payment_status === 'paid' : isOpen))
      wrong.push(`${order.name}: ${sale.buyer_payment_status}, owes ${balance}`);
  }
  for (const [index, at] of tills.entries()) {
    await at(async () => {
      // After three rounds nothing may be left in the queue. The last error goes into the message,
      // as it tells why an entry is stuck.
      const unsent = await readRows(
        "SELECT entity_type, entity_id, last_error FROM sync_queue WHERE sync_status <> 'synced'",
      );
      const { kinds } = await findDriftAfterSync(storeId);
      if (kinds.length > 0) wrong.push(`till${index} differs from the server in ${kinds.join()}`);
      for (const row of unsent) wrong.push(`till${index} has unsent ${JSON.stringify(row)}`);
      for (const order of orders) {
        const done = deeds.get(order) ?? [];
        if (done.length < 2) continue;
        const seen = await standingOf(order);
        const { outcomes } = truthOf(method, done, wallets.get(order) ?? 0);
        // Each till may match a different outcome here; that they don't part is left to the
        // comparison with the server above.
        if (!outcomes.some((one) => JSON.stringify(one) === JSON.stringify(seen)))
          wrong.push(`${order.name}: till${index} says ${JSON.stringify(seen)}, not ${JSON.stringify(outcomes)}`);
        const asked = sum(
          (await listCustomerDebtLines(storeId, order.customerId)).lines.map((line) => line.remainingCents),
        );
        // Store credit from a return is the customer's to put on whatever they like.
        const hasCredit = done.some(({ run }) => run === ACTS.returnCredit?.run);
        // The debt lines that a till would ask for have to add up to the balance. A customer in
        // credit, say at -1000, is asked for 0.
        if (!hasCredit && asked !== Math.max(0, seen.owes))
          wrong.push(`${order.name}: till${index} asks ${asked} of somebody who owes ${seen.owes}`);
      }
    });
  }
  // Comes last because it changes the orders that were checked above.
  wrong.push(
    ...(await findWrongAfterUndoing(
      tills,
      orders.filter((order) => deeds.get(order)?.length === 2),
      wallets,
    )),
  );
  return wrong;
}

const UNDOES_ALL: readonly UndoOptionId[] = ['return_everything', 'cancel_whole_order', 'cancel_refused_at_door'];

/** Whatever has met, somebody can undo it as any other order. All goods are back then, and nothing is owed for them. */
async function findWrongAfterUndoing(
  [first]: readonly Till[],
  orders: readonly (Order & { name: string })[],
  wallets: ReadonlyMap<Order, number>,
): Promise<string[]> {
  const wrong: string[] = [];
  await first?.(async () => {
    for (const order of orders) {
      const sale = await loadUndoSaleScreenInput({ storeId, saleId: order.id, actor: MANAGER });
      // A sale that can't be loaded leaves no options and no reason, so it is reported below as
      // one that can't be undone.
      const { options = [], nothingReason = null } = sale ? planUndo(sale) : {};
      // Takes the first allowed option in the planner's order, not in that of `UNDOES_ALL`.
      const way = options.find(({ id, allowed }) => allowed && UNDOES_ALL.includes(id));
      if (way) await undo(order, way.id, 'cash');
      else if (!nothingReason) wrong.push(`${order.name}: can't be undone, ${JSON.stringify(options)}`);
    }
    await sync();
    // The second sync fetches what the server made of the undo that the first one sent.
    await sync();
    for (const order of orders) {
      const { out, drawer, owes } = await standingOf(order);
      // With no goods out, the customer's balance has to mirror the money kept. If 1000 by wallet
      // wasn't given back and the drawer is at 0, `owes` has to be -1000.
      if (out !== 0 || owes + drawer + (wallets.get(order) ?? 0) !== 0)
        wrong.push(`${order.name}, then undone: ${JSON.stringify({ out, drawer, owes })}`);
    }
  });
  return wrong;
}

/**
 * Each name meets itself and those after it, so 20 acts give 210 pairs. Three are dropped because
 * more than two tins would come back: `returnAll` with `returnOne`, with `returnCredit` and with
 * itself. That leaves 207.
 */
const NAMES = Object.keys(ACTS);
const backIn = (name: string) => ACTS[name]?.back ?? 0;
/** Of two tins, no third can come back. */
const PAIRS = NAMES.flatMap((a, index) => NAMES.slice(index).map((b) => [a, b] as const)).filter(
  ([a, b]) => backIn(a) + backIn(b) <= 2,
);

interface PairRun {
  method: string;
  /** The till that syncs first. */
  first: 0 | 1;
  /** Neither had the order's debt, which the server gets before their news or after it. */
  isDebtLate: boolean;
}

/**
 * Makes ten runs: four for cod, with the debt late or not, and two for each of the other three
 * methods.
 */
const RUNS = ['cod', 'on_account', 'cash', 'cheque'].flatMap((method) =>
  [false, true].flatMap((isDebtLate): PairRun[] =>
    isDebtLate && method !== 'cod' ? [] : ([0, 1] as const).map((first) => ({ method, first, isDebtLate })),
  ),
);

/** All of them with `PAIRS=all`, one with `PAIR=cod:void:deliver`; the quick run takes others for each way to pay. */
function pairsOf(run: PairRun) {
  const [method, ...names]: (string | undefined)[] = process.env.PAIR?.split(':') ?? [];
  // Runs for another method get an empty list and pass without trying anything. A method without
  // names takes all its pairs, and one name takes the pairs that hold it.
  if (method)
    return method === run.method ? PAIRS.filter((pair) => names.every((name) => pair.some((one) => one === name))) : [];
  // The quick run deals the pairs out in turn: the first of the ten runs takes numbers 0, 10, 20
  // and so on to 200, which is 21 pairs. The run is found by identity, so a copy of it would get
  // none.
  return process.env.PAIRS === 'all' ? PAIRS : PAIRS.filter((_, index) => index % RUNS.length === RUNS.indexOf(run));
}

describe('an order on which two tills work without hearing of each other', { timeout: 600_000 }, () => {
  it.each(RUNS)(
    'ends as the two have left it, paid by $method, till $first first, its debt late: $isDebtLate',
    async (run) => {
      const wrong: string[] = [];
      // All findings are gathered before the test fails, so one run shows every pair that went
      // wrong. With `PAIRS=all`, 207 pairs make six batches.
      for (const pairs of chunkList(pairsOf(run), 40)) wrong.push(...(await tryPairs(run, pairs)));
      expect(wrong).toEqual([]);
    },
  );
});

it('a payment stays with its sale when two tills take back the same goods', async () => {
  const [one, two] = [await openTill(server(), 'till0'), await openTill(server(), 'till1')];
  const { customerId, products } = TINY;
  const order = await one(async () => {
    const id = await sell(cocoaFor(2 * TIN, 'on_account'));
    await sync();
    return { id, customerId, productId: products[0].id };
  });
  await two(sync);
  await one(() => pay(2 * TIN)(order).then(() => undo(order, 'return_everything', 'store_credit')));
  // This till hasn't heard of the payment that the other took just before its own return.
  await two(() => undo(order, 'return_everything', 'cash'));
  for (const at of [one, two, two, one, two]) await at(sync);
  const paid = server().store.having('payment_allocations', 'sale_id', order.id);
  // Matching against a list also fixes its length: there has to be exactly one share, still
  // applied in full.
  expect(paid).toMatchObject([{ status: 'applied', amount_cents: 2 * TIN }]);
});

/** A sale of two tins, of which both tills have heard. */
async function soldOnTwoTills(...sale: Parameters<typeof sellTins>) {
  const [one, two] = [await openTill(server(), 'till0'), await openTill(server(), 'till1')];
  const order = await one(async () => {
    const id = await sellTins(...sale);
    await sync();
    return { id, customerId: TINY.customerId, productId: TINY.products[0].id };
  });
  await two(sync);
  return { one, two, order };
}

it('no drawer lacks the cash beside a cheque that went back with a void, when the sale stands', async () => {
  const { one, two, order } = await soldOnTwoTills('cheque', '000123', {});
  // Synced before the void is made, so the server knows of the return first and the sale stands
  // when the void arrives.
  await one(() => undo(order, 'return_some', 'cash').then(sync));
  // Of the 2000 just the 800 in cash go back over the counter; the rest was the cheque.
  expect(await two(() => voidTransaction(order.id))).toMatchObject({ toGiveBackCents: 800 });
  await two(sync);
  expect(await two(() => sync().then(() => drawerOf(order)))).toEqual({ in: 800, out: 800 });
});

it('no drawer holds what a void gave back of an order that another till had edited and cancelled', async () => {
  const { one, two, order } = await soldOnTwoTills('cash', '', LATER);
  await one(() => editTo(1)(order).then(() => undo(order, 'cancel_whole_order', 'cash')));
  // This till still knows two tins and 2000 paid, so it hands back the full sum, although the
  // other has edited the order to one tin and refunded it.
  expect(await two(() => voidTransaction(order.id))).toMatchObject({ toGiveBackCents: 2 * TIN });
  for (const at of [one, two, one]) await at(sync);
  const { drawer, owes } = await one(() => standingOf(order));
  expect({ drawer, owes }).toEqual({ drawer: 0, owes: 0 });
});

it('nobody owes for what a colleague had left out of an order, also before the server hears of its goods', async () => {
  const { one, two, order } = await soldOnTwoTills('cod', '', LATER);
  await one(() => supplyOne(order).then(sync));
  // Keeps back the stock movements of the handover below, so that the server hears of the delivery
  // before its goods.
  server().refusals.next('inventory', { retriable: true, error: 'Not now.' }, 9);
  await two(sync);
  await two(() => handOver(order).then(sync));
  // One tin was left out, so the door takes 1000 for the other and the bill is settled.
  expect(await two(() => sync().then(() => standingOf(order)))).toMatchObject({ drawer: TIN, owes: 0 });
});

describe('an order of cocoa and sugar, edited at one till while the other works by what it had heard', () => {
  const [cocoa, sugar] = TINY.products;
  // Leaves the sugar line out of the saved list, which takes it off the order. It doesn't go
  // online by itself, as the till that edits isn't taken offline in these cases.
  const withoutSugar = async ({ id: orderId }: Order) => {
    const { items } = await loadRepBookingEditContext(storeId, orderId);
    const kept = items.filter((item) => item.product_id === cocoa.id).map(({ id }) => ({ id, quantity: 1 }));
    await saveRepBookingEdit({ storeId, orderId, items: kept, customerConfirmed: true });
  };
  /** Its product then stands in two lines, one of them taken out. */
  const orderCocoaAnew = async ({ id: orderId }: Order) => {
    const { items } = await loadRepBookingEditContext(storeId, orderId);
    const anew = { product_id: cocoa.id, quantity: 1 };
    // The new id makes this another line of cocoa, while the sugar keeps the one it had.
    const lines = items.map(({ id, product_id }) =>
      product_id === cocoa.id ? { id: newId(), ...anew } : { id, quantity: 1 },
    );
    await saveRepBookingEdit({ storeId, orderId, items: lines, customerConfirmed: true });
  };
  // Lets an offline till hear once in the middle of its acts, and then cuts it off again for those
  // that follow.
  const hear = async () => {
    goOnline(server().url);
    await sync();
    goOffline();
  };
  const withoutCocoa = async ({ id: saleId }: Order) => {
    const itemId = String((await readRow('sale_items', `sale_id = '${saleId}' AND product_id = '${cocoa.id}'`))?.id);
    const lines = [{ itemId, fulfilledSelectedQuantity: 0 }];
    await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  };
  const takeAllBack = (order: Order) => undo(order, 'return_everything', 'cash');
  const callOff = (order: Order) => undo(order, 'cancel_whole_order', 'cash');
  /** As a till does that has much to send. */
  const sendLast = (movements: number) => async () =>
    server().refusals.next('inventory', { retriable: true, error: 'Not now.' }, movements);
  // Adds up all products and movements of the till, so the figures mean something only as a
  // difference between two readings.
  const readBooks = async () => {
    const stock = await readRows('SELECT quantity_base FROM inventory_balances');
    const moves = await readRows('SELECT quantity_change FROM inventory_adjustments');
    const customer = await readRow('customers', `id = '${TINY.customerId}'`);
    return {
      here: sum(stock.map((row) => Number(row.quantity_base))),
      moved: sum(moves.map((row) => Number(row.quantity_change))),
      owes: Number(customer?.credit_balance_cents),
    };
  };

  const firsts = [0, 1];
  // `edits` are done at till0 and `others` at till1. `gone` is how many tins have left the shelf
  // in the end, and as many are owed for. The order starts with one cocoa and one sugar, so 2
  // means that the sugar is charged although one till had taken it off.
  const CASES = [
    { ends: 'charges sugar that only one packed', edits: [withoutSugar, pack], others: [pack], gone: 2, firsts },
    // Heard of later, what one can't find is missing from what both packed, and somebody refunds it.
    {
      ends: 'charges cocoa that only one found',
      edits: [editTo(2), pack],
      others: [withoutCocoa, pack],
      gone: 4,
      firsts: [1],
    },
    { ends: 'keeps sugar that was only packed', edits: [withoutSugar, handOver], others: [pack], gone: 1, firsts },
    {
      ends: 'takes back sugar that only one gave',
      edits: [withoutSugar, handOver],
      others: [handOver, takeAllBack],
      gone: 0,
      firsts,
    },
    {
      ends: 'takes back sugar that only one gave, before the goods of the other are heard of',
      edits: [withoutSugar, handOver, sendLast(1)],
      others: [handOver, takeAllBack],
      gone: 0,
      firsts: [0],
    },
    {
      ends: 'takes back sugar that was paid at the door, before any goods are heard of',
      method: 'cod',
      edits: [withoutSugar, handOver, sendLast(3)],
      others: [handOver, takeAllBack],
      gone: 0,
      firsts: [0],
    },
    { ends: 'calls off twice', edits: [withoutSugar, callOff], others: [pack, callOff], gone: 0, firsts },
    {
      ends: 'calls off twice what was ordered anew',
      edits: [orderCocoaAnew, callOff],
      others: [hear, pack, callOff],
      gone: 0,
      firsts: [0],
    },
    {
      ends: 'calls off twice what had stood there before that',
      edits: [orderCocoaAnew, callOff],
      others: [pack, callOff],
      gone: 0,
      firsts: [0],
    },
    ...Object.entries({
      'takes back': [handOver, takeAllBack],
      'calls off': [pack, callOff],
      voids: [pack, ({ id }: Order) => voidTransaction(id)],
    }).map(([deed, acts]) => ({
      ends: `${deed} sugar before its packing is heard of`,
      edits: [withoutSugar, pack],
      others: [...acts, sendLast(3)],
      gone: 0,
      firsts,
    })),
  ];
  // Makes a test for each till that may sync first. The case is spread after the default, so one
  // that names its own method keeps it.
  it.each(CASES.flatMap((one) => one.firsts.map((first) => ({ method: 'on_account', ...one, first }))))(
    '$ends, till $first first',
    async ({ method, edits, others, gone, first }) => {
      const [one, two] = [await openTill(server(), 'till0'), await openTill(server(), 'till1')];
      // Read before the sale, since the till's books already hold stock and movements that aren't
      // this order's.
      const before = await one(readBooks);
      const order = await one(async () => {
        const line = { quantity: 1, unit_price_cents: TIN };
        const cartItems = [cocoa, sugar].map(({ id, name }) => ({ ...line, product_id: id, product_name: name }));
        const id = await sell(cocoaFor(2 * TIN, method, 2 * TIN, { ...LATER, cartItems }));
        await sync();
        return { id, customerId: TINY.customerId, productId: cocoa.id };
      });
      // The last that till1 hears before its own acts, unless a case has it `hear` again.
      await two(sync);
      await one(async () => {
        for (const act of edits) await act(order);
      });
      await two(async () => {
        goOffline();
        for (const act of others) await act(order);
      });
      const inTurn = first === 0 ? [one, two] : [two, one];
      for (const at of [...inTurn, ...inTurn, ...inTurn]) await at(sync);
      for (const at of inTurn) {
        const { here, moved, owes } = await at(readBooks);
        const seen = { gone: before.here - here, moved: moved - before.moved, owes: owes - before.owes };
        // Shelf, movements and debt have to tell of the same tins: with 2 gone, the movements add
        // up to -2 and 2000 is owed. `0 - gone` matters when nothing is gone, because `-gone`
        // would be -0, which `toEqual` tells apart from 0.
        expect(seen).toEqual({ gone, moved: 0 - gone, owes: gone * TIN });
      }
    },
  );
});
