/*
 * Works out how a quantity of one unit may move, and how it reads. Step, minimum and maximum are
 * derived from the unit's own fields, and the plus and minus buttons as well as the online check
 * rely on those same three. Both buttons end in addQuantity, which snaps to the step and then
 * applies the limits. The rest turns units and quantities into short labels, nouns and
 * equivalents. No state is kept, and a missing unit is treated as a whole one.
 */
import { defaultFractionalForUnitType } from '@/lib/catalog/units';
import { pluralUnit, QUANTITY_TOLERANCE as TOLERANCE } from '@/lib/quantities/packaging';
import { numberOr } from '@/lib/values/server-row';

// Quantities by the kind of unit: steps, quick amounts, and words. What may stand on a till's line is in sell-quantity.

/** A sell option, a cart line, or anything else with these fields. */
export interface SellUnit {
  /**
   * Base units in one of this unit: 12 for a carton of 12 pieces.
   */
  conversion_factor?: number | null;
  is_fractional?: boolean | null;
  is_weighed?: boolean | null;
  min_sell_quantity?: number | null;
  max_sell_quantity?: number | null;
  uom_type?: string | null;
  uom_name?: string | null;
  uom_abbreviation?: string | null;
}

type Unit = SellUnit | null | undefined;

interface ClampedQuantity {
  quantity: number;
  /**
   * Tells which limit cut the quantity. Null doesn't mean it is what was asked for: it may still
   * have been snapped or raised to the minimum.
   */
  clamped: 'max' | 'stock' | null;
}

export const FRACTIONAL_STEP = 0.25;

/**
 * Adding 0 turns a negative zero into a plain 0.
 */
const scaled = (value: number, places: 2 | 4) => Math.round(value * 10 ** places) / 10 ** places + 0;
const isWhole = (value: number) => Math.abs(value - Math.round(value)) <= TOLERANCE;

/** A fractional unit steps by its minimum when that divides 1. */
export function quantityStep(unit: Unit): number {
  if (!unit?.is_fractional) return 1;
  const min = numberOr(unit.min_sell_quantity, 0);
  // Rounding 1 / min hides float noise. A minimum of 0.2 gives 5 and is the step; 0.3 gives
  // 3.333333, so the step is 0.25.
  return min > 0 && min <= 1 && Number.isInteger(Number((1 / min).toFixed(6))) ? min : FRACTIONAL_STEP;
}

/** Unlike `getMinSellQuantity`, this takes a fractional unit's minimum of 1 at its word. */
export function quantityMin(unit: Unit): number {
  const min = numberOr(unit?.min_sell_quantity, 0);
  // Never less than one step. A whole unit's minimum of 2.5 becomes 3, since 2 would fall short of
  // it.
  return Math.max(quantityStep(unit), unit?.is_fractional ? min : Math.ceil(min));
}

export function quantityMax(unit: Unit): number {
  const max = numberOr(unit?.max_sell_quantity, 0);
  // Zero or less means no maximum, and infinity lets callers compare without a null check.
  if (max <= 0) return Number.POSITIVE_INFINITY;
  return unit?.is_fractional ? max : Math.floor(max);
}

export const isMeasureUnit = (unit: Unit): boolean => defaultFractionalForUnitType(unit?.uom_type);

export function quickAddAmounts(unit: Unit): number[] {
  if (!unit?.is_fractional) return [1, 5, 10];
  // Amounts off the step are left out: with a step of 0.2, a measure loses 0.5 (2.5 steps) and
  // keeps 1 and 5.
  return (isMeasureUnit(unit) ? [0.5, 1, 5] : [0.25, 0.5, 1, 2]).filter((amount) =>
    isWhole(amount / quantityStep(unit)),
  );
}

export function snapToStep(unit: Unit, value: number): number {
  const step = quantityStep(unit);
  return scaled(Math.max(0, Math.round(numberOr(value, 0) / step)) * step, 4);
}

