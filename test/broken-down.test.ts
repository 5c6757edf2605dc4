/*
 * Cocoa is sold in units that are a fraction or a multiple of what the stock is counted in, and is
 * then returned, edited or packed short through the same services that the screens use. Sync
 * cycles carry the steps between the till and a test server. What counts is the end: a price, a
 * stock or the server's books must come out exact, however the quantities were rounded on the way.
 */
import { expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { shortPickOrder } from '@/services/orders/packing';
import { orderReportsService } from '@/services/orders/report';
import { changeOrderStage } from '@/services/orders/stages';
import { cocoaFor, expectServerToAgree, readCocoaStock, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../server/testing';

// Goods that are kept by the carton and sold by the packet: four places can't hold 1/24 of a carton.

const { storeId, cashier, products } = TINY;
/**
 * One packet is 1 / 24 = 0.041666… of a carton, which no finite decimal holds.
 */
const PACKETS = 24;
const PRICE = 5_000;
const server = withOpenTill();

/**
 * Gives the id of a cash sale that is paid in full: 24 packets come to 24 × 5,000 = 120,000 cents.
 */
async function sellPackets(quantity: number, metadata = {}): Promise<string> {
  const unit = { uom_id: 'packet', conversion_factor: 1 / PACKETS };
  const stack = { id: 'packet', product_id: products[0].id, ...unit, is_fractional: false };
  server().store.change({}, (write) => write.put('product_uom_stacks', stack));
  // The packet was written on the server alone, so the till has to fetch it before it sells by it.
  await runSyncCycle('manual');
  const line = { product_id: products[0].id, product_name: 'Cocoa', ...unit, unit_price_cents: PRICE };
  const cartItems = [{ ...line, quantity }];
  // What the caller passes is spread last, and so wins over the cart made here.
  return sell(cocoaFor(quantity * PRICE, 'cash', quantity * PRICE, { cartItems, ...metadata }));
}

it('takes back the packets of a carton one by one, to the last', async () => {
  const saleId = await sellPackets(PACKETS);
  const actor = { role: 'manager', userId: cashier.id, name: 'Kofi' } as const;
  for (let packet = 0; packet < PACKETS; packet += 1) {
    // Loaded anew for each packet, as the lines must show what earlier rounds took back.
    const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
    if (!sale) throw new Error('no sale');
    const pick = { quantity: 1, condition: 'sellable', staffPlaceId: null } as const;
    await postUndoSale(storeId, {
      undoId: newId(),
      sale: { ...sale, connectivity: 'online' },
      answers: {
        option: 'return_some',
        picks: sale.lines.map((line) => ({ lineId: line.id, ...pick })),
        refundMethod: 'cash',
        reasonCode: 'wrong_item',
      },
      approval: { userId: cashier.id, role: 'manager', label: 'Manager' },
    });
  }
  // Compared after the last packet, when 24 rounded returns have had the chance to add up to an
  // error.
  await expectServerToAgree(server());
});

it('leaves the price of an edited order as it is when it is packed', async () => {
  // The floor's stock no longer ends at a whole carton: what leaves it for ten packets is rounded the other way.
  await sellPackets(1);
  const orderId = await sellPackets(PACKETS, { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' });
  await runSyncCycle('manual');
  const { items } = await loadRepBookingEditContext(storeId, orderId);
  // From 24 packets down to 10, so the price to keep is 10 × 5,000 = 50,000 cents.
  const edited = items.map(({ id }) => ({ id, quantity: 10 }));
  await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  await changeOrderStage({ saleId: orderId, storeId, actorId: cashier.id, isPos: true, stage: 'packed' });
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ total_cents: 10 * PRICE, fulfillment_status: 'packed' });
});

// 17 / 24 is 0.7083…, typed as 0.71, and 0.71 × 24 is 17.04: more than the 17 pieces that are left
// once 7 were sold. It has to be packed as 17 for the stock to end at 0.
it('packs 17 of the 24 pieces in a carton, when 0.71 of it were typed', async () => {
  const [{ id: product_id }] = products;
  await sell(cocoaFor(7000, 'cash', 7000, { cartItems: [{ product_id, quantity: 7, unit_price_cents: 1000 }] }));
  const carton = { product_id, quantity: 1, base_quantity: 24, conversion_factor: 24, unit_price_cents: 4800 };
  const later = { fulfillmentMode: 'deliver_later', cartItems: [carton] };
  const saleId = await sell(cocoaFor(4800, 'cod', 4800, later));
  await runSyncCycle('manual');
  const order = (await orderReportsService.getSnapshot({ storeId })).orders.find(({ id }) => id === saleId);
  if (!order) throw new Error('no order');
  const lines = order.items.map(({ id }) => ({ itemId: id, fulfilledSelectedQuantity: 0.71 }));
  await shortPickOrder(order, lines, true);
  await changeOrderStage({ saleId, storeId, isPos: true, stage: 'packed' });
  expect(await readCocoaStock()).toBe(0);
  await expectServerToAgree(server());
});
