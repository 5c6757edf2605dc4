import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { changesSince } from '@/lib/values/changes';
import { productService } from '@/services/catalog/product-service';
import { createCategory } from '@/services/catalog/shelf-labels';
import { writeLocally } from '@/services/local-write';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { writeStockMovements } from '@/services/stock';
import { useCartStore } from '@/stores/cart';
import { localDataEvents } from '@/stores/local-data-events';
import { syncEvents } from '@/stores/sync-events';
import { TINY } from '../../../../server/testing';
import { FIRST_PRODUCTS, LiveCatalog } from './live-catalog';
import { ALL_CATEGORIES } from './register-product';

const pauses = vi.hoisted((): { during: () => unknown } => ({ during: () => {} }));
vi.mock('@/lib/async/breathe', () => ({ breathe: async () => pauses.during() }));

const { storeId, owner, products } = TINY;
const [cocoa, sugar, soap] = products;
withNewTill();
beforeEach(async () => {
  await signInAt(storeId, owner);
  useCartStore.getState().clearLiveSale();
});

async function open(isVan = false) {
  const catalog = new LiveCatalog({ storeId, userId: owner.id, isVan });
  onTestFinished(catalog.follow());
  catalog.setInFront(true);
  await vi.waitFor(() => expect(catalog.state.getState().status).toBe('ready'));
  return { catalog, loads: vi.spyOn(productService, 'loadRegisterCatalog').mockClear() };
}

async function pullPrice(cents: number) {
  await (await getLocalDb()).runAsync('UPDATE products SET price_cents = ? WHERE id = ?', [cents, cocoa.id]);
  localDataEvents.emit({ source: 'background-sync', reason: 'pull:applied', tables: ['products'] });
}

const addProducts = async (named: string, count: number) =>
  (await getLocalDb()).execAsync(`
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count})
    INSERT INTO products (id, store_id, catalog_id, base_uom_id, name, price_cents, is_active)
      SELECT '${named}-' || n, store_id, catalog_id, base_uom_id, 'A' || n, 100, 1 FROM numbers, products WHERE id = '${cocoa.id}';
    INSERT INTO store_products (store_id, product_id, is_active) SELECT store_id, id, 1 FROM products WHERE id LIKE '${named}-%'`);

it('after a sale changes the product sold, and no other, without a load', async () => {
  const { catalog, loads } = await open();
  const untouched = catalog.byId(sugar.id);
  await writeLocally({ reason: 'sale', tables: ['transactions', 'sales'] }, (write) =>
    writeStockMovements(write, [{ storeId, productId: cocoa.id, delta: -2, adjustmentType: 'sale' }]),
  );
  await vi.waitFor(() => expect(catalog.byCode(cocoa.barcode)?.stock_quantity).toBe(cocoa.stock - 2));
  expect(catalog.byId(sugar.id)).toBe(untouched);
  expect(loads).not.toHaveBeenCalled();
});

it('loads once for a burst of pulls, and reprices the cart', async () => {
  const { catalog, loads } = await open();
  const product = catalog.byId(cocoa.id);
  if (product) useCartStore.getState().addToCart({ product, sellOption: product.default_sell_option });
  for (let page = 1; page <= 20; page++) await pullPrice(5000 + page);
  await vi.waitFor(() => expect(useCartStore.getState().items[0]?.price_cents).toBe(5020));
  expect(loads).toHaveBeenCalledOnce();
});

it('during a sync follows the stock of a sale, and loads once the sync has ended', async () => {
  const { catalog, loads } = await open();
  syncEvents.emit(true);
  await pullPrice(5100);
  await writeLocally({ reason: 'sale', tables: ['transactions', 'sales'] }, (write) =>
    writeStockMovements(write, [{ storeId, productId: cocoa.id, delta: -1, adjustmentType: 'sale' }]),
  );
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.stock_quantity).toBe(cocoa.stock - 1));
  expect(loads).not.toHaveBeenCalled();
  syncEvents.emit(false);
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.price_cents).toBe(5100));
  expect(loads).toHaveBeenCalledOnce();
});

it('waits for a pause in what another tab imports', async () => {
  const { catalog, loads } = await open();
  await (await getLocalDb()).runAsync('UPDATE products SET price_cents = 5200 WHERE id = ?', [cocoa.id]);
  const chunk = { source: 'local-write', reason: 'product-intake', tables: ['products'] } as const;
  for (let sent = 0; sent < 20; sent++) localDataEvents.emit({ ...chunk, isFromOtherTab: true });
  expect(loads).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.price_cents).toBe(5200));
  expect(loads).toHaveBeenCalledOnce();
});

it('behind another screen reads nothing until it is back', async () => {
  const { catalog, loads } = await open();
  catalog.setInFront(false);
  await pullPrice(100);
  localDataEvents.emit({ source: 'local-write', reason: 'price', tables: ['products'] });
  expect(loads).not.toHaveBeenCalled();
  catalog.setInFront(true);
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.price_cents).toBe(100));
});

