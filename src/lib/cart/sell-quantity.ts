import { formatObservedQuantity, partTolerance, roundBaseQuantity } from '@/lib/quantities/base';
import {
  confirmEntryQuantity,
  type EntryRefusal,
  enteredQuantity,
  FRACTION_MESSAGE,
  INVALID_QUANTITY_MESSAGE,
  TOO_SMALL_MESSAGE,
  WHOLE_UNIT_QUANTITY_MESSAGE,
} from '@/lib/quantities/entry';
import {
  formatStockShort,
  isUsableFactor,
  type PackagingUnit,
  QUANTITY_TOLERANCE as TOLERANCE,
  unitsPart,
} from '@/lib/quantities/packaging';
import { plainQuantityText } from '@/lib/quantities/typed';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { numberOr } from '@/lib/values/server-row';
import { FRACTIONAL_STEP, quantityStep, type SellUnit } from './unit-quantity';

// How much of one sell unit may stand on a till's line, and what a typed quantity means there.

export { WHOLE_UNIT_QUANTITY_MESSAGE };

type Unit = SellUnit | null | undefined;

export const roundSellQuantity = roundBaseQuantity;
export const formatSellQuantityValue = formatObservedQuantity;
export const getQuantityStep = quantityStep;
export const getQuickQuantityStep = quantityStep;
export const getQuantityEditorStep = quantityStep;

export const isPosFractionalQuantitySupported = (unit: Unit): boolean => unit?.is_fractional === true;

/** On a fractional unit a stored minimum of 1 counts as none: editors fill that in by themselves. */
export function getMinSellQuantity(unit: Unit): number {
  const min = numberOr(unit?.min_sell_quantity, 0);
  if (!unit?.is_fractional) return Math.max(1, Math.ceil(min));
  return min <= 0 || min === 1 ? FRACTIONAL_STEP : roundSellQuantity(min);
}

const fitToUnit = (unit: Unit, quantity: number) =>
  unit?.is_fractional ? roundSellQuantity(quantity) : Math.floor(quantity + TOLERANCE);

/** Null is no limit. */
export function getMaxSellQuantity(unit: Unit): number | null {
  const max = fitToUnit(unit, numberOr(unit?.max_sell_quantity, 0));
  return max > 0 ? max : null;
}

/** Null when the stock sets no limit: it is unknown, or oversold already. */
export function getMaxQuantityFromStock(unit: Unit, availableBase: number | null | undefined): number | null {
  const factor = unit?.conversion_factor ?? 1;
  if (availableBase == null || !(availableBase >= 0) || !isUsableFactor(factor)) return null;
  const count = numberOr(availableBase / factor, 0);
  const isPart = partTolerance([{ factor, isFractional: unit?.is_fractional, isWeighed: unit?.is_weighed }]) > 0;
  // More than half of the last one is there.
  return isPart ? Math.max(0, Math.ceil(count - 0.5 - TOLERANCE)) : fitToUnit(unit, count);
}

export interface StockContext {
  availableBaseQuantity?: number | null;
  baseUnitLabel?: string | null;
  unitDisplayName?: string | null;
  /** Those of the product: a stock unit that is broken down is told in them. */
  packaging?: readonly PackagingUnit[];
}

/** Why not even the least of the unit can be sold from this stock. */
export function getPosSellOptionUnsupportedReason(unit: Unit, stock?: StockContext | null): string | null {
  if (!unit || stock?.availableBaseQuantity == null) return null;
  const min = getMinSellQuantity(unit);
  if ((getMaxQuantityFromStock(unit, stock.availableBaseQuantity) ?? 0) >= min) return null;
  const base = roundSellQuantity(min * (isUsableFactor(unit.conversion_factor) ? unit.conversion_factor : 1));
  const { availableBaseQuantity: available, packaging = [] } = stock;
  const [there, need] = unitsPart(packaging)
    ? [formatStockShort(available, packaging), formatStockShort(base, packaging)]
    : [
        `${formatSellQuantityValue(available)} ${stock.baseUnitLabel?.trim().toLowerCase() || 'units'}`,
        unit.is_fractional ? base : Math.ceil(base),
      ];
  return `Only ${there} in stock, need ${need} for ${stock.unitDisplayName?.trim() || 'this unit'}`;
}

