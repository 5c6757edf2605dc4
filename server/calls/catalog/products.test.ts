/*
 * Runs the product, unit, stock and supplier calls against a test server that is started afresh
 * for each test, mostly through a signed-in owner. Two tables of requests check that a cashier
 * gets 403 where the owner succeeds, and that bad or foreign input ends in 400, 403 or 404. The
 * last test puts a price book's tier straight into the store and checks that replacing the
 * catalog's tiers leaves it as it was.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, merchantId, pieceId } = TINY;
const productId = TINY.products[0].id;
const TIER = { uom_id: pieceId, min_quantity: 10, unit_price_cents: 4000, channel: 'both' };

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
  // Both rows exist but belong to another merchant, so the 404s below come from ownership and not
  // from a missing row.
  server.store.change({}, (write) => {
    write.put('products', { id: 'foreign', merchant_id: 'other', name: 'Not ours' });
    write.put('inventory_locations', { id: 'foreign', merchant_id: 'other', location_type: 'warehouse' });
  });
});
afterEach(() => server.stop());

const adjustment = { product_id: productId, adjustment_type: 'restock', quantity_change: 1 };

it.each([
  ['delete', `/products/${productId}`, {}],
  ['post', `/products/${productId}/uom-stack`, { stack: [] }],
  ['put', `/products/${productId}/price-tiers`, { tiers: [] }],
  ['post', '/units', { name: 'Crate', abbreviation: 'cr' }],
  ['post', '/inventory/adjust', adjustment],
  ['post', `/stores/${storeId}/seed-products`, {}],
  ['post', `/merchants/${merchantId}/suppliers`, { name: 'Mills' }],
] as const)('lets the owner %s %s, and no cashier', async (method, path, body) => {
  // The cashier tries first, while the owner's call hasn't changed anything yet.
  const cashier = await signIn(server, TINY.cashier, { storeId });
  await expect(cashier[method](path, body)).rejects.toMatchObject({ status: 403 });
  await owner[method](path, body);
});

// A foreign product or location answers 404, as if it didn't exist; a foreign merchant in the path
// answers 403.
it.each([
  [404, 'get', '/products/foreign', {}],
  [404, 'put', '/products/foreign/price-tiers', { tiers: [] }],
  [404, 'post', '/inventory/adjust', { ...adjustment, location_id: 'foreign' }],
  [403, 'post', '/merchants/other/suppliers', { name: 'Mills' }],
  [400, 'post', '/inventory/adjust', { ...adjustment, quantity_change: 'many' }],
  [400, 'post', `/products/${productId}/uom-stack`, {}],
  [400, 'post', `/products/${productId}/uom-stack`, { stack: [{ uom_id: TINY.boxId, conversion_factor: 0 }] }],
  [400, 'put', `/products/${productId}/price-tiers`, { tiers: [{ ...TIER, unit_price_cents: -1 }] }],
] as const)('answers %i to %s %s %j', async (status, method, path, body) => {
  await expect(owner[method](path, body)).rejects.toMatchObject({ status });
});

it("leaves a price book's tier alone when the catalog's are replaced, even by its id", async () => {
  const ofBook = { ...TIER, id: 'of-book', product_id: productId, price_book_id: 'book' };
  server.store.change({}, (write) => write.put('product_price_tiers', ofBook));
  // It borrows the id of the book's tier and differs in price, 1 instead of 4000, so an overwrite
  // would show.
  const tiers = [{ ...TIER, id: 'of-book', unit_price_cents: 1 }];
  expect(await owner.put(`/products/${productId}/price-tiers`, { tiers })).toMatchObject([{ unit_price_cents: 1 }]);
  expect(server.store.get('product_price_tiers', 'of-book')).toMatchObject(ofBook);
});
