import { apiClient } from '@/services/api';
import type { StoreRef } from './catalogs';
import { merchantPath, withKeys } from './paths';

interface CatalogProductListing {
  store_id: string;
  is_listed: boolean;
  is_active: boolean;
  marketplace_enabled: boolean;
  /** Null follows the catalog. */
  marketplace_override: boolean | null;
  /** The outlet's own, for the unit that is named beside the catalog's. */
  price_cents: number | null;
  catalog_price?: { price_cents: number | null; label: string | null };
  effective_price_cents: number | null;
}

export interface CatalogProduct {
  id: string;
  name: string;
  sku: string | null;
  barcode: string | null;
  catalog_id: string | null;
  /** Its catalog's, also where the person sees no outlet that sells from it. */
  currency_code: string | null;
  shelf_label_id: string | null;
  taxonomy_leaf_id: string | null;
  is_active: boolean;
  image_url: string | null;
  updated_at: string;
  /** The base unit's name. */
  uom_name: string | null;
  stock_quantity: number;
  base_price_cents: number | null;
  /** Null when no unit is sold. */
  default_sell_unit: { uom_id: string; price_cents: number | null; label: string | null } | null;
  sellable_unit_count: number;
  has_alternate_sell_units: boolean;
  /** Of the outlets that sell from the product's catalog. */
  listings: CatalogProductListing[];
}

export interface MerchantCatalogPage {
  products: CatalogProduct[];
  total: number;
  stores: (StoreRef & { catalog_id: string | null; currency_code: string })[];
}

interface PageQuery {
  search?: string | null;
  limit?: number;
  offset?: number;
}

/**
 * A `catalogId` of "none" asks for the products without a catalog. With `toChange`, for a page on which one press takes all
 * that is found, a search finds no more than is meant.
 */
export const getMerchantCatalog = (
  merchantId: string,
  {
    search,
    limit,
    offset,
    catalogId,
    status,
    toChange,
  }: PageQuery & { catalogId?: string | null; status?: string; toChange?: boolean } = {},
): Promise<MerchantCatalogPage> =>
  apiClient.get(
    withKeys(merchantPath(merchantId, 'catalog'), {
      search,
      limit,
      offset,
      catalog_id: catalogId,
      status: status === 'all' ? null : status,
      to_change: toChange ? 1 : null,
    }),
  );

export const exportMerchantCatalogCsv = (
  merchantId: string,
  { search, catalogId }: { search?: string | null; catalogId?: string | null } = {},
): Promise<{ csv: string }> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'catalog', 'export'), { search, catalog_id: catalogId }));

export const listCatalogProducts = (
  merchantId: string,
  catalogId: string,
  { search, limit, offset }: PageQuery = {},
): Promise<{ products: { id: string; name: string }[]; total: number }> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'catalogs', catalogId, 'products'), { search, limit, offset }));
