import { type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode, LEGACY_SELLABLE_SQL, SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql, readLocalProductFloorStock } from '@/db/stock';
import { pickEffectivePriceTierRows, type StoredPriceTier, toPriceTier } from '@/lib/catalog/price-tiers';
import type { CatalogProduct, PriceTier } from '@/lib/catalog/product';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { groupBy } from '@/lib/values/group-by';

/** What the outlet sells, by name, with its list prices, floor stock and tiers. Asks no server. */
export function getProductsLocal(storeId: string): Promise<CatalogProduct[]> {
  return withLocalDb(async (db) => attachLocalPriceTiers(db, await readOutletProducts(db, storeId), storeId));
}

export async function readOutletProducts(db: ReadDb, storeId: string): Promise<CatalogProduct[]> {
  const isListed = await isCatalogListingMode(db, storeId);
  const storeIdExpr = isListed ? 'sp.store_id' : undefined;
  return db.getAllAsync<CatalogProduct>(
    `SELECT p.id, ? AS store_id, COALESCE(p.name, '') AS name, p.description, p.shelf_label_id, pc.name AS shelf_label_name,
       p.taxonomy_leaf_id, p.spec_schema_version, p.spec_values, p.sku, p.barcode,
       COALESCE(${localBaseUnitPriceSql({ storeIdExpr })}, 0) AS price_cents, p.cost_cents,
       ${CANONICAL_FLOOR_STOCK_EXPR} AS stock_quantity, p.low_stock_threshold, p.is_active,
       ${isListed ? 'sp.marketplace_enabled' : 'NULL'} AS marketplace_enabled, p.tax_exempt,
       p.image_url, p.image_thumbnail_url, p.image_path, p.imagekit_file_id, p.base_uom_id, p.tracking_type, p.metadata,
       p.discount_price_cents, p.discount_percentage, p.discount_start_date, p.discount_end_date, p.created_at, p.updated_at
     FROM ${isListed ? 'store_products sp JOIN products p ON p.id = sp.product_id' : 'products p'}
     LEFT JOIN product_categories pc ON pc.id = p.shelf_label_id
     ${floorStockJoinsSql(storeIdExpr)}
     WHERE ${isListed ? SELLABLE_LISTING_SQL : LEGACY_SELLABLE_SQL}
     ORDER BY p.name`,
    [storeId, storeId],
  );
}

/** The public tiers of the catalog and of this outlet. A price book's are the till's matter. */
export async function attachLocalPriceTiers<Product extends { id: string }>(
  db: ReadDb,
  products: readonly Product[],
  storeId: string,
): Promise<(Product & { price_tiers: PriceTier[] })[]> {
  if (products.length === 0) return [];
  const rows = await db.getAllAsync<StoredPriceTier>(
    `SELECT id, product_id, store_id, uom_id, channel, min_quantity, max_quantity, unit_price_cents, display_order
     FROM product_price_tiers
     WHERE product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL AND price_book_id IS NULL
       AND COALESCE(store_id, ?2) = ?2
     ORDER BY display_order, min_quantity`,
    [JSON.stringify(products.map(({ id }) => id)), storeId],
  );
  const byProduct = groupBy(rows, (row) => row.product_id);
  return products.map((product) => {
    const ladders = groupBy(byProduct.get(product.id) ?? [], (row) => row.uom_id ?? '');
    const tiers = [...ladders.values()].flatMap((ladder) => pickEffectivePriceTierRows(ladder, storeId));
    return { ...product, price_tiers: tiers.map(toPriceTier) };
  });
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
