// Products are listed in numbered pages, and one page may take its rows from several catalogs.

export const PRODUCT_LIST_PAGE_SIZES = [50, 100] as const;
export type ProductListPageSize = (typeof PRODUCT_LIST_PAGE_SIZES)[number];
export const DEFAULT_PRODUCT_LIST_PAGE_SIZE: ProductListPageSize = 50;

export const isProductListPageSize = (size: number): size is ProductListPageSize =>
  PRODUCT_LIST_PAGE_SIZES.some((known) => known === size);

const atLeast = (least: number, value: number) => Math.max(least, Math.floor(value));

/** The first page is 1. */
export const productListOffset = (page: number, pageSize: number): number =>
  (atLeast(1, page) - 1) * atLeast(1, pageSize);

export const productListPageCount = (total: number, pageSize: number): number =>
  Math.max(1, Math.ceil(atLeast(0, total) / atLeast(1, pageSize)));

export interface ProductWindow {
  /** Which of the lists. */
  index: number;
  offset: number;
  limit: number;
}

const countOf = (count: unknown): number => Math.max(0, Math.trunc(Number(count)) || 0);

/** Where a page of several lists, one after the other, lies in each of them: one request for each that it touches. */
export function planProductWindow(counts: readonly unknown[], offset: number, limit: number): ProductWindow[] {
  const windows: ProductWindow[] = [];
  let skip = atLeast(0, offset);
  let remaining = atLeast(1, limit);
  counts.map(countOf).forEach((count, index) => {
    const taken = Math.min(remaining, Math.max(0, count - skip));
    if (taken > 0) windows.push({ index, offset: skip, limit: taken });
    remaining -= taken;
    skip = Math.max(0, skip - count);
  });
  return windows;
}
