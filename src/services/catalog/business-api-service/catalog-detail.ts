/*
 * Asks for one page of a catalog's products, turning the camel-case query into the server's keys
 * and leaving the rest to `withKeys`, which drops those without a value.
 */
import { apiClient } from '@/services/api';
import { merchantPath, withKeys } from './paths';

export interface CatalogDetailQuery {
  search?: string | null;
  limit?: number;
  offset?: number;
  categoryId?: string | null;
  soldAtStoreId?: string | null;
  notSold?: boolean;
  placeholderPrice?: boolean;
}

export interface CatalogDetailPage {
  products: { id: string; name: string; sku: string | null; price_cents: number }[];
  total: number;
}

export function listCatalogDetailProducts(
  merchantId: string,
  catalogId: string,
  query: CatalogDetailQuery = {},
): Promise<CatalogDetailPage> {
  // Both flags are sent as "1" or not at all, so false and undefined ask the same. An `offset` of
  // 0 is still sent, as `withKeys` drops blanks and not zeros.
  const path = withKeys(merchantPath(merchantId, 'catalogs', catalogId, 'detail', 'products'), {
    search: query.search,
    limit: query.limit,
    offset: query.offset,
    category_id: query.categoryId,
    sold_at_store_id: query.soldAtStoreId,
    not_sold: query.notSold ? '1' : null,
    placeholder_price: query.placeholderPrice ? '1' : null,
  });
  return apiClient.get(path);
}
