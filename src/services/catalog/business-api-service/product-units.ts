import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { applySellOptionRow } from '../catalog-rows';
import { merchantPath, withKeys } from './paths';

/** A unit as one outlet sells it. An override of null follows the catalog. */
export interface OutletUnit {
  uom_id: string;
  is_active: boolean;
  pos_enabled: boolean;
  pos_override: boolean | null;
  catalog_pos_enabled: boolean;
  marketplace_enabled: boolean;
  marketplace_override: boolean | null;
  sell_price_cents: number | null;
  has_override: boolean;
}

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
  listings: {
    store_id: string;
    store_name: string;
    listed: boolean;
    channel_controls_active: boolean;
    units: OutletUnit[];
  }[];
  stock: { store_id: string; quantity: number }[];
  permissions: Record<ProductPermission, boolean>;
  pricing: { tiers: ServerRow[]; book_rates: ServerRow[] };
}

export const getMerchantProduct = (
  merchantId: string,
  productId: string,
  catalogId?: string | null,
): Promise<MerchantProduct> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'products', productId), { catalog_id: catalogId }));

type UnitSwitches = Record<'pos_enabled' | 'marketplace_enabled' | 'is_fractional', boolean>;

export interface CatalogUnitRule extends UnitSwitches {
  product_id: string;
  uom_id: string;
  allow_selling: boolean;
  /** Goes back with a change, which is refused when the rule has changed since. */
  snapshot_token: string;
  has_fractional_stock: boolean;
}

export type UnitRuleChange = { product_id: string; uom_id: string; expected_token: string } & Partial<UnitSwitches>;

export interface UnitRuleResult {
  product_id: string;
  uom_id: string;
  status: 'updated' | 'unchanged' | 'conflict' | 'error';
  code?: string;
  message?: string;
}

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

/** What an outlet says of a unit; null follows the catalog. */
export interface SellOptionUnit {
  uom_id: string;
  is_active: boolean;
  marketplace_enabled: boolean | null;
  pos_enabled?: boolean | null;
  sell_price_cents: number | null;
}

export const updateProductStoreSellOptions = (
  merchantId: string,
  productId: string,
  storeId: string,
  units: readonly SellOptionUnit[],
): Promise<{ units: OutletUnit[] }> =>
  apiClient.put(merchantPath(merchantId, 'products', productId, 'stores', storeId, 'sell-options'), { units });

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
