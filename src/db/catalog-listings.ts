import { readAppState, writeAppState } from './app-state';
import type { LocalDb, ReadDb } from './driver/types';
import { floorStockJoinsSql } from './stock/floor';

/**
 * Which products an outlet has is decided in one of two ways. In the older one a product belongs to the outlet through
 * its own `store_id`. In listing mode products belong to a catalog, the outlet follows one catalog, and a
 * `store_products` row lists a product at the outlet.
 *
 * The SQL pieces stand in queries where `p` is `products` and `sp` is `store_products`.
 */

export const CATALOG_LISTING_MODE = 'listings_v1';

export const storeCatalogNameKey = (storeId: string): string => `store_catalog_name:${storeId}`;

export function catalogListingModeKey(storeId: string): string {
  return `catalog_mode:${storeId}`;
}

/** Condition: the listing sells the product at the outlet. Binds the outlet. */
export const SELLABLE_LISTING_SQL = `sp.store_id = ? AND sp.is_active = 1
  AND p.deleted_at IS NULL AND COALESCE(p.is_active, 1) = 1 AND p.catalog_id IS NOT NULL
  AND EXISTS (
    SELECT 1 FROM stores listing_store
    WHERE listing_store.id = sp.store_id AND listing_store.catalog_id IS NOT NULL
      AND listing_store.catalog_id = p.catalog_id
  )`;
export const sellableListing = SELLABLE_LISTING_SQL;

/** The floor stock of a listed product, at the listing's outlet rather than the product's. Binds nothing. */
export const SELLABLE_LISTING_FLOOR_JOINS_SQL = floorStockJoinsSql('sp.store_id');

/** Condition: the product is the outlet's own and on sale. Binds the outlet. */
export const LEGACY_SELLABLE_SQL = 'p.store_id = ? AND p.is_active = 1 AND p.deleted_at IS NULL';

/** Condition: the outlet sells the product, or still holds stock of it anywhere. Binds the outlet three times. */
export const OUTLET_INVENTORY_PRODUCT_SQL = `(
  EXISTS (SELECT 1 FROM store_products sp WHERE sp.product_id = p.id AND ${SELLABLE_LISTING_SQL})
  OR EXISTS (
    SELECT 1 FROM inventory_balances held
    WHERE held.product_id = p.id AND held.store_id = ? AND COALESCE(held.quantity_base, 0) <> 0
  )
  OR EXISTS (
    SELECT 1 FROM inventory held
    WHERE held.product_id = p.id AND held.store_id = ? AND held.deleted_at IS NULL AND COALESCE(held.quantity, 0) <> 0
  )
)`;

/** Condition: one product, if the outlet may adjust its stock. Binds the product, then the outlet four times. */
export const INVENTORY_ADJUSTMENT_WHERE_SQL = `p.id = ? AND p.deleted_at IS NULL
  AND (p.store_id = ? OR ${OUTLET_INVENTORY_PRODUCT_SQL})`;

/** Nothing ever takes the mark away again. */
export async function setCatalogListingMode(db: LocalDb, storeId: string | null | undefined): Promise<void> {
  if (storeId) await writeAppState(db, catalogListingModeKey(storeId), CATALOG_LISTING_MODE);
}

export async function isCatalogListingMode(db: ReadDb, storeId: string | null | undefined): Promise<boolean> {
  if (!storeId) return false;
  try {
    if ((await readAppState(db, catalogListingModeKey(storeId))) === CATALOG_LISTING_MODE) return true;
    const listing = await db.getFirstAsync('SELECT 1 FROM store_products WHERE store_id = ? LIMIT 1', [storeId]);
    return listing !== null;
  } catch {
    return false;
  }
}

/** Whether the server's catalog decides what the outlet has: in listing mode, or when it follows a catalog. */
export async function useServerAlignedCatalogScope(db: LocalDb, storeId: string | null | undefined): Promise<boolean> {
  if (!storeId) return false;
  if (await isCatalogListingMode(db, storeId)) return true;
  try {
    const store = await db.getFirstAsync<{ catalog_id: string | null }>(
      'SELECT catalog_id FROM stores WHERE id = ? LIMIT 1',
      [storeId],
    );
    return Boolean(store?.catalog_id?.trim());
  } catch {
    return false;
  }
}

export interface OutletListing {
  deleted?: boolean;
  listing_active?: boolean;
  product_active?: boolean;
  product_catalog_id?: string | null;
  store_catalog_id?: string | null;
}

/** The rule of `SELLABLE_LISTING_SQL` for a record in memory. A product state that is not given passes. */
export function isSellableAtOutletCase(row: OutletListing | null | undefined): boolean {
  if (!row || row.deleted) return false;
  if (row.listing_active !== true || row.product_active === false) return false;
  const productCatalog = row.product_catalog_id?.trim();
  return Boolean(productCatalog) && productCatalog === row.store_catalog_id?.trim();
}
