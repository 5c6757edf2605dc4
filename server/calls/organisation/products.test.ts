/*
 * Exercises the product, catalog, price and reset routes through signed-in clients against a
 * server started for each test. Many tests first write rows straight into the store to reach a
 * state quickly, then call the routes and check both the answers and the stored rows. Three themes
 * return: a request repeated after a lost answer does no harm, a stale token doesn't overwrite
 * newer data, and a manager's rights end at their own outlet.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { outletUnitOf, unitsOf } from '../../books/catalog/products';
import type { StoreRow } from '../../data/rows';
import { signIn, type TestClient } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, catalogId, storeId, pieceId, boxId, products } = TINY;
/**
 * The names depend on the order of the products in TINY.
 */
const [cocoa, sugar, soap] = products;
const at = `/merchants/${merchantId}`;

let server: TestServer;
let owner: TestClient;
let kiosk: StoreRow;
// Each test starts its own server, so changed roles and fixed ids such as "piece" or "van" don't
// carry over to the next one.
beforeEach(async () => {
  server = await startTestServer();
  kiosk = openSecondOutlet(server.store);
  owner = await signIn(server, TINY.owner, { storeId });
  // Gives cocoa a stored row for its base unit, sold in fractions from 0.25. The unit rules test
  // starts from that minimum, and the tests that count units include this row.
  server.store.change({}, (write) =>
    write.put('product_uom_stacks', {
      id: 'piece',
      product_id: cocoa.id,
      uom_id: pieceId,
      conversion_factor: 1,
      sell_price_cents: cocoa.price,
      is_fractional: true,
      min_sell_quantity: 0.25,
    }),
  );
});
afterEach(() => server.stop());

/**
 * Reads the rows themselves and not an answer of the server, so a listing that is merely switched
 * off doesn't count.
 */
const listedAt = (outletId: string) =>
  server.store
    .ofOutlet('store_products', outletId)
    .filter((row) => row.is_active)
    .map((row) => row.product_id);

it('offers a new product only to outlets that list one by one', async () => {
  const offered = async () => (await owner.get(`${at}/catalogs`))[0].choosing_stores.map(({ id }: StoreRow) => id);
  expect(await offered()).toEqual([storeId, kiosk.id]);
  // An outlet on "auto_all" doesn't choose product by product, so it drops out of the choice.
  server.store.change({}, (write) => write.put('stores', { id: kiosk.id, catalog_listing_mode: 'auto_all' }));
  expect(await offered()).toEqual([storeId]);
});

