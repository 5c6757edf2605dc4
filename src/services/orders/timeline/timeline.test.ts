/*
 * Sells cocoa on a local database beside a test server, lets later events change the sale, and
 * checks that the order timeline tells its money as the debt list, purchase history and receipt
 * do. Small builders make a sale or act on one, and `road` chains them around a single sale id.
 * The large table pairs such chains with the tenders, debt and status they must end in, checked
 * before and after two further sync cycles. The tests below the table look at the statement text,
 * totals, steps and pending count. Amounts are in cents, and most builders share the fixture's
 * store and customer.
 */
import { describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { previewCash } from '@/lib/checkout/cash-tender';
import { newId } from '@/lib/ids';
import { buildOrderTimelineStatementText } from '@/lib/orders/timeline/statement';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { applyReceiptTenderFromLedger } from '@/services/printing/receipts';
import {
  cancelReceivedCheque,
  listCustomerDebtLines,
  recordCustomerPaymentWithAllocations,
  recordCustomerSettlement,
  updateChequeStatus,
} from '@/services/receivables';
import { confirmPosCodPaymentLocally, settleOutstandingSalePayment } from '@/services/sales/collect';
import { salesService } from '@/services/sales/records';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { CHEQUE, cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { loadRepBookingEditContext, saveRepBookingEdit } from '../booking-edit';
import { commitShortPick } from '../short-pick';
import { buildOrderTimelineContextLocal } from '.';
import { saleOwedCentsFromDebtLines } from './owed';

const { storeId, customerId, walkInId, cashier, products } = TINY;
const server = withOpenTill();

const storyOf = (saleId: string) => buildOrderTimelineContextLocal(storeId, saleId, 'GHS', { readOnly: true });
/**
 * The sale stays at 10,000 whatever `amount` says, since that is what is handed over. A cash
 * amount of 12,000 thus overpays it and 6,000 leaves 4,000 owed.
 */
const by = (method: string, amount = 10_000, metadata = {}) => sell(cocoaFor(10_000, method, amount, metadata));
/**
 * `metadata` is spread last, so a row can replace the cheque itself, as the one that writes a
 * cheque of 15,000 for this sale of 10,000 does.
 */
const byCheque = (amount = 10_000, metadata = {}) => by('cheque', amount, { chequeDetails: CHEQUE, ...metadata });
/**
 * Credit is made with a separate small sale: for 3000, a sale of 100 takes 3100 in cash and keeps
 * the rest on the account. That sale is paid in full, so it adds no debt to the figures.
 */
const holdCredit = (cents: number) =>
  sell(cocoaFor(100, 'cash', 100 + cents, { changeToCredit: true, newCredit: cents }));
/**
 * Resolves to the id of the new sale, which callers need to aim an allocation or a credit line at
 * it.
 */
const owe = (cents: number) => sell(cocoaFor(cents, 'on_account'));
/**
 * Names no sale, so the service itself picks the debt that the money goes to. In the table it is
 * used where the sale under test is what the customer owes.
 */
const pay = (amountCents: number) =>
  recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents, type: 'payment' });
/**
 * The cheque starts as pending, and until it clears it pays nothing: a sale of 10,000 with a
 * waiting cheque of 3000 still owes 10,000, and 7000 once `bank` has cleared it.
 */
const payByCheque = (amountCents: number) =>
  recordCustomerPaymentWithAllocations({
    storeId,
    customerId,
    amountCents,
    type: 'cheque',
    chequeDetails: { cheque_number: '7', bank_code: 'gcb', status: 'pending' },
  });

async function bank(answer: 'cleared' | 'bounced') {
  // Finds the cheque by its type alone, so a road that goes through here should take a single
  // cheque.
  const id = String((await readRow('credit_transactions', "type = 'cheque'"))?.id);
  // The cheque is deposited before the bank's answer is recorded, so both outcomes go through the
  // same two changes of status.
  await updateChequeStatus(id, 'deposited');
  await updateChequeStatus(id, answer);
}

