/*
 * Runs returns and cancels against a local database and an in-process server, and compares the
 * two. Most cases sell cocoa, take a snapshot of the sale with open, post the undo from that
 * snapshot, run sync cycles and read balance, debts and stock on both sides. A snapshot is not
 * refreshed by later writes, and several cases keep an old one on purpose. The last cases check
 * who may approve what, largely without posting anything.
 */
import { describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { ADDED_TO_CREDIT_NOTE } from '@/lib/receivables/payment-notes';
import type { UndoApproval } from '@/lib/sales/undo/preview';
import { UNDO_REASONS, type UndoCondition, type UndoOptionId, type UndoSaleInput } from '@/lib/sales/undo/sale';
import { type UndoAnswers, undoSaleChoice, undoStep1, undoStep2 } from '@/lib/sales/undo/steps';
import { commitShortPick } from '@/services/orders/short-pick';
import { listCustomerDebtLines, recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { postCredit } from '../../../../server/books/money/credit';
import { closeSale } from '../../../../server/books/money/undo';
import { moveStock } from '../../../../server/books/stock/stock';
import { TINY } from '../../../../server/testing';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readCocoaStock,
  readSale,
  sell,
  withOpenTill,
} from '../testing';
import { voidTransaction } from '../void-sale';
import { loadUndoSaleScreenInput, postUndoSale, readUndoRefusal, undoPinFailureText, verifyUndoApprovalPin } from '.';

const { storeId, customerId, cashier, owner, products } = TINY;
/**
 * A function, called inside the tests and not while the module loads.
 */
const server = withOpenTill();
const actor = { role: 'manager', userId: cashier.id, name: 'Ama' };
/**
 * The same user as the actor, so an undo with this approval is one that a manager confirms with
 * their own PIN. The refusal cases reuse this id with the role 'owner'.
 */
const MANAGER: UndoApproval = { userId: cashier.id, role: 'manager', label: 'Ama' };
const OWNER: UndoApproval = { userId: owner.id, role: 'owner', label: 'Kofi' };

async function open(saleId: string): Promise<UndoSaleInput> {
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  return sale;
}

/**
 * Picks the sale's first line. Options that take back the whole sale are given a quantity of 0, as
 * the option and not the pick decides how much that is.
 */
const tins = (sale: UndoSaleInput, quantity: number, condition: UndoCondition = 'sellable'): UndoAnswers => ({
  option: 'return_some',
  picks: [{ lineId: sale.lines[0]?.id ?? '', quantity, condition, staffPlaceId: null }],
  reasonCode: 'wrong_item',
});

/**
 * Takes a fresh snapshot just before it posts, so it can't fail because the sale has changed
 * since. Cases that need a stale snapshot or the owner's approval call postUndoSale themselves.
 */
async function undo(saleId: string, quantity: number, more: Partial<UndoAnswers> = {}) {
  const [undoId, sale] = [newId(), await open(saleId)];
  await postUndoSale(storeId, { undoId, sale, answers: { ...tins(sale, quantity), ...more }, approval: MANAGER });
  return undoId;
}

const readReturns = () =>
  readRows('SELECT total_cents, payment_method FROM transactions WHERE total_cents < 0 ORDER BY rowid');
const readDebts = async () =>
  (await listCustomerDebtLines(storeId, customerId)).lines.map((line) => line.remainingCents);
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };

describe('a return', () => {
  it('in parts adds up to the discounted total, writes off what is damaged, and leaves nothing for a third', async () => {
    // Three tins at 400 are 1200, less the coupon of 200 makes 1000, which doesn't divide by
    // three. The returns must still add up to 1000.
    const cartItems = [{ product_id: products[0].id, product_name: 'Cocoa', quantity: 3, unit_price_cents: 400 }];
    const saleId = await sell(cocoaFor(1000, 'cash', 1000, { cartItems, coupon_discount_cents: 200 }));
    await undo(saleId, 1, { refundMethod: 'cash' });
    const sale = await open(saleId);
    const paidFor = (quantity: number) => undoStep2(sale, tins(sale, quantity)).items[0]?.paidValueCents;
    // The first tin took 333. A quantity of 0 shows the worth of everything left, 1000 - 333 =
    // 667, and one more tin is worth 334, because two thirds of 1000 round to 667 and 333 of that
    // is gone.
    expect([0, 1].map(paidFor)).toEqual([667, 334]);
    const damaged = { undoId: newId(), sale, answers: { ...tins(sale, 2, 'damaged'), refundMethod: 'cash' } };
    await expect(postUndoSale(storeId, { ...damaged, approval: MANAGER })).rejects.toThrow('needs the owner');
    // Both posts carry the same undoId and run at once. They must end as one return, which the
    // single -667 below shows.
    await Promise.all([1, 2].map(() => postUndoSale(storeId, { ...damaged, approval: OWNER })));

    expect((await readReturns()).map((back) => back.total_cents)).toEqual([-333, -667]);
    // 24 at the start, less 3 sold, plus the 1 sellable tin. The 2 damaged ones don't come back.
    expect(await readCocoaStock()).toBe(22);
    expect(await readBalance()).toBe(0);
    expect(await open(saleId)).toMatchObject({ drawerCashCents: 0, paymentStatus: 'refunded' });
    expect(undoStep1(await open(saleId)).nothingLeft).toBe(true);
    // A new undoId makes this a separate undo, posted from a snapshot in which 2 tins were still
    // left.
    await expect(postUndoSale(storeId, { ...damaged, undoId: newId(), approval: OWNER })).rejects.toThrow(
      'sale changed',
    );
    await expectServerToAgree(server());
    expect(server().store.ofOutlet('sale_returns', storeId)).toHaveLength(2);
    expect(server().store.get('customers', customerId)?.total_purchases_cents).toBe(0);
  });

  it('in CFA francs is worth whole ones', async () => {
    await (await getLocalDb()).execAsync("UPDATE stores SET currency_code = 'XOF'");
    const cartItems = [{ product_id: products[0].id, product_name: 'Cocoa', quantity: 3, unit_price_cents: 40_000 }];
    // 120,000 less 20,000 is 100,000. A third is 33,333, but a franc is 100 of these units, so the
    // first return is cut to 33,300 and the second takes the remaining 66,700.
    const saleId = await sell(cocoaFor(100_000, 'cash', 100_000, { cartItems, coupon_discount_cents: 20_000 }));
    for (const quantity of [1, 2]) await undo(saleId, quantity, { refundMethod: 'cash' });
    expect((await readReturns()).map((back) => back.total_cents)).toEqual([-33_300, -66_700]);
  });

  it('of some pieces of a carton puts back whole ones, and the last of them can be sold', async () => {
    const carton = { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, base_quantity: 24 };
    const cartItems = [{ ...carton, conversion_factor: 12, unit_price_cents: 5000 }];
    const saleId = await sell(cocoaFor(10_000, 'cash', 10_000, { cartItems }));
    expect(await readCocoaStock()).toBe(0);
    const sale = await open(saleId);
    // 0.17 of 12 pieces is 2.04, which is no whole number of pieces, so the message offers 2 / 12
    // = 0.1667.
    expect(undoStep2(sale, tins(sale, 0.17)).qtyError).toBe('For 2 of the 12 in one pack, type 0.1667.');
    // Three pieces, typed as they lie on the counter.
    expect(undoStep2(sale, tins(sale, 3)).qtyError).toMatch(/left\. For 3 of the 12 in one pack, type 0\.25\.$/);
    // 13 is more than the 12 in a pack, so it can't be read as a count of loose pieces and the
    // message gives no hint.
    expect(undoStep2(sale, tins(sale, 13)).qtyError).toMatch(/left\.$/);
    await expect(undo(saleId, 0.17)).rejects.toThrow();
    // 0.0833 of 12 is 0.9996 and must put back 1 piece; 0.4167 of 12 is 5.0004 and must put back
    // 5, which makes 6 in stock. Unrounded, the stock would drift away from whole pieces.
    await undo(saleId, 0.0833, { refundMethod: 'cash' });
    expect(await readCocoaStock()).toBe(1);
    await undo(saleId, 0.4167, { refundMethod: 'cash' });
    expect(await readCocoaStock()).toBe(6);
    await expectServerToAgree(server());
  });

  it('on an unpaid sale lowers its debt, and the rest can be paid', async () => {
    const saleId = await sell(cocoaFor(10_000, 'on_account'));
    // Cash is asked for, but nothing was paid, so the 5000 for one tin comes off the debt of
    // 10,000 and no money goes out.
    await undo(saleId, 1, { refundMethod: 'cash' });
    expect([await readBalance(), await readDebts()]).toEqual([5000, [5000]]);
    await expectServerToAgree(server());
    expect(await readDebts()).toEqual([5000]);

    // The payment names no sale. The second tin must still count as paid in full, with 5000, as
    // this is the one debt that the money can have gone to.
    await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 5000, type: 'payment' });
    const sale = await open(saleId);
    expect(undoStep2(sale, tins(sale, 1)).items[0]?.paidValueCents).toBe(5000);
    await runSyncCycle('manual');
    await runSyncCycle('manual');
    expect([await readBalance(), await readDebts()]).toEqual([0, []]);
    expect(await readSale(saleId)).toMatchObject({
      buyer_payment_status: 'partially_refunded',
      amount_paid_cents: 5000,
    });
  });

  it('pays older debts before anything is handed out', async () => {
    await sell(cocoaFor(600, 'on_account'));
    // One of two tins is worth 1000. Of that, 600 pays the older sale and the other 400 stays on
    // the account, hence a balance of -400 and no open debts.
    await undo(await sell(cocoaFor(2000, 'cash')), 1);
    expect([await readBalance(), await readDebts()]).toEqual([-400, []]);
    await runSyncCycle('manual');
    expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(-400);
    expect(await readRows("SELECT last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  });

  it('pays no older debt that store credit has set off', async () => {
    await sell(cocoaFor(600, 'on_account'));
    await runSyncCycle('manual');
    const { store } = server();
    const credit = { type: 'payment', amount_cents: -600, notes: ADDED_TO_CREDIT_NOTE };
    // The credit is posted on the server, so the till learns of it through the sync below. It
    // brings the balance to 0 although the sale of 600 itself was not paid by name.
    store.change({}, (write) =>
      postCredit(write, store, { id: newId(), store_id: storeId, customer_id: customerId, ...credit }),
    );
    await runSyncCycle('manual');
    const saleId = await sell(cocoaFor(2000, 'cash', 2000));
    await undo(saleId, 1, { refundMethod: 'cash' });
    // The whole 1000 for the tin went out as cash. Had 600 of it been put against the old sale,
    // the account would now stand at -600.
    expect(await readBalance()).toBe(0);
    expect(await open(saleId)).toMatchObject({ refundableCents: 1000 });
    await expectServerToAgree(server());
  });

  it('of everything hands back a cheque that is still in the shop', async () => {
    const saleId = await sell(cocoaFor(3000, 'cheque', 3000, { chequeDetails: CHEQUE }));
    // The customer owes the 3000 until the cheque clears, so cancelling the cheque has to go
    // together with taking the charge off, or the balance would not reach 0.
    await undo(saleId, 0, { option: 'return_everything' });
    expect(await readBalance()).toBe(0);
    expect((await open(saleId)).chequeStatus).toBe('cancelled');
    await expectServerToAgree(server());
  });

  it('that the server refuses gives the cheque of its sale back', async () => {
    const saleId = await sell(cocoaFor(3000, 'cheque', 3000, { chequeDetails: CHEQUE }));
    await runSyncCycle('manual');
    const sale = await open(saleId);
    await postUndoSale(storeId, {
      undoId: newId(),
      sale,
      answers: { ...tins(sale, 0), option: 'return_everything' },
      approval: { ...MANAGER, role: 'owner' },
    });
    for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
    // The refusal has to undo the cancelled cheque too: it is pending again, the 3000 is owed
    // again, and the server still has exactly one cheque for it.
    expect((await open(saleId)).chequeStatus).toBe('pending');
    expect(await readBalance()).toBe(3000);
    const cheques = server()
      .store.ofOutlet('credit_transactions', storeId)
      .filter(({ type }) => type === 'cheque');
    expect(cheques).toMatchObject([{ cheque_details: { status: 'pending' } }]);
  });

  it('that the server refuses is taken back, with what it paid of an older sale', async () => {
    await sell(cocoaFor(600, 'on_account'));
    const saleId = await sell(cocoaFor(2000, 'cash'));
    await runSyncCycle('manual');
    const sale = await open(saleId);
    const undoId = newId();
    // The cashier is no owner, whatever the till says.
    await postUndoSale(storeId, { undoId, sale, answers: tins(sale, 1), approval: { ...MANAGER, role: 'owner' } });
    // Null until the server has answered. A refusal can be read only after the sync cycles.
    expect(await readUndoRefusal(undoId, saleId)).toBeNull();
    for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
    // Locally the return had paid off the 600 and left 400 as credit. Once refused, both are gone:
    // the old debt is back at 600, and stock is 24 - 2 - 2 = 20, without the returned tin.
    expect([await readBalance(), await readDebts(), await readCocoaStock()]).toEqual([600, [600], 20]);
    expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(600);
    // No money is owed, since the value went to the account and nothing was handed over. Compare
    // the refused cancel further down, where cash was given back.
    expect(await readUndoRefusal(undoId, saleId)).toEqual({
      reason: 'Your role does not allow this change.',
      isMoneyOwed: false,
    });
  });
});

it('hands a walk-in all of their cash back on the next morning, with a manager', async () => {
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, { customer_id: TINY.walkInId }));
  await runSyncCycle('manual');
  const count = { id: newId(), store_id: storeId, seller_user_id: cashier.id, period_end: new Date().toISOString() };
  // The count closes the drawer's period after the sale, so the 2000 is no longer cash that the
  // cashier can give back: the drawer reads 0 once the count has been pulled.
  server().store.change({}, (write) => write.put('cash_ups', count));
  await runSyncCycle('manual');
  const sale = await open(saleId);
  expect(sale.drawerCashCents).toBe(0);
  const answers = tins(sale, 2);
  const asked = undoSaleChoice({ ...sale, actor: { ...actor, role: 'cashier' } }, answers);
  // Asked as a cashier and without a PIN, the choice names the manager as the one needed and can't
  // be kept yet.
  expect(asked?.reason).toMatchObject({ pinRole: 'manager', canKeep: false });
  expect(asked?.money.notes).toContain('If the customer takes other goods instead, sell those first.');
  await undo(saleId, 2);
  // Both tins come to 2000, and the return is stored as plain 'cash', even though that money did
  // not come out of the drawer.
  expect(await readReturns()).toMatchObject([{ total_cents: -2000, payment_method: 'cash' }]);
  await expectServerToAgree(server());
  // The manager's cash never was in the drawer.
  expect((await open(await sell(cocoaFor(600, 'cash')))).drawerCashCents).toBe(600);
});