describe('prices', () => {
  const path = `${at}/catalog/price-update`;
  // The tests pick rows by position: cocoa comes first, sugar second.
  const rowsOf = async () => (await owner.get(`${path}?product_ids=${cocoa.id},${sugar.id}`)).rows;
  const save = async (rows: object[]) => (await owner.put(path, { rows })).results;

  it('are saved once when the answer was lost, and never over somebody else’s', async () => {
    const [row] = await rowsOf();
    const change = { product_id: cocoa.id, uom_id: pieceId, expected_token: row.snapshot_token };
    expect(await save([{ ...change, sell_price_cents: 4950, buy_cost_cents: 4000 }])).toMatchObject([
      { status: 'saved', current_cents: 4950 },
    ]);
    // The token dates from before the first save, but the price asked for is the one that stands,
    // so this counts as saved. The cost is left out here and must stay at 4000.
    expect(await save([{ ...change, sell_price_cents: 4950 }])).toMatchObject([{ status: 'saved' }]);
    // Same old token, but now a price other than the stored 4950: that would overwrite a newer
    // value, so it is refused and the current price is reported.
    expect(await save([{ ...change, sell_price_cents: 5445 }])).toMatchObject([
      { status: 'conflict', current_cents: 4950 },
    ]);
    expect(server.store.get('products', cocoa.id)).toMatchObject({ price_cents: 4950, cost_cents: 4000 });
  });

  it('fail one by one, also of a base unit without a row of its own', async () => {
    const [, row] = await rowsOf();
    expect(row).toMatchObject({ product_id: sugar.id, sell_price_cents: sugar.price, is_default_sell: true });
    const good = { product_id: sugar.id, uom_id: pieceId, expected_token: row.snapshot_token, sell_price_cents: 2000 };
    // An unknown product and a negative price come before the good row, to show that neither of
    // them stops it. The results are expected in the order of the rows sent.
    const results = await save([{ ...good, product_id: 'other' }, { ...good, sell_price_cents: -1 }, good]);
    expect(results.map((result: { status: string }) => result.status)).toEqual(['error', 'error', 'saved']);
    expect(server.store.get('products', sugar.id)?.price_cents).toBe(2000);
  });

  it('of an outlet’s own are given up by who may change them there, as often as it is asked', async () => {
    const key = { store_id: kiosk.id, product_id: cocoa.id, uom_id: pieceId };
    server.store.change({}, (write) => {
      // The kiosk gets a price of its own and a till switch of its own. Only the price may go when
      // it follows the common prices again.
      write.put('store_product_sell_options', { ...key, sell_price_cents: 4600, is_active: true, pos_enabled: false });
      write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' });
    });
    const follow = (by: TestClient) => by.post(`${at}/catalog/follow-prices`, { units: [key] });
    const kept = () => outletUnitOf(server.store, kiosk.id, cocoa.id, pieceId);
    // The manager works at the shop, so the kiosk's price isn't theirs to give up. The message has
    // to name the outlet that stands in the way, and the price must still be 4600 afterwards.
    await expect(follow(await signIn(server, TINY.cashier, { storeId }))).rejects.toThrow(kiosk.name);
    expect(kept()?.sell_price_cents).toBe(4600);
    await follow(owner);
    // The second call finds no price left to give up and must succeed all the same.
    await follow(owner);
    expect(kept()).toMatchObject({ sell_price_cents: null, pos_enabled: false });
  });

  it('of buying one unit are those of the others, whichever page they are typed on', async () => {
    // A box holds 12 pieces, so its cost has to stay 12 times that of a piece.
    const unit = { product_id: cocoa.id, uom_id: boxId, conversion_factor: 12, buy_cost_cents: 12 * cocoa.cost };
    server.store.change({}, (write) => write.put('product_uom_stacks', { id: randomUUID(), ...unit }));
    // The order is the product itself, then the piece, then the box.
    const costs = () =>
      [server.store.get('products', cocoa.id)?.cost_cents].concat(
        unitsOf(server.store, cocoa.id).map(({ buy_cost_cents }) => buy_cost_cents),
      );
    // Typed on the box: 48,000 / 12 = 4000 for the piece and for the product.
    await save([{ product_id: cocoa.id, uom_id: boxId, buy_cost_cents: 48_000 }]);
    expect(costs()).toEqual([4000, 4000, 48_000]);
    // Typed on the product: 4100 for the piece, and 4100 × 12 = 49,200 for the box.
    await owner.put(`/products/${cocoa.id}`, { cost_cents: 4100 });
    expect(costs()).toEqual([4100, 4100, 49_200]);
  });
});

