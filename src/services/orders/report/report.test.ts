/*
 * Puts sales, returns, voids, short orders, payments and deliveries through the real services on
 * the local database, then checks what the order report makes of them. The usual path is to sell,
 * change the sale, and call read(); the rows then go to loadSalesMoney, whose ledgers and covers
 * feed the totals, so tickets and money are held to the same figures. Some tests also sync through
 * expectServerToAgree and expect the same figures on both sides of it. Amounts handed to the
 * services are cents.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { filterReportRows, searchTextOf } from '@/lib/orders/report/filters';
import { aggregateLineItemsByProduct, buildLineItemRows } from '@/lib/orders/report/product-sales';
import { standingCentsOf } from '@/lib/orders/report/row';
import { buildDeliveryReceiptData } from '@/lib/receipts/delivery-receipt';
import {
  salesOutstandingSummary,
  salesReceivedHeaderCents,
  salesReconcileTickets,
  salesTicketOwedByBuyerCents,
} from '@/lib/sales/cover';
import { receiptLayoutOf } from '@/services/printing/receipts/layout';
import { withLinkedPaymentMoney } from '@/services/receivables/linked-money';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { cocoaFor, expectServerToAgree, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { confirmDeliveryDate, saveDeliveryFee, saveDeliverySettlement } from '../delivery';
import { commitShortPick } from '../short-pick';
import { type OrderReportQuery, orderReportsService } from '.';

/**
 * withOpenTill gives a function, not a server: the tests call server() at the moment they need it.
 */
const server = withOpenTill();
const { storeId } = TINY;
/**
 * The query is spread last, so a test names only the filters it is about, and could even replace
 * the store.
 */
const read = (query: Partial<OrderReportQuery> = {}) => orderReportsService.getSnapshot({ storeId, ...query });
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

// The three tickets have different amounts, so each total points to one of them: 1000 paid, 3000
// on account, 500 voided.
it('explains every ticket: paid, on account and voided', async () => {
  await sell(cocoaFor(1000, 'cash', 2000));
  await sell(cocoaFor(3000, 'on_account'));
  await voidTransaction(await sell(cocoaFor(500, 'cash')));
  const { orders } = await read();
  // The newest sale comes first, so the labels stand in the reverse order of the sales above.
  expect(orders.map((order) => order.moneyStatusLabel)).toEqual(['Voided', 'On account', 'Paid']);
  const { ledgers, covers } = await loadSalesMoney(storeId, orders);
  expect(salesReconcileTickets(orders, ledgers, covers)).toMatchObject({
    receivedCents: 1000,
    outstandingCents: 3000,
    cancelledCents: 500,
    needsReviewTicketCount: 0,
  });
  // Naming sales by id doesn't lift the cashier filter: with another cashier, even the ids just
  // listed give nothing.
  expect((await read({ cashierId: 'somebody else', includeSaleIds: orders.map(({ id }) => id) })).orders).toEqual([]);
});

// The sale is two pieces for 10000. One comes back, so 5000 is returned, 5000 is still owed and
// one piece counts as sold.
it('takes returned goods off what an unpaid sale still owes, and off what was sold', async () => {
  const saleId = await sell(cocoaFor(10_000, 'on_account'));
  const actor = { role: 'manager', userId: TINY.cashier.id, name: 'Ama' } as const;
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable' as const, staffPlaceId: null }];
  const answers = { option: 'return_some', picks, reasonCode: 'wrong_item', refundMethod: 'cash' } as const;
  await postUndoSale(storeId, { undoId: newId(), sale, answers, approval: { ...actor, label: 'Ama' } });

  // The first round changes nothing and checks this device alone; the second syncs first. A figure
  // that the sync alters fails in the second round only.
  for (const step of [async () => {}, () => expectServerToAgree(server())]) {
    await step();
    const { orders } = await read();
    const { ledgers, covers } = await loadSalesMoney(storeId, orders);
    // The return is a ticket of its own and, being newer, stands first. It owes nothing itself;
    // what it takes off shows on the sale, 10000 - 5000 = 5000.
    expect(orders.map((order) => salesTicketOwedByBuyerCents(order, ledgers, covers))).toEqual([0, 5000]);
    expect(salesReconcileTickets(orders, ledgers, covers)).toMatchObject({
      returnedCents: 5000,
      receivedCents: 0,
      needsReviewTicketCount: 0,
    });
    // Product sales are net of returns: the lines of both tickets fold into one product row.
    expect(aggregateLineItemsByProduct(buildLineItemRows(orders))).toMatchObject([{ quantity: 1, salesCents: 5000 }]);
  }
});

