/*
 * Works out where volume tiers may start and what they cost, and words their savings and margins
 * for display. Everything rests on one rule: the normal price covers quantities up to and
 * including the minimum order, so the first tier starts at least one above it. Prices come from
 * applying one discount rule again and again. The labels pair a text with a kind, so that a caller
 * can style a figure without parsing it.
 */
import { moneyWithSign } from '@/lib/money';
import { computeUnitMargin, isPositive } from '../unit-editing/economics';

// Amounts are in major units. `moq` is a unit's minimum order, `sign` the currency's.

export interface TierDiscountRule {
  mode: 'fixed' | 'percent';
  value: number;
}

export type TierValidity = 'ok' | 'below_moq' | 'above_max';
export type FigureMode = 'value' | 'percent';
type Limit = number | null | undefined;

/** The normal price covers quantities up to this. */
const floorMoq = (moq: Limit) => Math.max(1, Math.floor(moq || 1));
/**
 * Null, undefined, NaN and infinity all mean that there is no maximum.
 */
const isLimit = (max: Limit): max is number => Number.isFinite(max);

/**
 * A value that isn't finite counts as no discount, and a discount larger than the price stops at
 * 0. With 10 off, a price of 20 becomes 10 in fixed mode and 18 in percent mode.
 */
export function calculateTierPrice(price: number, rule: TierDiscountRule): number {
  const off = Number.isFinite(rule.value) ? rule.value : 0;
  return Math.max(0, rule.mode === 'fixed' ? price - off : price * (1 - off / 100));
}

/**
 * With a minimum order of 5, a tier from 5 is still below it and one from 6 is fine. The maximum
 * itself is allowed.
 */
export function checkTierMinValidity(tierMin: number, moq: Limit, maxOrder: Limit): TierValidity {
  if (tierMin <= floorMoq(moq)) return 'below_moq';
  return isLimit(maxOrder) && tierMin > maxOrder ? 'above_max' : 'ok';
}

/**
 * Touches the first row alone and leaves later ones as they are. A first minimum of NaN becomes
 * the lowest one allowed.
 */
export const enforceFirstTierMinAboveMoq = (mins: readonly number[], moq: Limit): number[] =>
  mins.map((min, position) => (position === 0 ? Math.max(Math.floor(min) || 0, floorMoq(moq) + 1) : min));

/**
 * Spaces later tiers by at least the first minimum: 2, 3, 10 becomes 2, 4, 10, because 3 is raised
 * to 2 + 2 while 10 is already past 4 + 2.
 */
export function normalizeTierMins(mins: readonly number[], moq: Limit): number[] {
  const [first, ...later] = enforceFirstTierMinAboveMoq(mins, moq);
  if (first === undefined) return [];
  const spaced = [first];
  for (const min of later) spaced.push(Math.max(Math.floor(min) || 0, (spaced.at(-1) ?? 0) + first));
  return spaced;
}

/**
 * Steps on by the first minimum, so 2 and 4 are followed by 6. A minimum of 0 or NaN is replaced
 * by the lowest one allowed.
 */
export function nextTierMinQuantity(mins: readonly number[], moq: Limit): number {
  const lowest = floorMoq(moq) + 1;
  return mins.length === 0 ? lowest : (mins.at(-1) || lowest) + (mins[0] || lowest);
}

/**
 * Compares whole quantities, so 4.5 clashes with 4. The row itself is skipped, or it would match
 * its own number.
 */
export function tierMinDuplicateRowMessage(mins: readonly number[], row: number): string | null {
  const own = Math.floor(mins[row] ?? 0);
  const isUsed = isPositive(own) && mins.some((min, position) => position !== row && Math.floor(min) === own);
  return isUsed ? `${own}+ is already used. Pick a different number.` : null;
}

/**
 * The second tier doubles the quantity and discounts the first one's price again. A list price of
 * 10 with 1 off and a minimum order of 1 gives 2 at 9 and 4 at 8; a maximum of 3 drops the second.
 */
export function suggestVolumeTiers(listPrice: number, rule: TierDiscountRule, moq: Limit, maxOrder: Limit = null) {
  const first = { minQuantity: floorMoq(moq) + 1, unitPrice: calculateTierPrice(listPrice, rule) };
  const second = { minQuantity: first.minQuantity * 2, unitPrice: calculateTierPrice(first.unitPrice, rule) };
  return [first, second].filter(({ minQuantity }) => !isLimit(maxOrder) || minQuantity <= maxOrder);
}

