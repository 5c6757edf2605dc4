/*
 * Runs the asset list and the warehouse library against a test server and the local database,
 * signed in as a member with the owner role. The tests switch assets off, fall back to local rows
 * when the server fails, and page through a warehouse's products. They rely on the one warehouse
 * that is set up before each test, and add further stores, catalogs or local rows themselves.
 */
import { beforeEach, expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import {
  getMerchantCatalog,
  listMerchantCatalogs,
  listMerchantWarehouses,
} from '@/services/catalog/business-api-service';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { loadWarehouseLibrary, mergeLibraryWarehouses } from '../warehouse-library';
import { loadWarehouseProducts, loadWarehouseStock } from '../warehouse-products';
import { productToAsset, removeAsset, toggleWarehouseAsset, warehousesToAssets } from '.';

const { merchantId, storeId, catalogId, products } = TINY;
const server = withSignedInCashier();
const WAREHOUSE = { merchant_id: merchantId, store_id: null, location_type: 'warehouse', is_active: true };
beforeEach(() => {
  // The cashier's own membership is raised to owner, and Tema is put in as the organisation's
  // warehouse. It goes to the server alone, so this device doesn't know it until a test adds it.
  server().store.change({}, (write) => {
    write.put('store_members', { id: TINY.cashier.memberId, role: 'owner' });
    write.put('inventory_locations', { ...WAREHOUSE, id: 'tema', name: 'Tema' });
  });
});

it('switches a product off on the server and here, and says its price in the catalog’s currency', async () => {
  const [id] = products.map((product) => product.id);
  // A local row has to exist beforehand, or the last check could not see it go from 1 to 0.
  await withDbTransaction(
    (db) => db.runAsync('INSERT INTO products (id, is_active) VALUES (?, 1)', [id ?? '']),
    'set-up',
  );
  // The currency is set on the store and expected back on the product, with its sign in the price.
  server().store.change({}, (write) => write.put('stores', { id: storeId, currency_code: 'NGN' }));
  // Asks the server on each call, so the second read shows what the removal changed there.
  const read = async () => {
    const [catalog] = await listMerchantCatalogs(merchantId);
    const { products: page } = await getMerchantCatalog(merchantId, { search: products[0].name });
    return page.map((product) => productToAsset(product, { merchantId, catalog }));
  };
  const [asset] = await read();
  expect(asset).toMatchObject({ status: 'Active', outlets: '1 of 1 outlets', catalogId, currency: 'NGN' });
  expect(asset?.facts[0]).toMatch(/^Price: ₦ \d+\.\d\d/);
  // Removing a product switches it off and doesn't delete it: the next read still finds it, as
  // inactive.
  if (asset) await removeAsset(merchantId, asset);
  expect(await read()).toMatchObject([{ status: 'Inactive' }]);
  // However long the list is, the server finds them.
  const off = await getMerchantCatalog(merchantId, { status: 'off', limit: 1 });
  expect([off.total, off.products[0]?.name]).toEqual([1, products[0].name]);
  expect(await readRows('SELECT is_active FROM products')).toEqual([{ is_active: 0 }]);
});

it('sends nothing for a warehouse that has to stay', async () => {
  // Tema is the whole list, so the rules find no other warehouse that could take its place, and
  // both actions are refused.
  const [tema] = warehousesToAssets(await listMerchantWarehouses(merchantId));
  if (!tema) throw new Error('No warehouse');
  await expect(toggleWarehouseAsset(merchantId, tema)).rejects.toThrow('At least one warehouse must stay enabled.');
  await expect(removeAsset(merchantId, tema)).rejects.toThrow('At least one warehouse must remain.');
});

it('lists the warehouses that this device knows when the server can’t, and never an empty organisation', async () => {
  // Loaded while the server still answers, to have its counts for the merge at the end.
  const { warehouses } = await loadWarehouseLibrary(merchantId);
  server().faults.always(/warehouses$/, { kind: 'status', status: 500 });
  // The device has no warehouse yet, so the failure is passed on; an empty list would look like an
  // organisation that owns none.
  await expect(loadWarehouseLibrary(merchantId)).rejects.toThrow();
  // Stored as switched off, unlike on the server, so the result shows which side it came from.
  await withDbTransaction(
    (db) =>
      db.runAsync(
        `INSERT INTO inventory_locations (id, merchant_id, name, location_type, is_active) VALUES ('tema', ?, 'Tema', 'warehouse', 0)`,
        [merchantId],
      ),
    'set-up',
  );
  // `isPartial` marks a list from this device. Merged over the earlier one, it brings its own
  // `is_active` of false, while the count of 0 comes from the server's list.
  const known = await loadWarehouseLibrary(merchantId);
  expect(known).toMatchObject({ isPartial: true, warehouses: [{ id: 'tema', is_active: false }] });
  // Only the server counts what lies there.
  expect(mergeLibraryWarehouses(warehouses, known.warehouses)).toMatchObject([{ sku_count: 0, is_active: false }]);
});

it('pages through the products of all catalogs that a warehouse serves', async () => {
  // A second store with its own catalog makes Tema serve two: Gin is the fourth product, beside
  // three of the fixture's.
  server().store.change({}, (write) => {
    write.put('catalogs', { id: 'bar', merchant_id: merchantId, name: 'Bar', is_active: true });
    write.put('stores', { id: 'kiosk', merchant_id: merchantId, name: 'Kiosk', catalog_id: 'bar' });
    write.put('products', { id: 'gin', merchant_id: merchantId, catalog_id: 'bar', name: 'Gin', price_cents: 900 });
    write.put('inventory_balances', {
      id: 'b',
      location_id: 'tema',
      product_id: 'gin',
      store_id: 'kiosk',
      quantity_base: 5,
    });
  });
  const { catalogs, onHand } = await loadWarehouseStock(merchantId, 'tema');
  expect(onHand?.get('gin')).toBe('5');
  // Puts the total before the names. With a size of 3, page 1 gives the total and three names,
  // four entries in all, and page 2 gives the total of 4 and Gin.
  const page = async (number: number, search = '') => {
    const { lines, total } = await loadWarehouseProducts(merchantId, catalogs, { search, page: number, size: 3 });
    return [total, ...lines.map(({ name }) => name)];
  };
  expect(await page(1)).toHaveLength(4);
  expect(await page(2)).toEqual([4, 'Gin']);
  // The search narrows the total too, from 4 to 1.
  expect(await page(1, 'gin')).toEqual([1, 'Gin']);
  // An unknown warehouse gives null and no error.
  expect((await loadWarehouseStock(merchantId, 'elsewhere')).warehouse).toBeNull();

  // What lies there is listed, whoever is served.
  server().store.change({}, (write) => write.put('stores', { id: 'kiosk', catalog_id: null }));
  // The kiosk no longer uses the bar catalog, but five of its Gin still lie in Tema, which keeps
  // the catalog in the list.
  expect((await loadWarehouseStock(merchantId, 'tema')).catalogs.map(({ id }) => id)).toContain('bar');
});
