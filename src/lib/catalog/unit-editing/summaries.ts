/*
 * Turns typed quantities, prices and switches into short labels, and steps numeric inputs, without
 * keeping any state. Order limits share one path: the text is read as a quantity, a missing
 * minimum becomes 1, and the number is written as a fraction where one fits. The limit summary and
 * its default check both take the minimum from `orderMinimum`, so they agree on what a blank field
 * means.
 */
import { moneyWithSign } from '@/lib/money';
import { enteredQuantity } from '@/lib/quantities/entry';
import { pluralUnit, unitSizeText } from '@/lib/quantities/packaging';
import { positiveQuantity, typedQuantity } from '@/lib/quantities/typed';
import { isPositive } from './economics';

// The words that stand for a unit's settings while they are folded away. `sign` is the currency's.

export const FRACTIONAL_ORDER_MINIMUMS = [
  { label: '1/10', value: 0.1 },
  { label: '1/5', value: 0.2 },
  { label: '1/4', value: 0.25 },
  { label: '1/3', value: 0.33 },
  { label: '1/2', value: 0.5 },
  { label: '2/3', value: 0.67 },
  { label: '3/4', value: 0.75 },
] as const;

/**
 * The list holds thirds at two decimals, so an exact match would miss 1/3: 0.3333 is 0.0033 away
 * from 0.33 and matches, while 0.34 is 0.01 away and does not.
 */
export const matchesOrderFraction = (quantity: number, fraction: number): boolean =>
  Math.abs(quantity - fraction) < 0.005;

export const pluralUnitLabel = (name: string): string => pluralUnit(name.trim() || 'item', 2);

export function channelSummary(atTill: boolean, online: boolean): string {
  if (atTill) return online ? 'POS & online' : 'POS only';
  return online ? 'Online only' : 'Nowhere';
}

export const isDefaultChannelSummary = (atTill: boolean, online: boolean): boolean => atTill && online;

export const toTwoPlaces = (value: number): string => String(Math.round(value * 100) / 100);

/**
 * Splits a quantity into whole and rest, then looks the rest up among the fractions: 2.667 gives 2
 * and 0.667, which is near 0.67, so "2 2/3". A rest that fits none, such as that of 2.4, leaves
 * the plain number.
 */
export function formatOrderQuantity(quantity: number, isFractional = false): string {
  if (!isFractional || !isPositive(quantity)) return String(quantity);
  // The small addition keeps a value that floating point left just under a whole number, such as
  // 2.9999999999, from being floored to 2.
  const whole = Math.floor(quantity + 1e-9);
  const rest = whole === 0 ? quantity : Math.round((quantity - whole) * 1000) / 1000;
  const fraction = FRACTIONAL_ORDER_MINIMUMS.find(({ value }) => matchesOrderFraction(rest, value));
  if (!fraction) return toTwoPlaces(quantity);
  return whole > 0 ? `${whole} ${fraction.label}` : fraction.label;
}

/** The least or most that is sold at once, typed as at the till; null for no limit. */
export function orderLimitOf(text: string): number | null {
  const quantity = enteredQuantity(text);
  return isPositive(quantity) ? quantity : null;
}

/** The minimum order that a typed text stands for. */
function orderMinimum(text: string, isFractional: boolean): number {
  // Blank, unreadable, zero and negative texts count as 1. Without fractions, 2.5 becomes 2, and
  // 0.5 floors to 0 and so becomes 1.
  const typed = orderLimitOf(text) ?? 1;
  return isFractional ? typed : Math.floor(typed) || 1;
}

export function orderLimitSummary(minText: string, maxText: string, isFractional = false): string {
  const min = `Min ${formatOrderQuantity(orderMinimum(minText, isFractional), isFractional)}`;
  if (!maxText.trim()) return min;
  const max = enteredQuantity(maxText);
  // A maximum that cannot be read is shown as it was typed, so the mistake stays visible in the
  // folded card.
  return `${min} · Max ${max === null ? maxText.trim() : formatOrderQuantity(max, isFractional)}`;
}

