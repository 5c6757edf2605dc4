import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { Pager } from '@/components/kit/Pager';
import {
  DEFAULT_PRODUCT_LIST_PAGE_SIZE,
  PRODUCT_LIST_PAGE_SIZES,
  productListPageCount,
} from '@/lib/catalog/product-list';

// What long lists of the server's products have in common.

/** While the next page is read the last one stays. */
export function useLastData<T>(data: T | undefined): T | undefined {
  const [last, setLast] = useState(data);
  if (data !== undefined && data !== last) setLast(data);
  return data ?? last;
}

export function useProductPages() {
  const [page, setPage] = useState(1);
  const [size, setSize] = useState<number>(DEFAULT_PRODUCT_LIST_PAGE_SIZE);
  return {
    page,
    size,
    setPage,
    setSize(next: number) {
      setSize(next);
      setPage(1);
    },
    /** A search or a deletion may leave fewer pages than the one that is shown. */
    keepWithin(total: number | undefined) {
      const last = total === undefined ? page : productListPageCount(total, size);
      if (page > last) setPage(last);
    },
  };
}

export type ProductPages = ReturnType<typeof useProductPages>;

/** Nothing while they all fit on the smallest page. */
export function ProductPager({ pages, total }: { pages: ProductPages; total: number }) {
  if (total <= Math.min(...PRODUCT_LIST_PAGE_SIZES)) return null;
  return (
    <View style={styles.pages}>
      <Pager page={pages.page} pageCount={productListPageCount(total, pages.size)} onChange={pages.setPage} />
      <FilterSelect
        label="Products a page"
        value={String(pages.size)}
        options={PRODUCT_LIST_PAGE_SIZES.map((size) => ({ value: String(size), label: String(size) }))}
        onChange={(size) => pages.setSize(Number(size))}
      />
    </View>
  );
}

const styles = StyleSheet.create({ pages: { alignItems: 'center', gap: 8, paddingVertical: 12 } });
