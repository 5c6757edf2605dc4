/*
 * Tries the stock services on a till's local database and on a server whose store the tests can
 * read and change directly. The cases record movements as differences, so they first read the
 * floor stock and work out the step to the figure they want. Where the server is concerned, a sync
 * cycle has to run between the change and the comparison, since neither side sees the other's
 * change before it. The register's cases rewrite units and prices by SQL first, then look at one
 * product of the loaded catalogue.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { checkFloorTotals, checkLocationBalances, writeStockAuthority } from '@/db/stock';
import { productService } from '@/services/catalog/product-service';
import { writeLocally } from '@/services/local-write';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { balanceAt } from '../../../server/books/stock/stock';
import { TINY } from '../../../server/testing';
import {
  getInventoryStats,
  getLocalFloorStockByProductIds,
  getLocalTillStockByProductIds,
  listInventoryProducts,
  recordInventoryAdjustment,
  recordInventoryAdjustments,
  writeStockMovements,
} from './index';

const { storeId, floorId, owner, products } = TINY;
const productId = products[0].id;
const till = withNewTill();
beforeEach(() => signInAt(storeId, owner));

/**
 * A product that is missing from the answer gives NaN, not 0, so a lost row can't pass for an
 * empty shelf.
 */
const floorStock = async () =>
  (await getLocalFloorStockByProductIds(storeId, [productId])).get(productId) ?? Number.NaN;
/**
 * Without a `locationId` the movement falls on the outlet's floor. `more` is spread last, so a
 * case can name another place.
 */
const move = (delta: number, more = {}) => ({ storeId, productId, delta, adjustmentType: 'correction', ...more });
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

describe.each(['legacy', 'balances_v1'] as const)('under the authority %s', (authority) => {
  it('adds up movements of one product to the fourth place, and leaves the repairs nothing to do', async () => {
    const db = await getLocalDb();
    await writeStockAuthority(db, storeId, authority);
    const before = await floorStock();
    // The first two meet at the floor, one by default and one by its id, and have to add up to
    // -0.3. The 5 goes to another place and mustn't show in the floor's figure.
    const moves = [move(-0.1), move(-0.2, { locationId: floorId }), move(5, { locationId: 'van' })];
    await writeLocally({ reason: 'test', tables: [] }, (write) => writeStockMovements(write, moves));
    expect(await floorStock()).toBe(Number((before - 0.3).toFixed(4)));
    // 0.3 less 0.1 less 0.2 is not 0 by itself.
    const toNothing = [move(0.6 - before), move(-0.1), move(-0.2)];
    // The floor stands at `before - 0.3`, so the first movement brings it to 0.3 and the other two
    // take that away. In plain floating point about -0.00000000000000003 would be left, and
    // `toBe(0)` would fail.
    await writeLocally({ reason: 'test', tables: [] }, (write) => writeStockMovements(write, toNothing));
    expect(await floorStock()).toBe(0);
    // `writeStockMovements` changes this device's figures and queues nothing for the server.
    expect(await db.getAllAsync('SELECT id FROM sync_queue')).toEqual([]);
    for (const check of [checkFloorTotals, checkLocationBalances])
      expect((await check(db, { storeId })).wrong).toEqual([]);
  });
});

it('sends an adjustment to the server once, and keeps one ledger row of it', async () => {
  const before = await floorStock();
  const { adjustment_id } = await recordInventoryAdjustment(move(2.5));
  await runSyncCycle('manual');
  // A movement that the sync applied a second time, on either side, would show here as `before +
  // 5`.
  expect([await floorStock(), balanceAt(till.server.store, storeId, productId, floorId)]).toEqual([
    before + 2.5,
    before + 2.5,
  ]);
  // Looked up by its quantity and not by its id, so that a copy under another id would be found
  // too.
  const rows = await (await getLocalDb()).getAllAsync(
    'SELECT id FROM inventory_adjustments WHERE quantity_change = 2.5',
  );
  expect(rows).toEqual([{ id: adjustment_id }]);
});

it('has no piece left, here and at the server, once a carton of 144 has gone piece by piece', async () => {
  const { store } = till.server;
  const unit = { product_id: productId, uom_id: TINY.boxId, conversion_factor: 1 / 144, is_fractional: false };
  store.change({}, (write) => write.put('product_uom_stacks', { ...unit, id: 'piece' }));
  // The unit was put into the server's store, so a sync has to bring it to the till before the
  // pieces are sold.
  await runSyncCycle('manual');
  // A piece is 0.00694… of the base unit. Rounded to 0.0069 at every step, 144 of them would take
  // 0.9936 and leave 0.0064 behind.
  const pieces = Array.from({ length: 144 }, () => move(-1 / 144));
  // Brings the floor to exactly 1, whatever it held. It has to come before the pieces in the same
  // write.
  const set = move(1 - (await floorStock()));
  await writeLocally({ reason: 'test', tables: [] }, (write) => recordInventoryAdjustments(write, [set, ...pieces]));
  await runSyncCycle('manual');
  expect([await floorStock(), balanceAt(store, storeId, productId, floorId)]).toEqual([0, 0]);
});