export function isDefaultLimitSummary(minText: string, maxText: string, isFractional = false): boolean {
  const min = orderMinimum(minText, isFractional);
  // 1 and 0.25 are the minimums that `fractionSettings` gives to counted and fractional units.
  return !maxText.trim() && (min === 1 || matchesOrderFraction(min, 0.25));
}

export function moreOptionsSummary(unit: Record<'isFractional' | 'isBase' | 'allowBuying' | 'allowSelling', boolean>) {
  const words = [
    unit.isFractional && 'Fractions',
    !unit.isBase && !unit.allowBuying && 'No buying',
    !unit.isBase && !unit.allowSelling && 'Not sold',
  ];
  return words.filter(Boolean).join(' · ') || 'Defaults';
}

export const volumeSummary = (tiers: number): string => (tiers > 0 ? `${tiers} tier${tiers === 1 ? '' : 's'}` : 'None');

export const fractionGuidance = (name: string): string =>
  `Turn this on if you sell part of a ${name.trim().toLowerCase() || 'unit'}, such as a half, a third, or a quarter.`;

export function cardPeekParts(
  card: { isBase: boolean; factor: string; baseUnitLabel: string; sellAmount: number | null; marginPct: number | null },
  sign: string,
) {
  // An empty or unreadable factor counts as 1 here, so it takes the "×" branch, which shows the
  // typed text or a dash and not the assumed 1.
  const factor = positiveQuantity(card.factor) ?? 1;
  const size =
    factor < 1
      ? unitSizeText(factor, card.baseUnitLabel)
      : `${card.factor.trim() || '—'} × ${pluralUnitLabel(card.baseUnitLabel)}`;
  return {
    factorLabel: card.isBase ? null : size,
    priceLabel: isPositive(card.sellAmount) ? moneyWithSign(sign, card.sellAmount) : 'no price',
    marginLabel: card.marginPct === null ? null : `${card.marginPct.toFixed(0)}%`,
  };
}

export function collapsedPeekFigures(parts: ReturnType<typeof cardPeekParts>, { showSecond }: { showSecond: boolean }) {
  // The margin goes first and the size fills in for it. A base unit without a margin has neither,
  // so the second label is null.
  return { priceLabel: parts.priceLabel, secondLabel: showSecond ? (parts.marginLabel ?? parts.factorLabel) : null };
}

export const formatChainMoney = (amount: number | null, sign: string): string =>
  isPositive(amount) ? moneyWithSign(sign, amount).replace(/\.00$/, '') : 'Not set';

export function formatChainMargin(marginPct: number | null, profit: number | null): string {
  // A loss needs no sign added, because the negative percentage brings its own minus.
  return marginPct === null ? 'Not set' : `${profit !== null && profit >= 0 ? '+' : ''}${marginPct.toFixed(2)}%`;
}

export interface StepOptions {
  min?: number;
  step?: number;
  integer?: boolean;
}

/**
 * Text without a readable number starts from `min`, so stepping up an empty field with the
 * defaults gives 2. In integer mode the fraction is cut before the step: 2.7 goes up to 3, not 4.
 * The result is held at `min` but has no upper limit.
 */
export function stepNumericInputValue(text: string, direction: 1 | -1, options: StepOptions = {}): string {
  const { min = 1, step = 1, integer = true } = options;
  const read = typedQuantity(text) ?? Number.NaN;
  const typed = integer ? Math.trunc(read) : read;
  const stepped = Math.max(min, (Number.isFinite(typed) ? typed : min) + direction * step);
  return integer ? String(Math.round(stepped)) : toTwoPlaces(stepped);
}

/** Said before a product gets another base unit. */
export const baseUnitChangeText = (from: string, to = 'of the new unit'): string =>
  `Stock is not converted: 10 × ${from} become 10 ${to}. Prices that outlets and price books have of their own for one ${from} no longer count.`;
