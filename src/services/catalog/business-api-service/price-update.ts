import type { PriceCorrection } from '@/lib/pricing/corrections';
import type { PriceSaveResult, UnitKey } from '@/lib/pricing/session/batches';
import type { PriceUpdateRow } from '@/lib/pricing/session/rows';
import type { PriceChange } from '@/lib/pricing/session/saving';
import { apiClient } from '@/services/api';
import { merchantPath, withKeys } from './paths';

const path = (merchantId: string) => merchantPath(merchantId, 'catalog', 'price-update');

/** At most 200 products. Those that the answer defers are to be asked for again. */
export const getMerchantPriceUpdate = (
  merchantId: string,
  productIds: readonly string[],
  { catalogId }: { catalogId?: string | null } = {},
): Promise<{ rows: PriceUpdateRow[]; deferred_product_ids: string[] }> =>
  apiClient.get(withKeys(path(merchantId), { product_ids: productIds.join(','), catalog_id: catalogId }));

/** One result for each change, or only those that failed. */
export interface PriceUpdateAnswer {
  results?: PriceSaveResult[];
  errors?: (Partial<UnitKey> & { error?: string | null })[];
}

export const savePriceUpdateRows = (merchantId: string, rows: readonly PriceChange[]): Promise<PriceUpdateAnswer> =>
  apiClient.put(path(merchantId), { rows });

/** Takes away what outlets charge for a unit instead of the catalog's price. */
export const followCatalogPrices = (
  merchantId: string,
  units: readonly { storeId: string; productId: string; uomId: string }[],
): Promise<unknown> =>
  apiClient.post(merchantPath(merchantId, 'catalog', 'follow-prices'), {
    units: units.map(({ storeId, productId, uomId }) => ({ store_id: storeId, product_id: productId, uom_id: uomId })),
  });

/** Old prices that gave way to a unit's, until somebody has looked at the product's prices. */
export const listPriceCorrections = async (merchantId: string): Promise<PriceCorrection[]> =>
  (await apiClient.get<{ corrections: PriceCorrection[] }>(merchantPath(merchantId, 'price-corrections'))).corrections;