it('makes a unit whole only together with its standard minimum, and only when asked', async () => {
  const path = `${at}/catalogs/${catalogId}/unit-rules`;
  const [rule] = (await owner.get(`${path}?product_ids=${cocoa.id}`)).rows;
  expect(rule).toMatchObject({ product_name: cocoa.name, uom_name: 'Piece', is_base: true, min_sell_quantity: 0.25 });
  const change = { product_id: cocoa.id, uom_id: pieceId, expected_token: rule.snapshot_token, is_fractional: false };
  const save = async (more = {}) => (await owner.patch(path, { changes: [{ ...change, ...more }] })).results;
  // A whole unit can't keep a minimum of 0.25, and the request didn't ask to change that minimum,
  // so it is refused.
  expect(await save()).toMatchObject([{ status: 'conflict', code: 'LIMIT_CONFLICT' }]);
  // The token still holds, because the refused request wrote nothing. The minimum goes from 0.25
  // to 1 along with the change.
  expect(await save({ normalize_standard_limits: true })).toMatchObject([{ status: 'updated' }]);
  // The token is old by now, but the unit already is as asked, so the answer is "unchanged" and
  // not a conflict.
  expect(await save({ normalize_standard_limits: true })).toMatchObject([{ status: 'unchanged' }]);
  expect(server.store.get('product_uom_stacks', 'piece')).toMatchObject({ is_fractional: false, min_sell_quantity: 1 });
});

it('reads no more than 500 units at once, and says so as the application expects', async () => {
  // 500 packs and the piece from the setup make 501 units, one more than may be read.
  server.store.change({}, (write) => {
    for (let index = 0; index < 500; index++)
      write.put('product_uom_stacks', { id: `pack-${index}`, product_id: cocoa.id, uom_id: `unit-${index}` });
  });
  const read = owner.get(`${at}/catalogs/${catalogId}/unit-rules?product_ids=${cocoa.id}`);
  await expect(read).rejects.toMatchObject({ status: 400, body: { code: 'ROW_CAP_EXCEEDED' } });
});

it('lets a manager list products at their own outlet only', async () => {
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  const manager = await signIn(server, TINY.cashier, { storeId });
  const list = (store_id: string) =>
    manager.put(`${at}/products/${cocoa.id}/listings`, { listings: [{ store_id, is_active: true }] });
  await list(storeId);
  await expect(list(kiosk.id)).rejects.toMatchObject({ status: 403 });
  // Reading is refused at the other outlet too, not just writing.
  for (const path of ['assets', 'catalog-listings', 'product-resets']) {
    await expect(manager.get(`${at}/outlets/${kiosk.id}/${path}`)).rejects.toMatchObject({ status: 403 });
  }
});

it('tells a manager the money of a catalog that only another outlet sells from', async () => {
  // The kiosk and soap go to a catalog of their own with another currency, while the manager stays
  // at the shop.
  server.store.change({}, (write) => {
    write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' });
    write.put('stores', { id: kiosk.id, catalog_id: 'abidjan', currency_code: 'XOF' });
    write.put('products', { id: soap.id, catalog_id: 'abidjan' });
  });
  const manager = await signIn(server, TINY.cashier, { storeId });
  const { products: listed } = await manager.get(`${at}/catalog`);
  const moneyOf = (id: string) => listed.find((product: StoreRow) => product.id === id)?.currency_code;
  // Cocoa remains in the shop's catalog and keeps its currency. Soap must show the kiosk's,
  // although this manager has no rights there.
  expect([cocoa, soap].map(({ id }) => moneyOf(id))).toEqual(['GHS', 'XOF']);
  expect((await manager.get(`${at}/products/${soap.id}`)).product.currency_code).toBe('XOF');
});

it('lists a product at an outlet with a price of its own, which is the base unit’s there', async () => {
  const listings = [{ store_id: kiosk.id, is_active: true, price_cents: 4700 }];
  const saved = await owner.put(`${at}/products/${cocoa.id}/listings`, { listings });
  expect(saved.listings).toMatchObject([{ store_id: kiosk.id, is_active: true, price_cents: 4700 }]);
  // The price lands on the kiosk's row for the piece, the base unit, and not on the listing.
  expect(server.store.get('store_product_sell_options', `${kiosk.id}:${cocoa.id}:${pieceId}`)).toMatchObject({
    sell_price_cents: 4700,
  });
  // The common price stays 4500. Only the kiosk's effective price becomes 4700, and the shop still
  // sells at 4500.
  const [found] = (await owner.get(`${at}/catalog?search=COCOA-400`)).products;
  expect(found).toMatchObject({
    base_price_cents: 4500,
    stock_quantity: 24,
    listings: [
      { store_id: storeId, is_listed: true, effective_price_cents: 4500 },
      { store_id: kiosk.id, is_listed: true, effective_price_cents: 4700 },
    ],
  });
});