async function handBackCheque() {
  // The roads pay the debt before they come here, so the cheque is cancelled on a sale that other
  // money already covers, and must not open that debt again.
  const id = String((await readRow('credit_transactions', "type = 'cheque'"))?.id);
  await cancelReceivedCheque(id, { userId: cashier.id, reason: 'Paid in cash' });
}

const sync = () => runSyncCycle('manual');

/** As the payment sheet counts it, on an account that owes or holds credit. */
async function cash(handedOver: number, balanceCents = 0, keepChange = false) {
  // The balance is made with real sales before the preview counts on it, so the preview and the
  // ledger start from the same figures. A negative balance is credit, a positive one a debt with
  // its own sale.
  if (balanceCents < 0) await holdCredit(-balanceCents);
  const olderDebts = balanceCents > 0 ? [{ saleId: await owe(balanceCents), remainingCents: balanceCents }] : [];
  const account = { balanceCents, olderDebts, chargeCents: 10_000, isNamed: true, formatMoney: String };
  // Older debts take their share first. Of 10,000 handed over on a debt of 3000, 7000 is left for
  // this sale, which then owes 3000. Of 2000 on the same debt nothing is left, and the sale stays
  // unpaid.
  const counted = previewCash(account, handedOver, keepChange);
  // The sale's metadata has its own names for two of the counted values, so they are passed again
  // under those beside the spread.
  return by('cash', handedOver, {
    ...counted,
    salePaidCents: counted.appliedToThisSaleCents,
    isPartial: counted.isPartialPayment,
  });
}

async function cashThenCheque() {
  // Of the 5000 in cash, 3000 clears the older sale and 2000 goes to this one. The cheque of 8000
  // covers the rest, so 8000 stays owed until it clears.
  const olderAllocationLines = [{ saleId: await owe(3000), amountCents: 3000 }];
  return byCheque(8000, { splitCashReceivedCents: 5000, debtCleared: 3000, olderAllocationLines });
}

/** Of the sale's two tins; with none, the whole order is cancelled. */
const undo = (quantity: number) => async (saleId: string) => {
  const approval = { userId: cashier.id, role: 'manager', label: 'Ama' } as const;
  // Loaded anew on each call, so that the second of two `undo(1)` steps works on the sale as the
  // first one left it.
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { ...approval, name: 'Ama' } });
  if (!sale) throw new Error('no sale');
  const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity, condition: 'sellable' as const, staffPlaceId: null }];
  // Returning both tins and cancelling are different answers: `undo(2)` goes through `return_some`
  // and ends as returned, `undo(0)` ends as cancelled.
  const option = quantity > 0 ? 'return_some' : 'cancel_whole_order';
  // What was paid stays told as it was. With one tin returned, a cash sale still reads 10,000 paid
  // and 0 owed, while an unpaid sale drops from 10,000 to 5000 owed.
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { option, picks, reasonCode: 'wrong_item', refundMethod: 'cash' },
    approval,
  });
};

/** Another sale is paid so much and then voided, which leaves that money on the account. */
const voidAnother = (amountCents: number) => async () => {
  const saleId = await owe(amountCents);
  // The sale under test is owed too, so the payment names the other sale. Once that one is voided
  // its money is free to cover this debt, up to what is owed: after 6000 in cash, 5000 of free
  // money covers 4000.
  const allocationLines = [{ saleId, amountCents }];
  await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents, type: 'payment', allocationLines });
  await voidTransaction(saleId);
};

const spendCredit = (amountCents: number) => async (saleId: string) => {
  // The credit must be on the account before the settlement can spend it. It is made after the
  // sale under test, so that sale could not have used it at the till.
  await holdCredit(amountCents);
  const creditLines = [{ saleId, amountCents }];
  await recordCustomerSettlement({ storeId, customerId, idempotencyKey: newId(), creditLines });
};

/**
 * The table's rows that edit an order, cancel it with `undo(0)` or run `short` on it start from a
 * sale with this metadata.
 */
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };

/**
 * Leaves credit that the order can draw on if it grows. With 2000 kept and a third tin added, the
 * total is 15,000: 10,000 in cash, 2000 from the account and 3000 owed.
 */
