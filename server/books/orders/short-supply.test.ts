import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { packingIdForLine } from '../../../src/lib/ids/stable-ids';
import { startTestServer, type TestServer, TINY } from '../../testing';
import { recordSale } from '../money/sales';
import { moveStock } from '../stock/stock';
import { changeLines } from './edit';
import { linesOfOrder } from './goods';
import { settleOrder } from './settle-order';
import { quoteSupply, recordSupply } from './short-supply';

let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.stop());

it('charges what was packed before an edit, also where somebody had said that goods were missing', () => {
  const { store } = server;
  const [id, lineId] = [randomUUID(), randomUUID()];
  const sale = () => store.get('sales', id) ?? {};
  const tins = (quantity: number) => ({
    id: lineId,
    product_id: TINY.products[0].id,
    quantity,
    selected_quantity: quantity,
    base_quantity: quantity,
    conversion_factor: 1,
    unit_price_cents: 4500,
    subtotal_cents: 4500 * quantity,
    tax_cents: 0,
  });
  const header = {
    id,
    store_id: TINY.storeId,
    customer_id: TINY.customerId,
    total_cents: 13_500,
    payment_method: 'on_account',
    payment_status: 'pending',
    metadata: { fulfillment_status: 'placed' },
    created_at: store.now().toISOString(),
  };
  store.change({}, (write) => {
    recordSale(write, store, { header, lines: [tins(3)], movements: [], idempotencyKey: null });
    changeLines(write, store, sale(), [tins(2)]);
    recordSupply(
      write,
      store,
      sale(),
      quoteSupply(store, sale(), [{ itemId: lineId, fulfilledSelectedQuantity: 1, shortReason: null }]),
      'key',
    );
    // Another till packed all three, by the order as it knew it.
    moveStock(write, store, {
      id: packingIdForLine(id, lineId),
      storeId: TINY.storeId,
      productId: TINY.products[0].id,
      change: -3,
      type: 'sale',
      reference: { type: 'sale', id },
    });
    settleOrder(write, store, id);
  });
  expect(sale()).toMatchObject({ total_cents: 13_500, short_supply_goods_cents: 0 });
  expect(linesOfOrder(store, sale())).toMatchObject([{ base_quantity: 3, fulfilled_selected_quantity: 3 }]);
});
