/*
 * Runs the price book routes against a started test server, as a client would call them. Every
 * test gets a new server, a signed-in owner and one book, hotels, bound to the catalog. Helpers
 * read a product's grid row and save a single change, so the tests can pass the tokens from one
 * answer into the next call. Where a route isn't the subject, rows are written straight into the
 * server's store.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, merchantId, catalogId, pieceId, products } = TINY;
const [cocoa, sugar] = products;
const at = `/stores/${storeId}/price-books`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
  await owner.post(at, { id: 'hotels', name: 'Hotels', catalog_id: catalogId });
});
afterEach(() => server.stop());

const rowOf = async (product: { id: string }) =>
  (await owner.get(`${at}/hotels/grid?product_ids=${product.id}`)).rows[0];
/**
 * Defaults to cocoa by the piece; whatever a test passes is spread last and so can replace these.
 */
const save = async (change: object) => {
  const changes = [{ product_id: cocoa.id, uom_id: pieceId, ...change }];
  return (await owner.put(`${at}/hotels/grid`, { changes })).results[0];
};
/**
 * Goes past the routes, as if the public price had been changed elsewhere.
 */
const putPublicPrice = (price_cents: number) =>
  server.store.change({}, (write) => write.put('products', { id: cocoa.id, price_cents }));

// Traces one token through five saves. The repeat of 4000 carries an outdated token but asks for
// what already stands, so it is told saved; 3600 with that token is a conflict and brings the
// current one.
it('prices a unit once when the answer was lost, and never over somebody else’s price', async () => {
  const { snapshot_token: expected_token, book_price_cents } = await rowOf(cocoa);
  expect(book_price_cents).toBeNull();
  expect(await save({ sell_price_cents: 4000, expected_token })).toMatchObject({ status: 'saved' });
  expect(await save({ sell_price_cents: 4000, expected_token })).toMatchObject({ status: 'saved' });
  const late = await save({ sell_price_cents: 3600, expected_token });
  expect(late).toMatchObject({ status: 'conflict', current_cents: 4000 });
  expect(await save({ sell_price_cents: null, expected_token: late.snapshot_token })).toMatchObject({
    status: 'saved',
    current_cents: null,
  });
  // Taking the price away changed the token too, so the one that allowed it can't be used to set a
  // price afterwards.
  expect(await save({ sell_price_cents: 3600, expected_token: late.snapshot_token })).toMatchObject({
    status: 'conflict',
  });
  // Setting, repeating and clearing all worked on one row for this book, product and unit.
  expect(server.store.all('price_book_sell_options')).toHaveLength(1);
});

// The book's own token still fits here, as no book price was set; the public token alone causes
// the conflict.
it('takes no price that was worked out from an older public one', async () => {
  const { snapshot_token: expected_token, public_snapshot_token: expected_public_token } = await rowOf(cocoa);
  putPublicPrice(5000);
  const change = { sell_price_cents: 4140, expected_token, expected_public_token };
  expect(await save(change)).toMatchObject({ status: 'conflict' });
  // A conflict must leave nothing behind, so the book price is still null beside the new public
  // 5000.
  expect(await rowOf(cocoa)).toMatchObject({ book_price_cents: null, public_price_cents: 5000 });
});

// In order: a fraction of a cent, no price at all, an unknown product, and a good price. The last
// is saved although three before it failed.
it('fails a wrong price alone', async () => {
  const change = { product_id: cocoa.id, uom_id: pieceId };
  const changes = [
    { ...change, sell_price_cents: 1.5 },
    change,
    { product_id: 'other', uom_id: pieceId, sell_price_cents: 1 },
    { ...change, product_id: sugar.id, sell_price_cents: 2000 },
  ];
  const { results } = await owner.put(`${at}/hotels/grid`, { changes });
  expect(results.map(({ status }: { status: string }) => status)).toEqual(['error', 'error', 'error', 'saved']);
});

// The partner has no book of its own; the book is in use through the partner's link to the outlet,
// which must block removal just the same.
it('keeps a book while partners buy by it, and takes it off every outlet with the last', async () => {
  await owner.put(`/merchants/${merchantId}/outlets/${storeId}/assets`, { price_book_ids: ['hotels'] });
  const partner = { id: 'inn', merchant_id: merchantId, name: 'The Inn', is_active: true };
  server.store.change({}, (write) => {
    write.put('partners', { ...partner, price_book_id: null });
    write.put('partner_outlets', { id: 'here', partner_id: 'inn', store_id: storeId, price_book_id: 'hotels' });
  });
  const remove = () => owner.delete(`${at}/hotels`);
  await expect(remove()).rejects.toMatchObject({ status: 409, body: { code: 'BOOK_IN_USE' } });
  // Writing the link again with a null book frees hotels, because the partner itself names none.
  server.store.change({}, (write) =>
    write.put('partner_outlets', { id: 'here', store_id: storeId, price_book_id: null }),
  );
  await remove();
  // A second removal must succeed quietly, as the answer to the first may have been lost.
  await remove();
  expect(await owner.get(`/merchants/${merchantId}/outlets/${storeId}/assets`)).toMatchObject({ price_book_ids: [] });
});

it('asks for the right to change prices, and for more to make a book', async () => {
  // The same member gets each role in turn, so nothing but the role can explain the different
  // answers.
  const as = async (role: string) => {
    server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role }));
    return signIn(server, TINY.cashier, { storeId });
  };
  const cashier = await as('cashier');
  await expect(cashier.get(at)).rejects.toMatchObject({ status: 403 });
  await expect(cashier.put(`${at}/hotels/grid`, { changes: [] })).rejects.toMatchObject({ status: 403 });
  const manager = await as('manager');
  // Sending is_active alone must keep the name, which the expected answer confirms.
  expect(await manager.patch(`${at}/hotels`, { is_active: false })).toMatchObject({ name: 'Hotels', is_active: false });
  await expect(manager.post(at, { name: 'Schools', catalog_id: catalogId })).rejects.toMatchObject({ status: 403 });
  await expect(manager.delete(`${at}/hotels`)).rejects.toMatchObject({ status: 403 });
});

// The book from the setup makes the notice needed, and its catalog keeps it out of the review
// list.
it('tells the tills when an organisation has been told how its books count now', async () => {
  server.store.change({}, (write) => write.put('merchants', { id: merchantId, metadata: { theme: 'dark' } }));
  const move = `/stores/${storeId}/price-books-move`;
  expect(await owner.get(move)).toMatchObject({ needs_attention: true, books_needing_catalog_review: [] });
  // Taken before the dismissal, so the first change after it is the one that the dismissal made.
  const { head } = server.store;
  expect(await owner.post(`${move}/dismiss`)).toMatchObject({ needs_attention: false, complete: true });
  const [change] = server.store.changesAfter(head, storeId, 10);
  // The theme must survive beside the new entry, which shows that metadata is merged and not
  // replaced.
  expect(change).toMatchObject({
    table: 'merchants',
    row: { metadata: { theme: 'dark', price_books_migration: { dismissed_at: expect.any(String) } } },
  });
});
