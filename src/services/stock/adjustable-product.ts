/*
 * Gathers what a stock adjustment needs from the local database: the product, its unit stacks and
 * what is held. One loader serves the outlet's own products and tells whether they still await
 * opening stock; another serves a single warehouse or van and reads product, place and quantity
 * through one handle before it fetches the stack. A separate count tells how many active
 * warehouses serve the outlet.
 */
import { withLocalDb } from '@/db';
import { servesOutletSql } from '@/db/stock';
import { getProductUomStacksLocal } from '@/services/catalog/units/unit-stacks';
import { getInventoryProductById } from './inventory-list';
import { readStockAtLocation } from './levels';
import { STOCK_TABLES } from './movements';
import { hasStockHistory } from './stock-history';

export const ADJUSTABLE_PRODUCT_TABLES = [...STOCK_TABLES, 'products', 'product_uom_stacks'];

/** A product with its units and its Floor stock; null when the outlet may not adjust it. */
export async function loadAdjustableProduct(storeId: string, productId: string) {
  const product = await getInventoryProductById(storeId, productId);
  if (!product) return null;
  // The history is asked for only at zero or below: 3 in stock means false without that query, and
  // 0 with earlier movements is false too.
  const awaitsOpening = product.stock_quantity <= 0 && !(await hasStockHistory(storeId, productId));
  return { product, awaitsOpening, stack: (await getProductUomStacksLocal([productId])).get(productId) ?? [] };
}

export type AdjustableProduct = NonNullable<Awaited<ReturnType<typeof loadAdjustableProduct>>>;

/** The same of a product in a warehouse or a van, which the outlet need not list. */
export async function loadProductAtPlace(productId: string, locationId: string) {
  // Either row may be null if this device lacks it, whereas a missing quantity becomes 0.
  const held = await withLocalDb(async (db) => ({
    product: await db.getFirstAsync<{ name: string | null; base_uom_id: string | null }>(
      'SELECT name, base_uom_id FROM products WHERE id = ?',
      [productId],
    ),
    place: await db.getFirstAsync<{ name: string | null }>('SELECT name FROM inventory_locations WHERE id = ?', [
      locationId,
    ]),
    quantity: (await readStockAtLocation(db, locationId, [productId])).get(productId) ?? 0,
  }));
  return { ...held, stack: (await getProductUomStacksLocal([productId])).get(productId) ?? [] };
}

export type ProductAtPlace = Awaited<ReturnType<typeof loadProductAtPlace>>;

/** Those in use, of the outlet or its organisation. */
export async function countWarehouses(storeId: string): Promise<number> {
  // A null is_active counts as active. An outlet whose own merchant_id is null matches by store_id
  // alone.
  const found = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(
      `SELECT COUNT(*) AS count FROM inventory_locations place
       WHERE location_type = 'warehouse' AND deleted_at IS NULL AND COALESCE(is_active, 1) != 0
         AND ${servesOutletSql('place', '?1')}
         AND (store_id = ?1 OR merchant_id = (SELECT merchant_id FROM stores WHERE id = ?1))`,
      [storeId],
    ),
  );
  return found?.count ?? 0;
}
