/*
 * Checks how an outlet is added, through real calls to a test server that starts afresh for each
 * test, with the owner signed in at the existing outlet. Each test sends `REQUEST` or a variation
 * of it, then looks at the answer and often at the rows in the server's store. Between them they
 * cover copied lists and prices, repeated requests, outlets in another money, and who may add one.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, catalogId, storeId, pieceId, products } = TINY;
const [cocoa, sugar] = products;
const CALL = '/stores/add-for-current-user';
/**
 * Its key stays `first-try` unless a test replaces it, so the same user sending a variation
 * changes the outlet made before instead of adding one.
 */
const REQUEST = {
  merchant_id: merchantId,
  idempotency_key: 'first-try',
  storeName: 'Osu Kiosk',
  storePhone: '+233240000077',
  countryCode: 'GH',
  currencyCode: 'GHS',
  taxRate: 0,
  target: ['b2c'],
  store_type_scope: 'standalone',
  inherit_channel_from_store_id: storeId,
  catalog_strategy: 'share_pick',
  copy_listings_from_store_id: storeId,
  warehouse_ids: [],
};

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

/**
 * A product taken off the list keeps a row with `is_active` false, so only active rows count as
 * listed.
 */
const listedAt = (id: string) =>
  server.store
    .ofOutlet('store_products', id)
    .filter((row) => row.is_active)
    .map((row) => row.product_id);
const assetsOf = (id: string) => owner.get(`/merchants/${merchantId}/outlets/${id}/assets`);

it('copies another outlet’s list and prices, without its stock', async () => {
  // Gives the copy something to get wrong: sugar has a row but isn't listed, and cocoa has a price
  // of its own.
  server.store.change({}, (write) => {
    write.put('store_products', { store_id: storeId, product_id: sugar.id, is_active: false });
    const unit = { store_id: storeId, product_id: cocoa.id, uom_id: pieceId };
    write.put('store_product_sell_options', { ...unit, is_active: true, sell_price_cents: 4700 });
  });
  const { store } = await owner.post(CALL, REQUEST);
  expect(store).toMatchObject({ name: 'Osu Kiosk', catalog_id: catalogId, platform_channel_id: 'provisions' });
  expect(listedAt(store.id)).toEqual(listedAt(storeId));
  // The row's key is made of outlet, product and unit, so this finds the copied price under the
  // new outlet.
  expect(server.store.get('store_product_sell_options', `${store.id}:${cocoa.id}:${pieceId}`)).toMatchObject({
    sell_price_cents: 4700,
  });
  // Rows with a quantity of zero are allowed, and only real stock would fail this.
  expect(server.store.ofOutlet('inventory', store.id).filter(({ quantity }) => quantity)).toEqual([]);
});

it('makes one outlet however often it is asked, and gives it what was asked last', async () => {
  const first = await owner.post(CALL, REQUEST);
  const own = {
    ...REQUEST,
    storeName: 'Labone Kiosk',
    catalog_strategy: 'new_catalog',
    new_catalog_name: 'Kiosk goods',
    copy_listings_from_store_id: null,
    new_warehouse_name: 'Labone store room',
  };
  // The first round changes what the outlet was given. The second finds the catalog and the
  // warehouse made already, and must take them as its own instead of refusing the name or adding
  // another.
  for (const _ of [1, 2]) {
    expect((await owner.post(CALL, own)).store).toMatchObject({ id: first.store.id, name: 'Labone Kiosk' });
  }
  expect(server.store.all('stores')).toHaveLength(2);
  expect(listedAt(first.store.id)).toEqual([]);
  const [room, ...others] = server.store.all('inventory_locations').filter((row) => row.location_type === 'warehouse');
  expect(others).toEqual([]);
  expect(await assetsOf(first.store.id)).toMatchObject({ warehouse_ids: [room?.id] });
  // The existing outlet must keep its catalog and gain no warehouse from its neighbour's choices.
  expect(await assetsOf(storeId)).toMatchObject({ catalog_id: catalogId, warehouse_ids: [] });
  // Another key means another outlet, and `Kiosk goods` belongs to the first. The new outlet is
  // opened before that name is refused, so the count of two below shows that the failed change
  // left nothing behind.
  await expect(owner.post(CALL, { ...own, idempotency_key: 'another' })).rejects.toMatchObject({ status: 409 });
  expect(server.store.all('stores')).toHaveLength(2);
});

