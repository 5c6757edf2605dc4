import { expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { mapAdjustmentToDocType, placeHasStockDocument, qtyAt } from '@/lib/stock/workspace';
import { switchStoreContext } from '@/services/access/auth/session-tokens';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { localDataEvents } from '@/stores/local-data-events';
import { setServedOutlets } from '../../../../server/books/stock/serving';
import { openSecondOutlet, TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { recordInventoryAdjustment } from '../movements';
import { createLiveSnapshot, loadSnapshot } from '.';
import { actingWith, SUPPLIER_ID, sync, WAREHOUSE_ID, withWarehouse } from './testing';

const { storeId, floorId } = TINY;
const [COCOA, SUGAR] = TINY.products;
const server = withWarehouse();

const placeNames = async (rights?: string[]) =>
  (await loadSnapshot(actingWith(rights))).locations.map(({ name }) => name);
const addLedgerRow = (row: object) =>
  insertRow('inventory_adjustments', {
    id: newId(),
    store_id: storeId,
    location_id: WAREHOUSE_ID,
    created_at: '2020-01-01',
    ...row,
  });

it('has the products with their packs, the suppliers, and what each place holds', async () => {
  // Thousands of rows are read in several goes.
  await (await getLocalDb()).execAsync(`
    UPDATE products SET rowid = rowid + 9000 WHERE id = '${COCOA.id}';
    UPDATE product_uom_stacks SET rowid = rowid + 20000 WHERE conversion_factor = 12`);
  const { productsById, suppliers, balances, documents } = await loadSnapshot(actingWith());
  expect(productsById.get(COCOA.id)?.uoms).toMatchObject([
    { label: 'pc', factor: 1, buyCostGhs: 38 },
    { label: 'box', factor: 12, buyCostGhs: 420 },
  ]);
  expect(suppliers).toMatchObject([{ name: 'Densu', area: 'Tema' }]);
  expect([floorId, WAREHOUSE_ID].map((placeId) => qtyAt(balances, COCOA.id, placeId))).toEqual([24, 0]);
  expect(documents.map(({ type }) => type)).toEqual(['opening', 'opening', 'opening']);
});

it('shows each person the places that they may use', async () => {
  await insertRow('inventory_locations', {
    id: 'van',
    store_id: storeId,
    location_type: 'agent_bag',
    assigned_user_id: TINY.rep.id,
  });
  expect(await placeNames(['warehouse:read'])).toEqual(['Floor', 'Depot', 'Esi Quaye’s Van Inventory']);
  expect(await placeNames([])).toEqual(['Floor']);
  await insertRow('location_assignments', { id: 'a', location_id: WAREHOUSE_ID, user_id: TINY.cashier.id });
  expect(await placeNames([])).toEqual(['Floor', 'Depot']);

  server().faults.always('/warehouse/warehouses', { kind: 'status', status: 403 });
  expect(await placeNames([])).toEqual(['Floor']);
  server().faults.clear();
  server().faults.always('/warehouse/warehouses', { kind: 'status', status: 500 });
  expect(await placeNames([])).toEqual(['Floor', 'Depot']);
  goOffline();
  expect(await placeNames([])).toEqual(['Floor', 'Depot']);
});

it('knows of a stock record however old it is, and of no other row', async () => {
  const kinds = [
    ...['sale', 'RECEIVED', 'consignment', 'transfer', 'return', 'manual', 'damage'].map((adjustment_type) => ({
      adjustment_type,
    })),
    ...['opening', 'count', 'consignment', 'transfer', 'return', 'void', 'other'].map((reference_type) => ({
      reference_type,
    })),
    ...['Opening stock', 'INITIAL STOCK', 'Voided', 'Physical count'].map((reason) => ({ reason })),
  ];
  for (const [index, kind] of kinds.entries()) await addLedgerRow({ ...kind, product_id: `p${index}` });
  await (await getLocalDb()).execAsync(`
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 500)
    INSERT INTO inventory_adjustments (id, store_id, product_id, adjustment_type, created_at)
    SELECT i, '${storeId}', 'other', 'manual', '2999' FROM n`);
  const { records, documents } = await loadSnapshot(actingWith());
  expect(documents).toEqual([]);
  expect(kinds.map((_, index) => placeHasStockDocument(records ?? new Set(), `p${index}`, WAREHOUSE_ID))).toEqual(
    kinds.map((kind) => mapAdjustmentToDocType(kind) !== null),
  );
});

it('makes no document of goods that come into isolation', async () => {
  await insertRow('inventory_locations', { id: 'depot', store_id: storeId, location_type: 'isolation' });
  await addLedgerRow({ product_id: COCOA.id, location_id: 'depot', adjustment_type: 'received' });
  expect((await loadSnapshot(actingWith())).documents.filter(({ type }) => type === 'receive')).toEqual([]);
});

it('is there before the server answers, and reads only what moved, only in front', async () => {
  server().faults.always(/^\/warehouse\//, { kind: 'slow', ms: 500 });
  const live = createLiveSnapshot(actingWith);
  live.beginWithFirstRows();
  const stop = live.follow();
  const now = () => live.state.getState().snapshot;
  const begun: unknown[] = [];
  live.state.subscribe(({ firstRows }) => firstRows && begun.push(qtyAt(firstRows.balances, COCOA.id, floorId)));
  await live.reload();
  const first = now();
  expect([begun[0], live.state.getState().firstRows]).toEqual([24, undefined]);
  expect([first.products.length, first.locations.length, first.suppliers.length]).toEqual([3, 2, 0]);
  expect(first.records).toBeNull();

  await recordInventoryAdjustment({ storeId, productId: COCOA.id, delta: -4, adjustmentType: 'manual' });
  expect(now()).toBe(first);
  await live.catchUp();
  expect(qtyAt(now().balances, COCOA.id, floorId)).toBe(20);
  expect(now().products).toBe(first.products);
  expect(now().balances.get(SUGAR.id)).toBe(first.balances.get(SUGAR.id));
  await vi.waitFor(() => expect([now().suppliers.length, now().locations[1]?.scopeTag]).toEqual([1, 'All outlets']));

  live.readRecords();
  await live.catchUp();
  expect(placeHasStockDocument(now().records ?? new Set(), COCOA.id, floorId)).toBe(true);
  await addLedgerRow({ product_id: COCOA.id, adjustment_type: 'received' });
  localDataEvents.emit({ source: 'local-write', reason: 'received', tables: ['inventory_adjustments'] });
  await live.catchUp();
  expect(placeHasStockDocument(now().records ?? new Set(), COCOA.id, WAREHOUSE_ID)).toBe(true);
  stop();
});

it('has a warehouse that is opened while somebody looks, with what lies there', async () => {
  const open = async (id: string, is_active: boolean) => {
    const annex = { id, merchant_id: TINY.merchantId, name: 'Annex', location_type: 'warehouse', is_active };
    server().store.change({}, (write) => write.put('inventory_locations', annex));
    await sync();
  };
  const live = createLiveSnapshot(actingWith);
  const stop = live.follow();
  const held = () => {
    const { locations, balances } = live.state.getState().snapshot;
    return locations.map(({ id, name, scopeTag }) => [name, qtyAt(balances, COCOA.id, id), scopeTag]);
  };
  const annexId = newId();
  await open(annexId, false);
  await insertRow('inventory_balances', {
    ...{ store_id: storeId, product_id: COCOA.id, location_id: annexId, quantity_base: 7 },
  });
  const [floor, depot] = [
    ['Floor', 24, undefined],
    ['Depot', 0, 'All outlets'],
  ];
  live.setInFront(true);
  await live.reload();
  await vi.waitFor(() => expect(held()).toEqual([floor, depot]));
  await open(annexId, true);
  await vi.waitFor(() => expect(held()).toEqual([floor, ['Annex', 7, 'All outlets'], depot]));
  stop();
});

it('is of its own outlet, also once the person has opened another one in a second tab', async () => {
  const { store } = server();
  const kioskId = openSecondOutlet(store).id;
  const job = { role: 'manager', status: 'active' as const, is_active: true };
  const member = { id: newId(), store_id: kioskId, user_id: TINY.cashier.id, ...job };
  store.change({}, (write) => write.put('store_members', member));
  const live = createLiveSnapshot(actingWith);
  const stop = live.follow();
  const held = () => {
    const { locations, suppliers } = live.state.getState().snapshot;
    return [...locations.map(({ name, scopeTag }) => [name, scopeTag]), ...suppliers.map(({ name }) => name)];
  };
  live.setInFront(true);
  await live.reload();
  await vi.waitFor(() => expect(held()).toEqual([['Floor', undefined], ['Depot', 'All outlets'], 'Densu']));

  await switchStoreContext(kioskId);
  store.change({}, (write) => write.put('suppliers', { id: SUPPLIER_ID, name: 'Densu & Sons' }));
  setServedOutlets(store, 'supplier', SUPPLIER_ID, [storeId]);
  setServedOutlets(store, 'warehouse', WAREHOUSE_ID, [storeId]);
  localDataEvents.emit({ source: 'bootstrap', reason: 'store-snapshot', tables: ['store_settings'] });
  await vi.waitFor(() => expect(held()).toEqual([['Floor', undefined], ['Depot', 'Tiny Shop'], 'Densu & Sons']));
  stop();
});