const keepChange = (cents: number) => () =>
  by('cash', 10_000 + cents, { ...LATER, changeToCredit: true, newCredit: cents });

/** The customer's credit pays another sale. */
const spendElsewhere = (amountCents: number) => async () => {
  // Uses the kept change up before the order grows. With 5000 kept and 5000 spent here, the third
  // tin is owed in full.
  const creditLines = [{ saleId: await owe(amountCents), amountCents }];
  await recordCustomerSettlement({ storeId, customerId, idempotencyKey: newId(), creditLines });
};

const edit = (quantity: number) => async (orderId: string) => {
  // The new order is synced before it is edited and the edit in a cycle of its own, so the two do
  // not reach the server as one change.
  await runSyncCycle('manual');
  const { items } = await loadRepBookingEditContext(storeId, orderId);
  // Sets each line to the same quantity, which is enough as the order has one line of tins at
  // 5000. Three tins make 15,000 and leave 5000 owed on a paid order; one tin makes 5000 and
  // lowers the paid amount to that.
  const edited = items.map(({ id }) => ({ id, quantity }));
  await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  await runSyncCycle('manual');
};

/** One of the two tins is missing. */
async function short(saleId: string) {
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  // Unlike `edit(1)`, a short pick leaves the money of an order that was paid before it at 10,000.
  // If the cash is taken after the pick, it is 5000.
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
}

/** Paid for online with a card, and brought without one of its two tins. */
async function shortOnline() {
  const saleId = newId();
  const shared = {
    id: saleId,
    store_id: storeId,
    customer_id: customerId,
    total_cents: 10_000,
    subtotal_cents: 10_000,
  };
  // The order is written straight into the server's store, because no till of this device sold it.
  // The sale and its line go in with one change.
  server().store.change({}, (write) => {
    write.put('sales', {
      ...shared,
      origin_platform: 'marketplace',
      channel: 'b2c',
      payment_method: 'card',
      buyer_payment_status: 'paid',
      store_funds_status: 'held_in_escrow',
      amount_paid_cents: 10_000,
      paid_at_checkout_cents: 10_000,
      fulfillment_status: 'packing',
      source: { platform: 'marketplace', variant: 'b2c' },
      created_at: new Date().toISOString(),
    });
    const line = { id: newId(), store_id: storeId, sale_id: saleId, product_id: products[0].id, product_name: 'Cocoa' };
    write.put('sale_items', {
      ...line,
      quantity: 2,
      selected_quantity: 2,
      unit_price_cents: 5000,
      subtotal_cents: 10_000,
    });
  });
  // The order has to be pulled first: the pick needs the id of its line, which is read from the
  // local table.
  await runSyncCycle('manual');
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: true, online: true });
  return saleId;
}

async function asOnline(id: string) {
  // The first cycle sends the sale, so that the server has a row to mark as a marketplace order.
  // The cycle at the end brings the mark back to this device.
  await runSyncCycle('manual');
  const source = { platform: 'marketplace', variant: 'b2c' };
  server().store.change({}, (write) => {
    write.put('sales', { id, origin_platform: 'marketplace', source });
    write.put('transactions', { id, metadata: { ...LATER, source } });
  });
  await runSyncCycle('manual');
}

/**
 * The results of steps are dropped, so a service function that takes a sale id, such as
 * `voidTransaction`, can stand in a road as it is.
 */
type Later = (saleId: string) => Promise<unknown>;
/**
 * Gives back a function and runs nothing yet. The table is built while tests are being collected,
 * before there is a sale to make, and each test starts its own road.
 */
const road =
  (sale: () => Promise<string>, ...laterSteps: Later[]) =>
  async () => {
    const saleId = await sale();
    // Awaited one by one, because a step builds on what the one before it left: a cheque can't
    // clear before it is taken.
    for (const step of laterSteps) await step(saleId);
    return saleId;
  };