it('has the money and the time of the country that was asked for last, and no prices in another money', async () => {
  const first = await owner.post(CALL, REQUEST);
  // Nobody sells from the organisation's usual catalog any more.
  const newer = await owner.post(`/merchants/${merchantId}/catalogs`, { name: 'Newer goods' });
  // This leaves `catalogId` without an outlet to show its money. It must still not be given to an
  // outlet that sells in NGN.
  server.store.change({}, (write) => {
    for (const id of [storeId, first.store.id]) write.put('stores', { id, catalog_id: newer.id });
  });
  const abroad = { countryCode: 'NG', currencyCode: 'NGN', copy_listings_from_store_id: null };
  // The first key changes the outlet made above and the second makes a new one, and both have to
  // end with the same settings.
  for (const idempotency_key of ['first-try', 'another']) {
    const { store } = await owner.post(CALL, { ...REQUEST, ...abroad, idempotency_key });
    const settings = server.store.get('store_settings', store.id);
    expect(settings).toMatchObject({ currency_code: 'NGN', timezone: 'Africa/Lagos' });
    expect([catalogId, newer.id]).not.toContain(store.catalog_id);
  }
});

it('is for owners and administrators; an administrator’s outlet belongs to the owner', async () => {
  const cashier = await signIn(server, TINY.cashier, { storeId });
  await expect(cashier.post(CALL, REQUEST)).rejects.toMatchObject({ status: 403 });
  await expect(owner.post(CALL, { ...REQUEST, merchant_id: 'other' })).rejects.toMatchObject({ status: 403 });
  // Nothing else changes between the refusal above and the success below, so the role alone
  // decides.
  await owner.put(`/merchants/${merchantId}/admins/${TINY.cashier.id}`, { is_admin: true });
  const { store } = await cashier.post(CALL, REQUEST);
  expect(store.owner_id).toBe(TINY.owner.id);
  const listed = (await cashier.get('/settings/stores')).find(({ id }: { id: string }) => id === store.id);
  expect(listed).toMatchObject({ role: 'admin', org_role: 'admin' });
});

it('gives an outlet that sells in another money a catalog of its own, whichever way it is added', async () => {
  const abidjan = { country_code: 'CI', currency_code: 'XOF' };
  const [first, second] = ['111-222-CI', '111-333-CI'].map((store_code) => ({
    ...abidjan,
    store_code,
    name: store_code,
  }));
  const { id, catalog_id } = await owner.post('/settings/stores', first);
  expect(catalog_id).not.toBe(catalogId);
  // The second outlet in XOF shares the first one's catalog, so it is one catalog for each money
  // and not for each outlet.
  expect(await owner.post('/settings/stores', second)).toMatchObject({ catalog_id });
  const unlisted = { ...REQUEST, copy_listings_from_store_id: null, inherit_channel_from_store_id: id };
  const added = await owner.post(CALL, { ...unlisted, countryCode: 'CI', currencyCode: 'XOF' });
  expect(added.store).toMatchObject({ currency_code: 'XOF', catalog_id });
  // Needs a key of its own, or it would change the XOF outlet just added. It takes its channel
  // from an XOF outlet and still gets the cedi catalog, as its own money decides.
  expect((await owner.post(CALL, { ...unlisted, idempotency_key: 'cedis' })).store).toMatchObject({
    catalog_id: catalogId,
  });
});