// The same line is counted twice, once as the till wrote it and once with the unit named. Both
// must land in one row, 2 + 2 = 4 pieces; grouping by the raw unit would split it in two.
it('a product that was sold by the piece has one unit, whether or not the till named it', async () => {
  await sell(cocoaFor(10_000, 'cash'));
  const [line, ...others] = buildLineItemRows((await read()).orders);
  if (!line) throw new Error('no line');
  const piece = { ...line, selectedUomAbbreviation: 'pc' };
  expect(aggregateLineItemsByProduct([line, piece, ...others])).toMatchObject([{ uomLabel: 'pc', qtyLabel: '4' }]);
});

// Of two pieces ordered for 10000 only one is supplied. The ticket keeps its 10000, 5000 of it is
// booked as not supplied, and the buyer is asked for the other 5000.
it('asks and counts only what a short order brought', async () => {
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  const saleId = await sell(cocoaFor(10_000, 'cod', 10_000, later));
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  // The quantity is what the order gets, not what is missing.
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  // Reads everything afresh at each call, since the test compares the money before the payment,
  // after it and after the sync.
  const money = async () => {
    const orders = await withLinkedPaymentMoney((await read()).orders, { includePaid: true });
    const { ledgers, covers } = await loadSalesMoney(storeId, orders);
    return [orders[0]?.moneyStatusLabel, salesReconcileTickets(orders, ledgers, covers)];
  };
  const short = { ticketCents: 10_000, notSuppliedCents: 5000, needsReviewTicketCount: 0 };
  expect(await money()).toMatchObject(['Unpaid', { ...short, outstandingCents: 5000, receivedCents: 0 }]);
  // No amount is given, so this collects what is still due. It must come to 5000, not to the 10000
  // on the ticket.
  await settleOutstandingSalePayment({ saleId, storeId, recordedBy: TINY.cashier.id });
  for (const step of [async () => {}, () => expectServerToAgree(server())]) {
    await step();
    expect(await money()).toMatchObject(['Paid', { ...short, outstandingCents: 0, receivedCents: 5000 }]);
  }
});

// 2200 is paid on the sale of 5000, and then all its goods come back. That sale needs no money
// now, so the 2200 goes to the other sale and leaves 3000 - 2200 = 800 outstanding.
it('adds up to the list when money for returned goods pays another sale', async () => {
  await sell(cocoaFor(3000, 'on_account'));
  const saleId = await sell(cocoaFor(5000, 'on_account'));
  await settleOutstandingSalePayment({
    saleId,
    storeId,
    allocationLines: [{ saleId, amountCents: 2200 }],
    amountCents: 2200,
  });
  const actor = { role: 'manager', userId: TINY.owner.id, name: 'Ama' } as const;
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  // No refund method is named here, unlike in the return of a single piece above, and the money
  // isn't paid out: it stays with the buyer's account.
  const answers = { option: 'return_everything', picks: [], reasonCode: 'wrong_item' } as const;
  await postUndoSale(storeId, { undoId: newId(), sale, answers, approval: { ...actor, role: 'owner', label: 'Ama' } });

  // The return was made by the owner, yet the cashier's list holds it beside the two sales.
  // Without it the sums below wouldn't come out.
  const { orders } = await read({ cashierId: TINY.cashier.id });
  expect(orders).toHaveLength(3);
  const { ledgers, covers, dueById, walkInIds } = await loadSalesMoney(storeId, orders);
  const { outstandingCents } = salesOutstandingSummary(orders, ledgers, covers, dueById, walkInIds);
  // Received and outstanding, 2200 + 800, must equal the 3000 that the rows of the list add up to
  // in the next check.
  expect([salesReceivedHeaderCents(orders, ledgers), outstandingCents]).toEqual([2200, 800]);
  expect(orders.reduce((sum, order) => sum + standingCentsOf(order), 0)).toBe(3000);
});