it('adds packs once, and not to units that have changed since', async () => {
  const path = `${at}/products/${cocoa.id}`;
  // Read once and used again below on purpose: adding the box changes the product's token, so
  // later calls with this one are stale.
  const { packaging_token: token } = await owner.get(path);
  const setUp = (size: number, expected_token = token, more = {}) =>
    owner.post(`${path}/packaging`, { expected_token, units: [{ uom_id: boxId, conversion_factor: size, ...more }] });
  await expect(setUp(12, 'old')).rejects.toMatchObject({ body: { code: 'PACKAGING_STALE' } });
  expect(await setUp(12)).toEqual({ added_count: 1 });
  // The token no longer fits, but the box is there with the same size and price. The answer is the
  // same as the first time, and no second row is added.
  expect(await setUp(12)).toEqual({ added_count: 1 });
  // Of the same size, but at the price that a colleague gave it.
  for (const other of [setUp(24), setUp(12, token, { sell_price_cents: 50_000 })])
    await expect(other).rejects.toMatchObject({ body: { code: 'PACKAGING_STALE' } });
  // The piece from the setup and one box, in spite of the repeated call.
  expect((await owner.get(path)).units).toHaveLength(2);

  server.store.change({}, (write) => write.put('global_units', { id: 'kg', name: 'Kilogram', type: 'weight' }));
  // A fresh token is needed, since the one from the start dates from before the box was added.
  const { packaging_token: expected_token } = await owner.get(path);
  // Nothing says whether the unit is fractional: that follows from the type "weight" of the
  // kilogram.
  await owner.post(`${path}/packaging`, { expected_token, units: [{ uom_id: 'kg', conversion_factor: 0.4 }] });
  expect((await owner.get(path)).units.at(-1)).toMatchObject({ uom_id: 'kg', is_fractional: true });
});

it('deletes a product by its name alone, with its stock and its listings', async () => {
  const remove = (confirm_name: string) => owner.delete(`${at}/products/${soap.id}`, { confirm_name });
  // The typed name has to match the product's exactly, unlike the outlet name for a reset, where
  // case and spacing don't matter.
  await expect(remove('soap')).rejects.toMatchObject({ body: { code: 'CONFIRM_NAME_MISMATCH' } });
  await remove(soap.name);
  // Deleting once more is answered like the first time, for a caller who never saw the first
  // answer.
  await remove(soap.name);
  expect(listedAt(storeId)).not.toContain(soap.id);
  // The balance row stays, with its quantity brought to zero.
  expect(server.store.ofProduct('inventory_balances', soap.id)).toMatchObject([{ quantity_base: 0 }]);
});

it('keeps a product of the shop from a manager of the kiosk alone', async () => {
  // Moves the cashier to the kiosk as its manager, so that the shop is now somebody else's outlet.
  server.store.change({}, (write) =>
    write.put('store_members', { id: TINY.cashier.memberId, role: 'manager', store_id: kiosk.id }),
  );
  const manager = await signIn(server, TINY.cashier, { storeId: kiosk.id });
  const remove = () => manager.delete(`${at}/products/${soap.id}`, { confirm_name: soap.name });
  // The shop still lists soap, so deleting it would take something from an outlet where this
  // manager has no say.
  await expect(remove()).rejects.toMatchObject({ status: 403 });
  expect(listedAt(storeId)).toContain(soap.id);
  // Off the shop's list it still has stock there.
  const list = (listing: object) =>
    owner.put(`${at}/products/${soap.id}/listings`, { listings: [{ store_id: storeId, ...listing }] });
  await list({ is_active: false });
  // Unlisting isn't enough: the stock at the shop still keeps the product.
  await expect(remove()).rejects.toMatchObject({ status: 403 });
  // Somebody who types a price there hasn't turned it on again.
  await list({ price_cents: 1300 });
  expect(listedAt(storeId)).not.toContain(soap.id);
});

