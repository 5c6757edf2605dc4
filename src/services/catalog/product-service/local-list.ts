import { type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode, LEGACY_SELLABLE_SQL, SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { columnsOf, readJsonRows } from '@/db/json-rows';
import { ALL_PRODUCTS, inSliceSql, readTableInSlices } from '@/db/read-slices';
import type { ProductRow } from '@/db/schema/rows';
import { shelfIdSql, shelfJoinSql } from '@/db/shelves';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql, readLocalProductFloorStock } from '@/db/stock';
import { pickEffectivePriceTierRows, type StoredPriceTier, toPriceTier } from '@/lib/catalog/price-tiers';
import type { CatalogProduct, PriceTier } from '@/lib/catalog/product';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { groupBy } from '@/lib/values/group-by';

/** What the outlet sells, by name, with its list prices, floor stock and tiers. Asks no server. */
export async function getProductsLocal(storeId: string): Promise<CatalogProduct[]> {
  const products = await readOutletProducts(storeId);
  const ids = products.map(({ id }) => id);
  const tiersOf = await withLocalDb((db) => readPriceTiers(db, ids, storeId));
  for (const product of products) product.price_tiers = tiersOf(product.id);
  return products;
}

/** Of all outlets, and without counting them to the end. */
export async function holdsMoreProductsThan(count: number): Promise<boolean> {
  return (await withLocalDb((db) => db.getFirstAsync('SELECT 1 FROM products LIMIT 1 OFFSET ?', [count]))) !== null;
}

const AS_STORED = columnsOf('p', [
  'id',
  'description',
  'shelf_label_id',
  'taxonomy_leaf_id',
  'spec_schema_version',
  'spec_values',
  'sku',
  'barcode',
  'cost_cents',
  'low_stock_threshold',
  'is_active',
  'tax_exempt',
  'image_url',
  'image_thumbnail_url',
  'image_path',
  'imagekit_file_id',
  'base_uom_id',
  'tracking_type',
  'metadata',
  'discount_price_cents',
  'discount_percentage',
  'discount_start_date',
  'discount_end_date',
  'created_at',
  'updated_at',
]);

const byName = (a: CatalogProduct, b: CatalogProduct) =>
  a.name === b.name ? (a.id < b.id ? -1 : 1) : a.name < b.name ? -1 : 1;

/** All of them, the first so many by name, or those named. */
export async function readOutletProducts(
  storeId: string,
  which?: number | readonly string[],
): Promise<CatalogProduct[]> {
  const { isListed, currency_code } = await withLocalDb(async (db) => ({
    isListed: await isCatalogListingMode(db, storeId),
    ...(await db.getFirstAsync<{ currency_code: string | null }>('SELECT currency_code FROM stores WHERE id = ?', [
      storeId,
    ])),
  }));
  const storeIdExpr = isListed ? 'sp.store_id' : undefined;
  const fields = {
    ...AS_STORED,
    store_id: storeIdExpr ?? 'p.store_id',
    shelf_label_id: shelfIdSql(storeIdExpr ?? 'p.store_id'),
    name: "COALESCE(p.name, '')",
    shelf_label_name: 'pc.name',
    shelf_label_order: 'pc.sort_order',
    price_cents: `COALESCE(${localBaseUnitPriceSql({ storeIdExpr })}, 0)`,
    stock_quantity: CANONICAL_FLOOR_STOCK_EXPR,
    marketplace_enabled: isListed ? 'sp.marketplace_enabled' : 'NULL',
  };
  const read = async (db: ReadDb, products: string, order: string, params: readonly (number | string)[]) => {
    const rows = await readJsonRows<CatalogProduct>(
      db,
      fields,
      `FROM ${products} ${isListed ? 'CROSS JOIN store_products sp ON sp.product_id = p.id' : ''}
       ${shelfJoinSql(storeIdExpr ?? 'p.store_id')}
       ${floorStockJoinsSql(storeIdExpr)}
       WHERE ${isListed ? SELLABLE_LISTING_SQL : LEGACY_SELLABLE_SQL} ${order}`,
      [storeId, ...params],
    );
    return rows.map((row) => Object.assign(row, { currency_code }));
  };
  // The first few are found along the index of names. All of them are read as they lie in the file and sorted then: by
  // name the read would jump through more pages than the cache holds, and fetch each many times.
  if (typeof which === 'number')
    return withLocalDb((db) => read(db, 'products p', 'ORDER BY p.name, p.id LIMIT ?', [which]));
  if (which)
    return withLocalDb((db) =>
      read(db, 'products p', 'AND p.id IN (SELECT value FROM json_each(?))', [JSON.stringify(which)]),
    );
  const products = await readTableInSlices(ALL_PRODUCTS, (db, slice) =>
    read(db, 'products p NOT INDEXED', `AND ${inSliceSql('p')}`, slice),
  );
  return products.sort(byName);
}

/** The public tiers of the catalog and of this outlet, by product. A price book's are the till's matter. */
export async function readPriceTiers(
  db: ReadDb,
  productIds: readonly string[],
  storeId: string,
): Promise<(productId: string) => PriceTier[]> {
  const rows = await db.getAllAsync<StoredPriceTier>(
    `SELECT id, product_id, store_id, uom_id, channel, min_quantity, max_quantity, unit_price_cents, display_order
     FROM product_price_tiers
     WHERE product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL AND price_book_id IS NULL
       AND COALESCE(store_id, ?2) = ?2
     ORDER BY product_id, display_order, min_quantity`,
    [JSON.stringify(productIds), storeId],
  );
  const byProduct = groupBy(rows, (row) => row.product_id);
  return (productId) => {
    const own = byProduct.get(productId);
    if (!own) return [];
    const ladders = groupBy(own, (row) => row.uom_id ?? '');
    return [...ladders.values()].flatMap((ladder) => pickEffectivePriceTierRows(ladder, storeId)).map(toPriceTier);
  };
}

/** The product's own row, with its stock on the outlet's floor. */
export function getProductById(
  productId: string,
  storeId?: string | null,
): Promise<(ProductRow & { stock_quantity: number }) | null> {
  return withLocalDb(async (db) => {
    const row = await db.getFirstAsync<ProductRow>('SELECT p.* FROM products p WHERE p.id = ?', [productId]);
    return row && { ...row, stock_quantity: await readLocalProductFloorStock(db, productId, storeId) };
  });
}

/** The price of the base unit that is in force at the outlet. */
export async function readOutletListPriceCents(
  db: ReadDb,
  productId: string,
  storeId: string | null | undefined,
): Promise<number | null> {
  const outlet = storeId && (await isCatalogListingMode(db, storeId)) ? [storeId] : [];
  const price = localBaseUnitPriceSql({ storeIdExpr: outlet.length > 0 ? '?' : undefined });
  const row = await db.getFirstAsync<{ price: number | null }>(
    `SELECT ${price} AS price FROM products p WHERE p.id = ?`,
    [...outlet, productId],
  );
  return row?.price ?? null;
}
