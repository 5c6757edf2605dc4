/*
 * Checks which products an outlet sells, may adjust and takes from a catalog. The SQL conditions
 * run against a small database seeded before each test, while the in-memory rule gets plain
 * records. The seeded products all belong to store `other`, so whatever `st` gets here comes
 * through a listing or stock, not through ownership.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import {
  INVENTORY_ADJUSTMENT_WHERE_SQL,
  isCatalogListingMode,
  isSellableAtOutletCase,
  SELLABLE_LISTING_FLOOR_JOINS_SQL,
  SELLABLE_LISTING_SQL,
  setCatalogListingMode,
  useServerAlignedCatalogScope,
} from './catalog-listings';
import { getLocalDb, type LocalDb } from './index';
import { CANONICAL_FLOOR_STOCK_EXPR } from './stock';
import { useTestDb } from './testing';

useTestDb();

let db: LocalDb;

beforeEach(async () => {
  db = await getLocalDb();
  await db.execAsync(`
    INSERT INTO stores (id, catalog_id) VALUES ('st', 'c1'), ('old', NULL), ('other', 'c2');
    INSERT INTO products (id, store_id, catalog_id, is_active) VALUES
      ('sold', 'other', 'c1', 1), ('unlisted', 'other', 'c1', 1), ('foreign', 'other', 'c2', 1), ('held', 'other', 'c2', 1);
    INSERT INTO store_products (store_id, product_id, is_active) VALUES
      ('st', 'sold', 1), ('st', 'unlisted', 0), ('st', 'foreign', 1);
    INSERT INTO inventory (product_id, store_id, quantity) VALUES ('held', 'st', 5), ('unlisted', 'st', 0), ('sold', 'st', 3);
  `);
});

describe('an outlet', () => {
  it('sells what is listed there, active, and of its own catalog', async () => {
    const rows = await db.getAllAsync(
      `SELECT p.id, ${CANONICAL_FLOOR_STOCK_EXPR} AS stock
       FROM store_products sp JOIN products p ON p.id = sp.product_id ${SELLABLE_LISTING_FLOOR_JOINS_SQL}
       WHERE ${SELLABLE_LISTING_SQL}`,
      ['st'],
    );
    // `unlisted` drops out by its inactive listing, `foreign` because its catalog is c2 while `st`
    // follows c1. The 3 is the stock at `st`, although the product's own store is `other`.
    expect(rows).toEqual([{ id: 'sold', stock: 3 }]);
  });

  it('may adjust what it sells, holds or owns', async () => {
    const adjustable = [];
    for (const id of ['sold', 'unlisted', 'foreign', 'held']) {
      // The product binds first, then the outlet for ownership, listing, balance and inventory.
      // `held` has no listing and passes by its quantity of 5; `unlisted` fails with 0.
      const binds = [id, 'st', 'st', 'st', 'st'];
      const row = await db.getFirstAsync(`SELECT p.id FROM products p WHERE ${INVENTORY_ADJUSTMENT_WHERE_SQL}`, binds);
      if (row) adjustable.push(id);
    }
    expect(adjustable).toEqual(['sold', 'held']);
  });

  it('is in listing mode once it has a listing, and stays so', async () => {
    expect(await isCatalogListingMode(db, 'st')).toBe(true);
    await setCatalogListingMode(db, 'st');
    // Without listings only the stored mark can still answer for `st`. `other` has no mark but
    // follows c2, so just the wider scope holds for it.
    await db.execAsync('DELETE FROM store_products');
    const scopes = [];
    for (const id of ['st', 'old', 'other', '']) {
      scopes.push([await isCatalogListingMode(db, id), await useServerAlignedCatalogScope(db, id)]);
    }
    expect(scopes).toEqual([
      [true, true],
      [false, false],
      [false, true],
      [false, false],
    ]);
  });
});

// Ids are trimmed before they are compared, so the first row matches. It also passes without a
// product state, while the third row fails without `listing_active`, which must be exactly true.
it.each([
  [{ listing_active: true, product_catalog_id: ' c1', store_catalog_id: 'c1 ' }, true],
  [{ listing_active: true, product_active: false, product_catalog_id: 'c1', store_catalog_id: 'c1' }, false],
  [{ product_catalog_id: 'c1', store_catalog_id: 'c1' }, false],
  [{ listing_active: true, product_catalog_id: '', store_catalog_id: '' }, false],
  [{ listing_active: true, deleted: true, product_catalog_id: 'c1', store_catalog_id: 'c1' }, false],
  [null, false],
])('a record in memory: %o → %s', (row, sellable) => {
  expect(isSellableAtOutletCase(row)).toBe(sellable);
});
