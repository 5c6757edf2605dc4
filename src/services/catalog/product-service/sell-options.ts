/*
 * Works out from the device's own database in which units products sell at an outlet, by laying
 * the outlet's override rows over the product's unit rows. The reader runs its statements up front
 * for a whole set of ids and gives back a lookup function, which the bulk path and the
 * single-product path share. The bulk path writes the results onto the caller's own records, slice
 * by slice. The single path asks the server only when its first lookup finds no product here.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { columnsOf, jsonObjectSql } from '@/db/json-rows';
import { PRODUCTS_A_SLICE, readSlice } from '@/db/read-slices';
import { chunkList } from '@/db/sql-helpers';
import { type OutletUnitOverride, sellOptionsAtOutlet, type UnitRow } from '@/lib/catalog/outlet-sell-options';
import type { CatalogProduct, ProductSellOptions } from '@/lib/catalog/product';
import { groupBy } from '@/lib/values/group-by';
import { apiClient } from '@/services/api';
import { readPriceTiers } from './local-list';

/**
 * Each key of the unit's JSON with the SQL that fills it. The base unit converts by 1 whatever its
 * stack row says, and without a stack row it still counts as sellable, since a null allow_selling
 * becomes 1. The product's id and price stay out of the JSON: they would make nearly every text
 * different, and readUnitRows could no longer reuse a parsed one.
 */
const UNIT_FIELDS = {
  uom_id: 'gu.id',
  uom_name: 'gu.name',
  uom_abbreviation: 'gu.abbreviation',
  uom_type: 'gu.type',
  conversion_factor: 'IIF(gu.id = p.base_uom_id, 1, pus.conversion_factor)',
  allow_selling: 'COALESCE(pus.allow_selling, 1)',
  ...columnsOf('pus', [
    'display_name',
    'display_order',
    'is_default_sell',
    'is_default_pos',
    'pos_enabled',
    'marketplace_enabled',
    'is_fractional',
    'min_sell_quantity',
    'max_sell_quantity',
    'discount_price_cents',
    'discount_percentage',
    'discount_start_date',
    'discount_end_date',
  ]),
};

/** Apart from their prices, thousands of products have the same few units: each of those is parsed once. */
const UNIT_COLUMNS = `p.id AS product_id, pus.sell_price_cents, ${jsonObjectSql(UNIT_FIELDS)} AS unit`;

/** The base units first, which sell even without a stack row; then the packs that are sold. */
const UNIT_ROWS_SQL = `
  SELECT ${UNIT_COLUMNS}
  FROM json_each(?1) asked CROSS JOIN products p ON p.id = asked.value JOIN global_units gu ON gu.id = p.base_uom_id
  LEFT JOIN product_uom_stacks pus ON pus.product_id = p.id AND pus.uom_id = p.base_uom_id AND pus.deleted_at IS NULL
  UNION ALL
  SELECT ${UNIT_COLUMNS}
  FROM json_each(?1) asked CROSS JOIN products p ON p.id = asked.value
  JOIN product_uom_stacks pus ON pus.product_id = p.id JOIN global_units gu ON gu.id = pus.uom_id
  WHERE pus.deleted_at IS NULL AND pus.allow_selling = 1 AND pus.uom_id IS NOT p.base_uom_id`;

async function readUnitRows(db: ReadDb, ids: string): Promise<UnitRow[]> {
  const rows = await db.getAllAsync<Pick<UnitRow, 'product_id' | 'sell_price_cents'> & { unit: string }>(
    UNIT_ROWS_SQL,
    [ids],
  );
  const parsed = new Map<string, UnitRow>();
  return rows.map(({ product_id, sell_price_cents, unit }) => {
    const known = parsed.get(unit);
    // The JSON text is the key, so two products with the same unit settings meet here. The later
    // one gets a copy with its own id and price; writing into the known object would change the
    // row of the first.
    if (known) return { ...known, product_id, sell_price_cents };
    const row: UnitRow = Object.assign(JSON.parse(unit), { product_id, sell_price_cents });
    parsed.set(unit, row);
    return row;
  });
}

