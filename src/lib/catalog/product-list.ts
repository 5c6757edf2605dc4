import { NOT_AVAILABLE_TO_SELL } from './workspace/price-headline';

// Lists of a catalog's products, a page at a time.

export const PRODUCT_LIST_PAGE_SIZES = [50, 100] as const;
export type ProductListPageSize = (typeof PRODUCT_LIST_PAGE_SIZES)[number];
export const DEFAULT_PRODUCT_LIST_PAGE_SIZE: ProductListPageSize = 50;

export const isProductListPageSize = (size: unknown): size is ProductListPageSize =>
  PRODUCT_LIST_PAGE_SIZES.some((offered) => offered === size);

const atLeast = (least: number, value: number) => (Number.isFinite(value) ? Math.max(least, Math.floor(value)) : least);

/** Pages are counted from 1. */
export const productListOffset = (page: number, size: number): number => (atLeast(1, page) - 1) * atLeast(1, size);

export const productListPageCount = (total: number, size: number): number =>
  Math.max(1, Math.ceil(atLeast(0, total) / atLeast(1, size)));

export interface ProductWindow {
  /** Which of the lists. */
  index: number;
  offset: number;
  limit: number;
}

/** One page of several lists that stand one after the other: what to ask of each that it touches. */
export function planProductWindow(
  counts: readonly (number | null | undefined)[],
  offset: number,
  limit: number,
): ProductWindow[] {
  const windows: ProductWindow[] = [];
  let skip = atLeast(0, offset);
  let remaining = atLeast(1, limit);
  for (const [index, given] of counts.entries()) {
    const count = atLeast(0, Number(given));
    if (skip >= count) {
      skip -= count;
      continue;
    }
    const taken = Math.min(remaining, count - skip);
    windows.push({ index, offset: skip, limit: taken });
    skip = 0;
    remaining -= taken;
    if (remaining === 0) break;
  }
  return windows;
}

interface ListedProduct {
  base_price_cents?: number | null;
  /** Null when no unit of it is sold. */
  default_sell_unit?: { price_cents?: number | null; label?: string | null } | null;
}

export function formatCatalogListPrice(
  { base_price_cents, default_sell_unit: unit }: ListedProduct,
  formatPrice: (cents: number | null | undefined) => string,
): { text: string; muted: boolean } {
  if (unit === undefined) return { text: formatPrice(base_price_cents), muted: false };
  if (unit?.price_cents == null) return { text: NOT_AVAILABLE_TO_SELL, muted: true };
  return { text: formatPrice(unit.price_cents) + (unit.label ? ` / ${unit.label}` : ''), muted: false };
}