it('keeps an old open order behind many newer sales, and says when a list is cut', async () => {
  // Makes 900 sales with the same moment: s1 is packed, s2 cancelled and the rest need no
  // delivery. As they all tie on placed_at, the time alone can't put them in order or tell where a
  // page ends.
  await run(`WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 900)
    INSERT INTO sales (id, store_id, fulfillment_status, placed_at)
    SELECT 's' || n, '${storeId}', CASE n WHEN 1 THEN 'packed' WHEN 2 THEN 'cancelled' ELSE 'not_required' END, '2020-01-01T10:00:00.000Z' FROM numbers`);
  const idsOf = async (query: Partial<OrderReportQuery>) =>
    (await read({ unbounded: true, ...query })).orders.map(({ id }) => id);
  // The row limit must count after the status filter. If the newest five were taken first and
  // filtered then, s1 could be lost among the 900.
  expect(await idsOf({ statuses: ['packed'], maxRows: 5 })).toEqual(['s1']);
  expect(await idsOf({ statuses: ['cancelled'], maxRows: 5 })).toEqual(['s2']);
  await sell(cocoaFor(1000, 'cash', 1000, { customer_id: null }));
  // Neither the cancelled order nor the sale just made at the till counts as a delivery.
  expect(await idsOf({ deliveriesOnly: true })).toEqual(['s1']);
  // 900 inserted sales and one from the till. The set counts distinct ids, so a row that came
  // twice can't hide one that is missing.
  expect(new Set(await idsOf({})).size).toBe(901);
  // 899 is below the 901 there are, so the snapshot has to say that rows were left out.
  expect(await read({ unbounded: true, maxRows: 899 })).toMatchObject({ isCutByRows: true });
  await run("UPDATE sales SET buyer_payment_status = CASE id WHEN 's1' THEN 'unpaid' ELSE 'paid' END");
  expect(await idsOf({ unpaidOnly: true, maxRows: 5 })).toEqual(['s1']);
  // Without unbounded, the same old sales don't come back even for their own year. The date in
  // cutAt is what tells this empty list from a year without sales.
  const year = await read({ startDate: new Date('2020-01-01'), endDate: new Date('2020-12-31') });
  expect(year).toMatchObject({ orders: [], cutAt: expect.any(Date) });
});

// The fee of 150 is kept beside the total: total_cents stays 1000 on the device and on the server.
it('brings the day and the fee of a till sale to the server, and leaves its total alone', async () => {
  const id = await sell(cocoaFor(1000, 'cod', 1000, { fulfillmentMode: 'deliver_later' }));
  // Sets the stage directly, so that the confirmed day below has a packed order to send out.
  await run("UPDATE sales SET fulfillment_status = 'packed'");
  await saveDeliveryFee(id, 150);
  await saveDeliverySettlement(id, 'store_collect', { markCollected: true });
  // Saving the settlement again without the mark must not take back that the fee was collected.
  await saveDeliverySettlement(id, 'store_collect');
  // Months count from 0, so this is 5 March 2030. Agreeing the day also moves the order from
  // packed to shipped, as expected below.
  await confirmDeliveryDate(id, new Date(2030, 2, 5));
  await expectServerToAgree(server());
  const agreed = {
    total_cents: 1000,
    shipping_cents: 150,
    delivery_payment_status: 'collected',
    fulfillment_status: 'shipped',
  };
  expect(server().store.get('sales', id)).toMatchObject(agreed);
  expect(await readSale(id)).toMatchObject(agreed);
  expect((await read()).orders).toMatchObject([{ deliveryDateLocked: true, displayStatusKey: 'out_for_delivery' }]);
  await expect(confirmDeliveryDate('unknown', new Date())).rejects.toThrow('Sale not found');
});