it('shows a large outlet’s first products ahead of the rest, and judges cart and codes only by the whole', async () => {
  const product = (await productService.loadRegisterCatalog(storeId)).find(({ id }) => id === cocoa.id);
  if (product) useCartStore.getState().addToCart({ product, sellOption: product.default_sell_option });
  await addProducts('more', 2100);
  const lines = useCartStore.getState().items;
  const catalog = new LiveCatalog({ storeId, userId: owner.id, isVan: false });
  const steps: [string, number][] = [];
  let first: readonly { id: string }[] = [];
  catalog.state.subscribe(({ status, products }) => {
    steps.push([status, products.length]);
    if (status === 'partial') first = products;
  });
  onTestFinished(catalog.follow());
  catalog.setInFront(true);

  expect(await catalog.whenWhole()).toBe(true);
  expect(steps).toEqual([
    ['partial', FIRST_PRODUCTS],
    ['ready', 2100 + products.length],
  ]);
  const idsOf = (some: readonly { id: string }[]) => some.slice(0, FIRST_PRODUCTS).map(({ id }) => id);
  expect(idsOf(catalog.state.getState().products)).toEqual(idsOf(first));
  expect(catalog.byCode(cocoa.barcode)?.sell_options).toEqual(product?.sell_options);
  expect(useCartStore.getState().items).toEqual(lines);
});

it('sells by the old list while a large one is prepared, follows a sale of that time, and leaves a screen that is gone', async () => {
  await addProducts('more', 2100);
  const catalog = new LiveCatalog({ storeId, userId: owner.id, isVan: false });
  const leave = catalog.follow();
  catalog.setInFront(true);
  await catalog.whenWhole();
  const found: unknown[] = [];
  pauses.during = () => {
    if (found.push(catalog.byCode(cocoa.barcode)?.id) > 1) return;
    void writeLocally({ reason: 'sale', tables: ['transactions', 'sales'] }, (write) =>
      writeStockMovements(write, [{ storeId, productId: cocoa.id, delta: -2, adjustmentType: 'sale' }]),
    );
  };
  onTestFinished(() => {
    pauses.during = () => {};
  });
  const bringsMore = { source: 'local-write', reason: 'product-intake', tables: ['products'] } as const;
  // They come first, and all others move on.
  await addProducts('first', 3);
  localDataEvents.emit(bringsMore);
  await vi.waitFor(() => expect(catalog.byId('first-1')).toBeDefined());
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.stock_quantity).toBe(cocoa.stock - 2));
  expect(found).toEqual(found.map(() => cocoa.id));

  const { products: shown } = catalog.state.getState();
  let left = found.length;
  pauses.during = () => {
    left -= 1;
    if (left === 0) leave();
  };
  localDataEvents.emit(bringsMore);
  await vi.waitFor(() => expect(left).toBe(0));
  await new Promise(setImmediate);
  expect(catalog.state.getState().products).toBe(shown);
});

it('shows a sale’s stock and the newest prices while a load lasts, and also after it, however long the sync', async () => {
  await addProducts('more', 1100);
  const { catalog } = await open();
  const product = catalog.byId(cocoa.id);
  if (product) useCartStore.getState().addToCart({ product, sellOption: product.default_sell_option });
  const sell = () =>
    writeLocally({ reason: 'sale', tables: ['transactions', 'sales'] }, (write) =>
      writeStockMovements(write, [{ storeId, productId: cocoa.id, delta: -2, adjustmentType: 'sale' }]),
    );
  const shown: unknown[] = [];
  onTestFinished(catalog.state.subscribe(() => shown.push(catalog.byId(cocoa.id)?.stock_quantity)));
  let goOn = () => {};
  const reading = new Promise<void>((hasRead) => {
    pauses.during = () => {
      hasRead();
      return new Promise<void>((resolve) => {
        goOn = resolve;
      });
    };
  });
  onTestFinished(() => {
    pauses.during = () => {};
    syncEvents.emit(false);
  });
  // On a phone the cart and the payment stand before the register.
  catalog.setInFront(false);
  await pullPrice(5100);
  await sell();
  catalog.setInFront(true);
  await reading;
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.stock_quantity).toBe(cocoa.stock - 2));
  syncEvents.emit(true);
  await pullPrice(5200);
  await sell();
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.stock_quantity).toBe(cocoa.stock - 4));

  pauses.during = () => {};
  goOn();
  await vi.waitFor(() => expect(catalog.byId(cocoa.id)?.price_cents).toBe(5100));
  expect(shown).toEqual([cocoa.stock - 2, cocoa.stock - 4, cocoa.stock - 4]);
  await vi.waitFor(() => expect(useCartStore.getState().items[0]?.price_cents).toBe(5200));
  expect(catalog.byId(cocoa.id)?.price_cents).toBe(5100);
});

