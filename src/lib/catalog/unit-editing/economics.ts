import { fieldAmount } from '@/lib/money';

// What a way of packing means in money. Amounts are in major units unless their name ends in `Cents`.

export interface Economics {
  costPerBaseCents: number;
  profitPerBaseCents: number;
  /** Of the cost, unlike `computeUnitMargin`: the guided setup speaks of what is put on top. */
  marginPercent: number | null;
}

export const isPositive = (value: number | null | undefined): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;

export function computeCostPerBaseCents(costCents: number | null | undefined, factor: number): number | null {
  return isPositive(costCents) && isPositive(factor) ? Math.round(costCents / factor) : null;
}

/** Null while no cost is known. */
export function computeEconomics(set: {
  purchaseUnit?: { buyCostCents?: number | null; conversionFactor: number } | null;
  basePriceCents: number;
}): Economics | null {
  const { purchaseUnit, basePriceCents } = set;
  const cost = purchaseUnit ? computeCostPerBaseCents(purchaseUnit.buyCostCents, purchaseUnit.conversionFactor) : null;
  if (cost === null) return null;
  const profit = basePriceCents - cost;
  return { costPerBaseCents: cost, profitPerBaseCents: profit, marginPercent: cost ? (profit / cost) * 100 : null };
}

export const computeSavingsCents = (basePriceCents: number, factor: number, packPriceCents: number): number =>
  basePriceCents * factor - packPriceCents;

export function computeSavingsPercent(basePriceCents: number, factor: number, packPriceCents: number): number {
  const singles = basePriceCents * factor;
  return singles > 0 ? ((singles - packPriceCents) / singles) * 100 : 0;
}

export const formatCents = (cents: number | null | undefined): string =>
  (Number.isFinite(cents) ? Number(cents) / 100 : 0).toFixed(2);

/** What a money field opens with: empty for no amount, so that saving it can't make the unit free. */
export const amountText = (cents: number | null | undefined): string =>
  cents == null || cents < 0 ? '' : fieldAmount(cents, null);

export function computeUnitMargin(sell: number | null, cost: number | null) {
  if (!isPositive(sell) || !isPositive(cost)) return null;
  const profit = sell - cost;
  return { profit, marginPct: (profit / sell) * 100, markupPct: (profit / cost) * 100 };
}

export const autoPackAmount = (baseAmount: number | null, factor: number | null): number | null =>
  isPositive(baseAmount) && isPositive(factor) ? baseAmount * factor : null;