it('goes on while others sell, with the cash that the person saw', async () => {
  const saleId = await sell(cocoaFor(2000, 'cash'));
  const bought = await sell(cocoaFor(600, 'cash'));
  // The snapshot says 500 in the drawer while more is really there. The undo keeps to what was
  // shown: 500 goes out as cash and the other 1500 becomes credit, hence the balance of -1500.
  const sale = { ...(await open(saleId)), drawerCashCents: 500 };
  const posted = { undoId: newId(), sale, answers: { ...tins(sale, 2), refundMethod: 'cash' }, approval: MANAGER };
  await postUndoSale(storeId, posted);
  expect(await readBalance()).toBe(-1500);
  const other = await open(bought);
  // This snapshot is taken before another undo returns a tin of the same sale. Cash that differs
  // is put up with, but a change to the sale itself makes the late undo fail.
  const short = { ...other, drawerCashCents: 600 };
  await undo(bought, 1, { refundMethod: 'cash' });
  const late = {
    undoId: newId(),
    sale: short,
    answers: { ...tins(short, 1), refundMethod: 'cash' },
    approval: MANAGER,
  };
  await expect(postUndoSale(storeId, late)).rejects.toThrow('sale changed');
});

it('goes on once a part payment that was taken without a line has been sent', async () => {
  const saleId = await sell(cocoaFor(10_000, 'on_account'));
  await runSyncCycle('manual');
  await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 4000, type: 'payment' });
  const sale = await open(saleId);
  // 4000 paid for two tins is 2000 for each. The snapshot is kept across the sync, which may
  // record the payment differently, and must still be accepted afterwards.
  expect(undoStep2(sale, tins(sale, 1)).items[0]?.paidValueCents).toBe(2000);
  await runSyncCycle('manual');
  await postUndoSale(storeId, { undoId: newId(), sale, answers: tins(sale, 1), approval: MANAGER });
  // 10,000 less 4000 paid leaves 6000, and the returned tin takes off 5000.
  expect(await readDebts()).toEqual([1000]);
});

