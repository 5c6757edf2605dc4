/*
 * Works out the figures behind a count's variance report and the running totals of a count in
 * progress. buildCountVarianceDoc gives every row its labels and value through varianceLine,
 * splits the lines by the sign of their variance, sorts them and adds up the totals.
 * countVarianceTotals takes a shorter way over the raw rows: it words, sorts and rounds nothing,
 * and it skips rows whose product isn't known, which the document keeps.
 */
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import type { CountPrintRow, ProductsById } from './lines';
import { byName, quantityText, signedQuantityText } from './texts';

export interface CountVarianceLine extends CountPrintRow {
  name: string;
  sku: string;
  systemLabel: string;
  countedLabel: string;
  varianceLabel: string;
  /** At buy cost; null for a product without one. */
  valueGhs: number | null;
}

export interface CountHeader {
  ref?: string;
  storeName?: string;
  placeName: string;
  countedBy: string;
  postedBy: string;
  at: Date | string;
  status: 'draft' | 'posted';
}

export type CountVarianceDoc = ReturnType<typeof buildCountVarianceDoc>;

/** Adding 0 turns -0 into 0. */
const toCent = (amount: number) => Math.round(Number((amount * 100).toFixed(6))) / 100 + 0;

/**
 * Adds values that are already rounded to the cent, so a total agrees with the lines printed above
 * it.
 */
const valueOfAll = (lines: readonly CountVarianceLine[]) =>
  toCent(lines.reduce((sum, line) => sum + (line.valueGhs ?? 0), 0));

/**
 * The sign is ignored, so a loss and a gain of the same value weigh the same. Lines without a cost
 * weigh nothing and come last, by name.
 */
const byWeight = (a: CountVarianceLine, b: CountVarianceLine) =>
  Math.abs(b.valueGhs ?? 0) - Math.abs(a.valueGhs ?? 0) || byName(a, b);

function varianceLine(row: CountPrintRow, products: ProductsById): CountVarianceLine {
  const product = products.get(row.productId);
  // The split into short, over and matched tests this rounded figure, so a variance that rounds to
  // zero counts as matched. Three pieces short at a cost of 2.50 give a value of -7.5.
  const varianceQty = roundBaseQuantity(row.varianceQty);
  const cost = product?.unitCostGhs ?? 0;
  return {
    ...row,
    varianceQty,
    name: product?.name ?? row.productId,
    sku: product?.sku ?? '',
    systemLabel: quantityText(product, row.systemQty),
    countedLabel: quantityText(product, row.countedQty),
    varianceLabel: signedQuantityText(product, varianceQty),
    valueGhs: Number.isFinite(cost) && cost > 0 ? toCent(varianceQty * cost) : null,
  };
}

/** A count's lines sorted into short, over and matched, the costliest first. */
export function buildCountVarianceDoc({
  lines: rows,
  products,
  ...header
}: CountHeader & { lines: readonly CountPrintRow[]; products: ProductsById }) {
  const lines = rows.map((row) => varianceLine(row, products));
  const short = lines.filter((line) => line.varianceQty < 0).sort(byWeight);
  const over = lines.filter((line) => line.varianceQty > 0).sort(byWeight);
  const matched = lines.filter((line) => line.varianceQty === 0).sort(byName);
  // Matched lines without a cost aren't counted as uncosted, as their value would be zero anyway.
  const totals = {
    netQty: addBaseQuantities(lines.map((line) => line.varianceQty)),
    netValueGhs: valueOfAll(lines),
    shortValueGhs: valueOfAll(short),
    overValueGhs: valueOfAll(over),
    countedLines: lines.length,
    uncostedLines: [...short, ...over].filter((line) => line.valueGhs === null).length,
  };
  return { ...header, short, over, matched, totals };
}

/** For the summary of a count in progress, which is added up anew with every digit typed. */
export function countVarianceTotals(rows: readonly CountPrintRow[], products: ProductsById) {
  const totals = { qty: 0, value: 0, short: 0, over: 0, matched: 0 };
  for (const { productId, varianceQty } of rows.filter((row) => products.has(row.productId))) {
    totals.qty += varianceQty;
    totals.value += varianceQty * (products.get(productId)?.unitCostGhs ?? 0);
    totals[varianceQty < 0 ? 'short' : varianceQty > 0 ? 'over' : 'matched'] += 1;
  }
  return totals;
}

/**
 * A draft goes by its place even when it has a ref; a posted count without a ref falls back to the
 * place.
 */
export const countVarianceTitle = ({ status, ref, placeName }: CountHeader): string =>
  `Count variance ${status === 'draft' ? `draft ${placeName}` : ref || placeName}`.trim();