// The goods cost 9000 and the fee is 500, so the slip first asks for 9500, printed as 95.00. Once
// the fee is collected it shows 5.00 paid and 90.00 still due.
it('the slip that goes with an order names its packs and the buyer, and asks for the fee with the money', async () => {
  const id = await sell(cocoaFor(9000, 'cod'));
  // Turns the only line into cartons of 12 with one not supplied, straight in the table, since
  // only the wording of the slip matters here.
  await run(
    "UPDATE sale_items SET selected_uom_name = 'carton', conversion_factor = 12, unavailable_selected_quantity = 1",
  );
  const print = async () => {
    const [order] = (await read()).orders;
    if (!order) throw new Error('no order');
    const slip = (await receiptLayoutOf(buildDeliveryReceiptData(order, null))).format('58mm').plainText;
    // The layout pads its columns with spaces. Runs of them become one, so the patterns don't
    // depend on the paper's width.
    return slip.replace(/ +/g, ' ');
  };
  await saveDeliveryFee(id, 500);
  await saveDeliverySettlement(id, 'store_collect');
  const slip = await print();
  expect(slip).toMatch(/\n carton \(12 base units\)\n.*\n Not supplied: 1\n/);
  expect(slip).toMatch(/PAY STORE: GH₵95.00\n.*Paid: GH₵0.00\nStill due: GH₵95.00\n/s);
  expect(slip).not.toContain('Walk-in');
  await saveDeliverySettlement(id, 'store_collect', { markCollected: true });
  expect(await print()).toMatch(/PAY STORE: GH₵90.00\n.*Paid: GH₵5.00\nStill due: GH₵90.00\n/s);
});

it('finds a sale by the whole barcode or SKU of what was sold, and not by its digits', async () => {
  await sell(cocoaFor(1000, 'cash', 2000));
  const rows = (await read()).orders.map((row) => ({ ...row, searchText: searchTextOf(row, 'Africa/Accra') }));
  const { barcode } = TINY.products[0];
  // Origin and statuses are left open, so the count depends on the search text alone.
  const find = (search: string) => filterReportRows(rows, { origin: 'all', statuses: [] }, [], search).length;
  // A leading zero more is the same barcode to some scanners and still matches; a barcode without
  // its last digit doesn't.
  expect([barcode, `0${barcode}`, barcode.slice(0, -1)].map(find)).toEqual([1, 1, 0]);
  // Case, outer spaces and the dash don't matter, but a SKU cut short at either end finds nothing.
  expect(['COCOA-400', ' cocoa-400 ', 'COCOA400', 'COCOA-40', 'OCOA-400'].map(find)).toEqual([1, 1, 1, 0, 0]);
  const findAs = (productSku: string, search: string) => {
    const sold = { productSku, productName: 'Akebono Brake pad' };
    // The row's own search text is replaced, so a hit has to come from the fields of its items.
    const coded = rows.map((row) => ({
      ...row,
      searchText: '',
      items: row.items.map((item) => ({ ...item, ...sold })),
    }));
    return filterReportRows(coded, { origin: 'all', statuses: [] }, [], search).length;
  };
  // Of a receipt's number or a phone's, people type the end.
  expect(['1204', '1204 (Koyo)'].map((sku) => findAs(sku, '1204'))).toEqual([0, 0]);
  // The longer number is found by itself, although the SKU goes on with a name in brackets.
  expect(findAs('1873018 (Scania)', '1873018')).toBe(1);
  const numbers = ['04465-02221', '0446502221', '04465'];
  // The dash may be left out, but the first half of a part number isn't enough.
  expect(numbers.map((typed) => findAs('04465-02221 Akebono', typed))).toEqual([1, 1, 0]);
});
