import { useRef, useState } from 'react';
import { useLocalData } from '@/components/data';
import type { ProductActivityFilter, ProductStockFilter } from '@/lib/catalog/store-product-row';
import { OVERVIEW_INVALIDATING_TABLES } from '@/services/catalog/workspace/overview-cache';
import {
  queryStoreProductsPage,
  queryStoreProductsStats,
  STORE_PRODUCTS_PAGE_SIZE,
  type StoreProductsPage,
} from '@/services/stock/store-products';

const TABLES = [...OVERVIEW_INVALIDATING_TABLES, 'inventory', 'inventory_balances', 'stores'];

export function useStoreProducts(storeId: string) {
  const [search, setSearch] = useState('');
  const [stockFilter, setStockFilter] = useState<ProductStockFilter>('all');
  const [activityFilter, setActivityFilter] = useState<ProductActivityFilter>('active');
  const request = { storeId, search: search.trim(), stockFilter, activityFilter };
  const key = JSON.stringify(request);

  // A reload fetches as many rows as were scrolled to, so the list doesn't shrink under the finger.
  const loaded = useRef({ key, count: 0 });
  const first = useLocalData(key, TABLES, () => {
    const limit = Math.max(STORE_PRODUCTS_PAGE_SIZE, loaded.current.key === key ? loaded.current.count : 0);
    return queryStoreProductsPage({ ...request, limit });
  });
  // The last rows stay until those of the next letter are there.
  const [shown, setShown] = useState<{ from: StoreProductsPage; page: StoreProductsPage } | null>(null);
  if (first.data && first.data !== shown?.from) setShown({ from: first.data, page: first.data });

  // After the first rows: the counts read every product.
  const stats = useLocalData(shown && `product-stats:${storeId}`, TABLES, () => queryStoreProductsStats(storeId)).data;

  async function loadMore(): Promise<void> {
    if (!shown?.page.nextCursor || shown.from !== first.data) return;
    const next = await queryStoreProductsPage({ ...request, cursor: shown.page.nextCursor });
    const page = { ...next, totalMatching: shown.page.totalMatching, items: [...shown.page.items, ...next.items] };
    loaded.current = { key, count: page.items.length };
    setShown((now) => (now === shown ? { ...shown, page } : now));
  }

  return {
    ...{ search, setSearch, stockFilter, setStockFilter, activityFilter, setActivityFilter },
    page: shown?.page,
    hasFailed: first.status === 'failed',
    retry: first.retry,
    loadMore: () => void loadMore().catch((error) => console.warn('[StoreProducts] Could not load more', error)),
    kpiCounts: stats && { all: stats.totalProducts, in_stock: stats.inStock, expiring: stats.expiring },
  };
}