describe('the money of a sale of 100.00 adds up, before and after a sync', () => {
  // Wrapped, because `road` hands each step the sale id, which `bank` would take for its answer.
  const cleared = () => bank('cleared');
  // biome-ignore format: a table
  const ROADS: [string, () => Promise<string>, paid: Record<string, number>, owed: number, status: string][] = [
    ['cash with change', () => cash(12_000), { cash: 10_000 }, 0, 'paid'],
    ['change kept as credit', () => cash(12_000, 0, true), { cash: 10_000 }, 0, 'paid'],
    ['a part payment', () => cash(6000), { cash: 6000 }, 4000, 'partial'],
    ['a part payment and its rest', road(() => cash(6000), (saleId) => settleOutstandingSalePayment({ saleId, storeId })), { cash: 6000, account_applied: 4000 }, 0, 'paid'],
    ['cash that also clears an older debt', () => cash(15_000, 3000), { cash: 10_000 }, 0, 'paid'],
    ['cash that an older debt takes first', () => cash(10_000, 3000), { cash: 7000 }, 3000, 'partial'],
    ['cash that an older debt takes wholly', () => cash(2000, 3000), {}, 10_000, 'unpaid'],
    ['store credit and too little cash', () => cash(6000, -3000), { cash: 6000, store_credit: 3000 }, 1000, 'partial'],
    ['store credit and a card', () => holdCredit(3000).then(() => by('card', 7000, { recordTenderRemainder: true })), { card: 7000, store_credit: 3000 }, 0, 'paid'],
    ['a coupon', () => by('cash', 10_000, { coupon_discount_cents: 1000 }), { cash: 10_000 }, 0, 'paid'],
    ['on account, paid in part', road(() => by('on_account'), () => pay(2500)), { account_applied: 2500 }, 7500, 'partial'],
    ['on account, with a waiting cheque for a part', road(() => by('on_account'), () => payByCheque(3000)), {}, 10_000, 'unpaid'],
    ['on account, with that cheque cleared', road(() => by('on_account'), () => payByCheque(3000), cleared), { cheque: 3000 }, 7000, 'partial'],
    ['on delivery', road(() => by('cod'), (id) => confirmPosCodPaymentLocally(id, 'cash')), { cash: 10_000 }, 0, 'paid'],
    ['on delivery to a walk-in', road(() => by('cod', 10_000, { customer_id: walkInId }), (saleId) => settleOutstandingSalePayment({ saleId, storeId })), { cash: 10_000 }, 0, 'paid'],
    ['a waiting cheque', byCheque, {}, 10_000, 'pending_cheque'],
    ['a waiting cheque for a part of it', () => byCheque(2000, { chequeDetails: { ...CHEQUE, amountCents: 2000 } }), {}, 10_000, 'pending_cheque'],
    ['a cleared cheque', road(byCheque, cleared), { cheque: 10_000 }, 0, 'paid'],
    ['a cheque for more than the sale', road(() => byCheque(10_000, { chequeDetails: { ...CHEQUE, amountCents: 15_000 } }), cleared), { cheque: 10_000 }, 0, 'paid'],
    ['a bounced cheque', road(byCheque, () => bank('bounced')), {}, 10_000, 'bounced_cheque'],
    ['cash, then a cheque', cashThenCheque, { cash: 2000 }, 8000, 'pending_cheque'],
    ['cash, then a cheque that cleared', road(cashThenCheque, cleared), { cash: 2000, cheque: 8000 }, 0, 'paid'],
    ['cash, then a cheque that was handed back for more cash', road(cashThenCheque, () => pay(8000), handBackCheque, sync, sync), { cash: 2000, account_applied: 8000 }, 0, 'paid'],
    ['a cheque for a part of it that was handed back for cash', road(() => byCheque(2000, { chequeDetails: { ...CHEQUE, amountCents: 2000 } }), () => pay(10_000), handBackCheque, sync, sync), { account_applied: 10_000 }, 0, 'paid'],
    ['half returned of a cash sale', road(() => by('cash'), undo(1)), { cash: 10_000 }, 0, 'paid'],
    ['all returned of a cash sale', road(() => by('cash'), undo(1), undo(1)), { cash: 10_000 }, 0, 'returned'],
    ['half returned of an unpaid sale', road(() => by('on_account'), undo(1)), {}, 5000, 'partial'],
    ['half returned, the rest paid', road(() => by('on_account'), undo(1), () => pay(5000)), { account_applied: 5000 }, 0, 'paid'],
    ['all returned of an unpaid sale', road(() => by('on_account'), undo(2)), {}, 0, 'returned'],
    ['half returned of a part payment', road(() => cash(3000), undo(1)), { cash: 3000 }, 2000, 'partial'],
    ['all returned of a part payment', road(() => cash(3000), undo(2)), { cash: 3000 }, 0, 'returned'],
    ['all returned of a cheque sale', road(byCheque, undo(2)), {}, 0, 'returned'],
    ['a cancelled order that was paid', road(() => by('cash', 10_000, LATER), undo(0)), { cash: 10_000 }, 0, 'cancelled'],
    ['a cancelled order on delivery', road(() => by('cod', 10_000, LATER), undo(0)), {}, 0, 'cancelled'],
    ['a paid order that grew', road(() => by('cash', 10_000, LATER), edit(3)), { cash: 10_000 }, 5000, 'partial'],
    ['a paid order that grew, and its rest', road(() => by('cash', 10_000, LATER), edit(3), (saleId) => settleOutstandingSalePayment({ saleId, storeId })), { cash: 10_000, account_applied: 5000 }, 0, 'paid'],
    ['an order that grew after its change was kept', road(keepChange(2000), edit(3)), { cash: 10_000, account_applied: 2000 }, 3000, 'partial'],
    ['an order that grew after its change was kept and spent', road(keepChange(5000), spendElsewhere(5000), edit(3)), { cash: 10_000 }, 5000, 'partial'],
    ['an order that grew by the change that was kept', road(keepChange(5000), edit(3)), { cash: 10_000, account_applied: 5000 }, 0, 'paid'],
    ['a cancelled order whose change was kept', road(keepChange(2000), undo(0)), { cash: 10_000 }, 0, 'cancelled'],
    ['a cancelled order that had grown after its change was kept', road(keepChange(2000), edit(3), undo(0)), { cash: 10_000 }, 0, 'cancelled'],
    ['a cancelled order that had grown after its change was kept and spent', road(keepChange(5000), spendElsewhere(5000), edit(3), undo(0)), { cash: 10_000 }, 0, 'cancelled'],
    ['a paid order that shrank', road(() => by('cash', 10_000, LATER), edit(1)), { cash: 5000 }, 0, 'paid'],
    ['a paid delivery that shrank', road(() => by('cod', 10_000, LATER), (id) => confirmPosCodPaymentLocally(id, 'cash'), edit(1)), { cash: 5000 }, 0, 'paid'],
    ['a paid order that came short', road(() => by('cash', 10_000, LATER), short), { cash: 10_000 }, 0, 'paid'],
    ['a walk-in’s paid order that came short', road(() => by('cash', 10_000, { ...LATER, customer_id: walkInId }), short), { cash: 10_000 }, 0, 'paid'],
    ['a walk-in’s delivery by mobile money', road(() => by('cod', 10_000, { ...LATER, customer_id: walkInId }), (id) => confirmPosCodPaymentLocally(id, 'mobile_money')), { momo: 10_000 }, 0, 'paid'],
    ['an online order that came short', shortOnline, { card: 10_000 }, 0, 'paid'],
    ['an online delivery that came short', road(() => by('cod', 10_000, LATER), short, (id) => confirmPosCodPaymentLocally(id, 'cash'), asOnline), { cash: 5000 }, 0, 'paid'],
    ['a walk-in’s delivery that was paid ahead and came short', road(() => by('cod', 10_000, { ...LATER, customer_id: walkInId }), (id) => confirmPosCodPaymentLocally(id, 'cash'), short), { cash: 10_000 }, 0, 'paid'],
    ['a delivery that was paid ahead and came short', road(() => by('cod', 10_000, LATER), (id) => confirmPosCodPaymentLocally(id, 'cash'), short), { cash: 10_000 }, 0, 'paid'],
    ['store credit put on a delivery later', road(() => by('cod'), spendCredit(6000)), { store_credit: 6000 }, 4000, 'partial'],
    ['store credit put on a part payment later', road(() => cash(6000), spendCredit(3000)), { cash: 6000, store_credit: 3000 }, 1000, 'partial'],
    ['on account, covered in part by a voided sale’s money', road(() => by('on_account'), voidAnother(2000)), { covered: 2000 }, 8000, 'partial'],
    ['a part payment whose rest a voided sale’s money covers', road(() => cash(6000), voidAnother(5000)), { cash: 6000, covered: 4000 }, 0, 'paid'],
    ['a voided part payment', road(() => cash(6000), voidTransaction), { cash: 6000 }, 0, 'cancelled'],
    ['a voided sale on account', road(() => by('on_account'), voidTransaction), {}, 0, 'cancelled'],
  ];

  // `paid` holds cents by the key of the tender, with nothing listed for a tender that gave
  // nothing. `owed` is in cents too, and `status` is the key of the timeline's commercial state.
  it.each(ROADS)('%s', async (_name, walk, paid, owed, status) => {
    const saleId = await walk();
    // The same sale is checked twice, as the device first has it and after two more cycles, so a
    // figure that changes on its way to the server and back fails here. Some roads have already
    // synced along the way.
    for (const syncs of [0, 2]) {
      for (let cycle = 0; cycle < syncs; cycle++) await runSyncCycle('manual');
      const { moneySummary, commercial, reconciliation } = await storyOf(saleId);
      const { paidRows, paidTotalCents, owedCents, sumsAlign, allocationsIncomplete } = moneySummary.presentation;
      // Keyed by tender, the rows may come in any order, but an extra row of 0 would fail. Two
      // rows with one key would fold into the last, which is why the total is compared with the
      // sum of the column as well.
      expect({
        paid: Object.fromEntries(paidRows.map(({ key, cents }) => [key, cents])),
        rest: [paidTotalCents, owedCents, commercial.key, sumsAlign, allocationsIncomplete, reconciliation],
      }).toEqual({ paid, rest: [Object.values(paid).reduce((a, b) => a + b, 0), owed, status, true, false, null] });
      // A walk-in's sale is not on this customer's account and counts as 0 here, which fits, as
      // the walk-in rows all end with nothing owed.
      expect(
        saleOwedCentsFromDebtLines(await listCustomerDebtLines(storeId, customerId), saleId),
        'its debt line',
      ).toBe(owed);
      const { purchases } = await loadCustomerHistory({ storeId, customerId });
      // With 2000 covered by a voided sale's money and 8000 owed, the purchase shows 10,000 due. A
      // sale that is missing from this customer's history is passed over.
      const purchase = purchases.find(({ id }) => id === saleId);
      // That other money covers it is told below them.
      if (purchase) expect(purchase.dueCents, 'among the purchases').toBe(owed + (paid.covered ?? 0));
      const detail = await salesService.getSaleDetail(storeId, saleId);
      const receipt = detail && (await applyReceiptTenderFromLedger(saleLookTransaction(detail)));
      const due = receipt?.standing?.find(({ label }) => label === 'Still due');
      // A receipt without a "Still due" line counts as 0.
      expect(due?.cents ?? 0, 'on its receipt').toBe(owed);
    }
    // Comes after the loop, since unsent rows are normal before the sync. Reading `last_error`
    // along with them puts the cause into the failure message.
    expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  });
});