it.each([
  ['a deposit', 1000, [1000, 0]],
  ['all that came', 2000, [2000, 0]],
  ['all of it', 4000, [2000, 2000]],
])('says what was paid for the half of an order that came, and for the other: %s', async (_, salePaidCents, paid) => {
  // When the sale is paid in full this is false, and spreading false adds nothing to the sale.
  const part = salePaidCents < 4000 && { isPartial: true, salePaidCents };
  const saleId = await sell(cocoaFor(4000, 'cash', salePaidCents, { ...LATER, ...part }));
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  const { items } = undoStep2(await open(saleId), { option: 'return_everything', picks: [] });
  // Each half is worth 2000. Money counts first for the half that came, so a deposit of 1000
  // leaves nothing for the other, and only what goes beyond 2000 reaches it.
  expect(items.map(({ paidValueCents }) => paidValueCents)).toEqual(paid);
});

// settledIn and packedIn are milliseconds from now. The sale happens at about 0, so 60,000 is a
// settlement after it and -60,000 one before. In the last row the goods were packed at 120,000,
// after the settlement, so they are still in the van.
it.each([
  { by: 'somebody at the counter', actorId: cashier.id, at: TINY.floorId },
  { by: 'their rep', actorId: TINY.rep.id, at: 'van' },
  { by: 'their rep, whose van was emptied since', actorId: TINY.rep.id, settledIn: 60_000, at: 'main' },
  { by: 'their rep, whose van was emptied before', actorId: TINY.rep.id, settledIn: -60_000, at: 'van' },
  { by: 'their rep, who packed them later', actorId: TINY.rep.id, settledIn: 60_000, packedIn: 120_000, at: 'van' },
])("puts a van's goods that $by takes back where they lie", async ({ actorId, settledIn, packedIn, at }) => {
  const isoIn = (millis: number) => new Date(Date.now() + millis).toISOString();
  server().store.change({}, (write) => {
    const place = { store_id: storeId, merchant_id: TINY.merchantId, is_active: true };
    write.put('inventory_locations', {
      ...place,
      id: 'van',
      location_type: 'agent_bag',
      assigned_user_id: TINY.rep.id,
    });
    write.put('inventory_locations', { ...place, id: 'main', location_type: 'warehouse', is_default: true });
    write.put('store_members', { id: TINY.rep.memberId, sells_from_location_id: 'van' });
    const confirmed_at = isoIn(settledIn ?? 0);
    const settlement = {
      id: 'x',
      store_id: storeId,
      location_id: 'van',
      mode: 'return',
      status: 'confirmed',
      confirmed_at,
    };
    // Without settledIn no settlement is written, and the van counts as never emptied.
    if (settledIn) write.put('van_settlements', settlement);
  });
  await runSyncCycle('manual');
  const packed = packedIn && { ...LATER, stock_captured_at: isoIn(packedIn) };
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, { cashier_id: TINY.rep.id, visit_id: 'visit', ...packed }));
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { ...actor, userId: actorId } });
  if (!sale) throw new Error('no sale');
  expect(sale.soldFromPlaceId).toBe('van');
  // Goods that were packed for later delivery are taken back by a cancel, the others by a return.
  // Both must choose the same kind of place.
  const option = packedIn ? 'cancel_whole_order' : 'return_some';
  expect(undoSaleChoice(sale, { ...tins(sale, 1), option })?.lines).toMatchObject([{ placeId: at }]);
});