/**
 * The stock cap is in this unit, not in base units; a negative one counts as 0.
 */
export function addQuantity(unit: Unit, current: number, delta: number, stockCap?: number | null): ClampedQuantity {
  const [step, min, max] = [quantityStep(unit), quantityMin(unit), quantityMax(unit)];
  const cap = Math.max(0, numberOr(stockCap, Number.POSITIVE_INFINITY));
  const limit = Math.min(max, cap);
  const total = numberOr(current, 0) + numberOr(delta, 0);
  // The minimum is allowed even off the step. With a minimum of 0.3 and a step of 0.25, snapping
  // would turn 0.3 into 0.25.
  const snapped = Math.abs(total - min) <= TOLERANCE ? min : snapToStep(unit, total);
  const quantity = snapped > 0 ? Math.max(min, snapped) : 0;
  if (quantity <= limit + TOLERANCE) return { quantity, clamped: null };
  // Rounds down to a step that fits: a limit of 1.1 with a step of 0.25 gives 1. The tolerance
  // keeps a limit that is a hair under a full step from losing that step.
  const fitting = Math.max(min, scaled(Math.floor(limit / step + TOLERANCE) * step, 4));
  // If not even the minimum fits, the result is 0. Where stock and maximum are equal, the maximum
  // is named.
  return { quantity: min > limit + TOLERANCE ? 0 : fitting, clamped: cap < max ? 'stock' : 'max' };
}

/** A direction below 0 is minus; below the minimum the line goes. */
export function stepQuantity(
  unit: Unit,
  current: number,
  direction: number,
  stockCap?: number | null,
): ClampedQuantity {
  const quantity = Math.max(0, numberOr(current, 0));
  // From an empty line the first plus goes straight to the minimum, not to one step.
  if (direction >= 0)
    return addQuantity(unit, quantity, quantity > 0 ? quantityStep(unit) : quantityMin(unit), stockCap);
  const less = snapToStep(unit, quantity - quantityStep(unit));
  // The lowered amount is added to 0, so the stock cap holds on the way down too: 10 with a cap of
  // 4 becomes 4, not 9.
  return less < quantityMin(unit) - TOLERANCE ? { quantity: 0, clamped: null } : addQuantity(unit, 0, less, stockCap);
}

export const unitLabel = (unit: Unit): string => unit?.uom_abbreviation || unit?.uom_name || 'unit';

/**
 * Each pattern must match the whole word, so "gram" becomes "g" but "gram bag" finds nothing.
 */
const SHORT_FORMS = Object.entries({
  ctn: /^(carton|ctn)s?$/i,
  pc: /^(piece|pc)s?$/i,
  pk: /^(pack|pk|packet|pkt)s?$/i,
  kg: /^(kilograms?|kilos?|kg)$/i,
  L: /^(litres?|liters?|l)$/i,
  g: /^(grams?|g)$/i,
  ml: /^(millilitres?|milliliters?|ml)$/i,
  m: /^(metres?|meters?|m)$/i,
  cs: /^(cases?|cs)$/i,
  bx: /^(box|boxes|bx)$/i,
  dz: /^(dozens?|dz)$/i,
  sach: /^sachets?$/i,
  btl: /^(bottles?|btl)$/i,
});

export function compactUnitLabel(unit: Unit): string {
  const shortFormOf = (word?: string | null) => SHORT_FORMS.find(([, words]) => words.test(word?.trim() ?? ''))?.[0];
  return shortFormOf(unit?.uom_abbreviation) ?? shortFormOf(unit?.uom_name) ?? unitLabel(unit);
}

/** Plural only above 1, and never an abbreviation. */
export function unitNoun(unit: Unit, quantity: number): string {
  if (!unit?.uom_name && unit?.uom_abbreviation) return unit.uom_abbreviation;
  // Parts are raised to 1 for the noun, which keeps "½ carton" singular.
  return pluralUnit(unit?.uom_name?.toLowerCase() || 'unit', Math.max(1, quantity));
}

