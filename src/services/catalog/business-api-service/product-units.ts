import type {
  CatalogUnitRule,
  OutletListing,
  OutletListingUnit,
  SellOptionUnit,
  UnitRuleChange,
} from '@/lib/catalog/workspace/data';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { applySellOptionRow } from '../catalog-rows';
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
}

export const getMerchantProduct = (
  merchantId: string,
  productId: string,
  catalogId?: string | null,
): Promise<MerchantProduct> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'products', productId), { catalog_id: catalogId }));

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

export const updateProductStoreSellOptions = (
  merchantId: string,
  productId: string,
  storeId: string,
  units: readonly SellOptionUnit[],
): Promise<{ units: OutletListingUnit[] }> =>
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