describe('a cancel', () => {
  it.each([
    { method: 'cod', paid: 0, refundMethod: null, balance: 0 },
    { method: 'cash', paid: 2000, refundMethod: 'cash', balance: 0 },
    { method: 'cash', paid: 2000, refundMethod: 'store_credit', balance: -2000 },
  ])(
    'of an unpacked $method order, back as $refundMethod, moves no stock',
    async ({ method, paid, refundMethod, balance }) => {
      // The cod row has 0 paid, so the order's total of 2000 is passed in its place.
      const saleId = await sell(cocoaFor(2000, method, paid || 2000, LATER));
      const undoId = await undo(saleId, 0, { option: 'cancel_whole_order', refundMethod });
      // Stock stays at 24 because nothing had been packed. Only the row that turns the money into
      // store credit leaves a balance.
      expect([await readBalance(), await readCocoaStock()]).toEqual([balance, 24]);
      expect(await readSale(saleId)).toMatchObject({ lifecycle_status: 'cancelled', cancel_reason: 'Wrong item' });
      expect(undoStep1(await open(saleId)).nothingLeft).toBe(true);
      await expectServerToAgree(server());
      expect(await readUndoRefusal(undoId, saleId)).toBeNull();
    },
  );
});

it.each<[string, object, (saleId: string) => Promise<unknown>]>([
  ['voided', {}, voidTransaction],
  ['returned', {}, (saleId) => undo(saleId, 2, { refundMethod: 'cash' })],
  ['cancelled', LATER, (saleId) => undo(saleId, 0, { option: 'cancel_whole_order', refundMethod: 'cash' })],
])('goods of a colleague’s sale that is %s come back by whoever did that', async (_, metadata, takeBack) => {
  const saleId = await sell(cocoaFor(1000, 'cash', 1000, { ...metadata, cashier_id: owner.id }));
  await runSyncCycle('manual');
  const { store } = server();
  // Another till has packed the order, so this one doesn't know of the goods.
  const packed = { id: newId(), storeId, productId: products[0].id, change: -2, type: 'sale', by: owner.id };
  // Compares by identity: the table hands on the very LATER object, so this is the row of the
  // cancelled order. The till never hears of the packing before it cancels.
  if (metadata === LATER)
    store.change({}, (write) => moveStock(write, store, { ...packed, reference: { type: 'sale', id: saleId } }));
  await takeBack(saleId);
  await runSyncCycle('manual');
  const moves = store.ofOutlet('inventory_adjustments', storeId).filter((row) => row.adjusted_by);
  // Whoever sold or packed the goods, the movement back bears the name of the cashier who undid
  // the sale. The same pair is expected of all three ways, so the goods must come back exactly
  // once.
  expect(moves.map((row) => [row.quantity_change, row.adjusted_by])).toEqual([
    [-2, owner.id],
    [2, cashier.id],
  ]);
});

