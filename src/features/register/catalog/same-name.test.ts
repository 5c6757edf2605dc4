/*
 * Reads the register's products from the local database and checks under which name each one sells
 * once two articles are called the same. The tests first rewrite rows with SQL, then call
 * readRegisterProducts, which adds the SKU to a shared name unless that SKU was made up from the
 * name. Some stop at the names read; others follow them into the cart, and one through the
 * transaction items onto a narrow receipt. What they guard is that the longer name is settled
 * once, at the read, and everything after it takes it over.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { generateSKU } from '@/lib/catalog/product-codes';
import { toTransactionItem } from '@/lib/checkout/transaction-items';
import { formatReceipt } from '@/lib/receipts/formatter';
import { receiptOf } from '@/lib/receipts/testing';
import { withOpenTill } from '@/services/sales/testing';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../../server/testing';
import { readRegisterProducts } from './read-catalog';
import { ALL_CATEGORIES, filterProducts } from './register-product';

const { storeId, cashier, products } = TINY;
const [cocoa, sugar, soap] = products;
withOpenTill();

/**
 * Takes several statements in one string, so a test can put all its rows in place with one call.
 */
const change = async (sql: string) => (await getLocalDb()).execAsync(sql);
/**
 * Without a van, the read goes by the outlet's own catalogue, and no user is needed for that.
 */
const atFloor = { storeId, userId: null, isVan: false };

it('sells what shares its name with another article by its part number', async () => {
  // Names are compared trimmed and in lower case, so these two both count as "wheel bearing" in
  // spite of the capitals and the space at the end.
  await change(`UPDATE products SET name = 'Wheel bearing' WHERE id = '${cocoa.id}';
    UPDATE products SET name = 'WHEEL BEARING ' WHERE id = '${sugar.id}'`);
  const catalog = await readRegisterProducts(atFloor);
  expect(catalog.map(({ name }) => name)).toContain('Bar soap');
  for (const product of filterProducts(catalog, 'wheel bearing', ALL_CATEGORIES))
    useCartStore.getState().addToCart({ product });
  const lines = useCartStore.getState().items.map(({ name }) => name);
  // Each keeps its own capitals but loses the outer space before the number is added. The plain
  // sort goes by character code, where "H" comes before "h", hence the order.
  expect(lines.sort()).toEqual(['WHEEL BEARING SUGAR-1', 'Wheel bearing COCOA-400']);
});

it('also by a shop’s own number that begins as one made up would', async () => {
  // BEL-002 starts with the first three letters of "Belt", as TOO-4 does for "Toothbrush" in the
  // last test. That one is left out and this one has to stay, so the beginning alone can't decide.
  await change(`UPDATE products SET name = 'Belt', sku = 'BELT-001' WHERE id = '${cocoa.id}';
    UPDATE products SET name = 'Belt', sku = 'BEL-002' WHERE id = '${sugar.id}'`);
  const names = (await readRegisterProducts(atFloor)).map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['Belt BELT-001', 'Belt BEL-002']));
});

it.each([
  ['53630-08012', '53630-08012 Koyo', '53630-08012 NTN'],
  ['6203', '6203 (Koyo)', '6203 (NTN)'],
])('prints %s whole on narrow paper, without its make, and cuts other names', async (number, koyo, ntn) => {
  // The shared name already says KOYO, so that make is dropped from the first SKU and 53630-08012
  // is left; NTN isn't in the name and stays. The soap shares its name with nothing, so the number
  // at its end is ordinary text and may be cut.
  await change(`UPDATE products SET name = 'KOYO WHEEL BEARING FRONT LEFT' WHERE id IN ('${cocoa.id}', '${sugar.id}');
    UPDATE products SET sku = '${koyo}' WHERE id = '${cocoa.id}';
    UPDATE products SET sku = '${ntn}' WHERE id = '${sugar.id}';
    UPDATE products SET name = 'Laundry bar soap with lemon 53630-08013' WHERE id = '${soap.id}'`);
  // Starts from an empty cart, so the receipt has this read's products alone.
  useCartStore.getState().clearCart();
  for (const product of await readRegisterProducts(atFloor)) useCartStore.getState().addToCart({ product });
  const untaxed = { taxEnabled: false, components: [] };
  const items = useCartStore.getState().items.map((line) => toTransactionItem(line, untaxed, null, 'GHS'));
  const lines = formatReceipt(receiptOf({ items }), '58mm').plainText.split('\n');
  expect(lines).toEqual(expect.arrayContaining([`  ${number}`, `  ${ntn}`, 'Laundry bar soap with lemon ..']));
});

it('also from a van that carries only one of them', async () => {
  // Shared names are looked for in the whole catalogue, before the van's goods are picked from it.
  // Looked for afterwards, the cocoa would be the only wheel bearing left and would lose its
  // number.
  await change(`UPDATE products SET name = 'Wheel bearing' WHERE id IN ('${cocoa.id}', '${sugar.id}');
    INSERT INTO inventory_locations (id, store_id, assigned_user_id, location_type) VALUES ('van', '${storeId}', '${cashier.id}', 'agent_bag');
    INSERT INTO inventory_balances (id, store_id, location_id, product_id, quantity_base) VALUES ('held', '${storeId}', 'van', '${cocoa.id}', 3)`);
  // The user has to be the one the location is assigned to, as the van is found through them.
  const carried = await readRegisterProducts({ storeId, userId: cashier.id, isVan: true });
  expect(carried.map(({ name }) => name)).toEqual(['Wheel bearing COCOA-400']);
});

it.each(['Toothbrush', 'Toothbrush soft 100 g', '3-in-1 oil'])(
  'leaves out a SKU that was made up for “%s”',
  async (name) => {
    // The first SKU keeps the generated beginning and gets another ending. The second is built by
    // hand from the first three letters, passing over digits and signs: "3-in-1 oil" gives INO-4.
    await change(`UPDATE products SET name = '${name}', sku = '${generateSKU(name).slice(0, -3)}4AB' WHERE id = '${cocoa.id}';
    UPDATE products SET name = '${name}', sku = '${name
      .replace(/[^a-z]/gi, '')
      .slice(0, 3)
      .toUpperCase()}-4' WHERE id = '${sugar.id}'`);
    const names = (await readRegisterProducts(atFloor)).map((product) => product.name);
    // Filtering by the beginning also lets "Toothbrush TOO-4" through, so a number added by
    // mistake fails the comparison.
    expect(names.filter((other) => other.startsWith(name))).toEqual([name, name]);
  },
);