/** Two statements, for one product as for thousands. */
export async function readSellOptions(
  db: ReadDb,
  productIds: readonly string[],
  storeId: string | null,
): Promise<(productId: string) => ProductSellOptions> {
  // One JSON array is bound in place of a placeholder for each id, so the SQL stays the same for
  // any number of them. An empty list gives no rows.
  const ids = JSON.stringify(productIds);
  const units = groupBy(await readUnitRows(db, ids), (row) => row.product_id);
  // With a null storeId this finds nothing, because a comparison with NULL is never true in SQL.
  // The units then come without overrides.
  const overrides = groupBy(
    await db.getAllAsync<OutletUnitOverride>(
      `SELECT product_id, uom_id, is_active, marketplace_enabled, sell_price_cents, pos_enabled
       FROM store_product_sell_options
       WHERE store_id = ? AND product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
      [storeId, ids],
    ),
    (row) => row.product_id,
  );
  // The rows are in memory by now, so the function can be called after the database was given
  // back, as getSellOptions does.
  return (productId) => sellOptionsAtOutlet(units.get(productId) ?? [], overrides.get(productId) ?? []);
}

type Sold = Pick<CatalogProduct, 'id' | 'price_tiers' | 'sell_options_loaded' | keyof ProductSellOptions>;

/** Gives the records themselves their sell options and tiers. They stay as they came when those can't be read. */
export async function enrichLocalSellOptions<Product extends Sold>(
  storeId: string,
  products: Product[],
): Promise<(Product & Sold)[]> {
  // In the order of the indexes, so that a slice keeps to its own pages.
  const byId = [...products].sort((a, b) => (a.id < b.id ? -1 : 1));
  // One try spans all slices: when the third fails, the records of the first two keep what they
  // were given and later slices aren't read.
  try {
    for (const slice of chunkList(byId, PRODUCTS_A_SLICE)) await readSlice((db) => enrich(db, slice, storeId));
  } catch (error) {
    console.warn('[productService] Store sell-option enrichment failed; keeping base catalog:', error);
  }
  // The caller's own array in its own order; only a copy was sorted.
  return products;
}

async function enrich(db: ReadDb, products: Sold[], storeId: string): Promise<void> {
  const ids = products.map(({ id }) => id);
  const optionsOf = await readSellOptions(db, ids, storeId);
  const tiersOf = await readPriceTiers(db, ids, storeId);
  // Both reads are done before the first record is touched, so a read that fails leaves the whole
  // slice as it came.
  for (const product of products) {
    Object.assign(product, optionsOf(product.id), { sell_options_loaded: true, price_tiers: tiersOf(product.id) });
  }
}

/**
 * One object shared by every failed read, so nobody may change it.
 */
const NO_OPTIONS: ProductSellOptions = { sell_options: [], default_sell_option: null, sell_option_unit_rows: 0 };

/** A product that is on this device never waits for the server. */
export async function getSellOptions(productId: string, storeId?: string | null): Promise<ProductSellOptions> {
  // The catch turns a failed lookup into undefined, which then goes the same way as a missing row:
  // to the server.
  const product = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string; store_id: string | null }>('SELECT id, store_id FROM products WHERE id = ?', [
      productId,
    ]),
  ).catch((error) => console.warn('[productService] Local sell options lookup failed, falling back to API:', error));
  if (!product) return apiClient.get(`/products/${encodeURIComponent(productId)}/sell-options`);
  try {
    // The outlet asked for comes first, then the product's own store. If both are null, no
    // overrides apply.
    const optionsOf = await withLocalDb((db) => readSellOptions(db, [productId], storeId ?? product.store_id));
    return optionsOf(productId);
  } catch (error) {
    console.warn('[productService] Local sell-option enrichment failed; keeping catalog row offline:', error);
    return NO_OPTIONS;
  }
}
