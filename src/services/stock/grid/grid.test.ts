/*
 * Runs the inventory table's quantity plans, queries, CSV export and warehouse list against a real
 * local database, and checks the parsing of stored columns by itself. Each database test starts
 * from seeded products, with cocoa moved to another outlet and given balances in several places,
 * so a place that is wrongly added or left out changes the total. The expected figures follow from
 * those balances and from the fixture's costs.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { buildInventoryCsv, parseStoredColumnKeys } from '@/lib/stock/grid/columns';
import type { InventoryScope } from '@/lib/stock/grid/scope';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { readAccessibleWarehouses } from './places';
import { compileInventoryQtyPlan } from './qty-plan';
import {
  type InventoryGridQuery,
  queryInventoryGridCsvRows,
  queryInventoryGridPage,
  queryInventoryGridRowById,
  queryInventoryGridStats,
} from './queries';

const { storeId, floorId, merchantId, cashier } = TINY;
const [cocoa, sugar, soap] = TINY.products;
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

/**
 * The warehouse ids hold a duplicate, a blank, the floor and the depot on purpose: the plan has to
 * drop them, or the sums below come out too high.
 */
const planOf = (scope: InventoryScope) =>
  compileInventoryQtyPlan({
    scope,
    assignedWarehouseIds: ['tema', 'tema', '', floorId, 'depot'],
    fieldStockLocationIds: ['van'],
    floorLocationId: floorId,
    isolationLocationId: 'depot',
  });
const floor = planOf({ kind: 'floor' });
const namesOf = async (query: Partial<InventoryGridQuery>) =>
  (await queryInventoryGridCsvRows(floor, { storeId, ...query })).map(({ name }) => name);

describe('the inventory table', () => {
  withOpenTill();
  // Cocoa belongs to another outlet here, so its floor stock is found only if the query asks for
  // the outlet shown. The two balances of 1000 are bait: either one in a total would be obvious.
  beforeEach(() =>
    run(`UPDATE products SET store_id = 'another outlet' WHERE id = '${cocoa.id}';
      INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base) VALUES
        ('${cocoa.id}', '${storeId}', 'tema', 100), ('${cocoa.id}', 'another outlet', 'tema', 50),
        ('${cocoa.id}', '${storeId}', 'van', 3), ('${cocoa.id}', '${storeId}', 'depot', 1000),
        ('${cocoa.id}', '${storeId}', 'not assigned', 1000)`),
  );

  // Tema is 100 + 50 over both outlets, and "all" is 24 on the floor + 150 in Tema + 3 in the van
  // = 177.
  it.each<[InventoryScope, number]>([
    [{ kind: 'floor' }, 24],
    [{ kind: 'warehouse', locationId: 'tema' }, 150],
    [{ kind: 'field_stock' }, 3],
    [{ kind: 'all' }, 177],
  ])('adds up %j, and never the isolation depot', async (scope, quantity) => {
    const row = await queryInventoryGridRowById(planOf(scope), { storeId, productId: cocoa.id });
    expect(row).toMatchObject({ displayedQtyBase: quantity, stockValueCents: quantity * cocoa.cost });
  });

  // The error comes while the plan is compiled, before any query runs. A chosen warehouse id is
  // not filtered like the assigned ones, so the invariant check has to catch it.
  it.each([floorId, 'depot'])('refuses %s as a warehouse', (locationId) => {
    expect(() => planOf({ kind: 'warehouse', locationId })).toThrow('must not bind');
  });

  it('filters, while the figures count every active product', async () => {
    await run(`UPDATE products SET is_active = 0 WHERE id = '${sugar.id}'`);
    expect(await namesOf({ stockFilter: 'low_stock' })).toEqual([soap.name]);
    expect(await namesOf({ activityFilter: 'inactive' })).toEqual([sugar.name]);
    expect(await namesOf({ search: ` ${cocoa.barcode} ` })).toEqual([cocoa.name]);
    // Sugar is inactive and drops out of the figures, which leaves cocoa with 24 as in stock and
    // soap with 5 as low.
    expect(await queryInventoryGridStats(floor, storeId)).toEqual({
      ...{ totalProducts: 2, inStock: 1, lowStock: 1, outOfStock: 0 },
      totalValueCents: 24 * cocoa.cost + 5 * soap.cost,
    });
  });

  it('pages through products of one name without losing or repeating one', async () => {
    // With equal names the sort by name decides nothing, so the cursor needs a second key to tell
    // where the first page ended.
    await run("UPDATE products SET name = 'Same'");
    const first = await queryInventoryGridPage(floor, { storeId, limit: 2 });
    const second = await queryInventoryGridPage(floor, { storeId, limit: 1, cursor: first.nextCursor });
    expect([...first.items, ...second.items].map(({ id }) => id)).toEqual([cocoa.id, sugar.id, soap.id]);
    expect([first.hasMore, second.hasMore]).toEqual([true, false]);
  });

  it('exports the outlet’s own price, and the value only for whoever may see costs', async () => {
    // The name tries three things at once: a leading equals sign that a spreadsheet would run as a
    // formula, a comma and double quotes. The export puts an apostrophe in front, wraps the field
    // and doubles the quotes.
    await run(`UPDATE products SET name = '=Soap, "bar"' WHERE id = '${soap.id}';
      INSERT OR REPLACE INTO store_product_sell_options (store_id, product_id, uom_id, sell_price_cents)
      VALUES ('${storeId}', '${soap.id}', '${TINY.pieceId}', 1250)`);
    const rows = await queryInventoryGridCsvRows(floor, { storeId, search: 'soap' });
    // The price is the outlet's 1250 cents, and 47.50 is the value of 5 pieces at cost.
    expect(buildInventoryCsv(rows, true).split('\n')[1]).toBe(`"'=Soap, ""bar""",SOAP-BAR,Low stock,5,12.50,47.50,`);
    expect(buildInventoryCsv(rows, false)).not.toMatch(/Value|47\.50/);
  });

  it('offers a person without warehouse rights only the warehouse they are assigned to', async () => {
    // The assignment to Tema is inactive, so without the right only Accra is left. With it both
    // appear, and Tema leads as the default although Accra comes first by name.
    await run(`INSERT INTO inventory_locations (id, merchant_id, name, location_type, is_default) VALUES
        ('a', '${merchantId}', 'Accra', 'warehouse', 0), ('t', '${merchantId}', 'Tema', 'warehouse', 1);
      INSERT INTO location_assignments (id, location_id, user_id, is_active) VALUES
        ('1', 'a', '${cashier.id}', 1), ('2', 't', '${cashier.id}', 0)`);
    const idsFor = async (may: boolean) =>
      (await readAccessibleWarehouses(storeId, cashier.id, () => may)).map(({ id }) => id);
    expect([await idsFor(false), await idsFor(true)]).toEqual([['a'], ['t', 'a']]);
  });
});

// A list keeps its stored order, loses unknown keys and repeats, and anything without a usable key
// gives null.
it.each([
  ['[]', null],
  ['{"name":1}', null],
  ['not JSON', null],
  ['["cost","gone","name","cost"]', ['cost', 'name']],
])('restores the columns %s as %j', (stored, keys) => expect(parseStoredColumnKeys(stored)).toEqual(keys));