it('moves products to another catalog, and asks first when their stock would lie idle', async () => {
  const { id: drinksId } = await owner.post(`${at}/catalogs`, { name: 'Drinks' });
  // The kiosk now sells from Drinks, which makes it the outlet that gains the product.
  await owner.put(`${at}/outlets/${kiosk.id}/assets`, { catalog_id: drinksId });
  const request = { action: 'move', target_catalog_id: drinksId, product_ids: [cocoa.id] };
  const transfer = (more = {}) => owner.post(`${at}/catalogs/${catalogId}/transfer`, { ...request, ...more });
  // All of it is in a van.
  server.store.change({}, (write) => {
    // The balances and the total at the shop are set to zero, and 3 pieces are put in a location
    // of type "agent_bag". The stock question must come up for those 3 as well, though the shop's
    // total says 0.
    const here = { store_id: storeId, product_id: cocoa.id };
    for (const row of server.store.ofProduct('inventory_balances', cocoa.id))
      write.put('inventory_balances', { ...row, quantity_base: 0 });
    write.put('inventory', { ...here, quantity: 0 });
    write.put('inventory_locations', { id: 'van', store_id: storeId, location_type: 'agent_bag' });
    write.put('inventory_balances', { ...here, location_id: 'van', quantity_base: 3 });
  });
  // Without confirm, the call only tells what the move would do.
  expect(await transfer()).toMatchObject({
    product_count: 1,
    outlets_losing: [{ id: storeId, product_count: 1 }],
    outlets_gaining: [{ id: kiosk.id }],
    needs_stock_confirmation: true,
  });
  // Confirming the move doesn't confirm the idle stock; that takes a flag of its own.
  await expect(transfer({ confirm: true })).rejects.toMatchObject({ body: { code: 'STOCK_NOT_CONFIRMED' } });
  // A manager of the kiosk alone doesn't take products off the shop's list.
  server.store.change({}, (write) =>
    write.put('store_members', { id: TINY.cashier.memberId, role: 'manager', store_id: kiosk.id }),
  );
  const manager = await signIn(server, TINY.cashier, { storeId: kiosk.id });
  const moveAway = manager.post(`${at}/catalogs/${catalogId}/transfer`, {
    ...request,
    confirm: true,
    confirm_stock: true,
  });
  await expect(moveAway).rejects.toMatchObject({ status: 403 });
  // Both confirmations together carry the move out: cocoa leaves the shop's list and appears on
  // the kiosk's.
  expect(await transfer({ confirm: true, confirm_stock: true })).toMatchObject({ moved_count: 1 });
  expect([listedAt(storeId), listedAt(kiosk.id)]).toEqual([[sugar.id, soap.id], [cocoa.id]]);
});

