/*
 * Puts stock into words: types, statuses, money and quantities. Quantities come in base units; the
 * headline splits them into packs, while the base label converts them to the loose unit. Both
 * write their numbers through `countOfUnit`, so grouping and plurals agree between them.
 */
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';
import { formatGroupedQuantity } from '@/lib/quantities/base';
import { unitSizeText } from '@/lib/quantities/packaging';
import type { StockStatus } from './balances';
import type { StockloomProduct } from './snapshot';
import { baseUom, breakdownStock, inLooseUnits, looseUom, type QtyByUom, uomById } from './units';

type WithUnits = Pick<StockloomProduct, 'uoms'>;

const DOC_TYPE_LABELS = new Map([
  ['opening', 'Opening Stock'],
  ['receive', 'Receive'],
  ['transfer', 'Transfer'],
  ['return', 'Return'],
  ['count', 'Physical Count'],
  ['sale', 'Sale'],
  ['void', 'Void'],
]);

/**
 * A type without a label is shown as it stands.
 */
export const docTypeLabel = (type: string): string => DOC_TYPE_LABELS.get(type) ?? type;

/**
 * The Record type makes a status without a label a compile error.
 */
const STATUS_LABELS: Record<StockStatus, string> = { ok: 'In stock', low: 'Low', empty: 'Out of stock' };

export const statusLabel = (status: StockStatus): string => STATUS_LABELS[status];

/** A whole amount, with the sign of the outlet's currency. */
export const formatGhs = (amount: number, currencyCode: string | null | undefined): string =>
  moneyWithSign(getCurrencySymbol(currencyCode), Number.isFinite(amount) ? amount : 0);

/** Only a plain word has a plural: not "kg", "ctn", "doz" or "Crate of 24". The till's `pluralUnit` writes "2 ctns". */
function plural(label: string): string {
  // "Each" and words that end in s, such as "Pieces", also stay as they are.
  if (!/^(?=.*[aeiou])[a-z]{3,}$/i.test(label) || /^(doz|each)$|s$/i.test(label)) return label;
  if (/(x|ch|sh)$/i.test(label)) return `${label}es`;
  // "Berry" becomes "Berries", but "Tray" has a vowel before its y and becomes "Trays".
  return /[^aeiou]y$/i.test(label) ? `${label.slice(0, -1)}ies` : `${label}s`;
}

/** "2 Crates" */
export const countOfUnit = (count: number, label: string): string =>
  `${formatGroupedQuantity(count)} ${count === 1 ? label : plural(label)}`;

/** What stands after a number of loose units. */
export const unitsWord = (product: WithUnits): string => plural(looseUom(product).label);

/** "54 Pieces" */
export const baseUnitsLabel = (product: WithUnits, baseQty: number): string =>
  countOfUnit(inLooseUnits(product, baseQty), looseUom(product).label);

export const asUnitsHeader = (product: WithUnits): string => `As ${unitsWord(product)}`;

/**
 * A factor below 1 is a part of the base unit, so its size is described instead of a multiple.
 */
export const timesUnitsHint = (product: WithUnits, factor: number): string =>
  factor < 1 ? unitSizeText(factor, baseUom(product).label) : `× ${baseUnitsLabel(product, factor)}`;

/** "2 Crates · 6 pc" */
export function stockHeadline(product: WithUnits, baseQty: number): string {
  // The sign is taken off before the split and put once in front, where it holds for the whole:
  // -54 with crates of 24 gives "-2 Crates · 6 pc".
  const parts = breakdownStock(product, Math.abs(baseQty)).map(({ uomId, count }) =>
    countOfUnit(count, uomById(product, uomId)?.label ?? ''),
  );
  // Nothing to split, as with 0, still names the loose unit: "0 pc".
  if (parts.length === 0) return countOfUnit(0, looseUom(product).label);
  return (baseQty < 0 ? '-' : '') + parts.join(' · ');
}

/**
 * The minus already comes from `stockHeadline`, so a plus is all that is added; 0 gets no sign.
 */
export const signedStockHeadline = (product: WithUnits, qty: number): string =>
  (qty > 0 ? '+' : '') + stockHeadline(product, qty);

/** "2 Crates · 6 pc (54 pc)" */
export function stockDetailLabel(product: WithUnits, baseQty: number): string {
  const loose = looseUom(product);
  const headline = stockHeadline(product, baseQty);
  // Without a pack the brackets would repeat the headline: 5 stays "5 pc", while 27 with crates of
  // 12 reads "2 Crates · 3 pc (27 pc)".
  const hasPacks = breakdownStock(product, Math.abs(baseQty)).some(({ uomId }) => uomId !== loose.id);
  return hasPacks ? `${headline} (${baseUnitsLabel(product, baseQty)})` : headline;
}

/** "pc · Crate ×24" */
export const uomSummary = (product: WithUnits): string =>
  product.uoms
    .map(({ label, factor }) => (factor === 1 ? label : `${label} ${unitSizeText(factor, baseUom(product).label)}`))
    .join(' · ');

/** What was typed, unit by unit: "2 Box + 5 Unit". */
export const qtyBreakdownText = (product: WithUnits, qtyByUom: QtyByUom): string =>
  product.uoms
    .filter((unit) => (qtyByUom[unit.id] ?? 0) > 0)
    .map((unit) => `${qtyByUom[unit.id]} ${unit.label}`)
    .join(' + ');
