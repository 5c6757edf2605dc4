import { apiClient } from '@/services/api';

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
  const keys = {
    search: query.search?.trim(),
    limit: query.limit?.toString(),
    offset: query.offset?.toString(),
    category_id: query.categoryId,
    sold_at_store_id: query.soldAtStoreId,
    not_sold: query.notSold && '1',
    placeholder_price: query.placeholderPrice && '1',
  };
  const sent = new URLSearchParams(
    Object.entries(keys).flatMap(([key, value]) => (value ? [[key, value]] : [])),
  ).toString();
  const path = `/merchants/${encodeURIComponent(merchantId)}/catalogs/${encodeURIComponent(catalogId)}/detail/products`;
  return apiClient.get(sent ? `${path}?${sent}` : path);
}
