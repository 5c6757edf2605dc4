/*
 * Runs orders booked for later delivery through their hand-over during a customer visit, on rows
 * that each test inserts. The first test books an order, makes it a day old and tries the
 * hand-over three times: with too few goods, then unpaid, then paid. The second block uses two
 * other routes that are given no visit, and expects the visit held in the cart store to be
 * recorded on the sale. Stock is compared before and after, so goods taken twice or from the wrong
 * place show up.
 */
import { describe, expect, it } from 'vitest';
import type { TicketViewer } from '@/lib/orders/tickets/types';
import { markOrderDelivered } from '@/services/orders/stages';
import { applyTicketCommand } from '@/services/orders/tickets';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { cocoaFor, readBalance, readCocoaStock, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { insertRow, readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../server/testing';
import {
  fulfillTicketFromFieldBag,
  getVisitCommercialBreakdown,
  getVisitMetrics,
  listCustomerOpenTickets,
  loadStopHubCustomerBrief,
} from '.';

const { storeId, cashier, customerId, products } = TINY;
withOpenTill();

const viewer: TicketViewer = {
  userId: cashier.id,
  jobRole: 'agent',
  canFulfil: true,
  canTakePayment: true,
  deviceWritable: true,
  online: true,
};
const VAN = 'van';
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
/**
 * Gives undefined when the van has no row, so a missing balance can't pass for a count of 0.
 */
const readVan = async () => (await readRow('inventory_balances', `location_id = '${VAN}'`))?.quantity_base;

it('hands a booked order over from the van once it is paid, and takes the goods once', async () => {
  const place = { id: VAN, store_id: storeId, location_type: 'agent_bag', assigned_user_id: cashier.id };
  await insertRow('inventory_locations', { ...place, code: VAN, name: 'Van' });
  const stock = { product_id: products[0].id, store_id: storeId, location_id: VAN };
  await insertRow('inventory_balances', { ...stock, quantity_base: 10 });
  // Both are read before the sale and must be the same at the end: the goods come out of the van,
  // not off the floor, and the debt is paid.
  const [floor, owed] = [await readCocoaStock(), await readBalance()];

  const saleId = await sell(cocoaFor(4000, 'cod', 4000, LATER));
  expect(await listCustomerOpenTickets(storeId, customerId)).toMatchObject([{ id: saleId, total_cents: 4000 }]);
  // Next day the rep comes back.
  const today = new Date().toISOString();
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  // Puts the order before the `sinceIso` used further down, so the 4000 in `moneyCents` comes from
  // today's payment and not from the day of the order.
  await readRows(`UPDATE sales SET placed_at = '${yesterday}' RETURNING id`);
  const rep = { store_id: storeId, customer_id: customerId, agent_user_id: cashier.id };
  await insertRow('agent_visits', { id: 'visit', ...rep, status: 'active', started_at: today });
  const handOver = () => fulfillTicketFromFieldBag({ saleId, storeId, visitId: 'visit', bagLocationId: VAN, viewer });
  // Nobody is asked for money before the goods are there.
  await readRows("UPDATE inventory_balances SET quantity_base = 1 WHERE location_id = 'van' RETURNING product_id");
  // The order needs 2 units and the van holds 1. The order is unpaid as well, yet the answer is
  // about the shortage, which pins the order of the two checks.
  expect(await handOver()).toMatchObject({
    isShort: true,
    message: expect.stringContaining('in Van Inventory: Cocoa'),
  });
  await readRows("UPDATE inventory_balances SET quantity_base = 10 WHERE location_id = 'van' RETURNING product_id");
  expect(await handOver()).toMatchObject({ ok: false, codOverride: { allowed: false, owedCents: 4000 } });
  // Read after two refusals. It must still be 10, because a refused hand-over takes nothing.
  const taken = await readVan();
  expect(await getVisitCommercialBreakdown('visit')).toMatchObject({ fulfilledCount: 0 });
  const activeVisit = { visitId: 'visit', customerId, startedAt: today, bagLocationId: VAN, ownerUserId: cashier.id };
  // The settling call below gets no visit id. The visit is put in the cart store first, and the
  // payment is later expected to carry `visit_id` 'visit'.
  useCartStore.setState({ activeVisit });
  await settleOutstandingSalePayment({ saleId, storeId, recordedBy: cashier.id });
  expect(await handOver()).toEqual({ ok: true });

  expect([taken, await readVan(), await readCocoaStock(), await readBalance()]).toEqual([10, 8, floor, owed]);
  // `sinceIso` is the very moment the visit started. The lower bound is inclusive, so the visit
  // counts.
  const figures = await getVisitMetrics({ storeId, currentUserId: cashier.id, sinceIso: today });
  expect(figures).toMatchObject({ moneyCents: 4000, productiveCount: 1, bookedCents: 0 });
  expect(await readSale(saleId)).toMatchObject({ fulfillment_status: 'delivered', fulfillment_visit_id: 'visit' });
  expect(await listCustomerOpenTickets(storeId, customerId)).toEqual([]);
  // The payment is stored as a negative amount, -4000, while the metrics above report the same
  // money as a positive 4000.
  expect(await loadStopHubCustomerBrief(storeId, customerId)).toMatchObject({
    orders: [{ id: saleId, moneyLabel: 'Paid', itemCount: 1 }],
    payments: [{ amount_cents: -4000, visit_id: 'visit' }],
  });
});

describe('an order that is handed over from "Orders" to the customer who is being visited', () => {
  // The goods are confirmed before the ticket is completed, each by a command of its own.
  const byTicket = async (ticketId: string) => {
    await applyTicketCommand({ ticketId, storeId, viewer, command: { type: 'confirm_goods' } });
    await applyTicketCommand({ ticketId, storeId, viewer, command: { type: 'complete' } });
  };
  const atOnce = (saleId: string) => markOrderDelivered({ saleId, storeId, actorId: cashier.id, isPos: true });

  // The order is for 2 units. From 10 the van goes to 8 and the floor stays as it is. With 1 in
  // the van the order isn't split: the van keeps its 1 and the floor gives both, hence -2.
  it.each([
    ['by its ticket', byTicket, 10, { van: 8, floor: 0 }],
    ['at once', atOnce, 10, { van: 8, floor: 0 }],
    ['at once, with too little in the van', atOnce, 1, { van: 1, floor: -2 }],
  ])('belongs to the visit, and leaves the van if that holds it: %s', async (_, handOver, inVan, left) => {
    const place = { id: VAN, store_id: storeId, location_type: 'agent_bag', assigned_user_id: cashier.id };
    await insertRow('inventory_locations', { ...place, code: VAN, name: 'Van' });
    const stock = { product_id: products[0].id, store_id: storeId, location_id: VAN };
    await insertRow('inventory_balances', { ...stock, quantity_base: inVan });
    const saleId = await sell(cocoaFor(4000, 'cash', 4000, LATER));
    // Read after the sale, so the difference shows what the hand-over took and nothing that the
    // booking did.
    const before = Number(await readCocoaStock());
    const visit = { visitId: 'visit', customerId, startedAt: new Date().toISOString(), ownerUserId: cashier.id };
    // Set after the sale, so the order is booked outside the visit and is tied to it by the
    // hand-over.
    useCartStore.setState({ activeVisit: { ...visit, bagLocationId: VAN } });
    await handOver(saleId);
    expect({ van: await readVan(), floor: Number(await readCocoaStock()) - before }).toEqual(left);
    expect(await readSale(saleId)).toMatchObject({ fulfillment_status: 'delivered', fulfillment_visit_id: 'visit' });
    // This test inserts no `agent_visits` row. The breakdown counts sales by their
    // `fulfillment_visit_id`, so it works without one.
    expect(await getVisitCommercialBreakdown('visit')).toMatchObject({ fulfilledCount: 1 });
  });
});