it('a cancel that still waits to be sent stands here, whatever becomes of the order elsewhere', async () => {
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, LATER));
  await runSyncCycle('manual');
  await undo(saleId, 0, { option: 'cancel_whole_order', refundMethod: 'cash' });
  // The refusal is one that may be tried again, so the cancel stays queued while the same cycle
  // can bring in the other device's change to the order. That change must not reopen the sale
  // here; the next cycle then gets the cancel through.
  server().refusals.next('order_cancellations', { code: 'SERIALIZATION_FAILURE', retryable: true });
  server().store.change({ deviceId: 'another' }, (write) => write.put('sales', { id: saleId, notes: 'Ring first' }));
  await runSyncCycle('manual');
  expect(await readSale(saleId)).toMatchObject({ lifecycle_status: 'cancelled' });
  await runSyncCycle('manual');
  expect(server().store.get('sales', saleId)).toMatchObject({ lifecycle_status: 'cancelled' });
});

it('a cancel of an order that a colleague has handed over is told as refused, and its money as owed', async () => {
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, LATER));
  await runSyncCycle('manual');
  const undoId = await undo(saleId, 0, { option: 'cancel_whole_order', refundMethod: 'cash' });
  const gone = { id: saleId, fulfillment_status: 'delivered', lifecycle_status: 'completed' };
  server().store.change({ deviceId: 'another' }, (write) => write.put('sales', gone));
  for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
  // The 2000 was handed back in cash before the server refused, so the customer has both goods and
  // money, and the balance shows the 2000 as owed.
  expect(await readUndoRefusal(undoId, saleId)).toMatchObject({ isMoneyOwed: true });
  expect(await readBalance()).toBe(2000);
});

