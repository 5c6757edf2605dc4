import { useRef, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useScan } from '@/components/shortcuts';
import type { ProductActivityFilter, ProductStockFilter } from '@/lib/catalog/store-product-row';
import { OVERVIEW_INVALIDATING_TABLES } from '@/services/catalog/workspace/overview-cache';
import {
  countStoreProducts,
  queryStoreProductsPage,
  queryStoreProductsStats,
  type StoreProductsPage,
} from '@/services/stock/store-products';

const TABLES = [...OVERVIEW_INVALIDATING_TABLES, 'inventory', 'inventory_balances', 'stores'];
/** Enough to fill a tall window: every letter of a search reads them anew. */
const FIRST_ROWS = 30;

export function useStoreProducts(storeId: string) {
  const [search, setSearch] = useState('');
  useScan(setSearch);
  const [stockFilter, setStockFilter] = useState<ProductStockFilter>('all');
  const [activityFilter, setActivityFilter] = useState<ProductActivityFilter>('active');
  const request = { storeId, search: search.trim(), stockFilter, activityFilter };
  const key = JSON.stringify(request);

  // A reload fetches as many rows as were scrolled to, so the list doesn't shrink under the finger.
  const loaded = useRef({ key, count: 0 });
  const first = useLocalData(key, TABLES, () => {
    const limit = Math.max(FIRST_ROWS, loaded.current.key === key ? loaded.current.count : 0);
    return queryStoreProductsPage({ ...request, limit, countsAll: false });
  });
  // The last rows stay until those of the next letter are there.
  const [shown, setShown] = useState<{ key: string; from: StoreProductsPage; page: StoreProductsPage } | null>(null);
  if (first.data && first.data !== shown?.from) setShown({ key, from: first.data, page: first.data });

  // After the first rows: the counts read every product.
  const stats = useLocalData(shown && `product-stats:${storeId}`, TABLES, () => queryStoreProductsStats(storeId)).data;
  const total = useLocalData(first.data?.hasMore ? key : null, TABLES, () => countStoreProducts(request)).data;

  async function loadMore(): Promise<void> {
    if (!shown?.page.nextCursor || shown.from !== first.data) return;
    const next = await queryStoreProductsPage({ ...request, cursor: shown.page.nextCursor, countsAll: false });
    const page = { ...next, items: [...shown.page.items, ...next.items] };
    loaded.current = { key, count: page.items.length };
    setShown((now) => (now === shown ? { ...shown, page } : now));
  }

  return {
    ...{ search, setSearch, stockFilter, setStockFilter, activityFilter, setActivityFilter },
    rows: shown?.page.items,
    /** Changes when the rows are those of another search or filter. */
    rowsKey: shown?.key,
    total: shown?.page.hasMore ? total : shown?.page.items.length,
    hasFailed: first.status === 'failed',
    retry: first.retry,
    loadMore: () => void loadMore().catch((error) => console.warn('[StoreProducts] Could not load more', error)),
    kpiCounts: stats && { all: stats.totalProducts, in_stock: stats.inStock, expiring: stats.expiring },
  };
}
