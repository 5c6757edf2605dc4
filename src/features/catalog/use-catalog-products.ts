import { useEffect, useRef, useState } from 'react';
import { useServerData } from '@/components/data';
import { useScan } from '@/components/shortcuts';
import {
  MERCHANT_PRODUCTS_PAGE_SIZE,
  MERCHANT_PRODUCTS_SEARCH_DEBOUNCE_MS,
  mergeCatalogProductPages,
} from '@/lib/catalog/merchant-products';
import {
  type CatalogProduct,
  getMerchantCatalog,
  type MerchantCatalogPage,
} from '@/services/catalog/business-api-service';

/** The server gives no more at a time. */
const MOST_ROWS = 500;

interface ShownProducts {
  key: string;
  filter: { search: string; catalogId: string };
  from: MerchantCatalogPage;
  page: MerchantCatalogPage;
}

/** What somebody typed, once they have paused. */
export function useTypedSearch(start = '') {
  const [search, setSearch] = useState(start);
  const [asked, setAsked] = useState(start);
  useScan(setSearch);
  useEffect(() => {
    const timer = setTimeout(() => setAsked(search.trim()), MERCHANT_PRODUCTS_SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [search]);
  return { search, setSearch, asked };
}

/** The products of all catalogs, or of one, in a list that grows as it is scrolled. */
export function useCatalogProducts(
  merchantId: string,
  startSearch?: string,
  startCatalogId = '',
  status = 'all',
  toChange = false,
) {
  const { search, setSearch, asked } = useTypedSearch(startSearch);
  const [catalogId, setCatalogId] = useState(startCatalogId);
  const key = JSON.stringify([merchantId, asked, catalogId, status, toChange]);

  // A reload fetches as many rows as were scrolled to, so the list doesn't shrink under the finger.
  const loaded = useRef({ key, count: 0 });
  const first = useServerData(`merchant-products:${key}`, () => {
    const held = loaded.current.key === key ? loaded.current.count : 0;
    const limit = Math.min(MOST_ROWS, Math.max(MERCHANT_PRODUCTS_PAGE_SIZE, held));
    return getMerchantCatalog(merchantId, { search: asked, catalogId, status, toChange, limit, offset: 0 });
  });

  // The last rows stay until those of the next search are there.
  const [shown, setShown] = useState<ShownProducts | null>(null);
  if (first.data && first.data !== shown?.from)
    setShown({ key, filter: { search: asked, catalogId }, from: first.data, page: first.data });

  const isLoadingMore = useRef(false);
  const [more, setMore] = useState<'idle' | 'loading' | 'failed'>('idle');
  async function loadMore(): Promise<void> {
    if (!shown || shown.from !== first.data || isLoadingMore.current) return;
    const { products, total } = shown.page;
    if (products.length >= total) return;
    isLoadingMore.current = true;
    setMore('loading');
    try {
      const span = { limit: MERCHANT_PRODUCTS_PAGE_SIZE, offset: products.length };
      const next = await getMerchantCatalog(merchantId, { search: asked, catalogId, status, toChange, ...span });
      const page = { ...next, products: mergeCatalogProductPages(products, next.products) };
      loaded.current = { key, count: page.products.length };
      setShown((now) => (now === shown ? { ...shown, page } : now));
      setMore('idle');
    } catch (error) {
      console.warn('[CatalogProducts] Could not load more', error);
      setMore('failed');
    }
    isLoadingMore.current = false;
  }

  return {
    ...{ search, setSearch, catalogId, setCatalogId },
    reading: first,
    /** Missing until the first rows are there, and when those of a search can't be had. */
    page: first.error && !first.data ? undefined : shown?.page,
    /** Changes when the rows are those of another search or catalog. */
    rowsKey: shown?.key,
    /** What the rows were found by, which may be less than is typed by now. */
    filter: shown?.filter,
    /** The rows are still those of the last search. */
    isSearching: !first.error && (shown?.key !== key || search.trim() !== asked),
    loadMore: () => void loadMore(),
    isLoadingMore: more === 'loading',
    hasMoreFailed: more === 'failed',
    patch: (productId: string, change: (product: CatalogProduct) => CatalogProduct) =>
      setShown(
        (now) =>
          now && {
            ...now,
            page: {
              ...now.page,
              products: now.page.products.map((product) => (product.id === productId ? change(product) : product)),
            },
          },
      ),
  };
}

export type CatalogProducts = ReturnType<typeof useCatalogProducts>;
