/*
 * Holds three product lists to the same search rules: the products tab, the inventory table and
 * the warehouse stock. Each is wrapped as a `Read` that takes a search and a cursor, and each case
 * then runs against all three. Pages hold a single row, so nearly every step of a full read
 * depends on the cursor.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../server/testing';
import { compileInventoryQtyPlan } from './grid/qty-plan';
import { queryInventoryGridPage } from './grid/queries';
import { queryStoreProductsPage } from './store-products';
import { readWarehouseStock } from './warehouse-stock';

const { storeId, floorId } = TINY;
const [first, second, third] = TINY.products;
const floor = compileInventoryQtyPlan({
  scope: { kind: 'floor' },
  assignedWarehouseIds: [],
  fieldStockLocationIds: [],
  floorLocationId: floorId,
  isolationLocationId: null,
});
withOpenTill();

type Cursor = { name: string; id: string } | null;
type Read = (search: string, cursor: Cursor) => Promise<{ items: { name: string }[]; nextCursor: Cursor }>;
const pages: [string, Read][] = [
  ['products tab', (search, cursor) => queryStoreProductsPage({ storeId, search, cursor, limit: 1 })],
  ['inventory table', (search, cursor) => queryInventoryGridPage(floor, { storeId, search, cursor, limit: 1 })],
  [
    'warehouse stock',
    async (search, cursor) => {
      const items = await readWarehouseStock({ locationId: 'tema', search, after: cursor ?? undefined, limit: 1 });
      // This reader returns bare rows, so its only row serves as the cursor; an empty page gives
      // null and ends the loop in `readAll`.
      return { items, nextCursor: items[0] ?? null };
    },
  ],
];

/**
 * Collects the names over all pages. A product that a later page brought again would show up twice
 * here, and one that was skipped would be missing.
 */
async function readAll(read: Read, search: string): Promise<string[]> {
  const names: string[] = [];
  let cursor: Cursor = null;
  do {
    const page = await read(search, cursor);
    names.push(...page.items.map(({ name }) => name));
    cursor = page.nextCursor;
  } while (cursor);
  return names;
}

it.each(pages)(
  '%s: the strength that is meant leads, and further pages bring the others once',
  async (_where, read) => {
    // By name alone 2.500mg would lead. The balances are there for the warehouse list, which reads
    // the place `tema`.
    await (await getLocalDb()).execAsync(`
    UPDATE products SET name = 'Éryc 2.500mg' WHERE id = '${first.id}';
    UPDATE products SET name = 'Éryc 500mg' WHERE id = '${second.id}';
    UPDATE products SET name = 'Éryc 5000mg' WHERE id = '${third.id}';
    INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base)
      SELECT id, '${storeId}', 'tema', 5 FROM products`);
    // In the first name 500 stands as a whole number, in the second it only begins a longer one,
    // and in the third it follows a decimal point and so begins no word. That puts the third last,
    // though it still contains both typed words.
    expect(await readAll(read, 'Éry 500')).toEqual(['Éryc 500mg', 'Éryc 5000mg', 'Éryc 2.500mg']);
  },
);

it.each(pages)('%s: finds a part number with and without its separators, and no size by it', async (_where, read) => {
  await (await getLocalDb()).execAsync(`
    UPDATE products SET sku = '04465-02221' WHERE id = '${first.id}';
    UPDATE products SET sku = '5363008012' WHERE id = '${second.id}';
    UPDATE products SET sku = 'PRE-2.5MG-K3X' WHERE id = '${third.id}';
    INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base)
      SELECT id, '${storeId}', 'tema', 5 FROM products`);
  // Reads one page of one row, so a match below proves the leading hit; only the empty result
  // speaks for all products.
  const find = async (search: string) => (await read(search, null)).items.map(({ name }) => name);
  expect(await find('0446502221')).toEqual([first.name]);
  // The typed slash isn't the stored hyphen, so the separators have to be ignored on both sides.
  // The next search has one where the stored code has none.
  expect(await find('04465/02221')).toEqual([first.name]);
  expect(await find('53630-08012')).toEqual([second.name]);
  // Dropping the point from 2.5MG would give 25MG, a different strength, so a point between digits
  // mustn't be ignored like a hyphen.
  expect(await find('25mg')).toEqual([]);
});

it.each(pages)('%s: finds names with and without their accents, as the register does', async (_where, read) => {
  await (await getLocalDb()).execAsync(`
    UPDATE products SET name = 'Décafé' WHERE id = '${first.id}';
    UPDATE products SET name = 'MOULU CAFÉ' WHERE id = '${second.id}';
    UPDATE products SET name = 'Œufs 6' WHERE id = '${third.id}';
    INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base)
      SELECT id, '${storeId}', 'tema', 5 FROM products`);
  // Décafé comes first by name, but has the word only in its middle, so the name in which a word
  // begins with it leads.
  expect(await readAll(read, 'cafe')).toEqual(['MOULU CAFÉ', 'Décafé']);
  // The words are typed in the other order than in the name, and still both count.
  expect((await read('café moulu', null)).items).toMatchObject([{ name: 'MOULU CAFÉ' }]);
  expect((await read('oeufs', null)).items).toMatchObject([{ name: 'Œufs 6' }]);
});