const QUARTERS: Readonly<Record<number, string>> = { 0.25: '¼', 0.5: '½', 0.75: '¾' };

/** "1 ½", "0.33" */
export function formatQuantity(value: number): string {
  if (!Number.isFinite(value)) return '';
  const rounded = scaled(value, 2);
  const whole = Math.floor(rounded + TOLERANCE);
  // Only exact quarters after rounding to 2 decimals get a glyph: 1.5 reads "1 ½", while 0.33
  // stays in figures.
  const glyph = rounded > 0 ? QUARTERS[scaled(rounded - whole, 2)] : undefined;
  if (!glyph) return String(rounded);
  return whole > 0 ? `${whole} ${glyph}` : glyph;
}

const inWords = (unit: Unit, quantity: number) => `${formatQuantity(quantity)} ${unitNoun(unit, quantity)}`;

type QuantityFault = 'not_positive' | 'whole_only' | 'below_min' | 'above_max' | 'too_precise' | 'off_step';

export function validateOnlineQuantity(
  unit: Unit,
  value: number | string,
): { ok: true } | { ok: false; code: QuantityFault; message: string } {
  const quantity = numberOr(value, 0);
  const [step, min, max] = [quantityStep(unit), quantityMin(unit), quantityMax(unit)];
  // The order counts, as the first fault that applies is the one told: 2.5 of a whole unit is
  // whole_only, not off_step. The minimum itself is exempt from the step, in line with
  // addQuantity.
  const faults: [QuantityFault, boolean, string][] = [
    ['not_positive', quantity <= 0, 'Enter a quantity greater than zero.'],
    [
      'whole_only',
      !unit?.is_fractional && !Number.isInteger(quantity),
      `This item is sold in whole ${pluralUnit(unitNoun(unit, 1), 2)}.`,
    ],
    ['below_min', quantity < min - TOLERANCE, `At least ${inWords(unit, min)}.`],
    ['above_max', quantity > max + TOLERANCE, `At most ${inWords(unit, max)}.`],
    ['too_precise', !isWhole(quantity * 100), 'Use at most 2 decimal places.'],
    [
      'off_step',
      !isWhole(quantity / step) && Math.abs(quantity - min) > TOLERANCE,
      `Choose amounts in steps of ${inWords(unit, step)}.`,
    ],
  ];
  const fault = faults.find(([, applies]) => applies);
  return fault ? { ok: false, code: fault[0], message: fault[2] } : { ok: true };
}

const SMALLER_MEASURES = new Map([
  ['kg', { word: 'g', times: 1000 }],
  ['l', { word: 'ml', times: 1000 }],
  ['m', { word: 'cm', times: 100 }],
]);

/** "0.5 kg = 500 g", "2 cartons = 24 pieces" */
export function quantityEquivalent(unit: Unit, quantity: number, baseNoun?: string | null): string | null {
  if (!(Number.isFinite(quantity) && quantity > 0)) return null;
  if (isMeasureUnit(unit)) {
    const abbreviation = unit?.uom_abbreviation?.trim() ?? '';
    // Only amounts below 1 are told in the smaller measure; from 1 up, a measure has no
    // equivalent.
    const smaller = quantity < 1 && SMALLER_MEASURES.get(abbreviation.toLowerCase());
    return smaller
      ? `${scaled(quantity, 4)} ${abbreviation} = ${scaled(quantity * smaller.times, 4)} ${smaller.word}`
      : null;
  }
  const factor = numberOr(unit?.conversion_factor, 0);
  const total = scaled(quantity * factor, 2);
  // A factor of 1 or less would say nothing new. With a factor of 12, 2 cartons make 24.
  return factor > 1 && baseNoun ? `${inWords(unit, quantity)} = ${total} ${pluralUnit(baseNoun, total)}` : null;
}
