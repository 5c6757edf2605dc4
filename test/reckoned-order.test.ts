import { expect, it } from 'vitest';
import type { CartLine } from '@/lib/cart/records';
import { itemsTotalCents, toTransactionItem } from '@/lib/checkout/transaction-items';
import { newId } from '@/lib/ids';
import { aggregateLineItemsByProduct, buildLineItemRows } from '@/lib/orders/report/product-sales';
import { buildCustomerStatement } from '@/lib/receivables/statement';
import { sumCents } from '@/lib/sales/cents';
import type { UndoOptionId } from '@/lib/sales/undo/sale';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { packOrders } from '@/services/orders/packing';
import { orderReportsService } from '@/services/orders/report';
import { markOrderDelivered } from '@/services/orders/stages';
import { buildOrderTimelineContextLocal } from '@/services/orders/timeline';
import { listCustomerDebtLines } from '@/services/receivables';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { cocoaFor, readBalance, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../server/testing';
import { openTill } from './tills';

/*
 * One order of a partner's member, worked out by hand. Sugar costs members 17.00, cocoa everybody 45.00. Two tins of
 * cocoa were agreed at 40.00, and a coupon took 25.00 off 250.00.
 *
 *                                       cocoa       sugar      less 10 %
 *   ordered                            2 x 40.00  10 x 17.00    225.00
 *   edited up                          4 x 45.00  12 x 17.00    345.60
 *   edited down                        2 x 45.00   5 x 17.00    157.50
 *   one sugar was missing, taken off   2 x 45.00   4 x 17.00    142.20
 *   one cocoa comes back               1 x 45.00   4 x 17.00    101.70
 */
const { storeId, merchantId, customerId, owner, pieceId, products } = TINY;
const [cocoa, sugar] = products;
const server = withOpenTill();

it('comes to the same for both tills, the server, the timeline and the statement', { timeout: 120_000 }, async () => {
  const id = 'inn';
  server().store.change({}, (write) => {
    const here = { id, store_id: storeId, merchant_id: merchantId, is_active: true };
    write.put('price_books', { ...here, name: 'Inns' });
    write.put('price_book_sell_options', {
      ...here,
      price_book_id: id,
      product_id: sugar.id,
      uom_id: pieceId,
      sell_price_cents: 1700,
    });
    write.put('outlet_price_books', { ...here, price_book_id: id });
    write.put('partners', { ...here, name: 'The Inn', price_book_id: id });
    write.put('partner_members', { ...here, partner_id: id, customer_id: customerId });
    write.put('partner_outlets', { ...here, partner_id: id });
    write.put('store_settings', {
      ...here,
      id: storeId,
      default_credit_limit_cents: 40_000,
      block_business_credit_limit: true,
    });
  });
  const [desk, packer] = [await openTill(server(), 'desk'), await openTill(server(), 'packer')];
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  const agreed = { price_source: 'agreed', prior_unit_price_cents: 4500, agreed_approver_user_id: owner.id };
  let saleId = '';

  async function expectEverywhere(cents: number) {
    for (const at of [desk, packer, desk, packer]) await at(() => runSyncCycle('manual'));
    expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(cents);
    for (const at of [desk, packer]) {
      await at(async () => {
        const { moneySummary, reconciliation } = await buildOrderTimelineContextLocal(storeId, saleId, 'GHS', {
          readOnly: true,
        });
        const { sources } = await loadCustomerHistory({ storeId, customerId });
        const { lines } = await listCustomerDebtLines(storeId, customerId);
        expect({
          balance: await readBalance(),
          debts: lines.map((line) => line.remainingCents),
          timeline: [moneySummary.presentation.owedCents, reconciliation],
          statement: buildCustomerStatement(sources, { currency: 'GHS' }).closingCents,
        }).toEqual({ balance: cents, debts: [cents], timeline: [cents, null], statement: cents });
      });
    }
  }

  const editTo = (cocoas: number, sugars: number) =>
    desk(async () => {
      const { items } = await loadRepBookingEditContext(storeId, saleId);
      const edited = items.map((item) => ({ id: item.id, quantity: item.product_id === cocoa.id ? cocoas : sugars }));
      await saveRepBookingEdit({ storeId, orderId: saleId, items: edited, customerConfirmed: true });
    });

  const undo = (option: UndoOptionId) =>
    desk(async () => {
      const approval = { userId: owner.id, role: 'owner', label: 'Ama' } as const;
      const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { ...approval, name: 'Ama' } });
      if (!sale) throw new Error('no sale');
      const lineId = sale.lines.find(({ name }) => name === 'Cocoa')?.id ?? '';
      const picks = [{ lineId, quantity: 1, condition: 'sellable' as const, staffPlaceId: null }];
      await postUndoSale(storeId, {
        undoId: newId(),
        sale,
        answers: { option, picks, reasonCode: 'wrong_item' },
        approval,
      });
    });

  await desk(async () => {
    const cartItems = [
      { product_id: cocoa.id, product_name: 'Cocoa', quantity: 2, unit_price_cents: 4000, ...agreed },
      { product_id: sugar.id, product_name: 'Sugar', quantity: 10, unit_price_cents: 1700, price_source: 'price_book' },
    ];
    const coupon = { coupon_code: 'INN', coupon_discount_cents: 2500, partner_id: id, price_book_id: id };
    saleId = await sell(cocoaFor(22_500, 'on_account', 22_500, { ...later, ...coupon, cartItems }));
  });
  await expectEverywhere(22_500);
  await editTo(4, 12);
  await expectEverywhere(34_560);
  await expect(editTo(8, 12)).rejects.toThrow('over the credit limit');
  await editTo(2, 5);
  await expectEverywhere(15_750);

  await packer(async () => {
    const { orders } = await orderReportsService.getSnapshot({ storeId, unbounded: true, deliveriesOnly: true });
    const lines = (orders[0]?.items ?? []).map((item) => ({
      itemId: item.id,
      fulfilledSelectedQuantity: item.productId === sugar.id ? 4 : 2,
    }));
    const supply = new Map([[saleId, lines]]);
    await packOrders({ storeId, actorId: TINY.cashier.id, online: true, orders, day: new Date(), supply });
  });
  await expectEverywhere(15_750);
  await undo('refund_unsupplied');
  await expectEverywhere(14_220);
  await packer(() => markOrderDelivered({ storeId, saleId, actorId: TINY.cashier.id, isPos: true }));
  await expectEverywhere(14_220);
  await undo('return_some');
  await expectEverywhere(10_170);
});