it('leaves goods in an order that the van doesn’t hold, and ends an old price', async () => {
  await (await getLocalDb()).execAsync(`
    INSERT INTO inventory_locations (id, store_id, assigned_user_id, location_type) VALUES ('van', '${storeId}', '${owner.id}', 'agent_bag');
    INSERT INTO inventory_balances (id, store_id, location_id, product_id, quantity_base) VALUES ('held', '${storeId}', 'van', '${sugar.id}', 3)`);
  for (const product of await productService.loadRegisterCatalog(storeId))
    useCartStore.getState().addToCart({ product: { ...product, price_cents: 1 } });
  const { catalog } = await open(true);
  expect(catalog.state.getState().products.map(({ id }) => id)).toEqual([sugar.id]);
  await vi.waitFor(() => expect(useCartStore.getState().items.filter((line) => line.price_cents === 1)).toEqual([]));
  expect(useCartStore.getState().items.filter((line) => line.unavailable_reason)).toEqual([]);
});

it('follows a sale from a van that also holds what the outlet no longer sells, and loads for further goods only', async () => {
  await (await getLocalDb()).execAsync(`
    UPDATE store_products SET is_active = 0 WHERE product_id = '${cocoa.id}';
    INSERT INTO inventory_locations (id, store_id, assigned_user_id, location_type) VALUES ('van', '${storeId}', '${owner.id}', 'agent_bag');
    INSERT INTO inventory_balances (id, store_id, location_id, product_id, quantity_base)
      VALUES ('held', '${storeId}', 'van', '${sugar.id}', 3), ('unsold', '${storeId}', 'van', '${cocoa.id}', 5)`);
  const { catalog, loads } = await open(true);
  const sold = { storeId, productId: sugar.id, delta: -1, adjustmentType: 'sale', locationId: 'van' } as const;
  await writeLocally({ reason: 'sale', tables: ['transactions', 'sales'] }, (write) =>
    writeStockMovements(write, [sold]),
  );
  await vi.waitFor(() => expect(catalog.byId(sugar.id)?.stock_quantity).toBe(2));
  expect(loads).not.toHaveBeenCalled();
  await (await getLocalDb()).execAsync(`
    INSERT INTO inventory_balances (id, store_id, location_id, product_id, quantity_base) VALUES ('loaded', '${storeId}', 'van', '${soap.id}', 4)`);
  localDataEvents.emit({ source: 'background-sync', reason: 'pull:applied', tables: ['inventory_balances'] });
  await vi.waitFor(() => expect(catalog.byId(soap.id)?.stock_quantity).toBe(4));
});

it('has the shelves in the order that people gave them', async () => {
  for (const [sortOrder, name] of ['Water', 'Bread'].entries()) {
    const { id } = await createCategory({ storeId, name, sortOrder });
    const put = changesSince<{ shelfLabelId: string | null }>({ shelfLabelId: null }, { shelfLabelId: id });
    await productService.update(products[sortOrder]?.id ?? '', put, storeId);
  }
  const { catalog } = await open();
  expect(catalog.state.getState().categories).toEqual([ALL_CATEGORIES, 'Water', 'Bread']);
});

it('never shows the floor’s goods to somebody who sells from a van they don’t have', async () => {
  expect((await open(true)).catalog.state.getState().products).toEqual([]);
});

it.each([
  ['036000291452', '0036000291452'],
  ['0036000291452', '036000291452'],
  ['36000291452', '0036000291452'],
  ['036000291452', '(01)00036000291452(17)261231(10)B12'],
  ['036000291452', '01000360002914521726123110B12'],
  // Saved with the batch of another box.
  ['01000360002914521726033110A07', '01000360002914521726123110B12'],
])('finds the product with %s when the scanner sends %s', async (barcode, scanned) => {
  await (await getLocalDb()).runAsync('UPDATE products SET barcode = ? WHERE id = ?', [barcode, cocoa.id]);
  const { catalog } = await open();
  expect([catalog.byCode(scanned)?.id, catalog.byCode('036000291453')]).toEqual([cocoa.id, undefined]);
});

it.each([
  ['the product that was saved by the number', '036000291452', 'B12', sugar.id],
  ['neither unasked when both were saved with the long code of a box', '010003600029145210A08', 'B12', undefined],
  ['the product that has this very code', '036000291452', 'A07', cocoa.id],
])('of two products for one article, a box sells %s', async (_, barcode, batch, expected) => {
  const db = await getLocalDb();
  const save = 'UPDATE products SET barcode = ? WHERE id = ?';
  await db.runAsync(save, ['010003600029145210A07', cocoa.id]);
  await db.runAsync(save, [barcode, sugar.id]);
  const { catalog } = await open();
  expect(catalog.byCode(`010003600029145210${batch}`)?.id).toBe(expected);
});
