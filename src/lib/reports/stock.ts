/*
 * Builds stock rows from loosely filled product data, then totals, groups, searches and labels
 * them. stockRowOf fills in the defaults and works out the low flag and the two values once; the
 * totals and the status read these fields and don't recompute them. A row whose quantity, price or
 * threshold changes must therefore be built anew. Category roll-ups are the same totals taken over
 * each group of rows.
 */
import { formatSummedQuantity, roundBaseQuantity } from '@/lib/quantities/base';
import { formatStockFigure, type PackagingUnit } from '@/lib/quantities/packaging';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { rowSearch } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import { shortDateLabel } from './sales/day-buckets';

/** One product on the outlet's Floor. */
export interface StockRow {
  productId: string;
  name: string;
  sku: string;
  category: string;
  onHand: number;
  threshold: number;
  /** Where a figure isn't whole: it may have to be told in parts. */
  units?: readonly PackagingUnit[];
  /**
   * Derived from onHand and threshold in stockRowOf, and not updated when either changes later.
   */
  isLow: boolean;
  priceCents: number;
  /** Null when none is recorded; its value at cost is then 0. */
  costCents: number | null;
  costValueCents: number;
  retailValueCents: number;
}

export interface SlowStockRow extends StockRow {
  lastSoldAt: string | null;
  /** Null for a product that was never sold. */
  daysSinceSale: number | null;
  /** Where older sales are missing on this device: the day since which it surely wasn't sold. */
  notSince: string | null;
  deadValueCents: number;
}

export interface StockTotals {
  items: number;
  units: number;
  lowItems: number;
  costValueCents: number;
  retailValueCents: number;
}

export type CategoryStockRollup = StockTotals & { category: string };

const UNCATEGORIZED = 'Uncategorized';
export const STOCK_ON_HAND_SEARCH_PLACEHOLDER = 'Search product, SKU, or category';

export const formatReportOnHandQty = ({ onHand, units = [] }: StockRow): string => formatStockFigure(onHand, units);
export const formatReorderQty = ({ threshold, units = [] }: StockRow): string => formatStockFigure(threshold, units);
export const formatReportUnitsTotal = formatSummedQuantity;

/**
 * Adds up the values already rounded in each row, so a total equals the sum of the rows shown
 * beneath it. No rows give zeros.
 */
export function stockTotals(rows: readonly StockRow[]): StockTotals {
  const totals = { items: rows.length, units: 0, lowItems: 0, costValueCents: 0, retailValueCents: 0 };
  for (const row of rows) {
    totals.units += row.onHand;
    totals.lowItems += Number(row.isLow);
    totals.costValueCents += row.costValueCents;
    totals.retailValueCents += row.retailValueCents;
  }
  // Fractional quantities pick up floating-point noise when summed, as 0.1 + 0.2 does, so the
  // units are rounded once at the end. The cents are whole already.
  return { ...totals, units: roundBaseQuantity(totals.units) };
}

type Held = Pick<StockRow, 'productId' | 'onHand' | 'costCents'> &
  Partial<Record<'name' | 'sku' | 'category', string | null>> & {
    threshold?: number | null;
    priceCents?: number | null;
  };

/**
 * A threshold or price of 0 is a real value and is kept; only null or undefined takes the default.
 * An empty name or category, by contrast, is replaced like a missing one.
 */
export function stockRowOf({ productId, onHand, costCents, ...held }: Held): StockRow {
  const threshold = held.threshold ?? DEFAULT_LOW_STOCK_THRESHOLD;
  const priceCents = held.priceCents ?? 0;
  // A product at its threshold is low already: with a threshold of 5, 5 on hand is low and 6 is
  // not. Values are rounded to whole cents, so 1.5 at 333 gives 499.5 and becomes 500. The added 0
  // turns a negative zero into 0, which -2 on hand at no cost would otherwise produce.
  return {
    productId,
    name: held.name || 'Product',
    sku: held.sku?.trim() ?? '',
    category: held.category || UNCATEGORIZED,
    onHand,
    threshold,
    isLow: onHand <= threshold,
    priceCents,
    costCents,
    costValueCents: Math.round(onHand * (costCents ?? 0)) + 0,
    retailValueCents: Math.round(onHand * priceCents) + 0,
  };
}

/** The largest value at cost first. */
export function rollupStockByCategory(rows: readonly StockRow[]): CategoryStockRollup[] {
  // Each group's rows go through stockTotals, so a category carries the same fields as the whole
  // report. Equal cost values are ordered by category name, which keeps the order stable between
  // runs.
  return [...groupBy(rows, (row) => row.category || UNCATEGORIZED)]
    .map(([category, ofCategory]) => ({ category, ...stockTotals(ofCategory) }))
    .sort((a, b) => b.costValueCents - a.costValueCents || a.category.localeCompare(b.category));
}

/** In whole percent; 0 of nothing. */
export const sharePercent = (part: number, whole: number): number => (whole ? Math.round((part / whole) * 100) : 0);

/**
 * "Out" is tested first, because a row with nothing on hand is normally low too. A negative
 * quantity also reads as "Out".
 */
export const stockRowStatus = ({ onHand, isLow }: StockRow) => (onHand <= 0 ? 'Out' : isLow ? 'Low' : 'In stock');

/**
 * The three fields are joined with line breaks, so that the end of one doesn't run straight into
 * the start of the next.
 */
const searchRows = rowSearch(({ name, sku, category }: StockRow) => `${name}\n${sku}\n${category}`);

export const stockOnHandRowMatchesQuery = (row: StockRow, query: string): boolean => searchRows(query)(row);

/** All rows of the categories that the search finds, by their own name or by a product's name or SKU. */
export function rowsOfMatchingCategories(rows: readonly StockRow[], query: string): StockRow[] {
  // This takes two passes: the first collects the categories of the matching rows, the second
  // brings back all rows of those categories. One hit on a SKU thus keeps its whole category,
  // whose totals stay complete.
  const found = new Set(rows.filter((row) => stockOnHandRowMatchesQuery(row, query)).map((row) => row.category));
  return rows.filter((row) => found.has(row.category));
}

export function ageChip({ daysSinceSale, notSince }: Pick<SlowStockRow, 'daysSinceSale' | 'notSince'>): {
  label: string;
  tone: 'danger' | 'warning' | 'neutral';
} {
  // Null has to leave here: it would compare as 0 below and come out as "neutral".
  if (daysSinceSale === null) return { label: 'Never sold', tone: 'danger' };
  const days = daysSinceSale === 0 ? 'Today' : `${daysSinceSale} ${daysSinceSale === 1 ? 'day' : 'days'}`;
  // The day replaces the count of days in the label only; the tone still follows daysSinceSale.
  const label = notSince ? `Not since ${shortDateLabel(notSince)}` : days;
  // Both limits belong to "warning": 30 and 60 days are warnings, 29 is neutral and 61 is danger.
  return { label, tone: daysSinceSale > 60 ? 'danger' : daysSinceSale >= 30 ? 'warning' : 'neutral' };
}