it('keeps each outlet’s categories apart', async () => {
  const shelfAt = (store_id: string) => owner.post(`${at}/shelf-labels`, { name: 'Drinks', store_id });
  // Two categories of the same name, one for each outlet, with ids of their own.
  const [here, there] = [await shelfAt(storeId), await shelfAt(kiosk.id)];
  // Asking again for a name that the kiosk already has gives back the existing category.
  expect((await shelfAt(kiosk.id)).id).toBe(there.id);
  const move = (outletId: string, shelf_label_id: string) =>
    owner.patch(`${at}/outlets/${outletId}/catalog-listings`, {
      shelf_label_updates: [{ product_id: cocoa.id, shelf_label_id }],
    });
  await move(storeId, here.id);
  await move(kiosk.id, there.id);
  // The shop's category doesn't exist as far as the kiosk is concerned, hence 404 and not 403.
  await expect(move(kiosk.id, here.id)).rejects.toMatchObject({ status: 404 });
  for (const [outletId, shelf] of [
    [storeId, here],
    [kiosk.id, there],
  ]) {
    const listings = `${at}/outlets/${outletId}/catalog-listings?shelf_label_id=${shelf.id}`;
    expect(await owner.get(listings)).toMatchObject({ total: 1, products: [{ product_id: cocoa.id }] });
  }
  // One product stands in a category at each of two outlets, and is counted once in each.
  expect((await owner.get(`${at}/shelf-labels`)).shelf_labels).toMatchObject([
    { id: here.id, product_count: 1 },
    { id: there.id, product_count: 1 },
  ]);
  // Only the one that the product names takes it along into another catalog.
  expect((await owner.get(`${at}/shelf-labels?catalog_id=${catalogId}`)).shelf_labels).toMatchObject([
    { id: here.id, store_name: 'Tiny Shop', product_count: 1 },
  ]);
});

describe('a reset of an outlet’s products', () => {
  const resets = `${at}/outlets/${storeId}/product-resets`;
  // The outlet's name is typed carelessly here on purpose; a reset ignores case and extra spaces.
  const run = (request: object) => owner.post(resets, { confirm_name: ' tiny  SHOP ', ...request });

  it('comes again after a lost answer without a second catalog, and is undone once', async () => {
    const request = { mode: 'new_catalog', new_catalog_name: 'Fresh start' };
    // Part of the name is not enough, and the refused request must leave nothing behind: the run
    // after it still unlists 3 products.
    await expect(run({ ...request, confirm_name: 'Tiny' })).rejects.toMatchObject({ status: 400 });
    const first = await run(request);
    expect(first).toMatchObject({ unlisted_count: 3, new_catalog: { name: 'Fresh start' } });
    // The outlet lists nothing and the mode and name are the same, so the stored reset answers,
    // with the same id.
    expect(await run(request)).toEqual(first);
    // The original catalog and "Fresh start", not a third one.
    expect(await owner.get(`${at}/catalogs`)).toHaveLength(2);
    // Soap is deleted between the reset and its undo, so of the 3 products only 2 can come back.
    server.store.change({}, (write) => write.put('products', { id: soap.id, deleted_at: new Date().toISOString() }));
    const undo = () => owner.post(`${resets}/${first.reset_id}/undo`);
    expect(await undo()).toEqual({ restored_count: 2, skipped_count: 1 });
    // The second undo answers with the stored counts.
    expect(await undo()).toEqual({ restored_count: 2, skipped_count: 1 });
    expect(server.store.get('stores', storeId)?.catalog_id).toBe(catalogId);
    expect(listedAt(storeId)).toEqual([cocoa.id, sugar.id]);
  });

  it('can’t be undone once the outlet has moved on', async () => {
    const { reset_id } = await run({ mode: 'unlist_all' });
    expect(await owner.get(resets)).toMatchObject({ undoable_reset_id: reset_id, resets: [{ unlisted_count: 3 }] });
    const { id } = await owner.post(`${at}/catalogs`, { name: 'Drinks' });
    // The reset recorded the catalog the outlet had then. With Drinks in its place the two no
    // longer match, and the undo is refused.
    await owner.put(`${at}/outlets/${storeId}/assets`, { catalog_id: id });
    await expect(owner.post(`${resets}/${reset_id}/undo`)).rejects.toMatchObject({
      body: { code: 'RESET_NOT_UNDOABLE' },
    });
  });

  it('is the owner’s and the managers’', async () => {
    // A cashier may not even read the history, because the rights check is the same for reading
    // and for running a reset.
    const cashier = await signIn(server, TINY.cashier, { storeId });
    await expect(cashier.get(resets)).rejects.toMatchObject({ status: 403 });
  });
});