/** What plus (a direction above 0) or minus leads to: 0 removes the line, and null leaves the button nothing to do. */
export function stepSellQuantity(
  current: number,
  direction: number,
  unit: Unit,
  maxQuantity?: number | null,
): number | null {
  const quantity = Math.max(0, roundSellQuantity(current) || 0);
  const min = getMinSellQuantity(unit);
  if (direction > 0) {
    // A part that was rung up while the unit allowed it.
    const next = quantity > 0 ? fitToUnit(unit, quantity + quantityStep(unit)) : min;
    return maxQuantity != null && next > maxQuantity + TOLERANCE ? null : roundSellQuantity(next);
  }
  if (quantity === 0) return null;
  return quantity <= min + TOLERANCE ? 0 : roundSellQuantity(Math.max(min, quantity - quantityStep(unit)));
}

/** "Min 2 · Max 10" */
export function getSellRuleSummary(unit: Unit): string | null {
  const max = getMaxSellQuantity(unit);
  const rules = [unit?.min_sell_quantity != null && `Min ${getMinSellQuantity(unit)}`, max !== null && `Max ${max}`];
  return rules.filter(Boolean).join(' · ') || null;
}

const ERROR_MESSAGES = new Map([
  ['whole_only', WHOLE_UNIT_QUANTITY_MESSAGE],
  ['fraction', FRACTION_MESSAGE],
  ['too_small', TOO_SMALL_MESSAGE],
]);

export const sellQuantityErrorMessage = (error: string): string =>
  ERROR_MESSAGES.get(error) ?? INVALID_QUANTITY_MESSAGE;

/** Blanks stay, so that "1 1/2" can be typed. A whole unit keeps all that as well: 2.5 is refused there, and not read as 25. */
export function sanitizeQuantityInput(text: string, allowFraction: boolean, currencyCode?: string | null): string {
  const typed = text.replace(/[^\d.,/\s]/g, '').trimStart();
  if (allowFraction) return typedWeight(typed, currencyCode);
  const [whole = '', ...fraction] = typed.split('.');
  return whole.replace(/^0+(?=\d)/, '') + (fraction.length > 0 ? `.${fraction.join('')}` : '');
}

/** What a person types has two decimals. `ownText` was written by the till itself, from a quantity that may have more. */
export function parseSellQuantityInput(
  text: string,
  unit: Unit,
  ownText?: string,
): { ok: true; quantity: number } | Omit<EntryRefusal, 'message'> {
  if (text === ownText && unit?.is_fractional && Number(text) > 0) return { ok: true, quantity: Number(text) };
  const entry = confirmEntryQuantity(text, { allowFraction: isPosFractionalQuantitySupported(unit) });
  return entry.ok ? entry : { ok: false, error: entry.error };
}

/**
 * For the stock screens' fields. An empty one is 0; a decimal in a whole unit is kept, and what can't be read is not a
 * number, for the screen to refuse at its confirm.
 */
export function quantityDraftChange(
  text: string,
  allowFraction: boolean,
  currencyCode?: string | null,
): { draft: string; stored: number } {
  const draft = sanitizeQuantityInput(text, allowFraction, currencyCode);
  const entry = confirmEntryQuantity(draft, { allowFraction });
  if (entry.ok) return { draft, stored: entry.quantity };
  const isNone = draft === '' || Number(plainQuantityText(draft)) === 0;
  return {
    draft,
    stored: isNone ? 0 : entry.error === 'whole_only' ? (enteredQuantity(draft) ?? Number.NaN) : Number.NaN,
  };
}

interface SellQuantityDraft {
  value: string;
  lastValidValue: string;
  rejectedWholeOnly: boolean;
  clampedToMax: boolean;
}

/** The till's field after a change of its text. What isn't a quantity yet, like "4/", stays as typed. */
export function nextSellQuantityDraft(change: {
  text: string;
  source: Unit;
  lastValidValue: string;
  maxQuantity?: number | null;
}): SellQuantityDraft {
  const { source, lastValidValue } = change;
  const value = sanitizeQuantityInput(change.text, isPosFractionalQuantitySupported(source));
  const entry = parseSellQuantityInput(value, source);
  const plain = { value, lastValidValue, rejectedWholeOnly: false, clampedToMax: false };
  const replacedBy = (text: string) => ({ ...plain, value: text, lastValidValue: text });
  if (!entry.ok) {
    if (entry.error !== 'whole_only') return plain;
    return { ...replacedBy(Number(lastValidValue) > 0 ? lastValidValue : '1'), rejectedWholeOnly: true };
  }
  const max = numberOr(change.maxQuantity, 0);
  if (max > 0 && entry.quantity > max) return { ...replacedBy(String(fitToUnit(source, max))), clampedToMax: true };
  return { ...plain, lastValidValue: formatSellQuantityValue(entry.quantity) };
}
