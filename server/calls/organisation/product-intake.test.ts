/*
 * Runs the publish route against a freshly started server for each test, with the owner signed in.
 * The tests send variations of one valid product, then look into the server's store as well as at
 * the answer, so that a refusal also has to leave no product behind.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, catalogId, storeId, pieceId, boxId, products } = TINY;
const at = `/merchants/${merchantId}/product-intake`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

const level = (uom_id: string, factor: number, sell_price_cents: number) => ({
  uom_id,
  name: uom_id === boxId ? 'Box' : 'Piece',
  factor,
  sell_price_cents,
});
/**
 * Valid as it stands, so each case changes just the field it is about. Levels run from the box to
 * the piece, and the last has factor 1. The stock of 12 is counted in pieces.
 */
const kettle = {
  request_id: 'once',
  catalog_id: catalogId,
  store_id: storeId,
  name: 'Kettle',
  levels: [level(boxId, 6, 54_000), level(pieceId, 1, 9000)],
  stock_quantity: 12,
};
const publish = (client: TestClient, changes: object = {}) => client.post(`${at}/publish`, { ...kettle, ...changes });
const named = (name: string) => server.store.all('products').filter((product) => product.name === name);

it('makes a product once for a request, also when it comes twice at the same time', async () => {
  // allSettled, because one of the two is meant to fail and Promise.all would reject at once.
  // Sorting the statuses leaves open which of them wins.
  const answers = await Promise.allSettled([publish(owner), publish(owner)]);
  const [product] = named('Kettle');
  expect(named('Kettle')).toHaveLength(1);
  expect(answers.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  // A later repeat names the product that the first request made, so a client whose answer got
  // lost can still find it.
  await expect(publish(owner)).rejects.toMatchObject({
    status: 409,
    body: { code: 'INTAKE_ALREADY_IMPORTED', product_id: product?.id },
  });
  const balances = server.store.having('inventory_balances', 'product_id', product?.id);
  // Exactly one balance of 12: stock received twice would show as 24 or as a second row.
  expect(balances.map(({ quantity_base }) => quantity_base)).toEqual([12]);
});

it('refuses who may not import, and stock from who may not count it', async () => {
  const cashier = await signIn(server, TINY.cashier, { storeId });
  await expect(publish(cashier)).rejects.toMatchObject({ status: 403, body: { permission: 'products:import' } });
  // Gives the cashier the import right alone, so the next refusal can only come from the opening
  // stock.
  server.store.change({}, (write) =>
    write.put('store_members', { id: TINY.cashier.memberId, pack_rights: ['products:import'] }),
  );
  await expect(publish(cashier)).rejects.toMatchObject({ status: 403, body: { permission: 'inventory:adjust' } });
  expect(named('Kettle')).toEqual([]);
  // Without opening stock the right to adjust it isn't asked for.
  await publish(cashier, { stock_quantity: 0 });
  expect(named('Kettle')).toHaveLength(1);
});

// Each case breaks one rule and expects its status: 409 for a code in use, 404 for an unknown
// catalog, 400 for input that can't be accepted. The first changes case and adds spaces to show
// that neither hides a duplicate.
it.each([
  ['a code of another product, however it is written', { sku: ` ${products[0].sku.toLowerCase()} ` }, 409],
  ['a catalog that isn’t there', { catalog_id: 'other' }, 404],
  ['the same unit twice', { levels: [level(pieceId, 6, 500), level(pieceId, 1, 100)] }, 400],
  ['no price', { levels: [level(pieceId, 1, 0)] }, 400],
  ['a place that isn’t there', { location: 'Attic' }, 400],
  ['less than nothing in stock', { stock_quantity: -1 }, 400],
])('refuses %s', async (_, changes, status) => {
  await expect(publish(owner, changes)).rejects.toMatchObject({ status });
  expect(named('Kettle')).toEqual([]);
});

it('gives free codes to products that come without, and refuses the shelf of another outlet', async () => {
  const kiosk = openSecondOutlet(server.store);
  server.store.change({}, (write) =>
    write.put('product_categories', { id: 'theirs', store_id: kiosk.id, name: 'Top' }),
  );
  await expect(publish(owner, { shelf_label_id: 'theirs' })).rejects.toMatchObject({ status: 400 });
  const made = [];
  // Sent one after another, each with its own request_id, as a repeated one would be refused.
  // Three products with two codes each make six different values.
  for (const request_id of ['a', 'b', 'c']) made.push((await publish(owner, { request_id })).product);
  expect(new Set(made.flatMap(({ sku, barcode }) => [sku, barcode])).size).toBe(6);
});
