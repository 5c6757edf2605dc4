/*
 * Tests that a delivery entered days after it came is in the stock exactly once, even if a count
 * has already found the goods. Each case moves a fake clock, makes its counts through the server,
 * then enters and receives a delivery of 12 on the sixth day. The result is one text that holds
 * whether the server asked about earlier counts and what the floor has at the end.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { balanceAt, moveStock } from '../../books/stock/stock';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, floorId } = TINY;
const productId = TINY.products[0].id;
const DAY_MS = 86_400_000;
const CAME = Date.parse('2027-03-10T12:00:00Z');

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  // Only Date is faked, so real timers keep running for the server and its requests.
  vi.useFakeTimers({ toFake: ['Date'], now: CAME });
  server = await startTestServer();
  await onDay(0);
});
afterEach(async () => {
  await server.stop();
  vi.useRealTimers();
});

const onFloor = () => balanceAt(server.store, storeId, productId, floorId);

/**
 * The clock is set before the sign-in, and owner is replaced, so later calls use a session made on
 * that day.
 */
async function onDay(day: number) {
  vi.setSystemTime(CAME + day * DAY_MS);
  owner = await signIn(server, TINY.owner, { storeId });
}

/**
 * Sends the difference, not the figure found: with 24 on the books and 36 found, the change is 12.
 */
async function count(found: number) {
  const before = onFloor();
  const counted = { adjustment_type: 'recount', quantity_change: found - before, count_base_quantity: before };
  await owner.post('/inventory/adjust', { ...counted, product_id: productId, location_id: floorId });
}

/** Twelve came on the first day. Whoever enters them sees them in the store, and says yes if asked. */
async function enterLate(): Promise<string> {
  await onDay(5);
  const supplier_id = randomUUID();
  const supplier = { id: supplier_id, merchant_id: TINY.merchantId, name: 'Densu', address: 'Tema', is_active: true };
  server.store.change({}, (write) => write.put('suppliers', supplier));
  const { id } = await owner.post('/warehouse/consignments', {
    ...{
      supplier_id,
      reference_number: 'WB-1',
      destination_location_id: floorId,
      expected_delivery_date: '2027-03-10',
    },
    items: [{ product_id: productId, uom_id: TINY.pieceId, quantity_ordered: 12 }],
  });
  const { counted_since } = await owner.post(`/warehouse/consignments/${id}/receive`, { may_ask: true });
  // Being asked means nothing was received yet. The second call names the product as already in
  // stock, so receiving must not add it again.
  if (counted_since) await owner.post(`/warehouse/consignments/${id}/receive`, { in_stock: [productId] });
  return `${counted_since ? 'asked' : 'unasked'}, ${onFloor()}`;
}

// When asked, the stock stays at the last count; when unasked, the 12 are added, as in 22 + 12 =
// 34.
it.each<[string, [day: number, found: number][], string]>([
  ['counted that day, before the truck', [[0, 22]], 'unasked, 34'],
  ['counted with the rest', [[1, 36]], 'asked, 36'],
  ['counted as many as were missing', [[1, 24]], 'asked, 24'],
  // biome-ignore format: one case a line
  ['counted before the truck, and the next day', [[0, 24], [1, 36]], 'asked, 36'],
  // biome-ignore format: one case a line
  ['counted twice, with a loss between', [[1, 36], [2, 30]], 'asked, 30'],
])('a delivery that is entered late is in the stock once: %s', async (_, counts, expected) => {
  for (const [day, found] of counts) {
    await onDay(day);
    await count(found);
  }
  expect(await enterLate()).toBe(expected);
});

it('a sale that came late to the count of that day doesn’t pass for goods that it found', async () => {
  // The sale is dated an hour before this count but booked after it. The count of 23 has to stand,
  // so the delivery brings it to 23 + 12 = 35.
  await count(23);
  const at = new Date(CAME - 3_600_000).toISOString();
  const sale = {
    id: randomUUID(),
    storeId,
    productId,
    locationId: floorId,
    change: -1,
    type: 'sale',
    at,
    queuedAt: at,
  };
  server.store.change({}, (write) => moveStock(write, server.store, sale));
  expect(await enterLate()).toBe('unasked, 35');
});
