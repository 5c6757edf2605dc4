import { apiClient } from '@/services/api';
import { merchantPath, withKeys } from './paths';

/** A unit of a product as the catalog sells it. */
export interface PriceUpdateRow {
  product_id: string;
  uom_id: string;
  name: string;
  sku?: string | null;
  barcode?: string | null;
  unit_label: string;
  conversion_factor: number;
  is_default_sell: boolean;
  sell_price_cents: number | null;
  buy_cost_cents: number | null;
  product_cost_cents: number | null;
  /** Outlets that keep a price of their own. */
  outlet_override_count?: number;
  /** Goes back with the change, which is refused when the unit has changed since. */
  snapshot_token?: string;
}

export interface PriceUpdateChange {
  product_id: string;
  uom_id: string;
  sell_price_cents?: number;
  buy_cost_cents?: number;
  expected_token?: string;
}

export interface PriceUpdateResult {
  product_id: string;
  uom_id: string;
  status: 'saved' | 'unchanged' | 'conflict' | 'error';
  error?: string;
  current_cents?: number | null;
  snapshot_token?: string;
}

const path = (merchantId: string) => merchantPath(merchantId, 'catalog', 'price-update');

/** At most 200 products. Those that the answer defers are to be asked for again. */
export const getMerchantPriceUpdate = (
  merchantId: string,
  productIds: readonly string[],
  { catalogId }: { catalogId?: string | null } = {},
): Promise<{ rows: PriceUpdateRow[]; deferred_product_ids: string[] }> =>
  apiClient.get(withKeys(path(merchantId), { product_ids: productIds.join(','), catalog_id: catalogId }));

/** One result for each change, in their order. */
export const savePriceUpdateRows = (
  merchantId: string,
  rows: readonly PriceUpdateChange[],
): Promise<{ results: PriceUpdateResult[] }> => apiClient.put(path(merchantId), { rows });
