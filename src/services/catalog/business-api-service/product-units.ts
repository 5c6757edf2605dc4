import type {
  CatalogUnitRule,
  OutletListing,
  OutletListingUnit,
  SellOptionUnit,
  UnitRuleChange,
  UnitRuleResult,
} from '@/lib/catalog/workspace/data';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { applySellOptionRow, applyStoreProductListings } from '../catalog-rows';
import { mirrorOutletBasePrice } from '../outlet-price';
import { merchantPath, withKeys } from './paths';

type ProductPermission =
  | 'can_update_product'
  | 'can_update_prices'
  | 'can_review_prices'
  | 'can_view_costs'
  | 'can_view_inventory'
  | 'can_adjust_inventory'
  | 'can_manage_outlet_units';

export interface MerchantProduct {
  product: ServerRow;
  /** Unit stack rows, with `uom_name` and `uom_abbreviation`. */
  units: ServerRow[];
  listings: OutletListing[];
  stock: { store_id: string; quantity: number }[];
  permissions: Record<ProductPermission, boolean>;
  pricing: { tiers: ServerRow[]; book_rates: ServerRow[] };
  /** Goes back with a change of the packaging, which is refused when the units have changed since. */
  packaging_token: string;
}

export const getMerchantProduct = (
  merchantId: string,
  productId: string,
  catalogId?: string | null,
): Promise<MerchantProduct> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'products', productId), { catalog_id: catalogId }));

/** Takes the product out of every catalog, shop and warehouse; 409 `CONFIRM_NAME_MISMATCH` for another name. */
export const deleteCatalogProductMaster = (
  merchantId: string,
  productId: string,
  confirmation: { confirm_name: string },
): Promise<void> => apiClient.delete(merchantPath(merchantId, 'products', productId), confirmation);

export interface PackagingChange {
  /** The product's `packaging_token`. */
  expected_token: string;
  /** Packs by their size in stock units; below 1 for a part of one. Those that exist already may be among them. */
  units: {
    uom_id: string;
    conversion_factor: number;
    sell_price_cents?: number | null;
    buy_cost_cents?: number | null;
    allow_buying?: boolean;
    allow_selling?: boolean;
  }[];
  /** A new price of the stock unit itself. */
  stock_price_cents?: number;
}

/** 409 `PACKAGING_STALE` when the units have changed, `PACKAGING_CONFLICT` when one is set up with another size. */
export const applyMerchantProductPackaging = (
  merchantId: string,
  productId: string,
  change: PackagingChange,
): Promise<{ added_count: number }> =>
  apiClient.post(merchantPath(merchantId, 'products', productId, 'packaging'), change);

const rulesPath = (merchantId: string, catalogId: string) =>
  merchantPath(merchantId, 'catalogs', catalogId, 'unit-rules');

export const getCatalogUnitRules = (
  merchantId: string,
  catalogId: string,
  productIds: readonly string[],
): Promise<{ rows: CatalogUnitRule[] }> =>
  apiClient.get(withKeys(rulesPath(merchantId, catalogId), { product_ids: productIds.join(',') }));

export const patchCatalogUnitRules = (
  merchantId: string,
  catalogId: string,
  changes: readonly UnitRuleChange[],
): Promise<{ results: UnitRuleResult[] }> => apiClient.patch(rulesPath(merchantId, catalogId), { changes });

export interface OutletSellOptions {
  store_id: string;
  store_name: string;
  /** Every till there honours in-store switches of single units. */
  channel_controls_active: boolean;
  store_protocol_version: number;
  units: (OutletListingUnit & { name: string | null })[];
}

export const getProductStoreSellOptions = (
  merchantId: string,
  productId: string,
): Promise<{ stores: OutletSellOptions[] }> =>
  apiClient.get(merchantPath(merchantId, 'products', productId, 'sell-options'));

export const updateProductStoreSellOptions = (
  merchantId: string,
  productId: string,
  storeId: string,
  units: readonly SellOptionUnit[],
): Promise<{ units: OutletListingUnit[] }> =>
  apiClient.put(merchantPath(merchantId, 'products', productId, 'stores', storeId, 'sell-options'), { units });

export interface ProductListing {
  store_id: string;
  is_active: boolean;
  marketplace_enabled: boolean;
  marketplace_override: boolean | null;
  /** The outlet's own, for the unit that its till sells. */
  price_cents: number | null;
}

/** A price of null follows the catalog again. What is left out stays as it is. */
export const updateProductCatalogListings = (
  merchantId: string,
  productId: string,
  listings: readonly { store_id: string; is_active?: boolean; price_cents?: number | null }[],
): Promise<{ listings: ProductListing[] }> =>
  apiClient.put(merchantPath(merchantId, 'products', productId, 'listings'), { listings });

/** Shows what the server has saved without waiting for the next pull. */
export function syncStoreProductSellOptionsLocally(
  rows: readonly (SellOptionUnit & { store_id: string; product_id: string; has_override: boolean })[],
): Promise<void> {
  const change = { reason: 'sell-options-saved', tables: ['store_product_sell_options'], assertPolicy: false };
  return writeLocally(change, async ({ db, touch }) => {
    for (const { has_override: hasOverride, ...row } of rows) {
      const { store_id, product_id, uom_id } = row;
      await applySellOptionRow(db, { store_id, product_id, uom_id }, 'delete');
      if (hasOverride) await applySellOptionRow(db, row);
      touch([], [product_id]);
    }
  });
}

/**
 * The same for listings. An outlet's price is that of a unit there, as no till reads one from the listing. A row
 * that differs from the catalog in nothing any more goes, as it did on the server.
 */
export function syncStoreProductsLocally(
  rows: readonly {
    store_id: string;
    product_id: string;
    is_active: boolean;
    marketplace_enabled: boolean | null;
    price_cents: number | null;
  }[],
): Promise<void> {
  const tables = ['store_products', 'store_product_sell_options'];
  return writeLocally({ reason: 'listings-saved', tables, assertPolicy: false }, async ({ db, touch }) => {
    const stored = await db.getAllAsync<{ store_id: string; product_id: string }>(
      `SELECT store_id, product_id, shelf_label_id, version FROM store_products
       WHERE product_id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(rows.map(({ product_id }) => product_id))],
    );
    await applyStoreProductListings(
      db,
      rows.map(({ price_cents: _, ...listing }) => ({
        // The server's answer names neither shelf nor version.
        ...stored.find((row) => row.store_id === listing.store_id && row.product_id === listing.product_id),
        ...listing,
      })),
    );
    for (const { store_id, product_id, price_cents } of rows) {
      await mirrorOutletBasePrice(db, { storeId: store_id, productId: product_id }, price_cents);
      touch([], [product_id]);
    }
  });
}