export function mergeSuggestedTierRows<Tier extends { minQuantity: number }>(
  existing: readonly Tier[],
  suggested: readonly Tier[],
): Tier[] {
  // Only suggestions are dropped for a minimum that is taken; the existing rows all stay.
  const fresh = suggested.filter((tier) => !existing.some(({ minQuantity }) => minQuantity === tier.minQuantity));
  return [...existing, ...fresh].sort((a, b) => a.minQuantity - b.minQuantity);
}

interface Figure<Kind extends string> {
  text: string;
  kind: Kind | 'empty';
}

type SavingKind = 'save' | 'premium' | 'flat';
const EMPTY = { text: '—', kind: 'empty' } as const;
const kindOf = (saving: number): SavingKind => (saving === 0 ? 'flat' : saving > 0 ? 'save' : 'premium');
/**
 * The savings are divided by the list price, so it has to be above 0. A tier price of 0 still
 * compares.
 */
const isComparable = (listPrice: number, tierPrice: number) => listPrice > 0 && tierPrice >= 0;

const sized = (amount: number, percent: number, mode: FigureMode, sign: string) =>
  mode === 'value' ? moneyWithSign(sign, Math.abs(amount)) : `${Math.abs(percent).toFixed(1)}%`;

export function tierSavingLabel(listPrice: number, tierPrice: number): Figure<SavingKind> {
  if (!isComparable(listPrice, tierPrice)) return EMPTY;
  const kind = kindOf(listPrice - tierPrice);
  const percent = Math.abs(Math.round(((listPrice - tierPrice) / listPrice) * 100));
  return { text: `${{ save: '−', premium: '+', flat: '' }[kind]}${percent}%`, kind };
}

/**
 * An invalid minimum is told before any amount. The size carries no sign, so "more" marks a dearer
 * tier: 12 against a list price of 10 reads as 2.00 more.
 */
export function formatTierSaving(
  listPrice: number,
  tierPrice: number,
  mode: FigureMode,
  sign: string,
  validity: TierValidity = 'ok',
): Figure<SavingKind | 'invalid'> {
  if (validity !== 'ok') return { text: validity === 'below_moq' ? 'Below minimum' : 'Above max', kind: 'invalid' };
  if (!isComparable(listPrice, tierPrice)) return EMPTY;
  const amount = listPrice - tierPrice;
  const size = sized(amount, (amount / listPrice) * 100, mode, sign);
  return { text: amount < 0 ? `${size} more` : size, kind: kindOf(amount) };
}

export function formatTierMargin(
  tierPrice: number,
  cost: number | null,
  mode: FigureMode,
  sign: string,
): Figure<'good' | 'loss'> {
  // The percentage is a share of the price, not of the cost: 8 with a cost of 10 loses 2 of 8,
  // which is 25.0%.
  const margin = computeUnitMargin(tierPrice, cost);
  if (!margin) return EMPTY;
  const size = sized(margin.profit, margin.marginPct, mode, sign);
  return margin.profit < 0 ? { text: `Loss ${size}`, kind: 'loss' } : { text: size, kind: 'good' };
}

export function computeTierEconomics(
  { listPrice, tierPrice, cost }: { listPrice: number; tierPrice: number; cost: number | null },
  mode: FigureMode,
  sign: string,
  validity: TierValidity = 'ok',
) {
  return {
    saving: formatTierSaving(listPrice, tierPrice, mode, sign, validity),
    margin: formatTierMargin(tierPrice, cost, mode, sign),
  };
}

export const bulkMarginNoteText = (cost: number | null): string =>
  isPositive(cost) ? "Margin uses this unit's cost price." : 'Add a cost price to see margin.';

export function volumeNoteText(moq: Limit, maxOrder: Limit): string {
  const covered = floorMoq(moq);
  const cap = isLimit(maxOrder) ? ` Bulk prices are capped at ${maxOrder}.` : '';
  return `The normal price covers ${covered === 1 ? 1 : `up to ${covered}`}. Bulk prices start from ${covered + 1}.${cap}`;
}