it('says so when a payment is here without its shares, and owes what the debt line does', async () => {
  const saleId = await road(
    () => cash(6000),
    () => pay(1000),
  )();
  // The payment of 1000 itself stays and just its link to the sale goes. The debt is still 10,000
  // - 6000 - 1000 = 3000, and the flag tells that the shares shown don't explain it.
  await (await getLocalDb()).runAsync('DELETE FROM payment_allocations');
  expect((await storyOf(saleId)).moneySummary.presentation).toMatchObject({
    owedCents: 3000,
    allocationsIncomplete: true,
  });
});

it('writes a statement that tells each step once, with the balance after it and what is still unsent', async () => {
  const saleId = await by('on_account');
  // Synced between the sale and the payment, so that the payment alone is still waiting to be sent
  // when the statement is written.
  await runSyncCycle('manual');
  await pay(2500);
  const text = buildOrderTimelineStatementText(await storyOf(saleId), {
    formatMoney: String,
    // A fixed word for each date lets the pattern below find the start of every step and count
    // them.
    formatDate: () => 'then',
  });
  expect(text).toContain('Items\n- Cocoa: 2 x 5000 = 10000\nSubtotal: 10000\nOrder total: 10000');
  expect(text).toContain('Payment summary\nTotal: 10000\nAccount payments: 2500\nStill owed: 7500');
  expect(text.match(/^then · (Order placed|Charge|Account payment)/gm)).toHaveLength(3);
  // The closing "then" is the start of the next step, which proves that the charge, already sent,
  // has no line about waiting.
  expect(text).toContain('  Sold on account\n  10000\n  Customer account after this: Due 10000\nthen');
  // Anchored at the end: the payment is the last step, and 10,000 - 2500 leaves 7500 after it.
  expect(text).toMatch(
    / {2}2500\n {2}Customer account after this: Due 7500\n {2}Saved on this device · waiting to sync$/,
  );
});

