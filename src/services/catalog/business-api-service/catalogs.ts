import type { Changes } from '@/lib/values/changes';
import { apiClient } from '@/services/api';
import { merchantPath } from './paths';

export interface StoreRef {
  id: string;
  name: string;
}

export interface MerchantCatalog {
  id: string;
  name: string;
  code: string | null;
  is_default: boolean;
  is_active: boolean;
  /** Products that aren't deleted, also those that nobody sells. */
  product_count: number;
  /** Of the first outlet that sells from it, else of the organisation's first. */
  currency_code: string | null;
  assigned_stores: StoreRef[];
  /** Of those, the ones that list products one by one, and where this person may add some. In lists of catalogs only. */
  choosing_stores?: StoreRef[];
}

export interface CatalogDetail extends MerchantCatalog {
  counts: { products: number; outlets: number };
  /** Those that sell from it, with how many of its products. */
  outlets: (StoreRef & { listed_product_count: number })[];
  other_outlets: (StoreRef & { listed_product_count: number })[];
}

export interface CatalogFields {
  name: string;
  code?: string | null;
  is_default?: boolean;
}

export const listMerchantCatalogs = (merchantId: string): Promise<MerchantCatalog[]> =>
  apiClient.get(merchantPath(merchantId, 'catalogs'));

/** Made once: an empty catalog of that name is answered as it is. */
export const createMerchantCatalog = (merchantId: string, catalog: CatalogFields): Promise<MerchantCatalog> =>
  apiClient.post(merchantPath(merchantId, 'catalogs'), { ...catalog, name: catalog.name.trim() });

export const updateMerchantCatalog = (
  merchantId: string,
  catalogId: string,
  changes: Changes<CatalogFields>,
): Promise<MerchantCatalog> => apiClient.patch(merchantPath(merchantId, 'catalogs', catalogId), changes);

/** No outlet sells from it any more. */
export const archiveMerchantCatalog = (merchantId: string, catalogId: string): Promise<MerchantCatalog> =>
  apiClient.patch(merchantPath(merchantId, 'catalogs', catalogId), { is_active: false, archive: true });

export const getCatalogDetail = (merchantId: string, catalogId: string): Promise<CatalogDetail> =>
  apiClient.get(merchantPath(merchantId, 'catalogs', catalogId, 'detail'));

export interface CatalogTransfer {
  action: 'move';
  target_catalog_id: string;
  /** These products, or all of a category. */
  product_ids?: readonly string[];
  category_id?: string;
  /** Without it nothing changes, and the answer says what would. */
  confirm?: boolean;
  /** Needed when products are in stock where they will no longer be sold. */
  confirm_stock?: boolean;
}

export interface CatalogTransferResult {
  action: 'move';
  target_catalog: StoreRef;
  product_count: number;
  outlets_losing: (StoreRef & { product_count: number })[];
  outlets_gaining: StoreRef[];
  stranded_product_count: number;
  needs_stock_confirmation: boolean;
  /** Only once it is done. */
  moved_count?: number;
}

export const transferCatalogProducts = (
  merchantId: string,
  catalogId: string,
  request: CatalogTransfer,
): Promise<CatalogTransferResult> =>
  apiClient.post(merchantPath(merchantId, 'catalogs', catalogId, 'transfer'), request);
