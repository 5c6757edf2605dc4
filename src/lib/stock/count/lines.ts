import { roundBaseQuantity } from '@/lib/quantities/base';
import { WHOLE_UNIT_QUANTITY_MESSAGE } from '@/lib/quantities/entry';
import {
  productAllowsPartQuantities,
  type QtyByUom,
  qtyAt,
  qtyByUomFromBase,
  type StockBalances,
  type StockloomProduct,
  uomQtyToBase,
} from '../workspace';

/** One product of a count in progress. */
export interface CountLine {
  key: string;
  /** Empty while none is chosen. */
  productId: string;
  qtyByUom: QtyByUom;
}

/** What was counted against what the books said, in base units. */
export interface CountPrintRow {
  productId: string;
  systemQty: number;
  countedQty: number;
  varianceQty: number;
}

export type ProductsById = ReadonlyMap<string, StockloomProduct>;

export const nextCountLineKey = () => `cnt-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7)}`;

export const emptyCountLine = (key: string): CountLine => ({ key, productId: '', qtyByUom: {} });

export function applyCountProduct(line: CountLine, product: StockloomProduct | undefined, baseQty: number): CountLine {
  if (!product) return emptyCountLine(line.key);
  return { ...line, productId: product.id, qtyByUom: qtyByUomFromBase(product, baseQty) };
}

export const countLineBaseQty = (product: StockloomProduct | undefined, line: CountLine): number =>
  product ? uomQtyToBase(product, line.qtyByUom) : 0;

export const countHasProduct = (lines: readonly CountLine[], productId: string, exceptKey?: string): boolean =>
  productId !== '' && lines.some((line) => line.key !== exceptKey && line.productId === productId);

export const REPEATED_PRODUCT_REASON = 'Each product can appear once.';

/** Why the count can't be posted yet. */
export function firstCountError(lines: readonly CountLine[], products: ProductsById): string | null {
  const seen = new Set<string>();
  for (const { productId, qtyByUom } of lines.filter((line) => line.productId)) {
    if (seen.has(productId)) return REPEATED_PRODUCT_REASON;
    seen.add(productId);
    const wholeUnits = products.get(productId)?.uoms.filter((unit) => !unit.isFractional) ?? [];
    const typed = wholeUnits.map((unit) => qtyByUom[unit.id] ?? 0);
    if (typed.some((qty) => !(qty <= 0 || Number.isInteger(qty)))) return WHOLE_UNIT_QUANTITY_MESSAGE;
  }
  return seen.size === 0 ? 'Add at least one product.' : null;
}

/** Counted base units by product, in the order of the lines. */
export function countedMapFromLines(lines: readonly CountLine[], products: ProductsById): Map<string, number> {
  const known = lines.filter((line) => products.has(line.productId));
  return new Map(known.map((line) => [line.productId, countLineBaseQty(products.get(line.productId), line)]));
}

export function normalizeCountBaseQty(product: StockloomProduct, counted: number): number {
  const quantity = Math.max(0, roundBaseQuantity(counted) || 0);
  return productAllowsPartQuantities(product) ? quantity : Math.floor(quantity);
}

export function resolveCountPostQuantities(product: StockloomProduct, counted: number, live: number): CountPrintRow {
  const countedQty = normalizeCountBaseQty(product, counted);
  const systemQty = roundBaseQuantity(live);
  return { productId: product.id, systemQty, countedQty, varianceQty: roundBaseQuantity(countedQty - systemQty) };
}

/** The count as it would be posted now, by this device's figures. */
export const buildCountPrintRows = (
  lines: readonly CountLine[],
  products: ProductsById,
  balances: StockBalances,
  placeId: string,
): CountPrintRow[] =>
  lines.flatMap((line) => {
    const product = products.get(line.productId);
    if (!product) return [];
    return resolveCountPostQuantities(product, countLineBaseQty(product, line), qtyAt(balances, product.id, placeId));
  });
