/*
 * Works out quantities and costs for a delivery whose costs come from the catalogue. Each draft
 * line may hold quantities in several units; it is split into one costed entry for each unit, and
 * the line totals, the grand total, the filled-line test and the flat lines to send all build on
 * that split. An unknown cost is null throughout, so that it can't pass for goods that cost
 * nothing.
 */
import { calendarYmd, ymdParts } from '@/lib/dates/calendar-date';
import {
  type DraftLine,
  type FlatLine,
  flattenProductQtyByUom,
  NO_PLACE_REASON,
  NO_PRODUCT_REASON,
  NO_QTY_REASON,
  type ProductsById,
  placeById,
  type StockloomPlace,
  type StockloomProduct,
  type StockloomUom,
  typedBaseQty,
  uomById,
  uomQtyToBase,
} from '@/lib/stock/workspace';

export const NO_SUPPLIER_REASON = 'Supplier is required.';

/** One supplier's goods into one place. */
export interface Delivery {
  supplierId: string;
  placeId: string;
  lines: readonly DraftLine[];
}

export interface ReceiveFlatLine extends FlatLine {
  placeId: string;
  supplierId: string;
  /** Of one of the unit; null when the catalogue has none. */
  unitCostGhs: number | null;
  lineTotalGhs: number | null;
}

/**
 * The fallback to 0 also catches negative zero and what is not a number, so neither reaches a
 * label.
 */
const roundMoney = (amount: number): number => Math.round(amount * 100) / 100 || 0;

/** Of the amounts that are known; null when none is. */
export function sumKnown(amounts: readonly (number | null)[]): number | null {
  const known = amounts.filter((amount) => amount !== null);
  return known.length > 0 ? roundMoney(known.reduce((sum, amount) => sum + amount, 0)) : null;
}

/** Not a number while an entry can't be read. */
export const receiveLineBaseQty = (product: StockloomProduct | undefined, line: DraftLine): number =>
  product ? typedBaseQty(product, line.qtyByUom) : 0;

/**
 * A catalogue cost of zero or less counts as unknown.
 */
export const catalogBuyCostGhs = (unit?: StockloomUom): number | null =>
  unit?.buyCostGhs && unit.buyCostGhs > 0 ? roundMoney(unit.buyCostGhs) : null;

function costedUnits(product: StockloomProduct | undefined, line: DraftLine) {
  if (!product) return [];
  return flattenProductQtyByUom(product, line.qtyByUom).map(({ uomId, qty }) => {
    const unitCostGhs = catalogBuyCostGhs(uomById(product, uomId));
    // The unit cost is rounded before it is multiplied, so the total agrees with the cost shown:
    // 1.256 becomes 1.26, and three of them 3.78, not 3.77.
    return { uomId, qty, unitCostGhs, lineTotalGhs: unitCostGhs === null ? null : roundMoney(unitCostGhs * qty) };
  });
}

/** Null as soon as one of its units has no cost. */
export function receiveLineTotalGhs(product: StockloomProduct | undefined, line: DraftLine): number | null {
  const totals = costedUnits(product, line).map((unit) => unit.lineTotalGhs);
  return totals.includes(null) ? null : sumKnown(totals);
}

export const filledReceiveLines = (lines: readonly DraftLine[], products: ProductsById): DraftLine[] =>
  lines.filter((line) => costedUnits(products.get(line.productId), line).length > 0);

/** Of the lines that have a cost; null when none has. */
export function receiveGrandTotalGhs(lines: readonly DraftLine[], products: ProductsById): number | null {
  const filled = filledReceiveLines(lines, products);
  // Nothing filled in is a known total of 0; null is kept for filled lines of which none has a
  // full cost.
  return filled.length === 0
    ? 0
    : sumKnown(filled.map((line) => receiveLineTotalGhs(products.get(line.productId), line)));
}

export const flattenReceiveLines = (
  { lines, supplierId, placeId }: Delivery,
  products: ProductsById,
): ReceiveFlatLine[] =>
  lines.flatMap(({ productId, ...line }) =>
    costedUnits(products.get(productId), { productId, ...line }).map((unit) => ({
      productId,
      placeId,
      supplierId,
      ...unit,
    })),
  );

export function firstReceiveError(
  delivery: Delivery,
  products: ProductsById,
  places: readonly StockloomPlace[],
): string | null {
  // Quantity comes before supplier, so an empty form is first asked for goods.
  if (flattenReceiveLines(delivery, products).length === 0) return NO_QTY_REASON;
  if (!delivery.supplierId) return NO_SUPPLIER_REASON;
  for (const line of delivery.lines) {
    const product = products.get(line.productId);
    // A line without a known product is an error only if it holds a quantity; blank rows pass.
    if (!product && Object.values(line.qtyByUom).some((qty) => qty !== 0)) return NO_PRODUCT_REASON;
    const total = product && uomQtyToBase(product, line.qtyByUom);
    if (total?.ok === false) return total.message;
    if (total && total.base > 0 && !placeById(places, delivery.placeId)) return NO_PLACE_REASON;
  }
  return null;
}

export const defaultInvoiceRef = (now: Date): string => `INV-${calendarYmd(now).replaceAll('-', '')}`;

/** This time of day on the typed date; now, when the text is no date. */
export function receivedAtFromDate(text: string, now: Date): string {
  // A copy, because setFullYear changes the date it is called on.
  const at = new Date(now);
  if (/^\d{4}-\d{2}-\d{2}$/.test(text.trim())) {
    const [year, month, day] = ymdParts(text.trim());
    // Months count from 0 here. Year, month and day are set in one call, since setting the month
    // alone on a 31st could spill into the next one.
    at.setFullYear(year, month - 1, day);
  }
  return at.toISOString();
}