it('shows a coupon as a step, and takes it off the totals once', async () => {
  const { timeline, totalsBreakdown } = await storyOf(
    await by('cash', 10_000, { coupon_discount_cents: 1000, coupon_code: 'COOP10' }),
  );
  expect(timeline).toContainEqual(
    expect.objectContaining({ title: 'Coupon', detail: 'Code COOP10', amountCents: 1000 }),
  );
  // The sale's total of 10,000 already has the coupon taken off, so the subtotal is built back up
  // to 11,000. Taking the coupon off the stored total again would give 9000.
  expect(totalsBreakdown.map(({ key, cents }) => `${key} ${cents}`)).toEqual([
    'subtotal 11000',
    'coupon 1000',
    'total 10000',
  ]);
});

it('states tax in whole francs, as the receipt does', async () => {
  const id = await by('cash');
  const db = await getLocalDb();
  // The sale lies in both tables under one id, so both get the same figures.
  for (const table of ['sales', 'transactions'])
    await db.runAsync(`UPDATE ${table} SET subtotal_cents = 8475, tax_cents = 1525 WHERE id = ?`, [id]);
  const { totalsBreakdown } = await buildOrderTimelineContextLocal(storeId, id, 'XOF', { readOnly: true });
  // 84.75 and 15.25 become 85 and 15 francs, still in hundredths here, and the rounded parts add
  // up to the total of 100.
  expect(totalsBreakdown.map(({ cents }) => cents)).toEqual([8500, 1500, 10_000]);
});

