import { isNothing, roundBaseQuantity } from '@/lib/quantities/base';
import { INVALID_QUANTITY_MESSAGE, QuantityEntryError, WHOLE_UNIT_QUANTITY_MESSAGE } from '@/lib/quantities/entry';
import {
  type DraftLine,
  productAllowsPartQuantities,
  qtyAt,
  qtyByUomFromBase,
  type StockBalances,
  type StockloomProduct,
  typedBaseQty,
  uomQtyToBase,
} from '../workspace';

/** What the books held when something was counted. What has moved since isn't missing. */
export interface BooksThen {
  at: string;
  /** Up to when the device knew what others had moved. */
  heardAt?: string;
  /** In base units. */
  systemQty: number;
}

/** One product of a count in progress. */
export interface CountLine extends DraftLine {
  /** When its quantity was typed or scanned. */
  books?: BooksThen;
  /** Another screen put it here. */
  isAsked?: boolean;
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

/** Without a quantity nothing is counted yet. */
export function applyCountProduct(line: CountLine, product: StockloomProduct | undefined, baseQty = 0): CountLine {
  const empty = emptyCountLine(line.key);
  if (!product) return empty;
  return { ...empty, productId: product.id, qtyByUom: baseQty > 0 ? qtyByUomFromBase(product, baseQty) : {} };
}

/** Not a number while an entry can't be read. */
export const countLineBaseQty = (product: StockloomProduct | undefined, line: CountLine): number =>
  product ? typedBaseQty(product, line.qtyByUom) : 0;

const isCounted = ({ qtyByUom }: CountLine): boolean => Object.keys(qtyByUom).length > 0;

/** Another screen led here, and nobody has counted it. */
export const isUnused = (line: CountLine): boolean => line.isAsked === true && !isCounted(line);

/** The lines after a change: each new quantity with what the books hold, and nothing unused beside the next product. */
export function afterCounting(
  before: readonly CountLine[],
  lines: readonly CountLine[],
  booksNow: (productId: string) => BooksThen,
): CountLine[] {
  const quantities = new Set(before.map((line) => line.qtyByUom));
  const products = new Set(['', ...before.map((line) => line.productId)]);
  const next = lines.filter((line) => !products.has(line.productId));
  const kept = next.length > 0 ? lines.filter((line) => next.includes(line) || !isUnused(line)) : lines;
  return kept.map((line) =>
    isCounted(line) && !quantities.has(line.qtyByUom) ? { ...line, books: booksNow(line.productId) } : line,
  );
}

/** Longer than any shelf is counted, midnight or not, and shorter than a night. */
const COUNTED_LONG_AGO_MS = 6 * 60 * 60_000;

/** An article that was counted long ago is counted anew once it is scanned: its old figure would pass for today's. */
export const beforeScan = (lines: readonly CountLine[], productId: string, nowMs: number): readonly CountLine[] =>
  lines.map((line) =>
    line.productId === productId && line.books && nowMs - Date.parse(line.books.at) > COUNTED_LONG_AGO_MS
      ? { ...emptyCountLine(line.key), productId }
      : line,
  );

export const countHasProduct = (lines: readonly CountLine[], productId: string, exceptKey?: string): boolean =>
  productId !== '' && lines.some((line) => line.key !== exceptKey && line.productId === productId);

export const REPEATED_PRODUCT_REASON = 'Each product can appear once.';

/** Why the count can't be posted yet. */
export function firstCountError(lines: readonly CountLine[], products: ProductsById): string | null {
  const seen = new Set<string>();
  for (const { productId, qtyByUom } of lines.filter((line) => line.productId)) {
    if (seen.has(productId)) return REPEATED_PRODUCT_REASON;
    seen.add(productId);
    const product = products.get(productId);
    const total = product && uomQtyToBase(product, qtyByUom, WHOLE_UNIT_QUANTITY_MESSAGE);
    if (total?.ok === false) return total.message;
  }
  return seen.size === 0 ? 'Add at least one product.' : null;
}

/** Counted base units by product, in the order of the lines. */
export function countedMapFromLines(lines: readonly CountLine[], products: ProductsById): Map<string, number> {
  const known = lines.filter((line) => products.has(line.productId) && !isUnused(line));
  return new Map(
    known.map((line) => {
      const counted = countLineBaseQty(products.get(line.productId), line);
      // Read as none it would empty the shelf.
      if (Number.isNaN(counted)) throw new QuantityEntryError(INVALID_QUANTITY_MESSAGE);
      return [line.productId, counted];
    }),
  );
}

export function normalizeCountBaseQty(product: StockloomProduct, counted: number): number {
  const quantity = Math.max(0, roundBaseQuantity(counted) || 0);
  return productAllowsPartQuantities(product) ? quantity : Math.floor(quantity);
}

export function resolveCountPostQuantities(product: StockloomProduct, counted: number, live: number): CountPrintRow {
  const countedQty = normalizeCountBaseQty(product, counted);
  const systemQty = roundBaseQuantity(live);
  const difference = roundBaseQuantity(countedQty - systemQty);
  return {
    productId: product.id,
    systemQty,
    countedQty,
    varianceQty: isNothing(difference, product.uoms) ? 0 : difference,
  };
}

/** The count as it would be posted now, by this device's figures. Lines that are unused or can't be read yet are left out. */
export const buildCountPrintRows = (
  lines: readonly CountLine[],
  products: ProductsById,
  balances: StockBalances,
  placeId: string,
): CountPrintRow[] =>
  lines.flatMap((line) => {
    const product = products.get(line.productId);
    const counted = countLineBaseQty(product, line);
    if (!product || isUnused(line) || Number.isNaN(counted)) return [];
    return resolveCountPostQuantities(product, counted, line.books?.systemQty ?? qtyAt(balances, product.id, placeId));
  });