it('gives a warehouse seller the stock of the warehouse', async () => {
  await run(`INSERT INTO inventory_locations (id, location_type) VALUES ('tema', 'warehouse');
    UPDATE store_members SET sells_from_location_id = 'tema'`);
  await recordInventoryAdjustment(move(7, { locationId: 'tema' }));
  // The second product has nothing at the warehouse and still gets an entry, with 0.
  const stock = await getLocalTillStockByProductIds(storeId, owner.id, [productId, products[1].id]);
  expect([...stock.values()]).toEqual([7, 0]);
});

it('lists in pages and by stock, where a figure below 0 is neither low nor out', async () => {
  // Brings the floor to -1, whatever it held.
  await recordInventoryAdjustment(move(-1 - (await floorStock())));
  const first = await listInventoryProducts({ storeId, limit: 2 });
  const second = await listInventoryProducts({ storeId, limit: 1, cursor: first.nextCursor });
  // The total of the second page is 3 again: here it covers the whole list, not what is left after
  // the cursor.
  expect([first.hasMore, second.hasMore, second.totalMatching]).toEqual([true, false, 3]);
  expect(new Set([...first.items, ...second.items].map(({ id }) => id)).size).toBe(3);
  // The percent sign is searched for as a character. Taken as a wildcard it would find all three
  // products.
  expect((await listInventoryProducts({ storeId, search: '%' })).items).toEqual([]);
  const { totalProducts, inStock, lowStock, outOfStock } = await getInventoryStats(storeId);
  expect([totalProducts, inStock + lowStock + outOfStock]).toEqual([3, 2]);
});

describe("the register's catalogue", () => {
  const load = async () => (await productService.loadRegisterCatalog(storeId)).find(({ id }) => id === productId);
  // Leaves the product with a base piece at 100 and one further unit, a carton of 12 at 1100, so
  // that every difference in a case comes from the outlet's own row.
  beforeEach(() =>
    run(`DELETE FROM product_uom_stacks; DELETE FROM product_price_tiers; DELETE FROM store_product_sell_options;
      INSERT INTO global_units (id, name) VALUES ('pc', 'Piece'), ('ctn', 'Carton');
      UPDATE products SET base_uom_id = 'pc', price_cents = 100, tax_exempt = 1;
      INSERT INTO product_uom_stacks (id, product_id, uom_id, conversion_factor, sell_price_cents, is_default_pos)
        VALUES ('s', '${productId}', 'ctn', 12, 1100, 1)`),
  );

  // The override fills `uom_id`, `is_active`, `sell_price_cents` and `pos_enabled`, in this order.
  // The unit 'none' belongs to no product, so that row changes nothing. A null price for the piece
  // means that no price of its own was set; the product's `price_cents` stands beside it.
  it.each([
    ['says nothing', "'none', 1, NULL, NULL", 100, { pc: null, ctn: 1100 }],
    ['prices the piece', "'pc', 1, 90, NULL", 90, { pc: 90, ctn: 1100 }],
    ['takes the carton off the till', "'ctn', 1, NULL, 0", 100, { pc: null }],
    ['has no word on whether the carton is active', "'ctn', NULL, 900, NULL", 100, { pc: null }],
  ])('when the outlet %s', async (_name, override, price_cents, prices) => {
    await run(`INSERT INTO store_product_sell_options (store_id, product_id, uom_id, is_active, sell_price_cents, pos_enabled)
      VALUES ('${storeId}', '${productId}', ${override})`);
    const product = await load();
    // The count of unit rows stays 2 even where the carton is off the till and missing from
    // `sell_options`.
    expect(product).toMatchObject({ price_cents, tax_exempt: 1, sell_option_unit_rows: 2 });
    expect(
      Object.fromEntries(product?.sell_options?.map((unit) => [unit.uom_id, unit.sell_price_cents]) ?? []),
    ).toEqual(prices);
  });

  it("has the catalog's tiers before the outlet's, unit by unit, and none of a price book or another outlet", async () => {
    // The piece has a tier of the catalog, so the outlet's 'hidden' gives way to it. The carton
    // has none that counts, as 'book' belongs to a price book, so the outlet's 'own' stands.
    await run(`INSERT INTO product_price_tiers (id, product_id, uom_id, store_id, price_book_id) VALUES
      ('catalog', '${productId}', 'pc', NULL, NULL), ('hidden', '${productId}', 'pc', '${storeId}', NULL),
      ('own', '${productId}', 'ctn', '${storeId}', NULL), ('book', '${productId}', 'ctn', NULL, 'b'),
      ('other', '${productId}', 'ctn', 'other', NULL)`);
    expect((await load())?.price_tiers?.map(({ id }) => id).sort()).toEqual(['catalog', 'own']);
  });
});