it('tells each return, with who made it', async () => {
  const { timeline } = await storyOf(await road(() => by('cash'), undo(1), undo(1))());
  const step = { actorName: 'Ama', amountCents: 5000, detail: 'Who: Ama. Approved with their own PIN.' };
  // The array must match in length too, so two returns of 5000 have to give exactly two steps, not
  // one of 10,000.
  expect(timeline.filter(({ kind }) => kind === 'undo_sale')).toMatchObject([step, step]);
});

it('says of a sale that was taken along that it was delivered when it was sold, also after a refund', async () => {
  const toWalkIn = { customer_id: walkInId, isWalkIn: true, fulfillment_status: 'delivered' };
  const { timeline, detail } = await storyOf(await road(() => by('cash', 10_000, toWalkIn), undo(1))());
  // One step is expected, at the time of the sale: the refund must neither add a second delivery
  // nor move the first.
  expect(timeline.filter(({ kind }) => kind === 'fulfillment')).toMatchObject([
    { at: detail.createdAt, detail: 'Delivered' },
  ]);
});

it('counts a sale that is still unsent', async () => {
  // Nothing has been synced yet, and the whole sale counts as one, however many rows it wrote.
  expect((await storyOf(await by('cash'))).syncPendingCount).toBe(1);
});

it('tells no sale of another outlet', async () => {
  // The sale exists, but under another store id it is refused like an unknown one instead of
  // giving an empty story.
  await expect(buildOrderTimelineContextLocal('elsewhere', await by('cash'), 'GHS')).rejects.toThrow('Sale not found');
});