it('comes to whole francs for weighed goods, at the till and when it is edited', async () => {
  server().store.change({}, (write) => write.put('stores', { id: storeId, currency_code: 'XOF' }));
  const desk = await openTill(server(), 'desk');
  const weighed = { name: 'Cocoa', product_id: cocoa.id, price_cents: 75_000, is_fractional: true };
  const itemOf = (quantity: number) =>
    toTransactionItem({ ...weighed, quantity } as CartLine, { components: [], taxEnabled: false }, null, 'XOF');
  const totalOf = (saleId: string) => server().store.get('sales', saleId)?.total_cents;
  await desk(async () => {
    const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
    const cartItems = [itemOf(1.25)];
    const saleId = await sell(cocoaFor(itemsTotalCents(cartItems), 'on_account', undefined, { ...later, cartItems }));
    await runSyncCycle('manual');
    expect(totalOf(saleId)).toBe(93_800);

    const { items } = await loadRepBookingEditContext(storeId, saleId);
    const edited = items.map(({ id }) => ({ id, quantity: 0.35 }));
    await saveRepBookingEdit({ storeId, orderId: saleId, items: edited, customerConfirmed: true });
    expect(totalOf(saleId)).toBe(26_300);
  });
});

it('gives back whole francs for weighed goods, and takes as many off what was sold', async () => {
  server().store.change({}, (write) => write.put('stores', { id: storeId, currency_code: 'XOF' }));
  const desk = await openTill(server(), 'desk');
  await desk(async () => {
    const line = { product_id: cocoa.id, product_name: 'Cocoa', quantity: 1.25, unit_price_cents: 75_000 };
    const saleId = await sell({ ...cocoaFor(93_800, 'cash', 93_800, { cartItems: [line] }), currency: 'XOF' });
    const approval = { userId: owner.id, role: 'owner', label: 'Ama' } as const;
    for (const quantity of [0.35, 0.35]) {
      const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { ...approval, name: 'Ama' } });
      if (!sale) throw new Error('no sale');
      const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity, condition: 'sellable' as const, staffPlaceId: null }];
      const answers = { option: 'return_some' as const, picks, reasonCode: 'wrong_item' };
      await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
    }
    const { orders } = await orderReportsService.getSnapshot({ storeId, unbounded: true });
    const [kept] = aggregateLineItemsByProduct(buildLineItemRows(orders, 'XOF'));
    expect([sumCents(orders, (order) => order.totalCents), kept?.salesCents]).toEqual([41_300, 41_300]);
  });
});
