import { type Changes, laidOver } from '@/lib/values/changes';
import { apiClient } from '@/services/api';
import { merchantPath } from './paths';

export interface OutletAssets {
  catalog_id: string | null;
  /** "auto_all" also sells what comes into the catalog later. */
  catalog_listing_mode: 'auto_all' | 'manual';
  warehouse_ids: string[];
  supplier_ids: string[];
  price_book_ids: string[];
}

const assetsPath = (merchantId: string, outletId: string) => merchantPath(merchantId, 'outlets', outletId, 'assets');

export const getOutletAssets = (merchantId: string, outletId: string): Promise<OutletAssets> =>
  apiClient.get(assetsPath(merchantId, outletId));

/** The server takes each list whole, and somebody may have added to it since it was shown. */
export async function putOutletAssets(
  merchantId: string,
  outletId: string,
  changes: Changes<Omit<OutletAssets, 'catalog_listing_mode'>>,
): Promise<OutletAssets> {
  const now = laidOver(await getOutletAssets(merchantId, outletId), changes);
  const touched = Object.entries(now).filter(([field]) => field in changes);
  return apiClient.put(assetsPath(merchantId, outletId), Object.fromEntries(touched));
}

/** Numbers of products, stock lines and open orders, and the money of both sides. */
export interface CatalogAssignPreview {
  catalog_currency?: string | null;
  outlet_currency?: string | null;
  products_leaving?: number;
  products_joining?: number;
  stranded_floor_stock?: number;
  stranded_van_stock?: number;
  booked_orders_with_old_lines?: number;
}

export const previewOutletCatalogAssign = (
  merchantId: string,
  outletId: string,
  catalogId: string,
): Promise<CatalogAssignPreview> =>
  apiClient.get(
    `${merchantPath(merchantId, 'outlets', outletId, 'catalog-preview')}?${new URLSearchParams({ catalog_id: catalogId })}`,
  );