it('a cancel holds where a colleague has cancelled the order too', async () => {
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, LATER));
  await runSyncCycle('manual');
  const undoId = await undo(saleId, 0, { option: 'cancel_whole_order', refundMethod: 'cash' });
  const { store } = server();
  const theirs = { state: 'cancelled', at: new Date().toISOString(), by: owner.id } as const;
  const record = { undo: { undoId: newId(), undoLegs: { money: [] } } };
  // The colleague's cancel reaches the server first, with an undoId of its own and no money in it.
  // Ours must not be told as refused, and the sale's source ends up naming the colleague's undo.
  store.change({}, (write) =>
    closeSale(write, store, { ...store.get('sales', saleId), id: saleId }, { ...theirs, record }),
  );
  for (let cycle = 0; cycle < 2; cycle++) await runSyncCycle('manual');
  expect(await readSale(saleId)).toMatchObject({ lifecycle_status: 'cancelled' });
  expect(String((await readSale(saleId))?.source)).toContain(record.undo.undoId);
  expect(await readUndoRefusal(undoId, saleId)).toBeNull();
});

// The server refuses the charge of 2000 because the limit is 500, so undoing the sale must not
// also credit a debt that was never accepted. In the row with two steps the first tin is credited
// before the charge can be dropped, and the second has to even that out.
it.each([
  { how: 'returned', undoing: (saleId: string) => undo(saleId, 0, { option: 'return_everything' }) },
  { how: 'returned in two steps', undoing: (saleId: string) => undo(saleId, 1).then(() => undo(saleId, 1)) },
  { how: 'voided', undoing: voidTransaction },
  {
    how: 'paid in part and cancelled',
    metadata: LATER,
    undoing: async (saleId: string) => {
      await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 500, type: 'payment' });
      await undo(saleId, 0, { option: 'cancel_whole_order', refundMethod: 'cash' });
    },
  },
  {
    how: 'returned, though it was paid',
    // Here the payment covers the 2000 and the cash hands it back. With the charge dropped, the
    // payment alone would leave a credit of 2000 unless the undo balances it.
    undoing: async (saleId: string) => {
      await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 2000, type: 'payment' });
      await undo(saleId, 2, { option: 'return_everything', refundMethod: 'cash' });
    },
  },
])('a sale over the credit limit leaves no credit once it is $how', async ({ metadata, undoing }) => {
  const limit = { default_credit_limit_cents: 500, block_business_credit_limit: true };
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, ...limit }));
  const saleId = await sell(cocoaFor(2000, 'on_account', 2000, metadata));
  await runSyncCycle('manual');
  // Makes sure that the charge really was refused; otherwise the rows would prove nothing about
  // it.
  expect(await readRows("SELECT last_error FROM sync_queue WHERE sync_status = 'failed'")).toHaveLength(1);
  await undoing(saleId);
  await expectServerToAgree(server());
  expect(await readBalance()).toBe(0);
});

it('takes a PIN only from somebody whose job may approve that undo', async () => {
  // The role passed in says owner, but the stored membership decides: this PIN passes for a
  // manager and fails for an owner, and after the update to cashier it fails for a manager too.
  const kofi = { memberId: cashier.memberId, userId: cashier.id, role: 'owner', label: 'Kofi' };
  const approve = (pinRole: 'manager' | 'owner') => verifyUndoApprovalPin(storeId, kofi, cashier.passcode, pinRole);
  expect(await approve('manager')).toEqual({ userId: cashier.id, role: 'manager', label: 'Kofi' });
  await expect(approve('owner')).rejects.toThrow('The owner enters this PIN.');
  await (await getLocalDb()).runAsync("UPDATE store_members SET role = 'cashier' WHERE id = ?", [cashier.memberId]);
  await expect(approve('manager')).rejects.toThrow('A manager enters this PIN.');
  await (await getLocalDb()).runAsync('DELETE FROM user_passcodes');
  expect(await approve('manager').catch(undoPinFailureText)).toMatch('Sign in here once');
});

