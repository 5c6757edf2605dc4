/*
 * Checks how an order comes out when fewer goods are supplied than were ordered. Each test books
 * an on-account sale of one line, records a supply decision on it, and then settles the order. The
 * steps of a test share one store change and read the sale anew each time, because each step
 * builds on the rows that the one before has written. The expectations read the sale and its lines
 * after that change.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { packingIdForLine } from '../../../src/lib/ids/stable-ids';
import { roundBaseQuantity } from '../../../src/lib/quantities/base';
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

/** An order of one line, and the same line in other quantities. */
function orderOf(cents: number, factor = 1) {
  // Taken from the server of the running test, so this may be called only once beforeEach has
  // started it.
  const { store } = server;
  const [id, lineId] = [randomUUID(), randomUUID()];
  const sale = () => store.get('sales', id) ?? {};
  // Price and quantity are in the selected unit, and only base_quantity is converted. With a
  // factor of 1/24, 28 packets are 28/24 of a carton, which has to be rounded.
  const line = (quantity: number) => ({
    id: lineId,
    product_id: TINY.products[0].id,
    quantity,
    selected_quantity: quantity,
    base_quantity: roundBaseQuantity(quantity * factor),
    conversion_factor: factor,
    unit_price_cents: cents,
    subtotal_cents: cents * quantity,
    tax_cents: 0,
  });
  const header = (quantity: number) => ({
    id,
    store_id: TINY.storeId,
    customer_id: TINY.customerId,
    total_cents: cents * quantity,
    payment_method: 'on_account',
    payment_status: 'pending',
    metadata: { fulfillment_status: 'placed' },
    created_at: store.now().toISOString(),
  });
  return { store, id, lineId, sale, line, header };
}

it('tells packets of a carton that come short as whole packets', () => {
  const { store, id, lineId, sale, line, header } = orderOf(50_000, 1 / 24);
  store.change({}, (write) => {
    recordSale(write, store, { header: header(28), lines: [line(28)], movements: [], idempotencyKey: null });
    const supply = [{ itemId: lineId, fulfilledSelectedQuantity: 26, shortReason: null }];
    recordSupply(write, store, sale(), quoteSupply(store, sale(), supply), 'key');
    settleOrder(write, store, id);
  });
  expect(linesOfOrder(store, sale())).toMatchObject([
    { fulfilled_selected_quantity: 26, unavailable_selected_quantity: 2 },
  ]);
  // Two packets are missing at 50,000 each, so the amount follows the selected unit and not the
  // carton.
  expect(sale()).toMatchObject({ short_supply_goods_cents: 100_000 });
});

it('charges what was packed before an edit, also where somebody had said that goods were missing', () => {
  const { store, id, lineId, sale, line: tins, header } = orderOf(4500);
  store.change({}, (write) => {
    recordSale(write, store, { header: header(3), lines: [tins(3)], movements: [], idempotencyKey: null });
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
    // Three packed is more than the two left by the edit, so settling raises the line to three
    // before it quotes the decision again.
    settleOrder(write, store, id);
  });
  // Three tins at 4,500 make 13,500, and the decision to supply one no longer takes anything off.
  expect(sale()).toMatchObject({ total_cents: 13_500, short_supply_goods_cents: 0 });
  expect(linesOfOrder(store, sale())).toMatchObject([{ base_quantity: 3, fulfilled_selected_quantity: 3 }]);
});
