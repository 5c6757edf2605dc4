/*
 * Reads and changes which products an outlet lists and under which shelf label, and reads or
 * creates the labels themselves. Listings are addressed by outlet, labels by merchant, with the
 * outlet named in `store_id`. The ids of those labels are what the listing calls take as
 * `shelf_label_id`, to filter a page or to put products under a label.
 */
import { apiClient } from '@/services/api';
import { merchantPath, withKeys } from './paths';

export interface OutletCatalogListing {
  product_id: string;
  name: string;
  sku: string | null;
  image_url: string | null;
  is_listed: boolean;
  /** What the outlet asks for the base unit. */
  price_cents: number | null;
  shelf_label_id: string | null;
  shelf_label_name: string | null;
}

/**
 * Shared by the reading and the patching call, so that both address the same listings.
 */
const listingsPath = (merchantId: string, outletId: string) =>
  merchantPath(merchantId, 'outlets', outletId, 'catalog-listings');

/** The products of the outlet's catalog. */
export const fetchOutletCatalogListings = (
  merchantId: string,
  outletId: string,
  {
    search,
    shelf_label_id,
    limit,
    offset,
  }: { search?: string | null; shelf_label_id?: string | null; limit?: number; offset?: number } = {},
): Promise<{ products: OutletCatalogListing[]; total: number }> =>
  apiClient.get(withKeys(listingsPath(merchantId, outletId), { search, shelf_label_id, limit, offset }));

/**
 * A call carries one of two shapes: a single `is_listed` for all the products named, or a label
 * for each product by itself. Here a null `shelf_label_id` does reach the server, since the body
 * doesn't pass through `withKeys`, which would drop it.
 */
export const patchOutletCatalogListings = (
  merchantId: string,
  outletId: string,
  changes:
    | { product_ids: readonly string[]; is_listed: boolean }
    | { shelf_label_updates: readonly { product_id: string; shelf_label_id: string | null }[] },
): Promise<{ changed_count: number; skipped_count: number }> =>
  apiClient.patch(listingsPath(merchantId, outletId), changes);

export interface MerchantShelfLabel {
  id: string;
  name: string;
  store_id: string;
  store_name: string;
  product_count: number;
}

/** Of all outlets. With a catalog, those of which products can be moved out of it, and how many. */
export const getMerchantShelfLabels = (
  merchantId: string,
  catalogId?: string,
): Promise<{ shelf_labels: MerchantShelfLabel[] }> =>
  apiClient.get(withKeys(merchantPath(merchantId, 'shelf-labels'), { catalog_id: catalogId }));

export const createMerchantShelfLabel = (
  merchantId: string,
  label: { name: string; store_id: string },
): Promise<{ id: string; name: string; store_id: string }> =>
  apiClient.post(merchantPath(merchantId, 'shelf-labels'), label);