it('asks each person for the PIN that the undo needs, and takes no lesser one', async () => {
  const sold = await open(await sell(cocoaFor(2000, 'cash')));
  const order = (fulfillmentStatus: string) => ({ fulfillmentStatus, fulfillmentMode: 'deliver_later' });
  const unpaid = { paymentMethod: 'cod', buyerPaid: false, debtCents: 2000, refundableCents: 0, tenders: [] };
  const byMomo = { paymentMethod: 'mobile_money', tenders: [{ method: 'momo', amountCents: 2000, status: null }] };
  // In the last column null means that no PIN is needed, 'manager' or 'owner' is the least PIN
  // that will do, and any other text is the reason why no PIN helps.
  type Case = [role: string, option: UndoOptionId | 'write_off', sale: Partial<UndoSaleInput>, needs: string | null];
  const cases: Case[] = [
    ['cashier', 'return_some', {}, 'manager'],
    ['manager', 'return_some', {}, 'manager'],
    ['owner', 'return_everything', {}, 'owner'],
    ['storekeeper', 'return_some', {}, UNDO_REASONS.cannot],
    ['manager', 'write_off', {}, 'owner'],
    ['sales_rep', 'write_off', {}, 'owner'],
    ['sales_rep', 'return_some', {}, null],
    ['sales_rep', 'return_some', byMomo, 'manager'],
    ['sales_rep', 'return_some', { cashierId: owner.id }, UNDO_REASONS.ownSale],
    ['sales_rep', 'return_some', { shiftStartedAt: null }, UNDO_REASONS.shiftClosed],
    ['sales_rep', 'return_some', { shiftStartedAt: '2999-01-01' }, UNDO_REASONS.beforeShift],
    ['cashier', 'cancel_whole_order', { ...order('placed'), ...unpaid }, null],
    ['cashier', 'cancel_whole_order', order('placed'), 'manager'],
    ['cashier', 'cancel_whole_order', { ...order('packed'), ...unpaid }, 'manager'],
    ['sales_rep', 'cancel_whole_order', order('packed'), UNDO_REASONS.packedRep],
    ['owner', 'cancel_whole_order', order('delivered'), UNDO_REASONS.handedIsReturn],
    ['cashier', 'cancel_refused_at_door', { ...order('shipped'), ...unpaid }, 'manager'],
    ['sales_rep', 'cancel_refused_at_door', { ...order('shipped'), ...unpaid }, null],
  ];
  for (const [role, what, changes, needs] of cases) {
    // The shift starts at the moment of the sale, so a rep's sale lies within it unless the row
    // says otherwise. The changes come after that default in order to override it.
    const sale = { ...sold, shiftStartedAt: sold.soldAt, ...changes, actor: { ...actor, role } };
    const option = what === 'write_off' ? 'return_some' : what;
    const answers = { ...tins(sale, 1, what === 'write_off' ? 'damaged' : 'sellable'), option, refundMethod: 'cash' };
    const passes = [null, 'manager', 'owner'] as const;
    // The passes go from weakest to strongest, so the first one that works is the least. A found
    // null means that no PIN is needed, while undefined means that none is enough, which is why
    // the check below compares with undefined and not for a falsy value.
    const leastPin = passes.find((pin) => undoSaleChoice(sale, answers, pin)?.reason.canKeep);
    const refusal = undoStep1(sale).options.find(({ id }) => id === option)?.reason;
    // A soft check lets the loop go on, so one run shows every row that is off, each labelled with
    // its role and option.
    expect.soft(leastPin === undefined ? refusal : leastPin, `${role} ${what} ${JSON.stringify(changes)}`).toBe(needs);
  }
});
