import { newId } from '@/lib/ids';
import type { StockloomSnapshot } from './snapshot';
import type { QtyByUom } from './units';

/** A line of a delivery or a transfer while it is typed. */
export interface DraftLine {
  key: string;
  /** Empty until a product is picked. */
  productId: string;
  qtyByUom: QtyByUom;
  /** Its product, or with one its quantity, is what comes next. Another number asks for it anew. */
  isNext?: number;
}

/** One unit of a line, as it is sent. */
export interface FlatLine {
  productId: string;
  uomId: string;
  /** In that unit. */
  qty: number;
}

export type ProductsById = StockloomSnapshot['productsById'];

export const emptyDraftLine = (productId = ''): DraftLine => ({ key: newId(), productId, qtyByUom: {} });

export const NO_PRODUCT_REASON = 'Pick a product.';
export const NO_PLACE_REASON = 'Pick Floor or a warehouse.';
export const NO_QTY_REASON = 'Add at least one qty.';

export const lineCountLabel = (count: number): string => `${count} ${count === 1 ? 'line' : 'lines'}`;

/** Each name that says something, once. */
export const distinctNames = (names: readonly string[]): string[] => [
  ...new Set(names.map((name) => name.trim()).filter(Boolean)),
];

/** "26/12/2026, 17:05:09" on the device's clock; a text that is no time stays as it is. */
export function documentTime(time: string | Date): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : date.toLocaleString('en-GB');
}
