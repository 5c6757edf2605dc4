/*
 * Checks readLocalMovements against a local test database. Ledger rows are inserted directly, with
 * dates far in the future, and the returned documents are compared by type, place, running stock
 * or number.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../server/testing';
import { readLocalMovements } from './history';
import { withWarehouse } from './workspace/testing';

const { storeId, floorId } = TINY;
const [COCOA, SUGAR] = TINY.products;
withWarehouse();

/**
 * The stock before is worked out from the other two: a change of -4 that ends at 20 began at 24.
 * `more` is spread last, so it can replace the product or the place.
 */
const addRow = (year: number, adjustment_type: string, quantity_change: number, quantity_after: number, more = {}) =>
  insertRow('inventory_adjustments', {
    ...{ id: newId(), store_id: storeId, product_id: COCOA.id, location_id: floorId, created_at: `${year}-01-01` },
    ...{ adjustment_type, quantity_change, quantity_after, quantity_before: quantity_after - quantity_change },
    ...more,
  });

// The sale is dated before the damage but was booked after it, so its stored 18 can't be its
// running stock. Counted back from the Floor's 18, the damage ends at 18, the sale at 18 + 4 = 22
// and the opening at 22 + 2 = 24.
it("ends a product's movements at the Floor's stock, after a plain adjustment and a sale that arrived late", async () => {
  // Without a place the movement still has to count as the Floor's.
  await addRow(2091, 'damage', -4, 20, { location_id: null });
  await addRow(2090, 'sale', -2, 18);
  const db = await getLocalDb();
  await db.runAsync('UPDATE inventory_balances SET quantity_base = 18 WHERE product_id = ?', [COCOA.id]);
  await db.runAsync('UPDATE inventory SET quantity = 18 WHERE product_id = ?', [COCOA.id]);
  // Other products' movements don't crowd them out.
  for (let sale = 0; sale < 500; sale++) await addRow(2092, 'sale', -1, 0, { product_id: SUGAR.id });

  const { documents } = await readLocalMovements(storeId, { dateScope: 'all', productId: COCOA.id }, 'UTC');
  expect(documents.map(({ type, placeId, lines }) => [type, placeId, lines[0]?.quantityAfter])).toEqual([
    ['opening', floorId, 24],
    ['sale', floorId, 22],
    ['adjustment', floorId, 18],
  ]);
});

it('reads what the filters ask for, however much was sold since', async () => {
  await addRow(2091, 'consignment', 6, 30);
  for (let sale = 0; sale < 600; sale++) await addRow(2092, 'sale', -1, 0, { product_id: SUGAR.id });
  const filters = { dateScope: 'custom', from: '2091-01-01', to: '2092-12-31' } as const;
  const typesOf = async (type: 'received' | 'all') => {
    const { documents, wholeSince } = await readLocalMovements(storeId, { ...filters, type }, 'UTC');
    return [documents.length, wholeSince];
  };
  // Sales are left out of the question for 'received', while 'all' returns the 600 sales and the
  // consignment. Both stay under the reader's limit of 5000 rows, so wholeSince is null.
  expect([await typesOf('received'), await typesOf('all')]).toEqual([
    [1, null],
    [601, null],
  ]);
});
