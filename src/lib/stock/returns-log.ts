/*
 * Turns flat return lines into two views: a log with one entry per return, and a summary per
 * product with its reasons tallied. Both builders group the same lines and total the units through
 * one rounding helper, so their figures are made alike. The two filters narrow those results by a
 * search text, and a summary's product key can also narrow the log. The last functions word the
 * tallies and judge an outcome from the units returned and restocked. Nothing is stored between
 * calls, and sorting is done on new arrays, never on the input.
 */
import { roundBaseQuantity } from '@/lib/quantities/base';
import { textSearch } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';

export interface ReturnLine {
  returnId: string;
  originalTransactionId: string | null;
  customerName: string | null;
  refundMethod: string | null;
  headerReason: string | null;
  lineReasonCode: string | null;
  productId: string | null;
  productName: string | null;
  sku: string | null;
  units: number;
  /** Those that came back fit to be sold. */
  restockedUnits: number;
  /** Of the whole return. */
  refundAmountCents: number;
  createdAt: string;
  hasPendingSync: boolean;
}

/**
 * These fields are expected to be equal on all lines of one return, as buildReturnLog reads them
 * from the first line alone. The refund in particular must not be summed: three lines of one
 * return each carry the same full amount.
 */
type OfTheReturn = 'originalTransactionId' | 'customerName' | 'refundMethod' | 'refundAmountCents' | 'createdAt';

export interface ReturnLogEntry extends Pick<ReturnLine, OfTheReturn | 'hasPendingSync'> {
  id: string;
  reason: string;
  productIds: string[];
  productNames: string[];
  productsLabel: string;
  unitCount: number;
  restockedUnits: number;
  lineCount: number;
}

export interface ReasonTally {
  reason: string;
  /**
   * Counts lines, not returns: two lines of one return with the same reason give 2 here, but 1 in
   * returnCount.
   */
  count: number;
  units: number;
}

export interface ProductReturnSummary extends Pick<ReturnLine, 'productId' | 'sku' | 'units' | 'restockedUnits'> {
  /**
   * The product ID or, where a line has none, the product name. filterReturnLog therefore looks
   * for it among both.
   */
  productKey: string;
  productName: string;
  returnCount: number;
  reasons: ReasonTally[];
}

/**
 * Rounds once, after the sum, so that fractions added up as floating point numbers don't leave a
 * residue in the total.
 */
const total = (lines: readonly ReturnLine[], of: 'units' | 'restockedUnits') =>
  roundBaseQuantity(lines.reduce((sum, line) => sum + line[of], 0));

/**
 * Null and empty texts drop out, because flatMap flattens the empty array put in their place. The
 * Set keeps the order of first appearance.
 */
const distinct = (texts: readonly (string | null)[]) => [...new Set(texts.flatMap((text) => text || []))];

/**
 * "Return: Damaged" gives "Damaged". A header of only "Return:" is empty once the prefix is gone,
 * so `||` moves on to the line's code and then to the plain word.
 */
export const displayReturnReason = ({ headerReason, lineReasonCode }: ReturnLine): string =>
  headerReason?.replace(/^return:\s*/i, '').trim() || lineReasonCode?.trim() || 'Return';

export function buildReturnLog(all: readonly ReturnLine[]): ReturnLogEntry[] {
  return [...groupBy(all, (line) => line.returnId)].flatMap(([id, lines]) => {
    const [first] = lines;
    // An empty array makes flatMap leave the group out, and the check narrows `first` for the
    // lines below.
    if (!first) return [];
    const { originalTransactionId, customerName, refundMethod, refundAmountCents, createdAt, hasPendingSync } = first;
    const productNames = distinct(lines.map((line) => line.productName));
    return {
      ...{ id, originalTransactionId, customerName, refundMethod, refundAmountCents, createdAt, hasPendingSync },
      reason: displayReturnReason(first),
      productIds: distinct(lines.map((line) => line.productId)),
      productNames,
      productsLabel: productNames.join(', '),
      unitCount: total(lines, 'units'),
      restockedUnits: total(lines, 'restockedUnits'),
      lineCount: lines.length,
    };
  });
}

/** What came back most stands first. */
export function buildProductReturnSummaries(all: readonly ReturnLine[]): ProductReturnSummary[] {
  // Lines without a product ID are grouped by name. Ties in units fall to the number of returns,
  // then to the name.
  return [...groupBy(all, (line) => line.productId || line.productName || null)]
    .map(([productKey, lines]) => ({
      productKey,
      productId: lines[0]?.productId ?? null,
      productName: lines[0]?.productName ?? '',
      sku: lines[0]?.sku ?? null,
      returnCount: distinct(lines.map((line) => line.returnId)).length,
      units: total(lines, 'units'),
      restockedUnits: total(lines, 'restockedUnits'),
      reasons: [...groupBy(lines, displayReturnReason)]
        .map(([reason, own]) => ({ reason, count: own.length, units: total(own, 'units') }))
        .sort((a, b) => b.units - a.units || b.count - a.count),
    }))
    .sort((a, b) => b.units - a.units || b.returnCount - a.returnCount || a.productName.localeCompare(b.productName));
}

/**
 * The query becomes one predicate, and a single matching text is enough.
 */
const isFound = (query: string, texts: readonly (string | null)[]): boolean => texts.some(textSearch(query));

/**
 * Both conditions must hold: the product and the text. A null or empty product key lets entries of
 * all products through.
 */
export const filterReturnLog = (entries: readonly ReturnLogEntry[], query: string, productKey?: string | null) =>
  entries.filter(
    ({ productIds, productNames, customerName, reason, productsLabel, refundMethod, originalTransactionId }) =>
      (!productKey || productIds.includes(productKey) || productNames.includes(productKey)) &&
      isFound(query, [customerName, reason, productsLabel, refundMethod, originalTransactionId]),
  );

/**
 * The reasons are searched too, so a query for a reason finds the products that came back for it.
 */
export const filterProductSummaries = (summaries: readonly ProductReturnSummary[], query: string) =>
  summaries.filter(({ productName, sku, reasons }) =>
    isFound(query, [productName, sku, ...reasons.map(({ reason }) => reason)]),
  );

/**
 * Reads like "Damaged (2) · Expired (1)". An empty list joins to an empty string, which gives the
 * dash.
 */
export const formatReasonTallies = (reasons: readonly ReasonTally[]): string =>
  reasons.map(({ reason, count }) => `${reason} (${count})`).join(' · ') || '—';

/**
 * returnOutcome compares the result with exactly 0, so the difference is rounded first. More
 * restocked than returned counts as 0, not as a negative.
 */
export const isolationUnits = (restockedUnits: number, units: number): number =>
  Math.max(0, roundBaseQuantity(units - restockedUnits));

export function returnOutcome(restockedUnits: number, units: number) {
  // Of 5 units, 5 restocked gives "Restocked", 2 "Part restocked" and 0 "Written off". This test
  // comes first, so a return of 0 units is "Restocked" as well.
  if (isolationUnits(restockedUnits, units) === 0) return { label: 'Restocked', tone: 'success' } as const;
  return restockedUnits > 0
    ? ({ label: 'Part restocked', tone: 'warning' } as const)
    : ({ label: 'Written off', tone: 'danger' } as const);
}
