import { inGroups } from '@/lib/text/grouping';

// Stock is kept in a product's base unit, to four places.

export const LOCATION_SALE_SHORT_MESSAGE = 'Not enough stock at this location for this sale.';

/** To four places; not a number when the value isn't a finite one. */
export function roundBaseQuantity(value: number | string): number {
  const number = Number(value);
  // Adding 0 turns -0 into 0.
  return Number.isFinite(number) ? Number(number.toFixed(4)) + 0 : Number.NaN;
}

/** So many of a unit in base units. 5 of a carton of 12 are typed as 0.4167, and aren't 5.0004 pieces. */
export function inBaseUnits(quantity: number, factor: number): number {
  const [base, whole] = [quantity * factor, Math.round(quantity * factor)];
  // A part that is known to four places says no more than this of what is in it.
  return Math.abs(base - whole) <= factor * 0.000051 ? whole : roundBaseQuantity(base);
}

/** Rounds after every step, so that 0.1 and 0.2 make 0.3. */
export function addBaseQuantities(quantities: readonly (number | null | undefined)[]): number {
  return quantities.reduce<number>((sum, quantity) => roundBaseQuantity(sum + (quantity ?? 0)), 0);
}

/** A counted or stored quantity as text: "2.5", "-3", "0.3333". */
export function formatObservedQuantity(value: number | string): string {
  return String(roundBaseQuantity(value) || 0);
}

const GROUPED = new Intl.NumberFormat('en-US', { maximumFractionDigits: 4 });

/** "27,485.25": to be read, not to be typed over or parsed. */
export const formatGroupedQuantity = (value: number | string, currencyCode?: string | null): string =>
  inGroups(GROUPED.format(roundBaseQuantity(value) || 0), currencyCode);

const SUMMED = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 });

/** Of several products, which share no unit: more places would only tell what is left in an open carton. */
export const formatSummedQuantity = (value: number | string): string =>
  inGroups(SUMMED.format(roundBaseQuantity(value) || 0));

interface UnitSize {
  /** Base units in one of this unit. */
  factor?: number | null;
  isFractional?: boolean | null;
  /** A whole pack that is being sold of what is kept by weight. */
  isWeighed?: boolean | null;
}

/**
 * How much may be missing of a stock that is also moved in whole parts of its unit: less than half of the smallest. Four
 * places can't hold 1/24 of a carton, so its last packet would never be there. Half a kilogram has to be. Cartons of fish
 * weigh less than they should, and the last one is sold all the same.
 */
export function partTolerance(units: readonly UnitSize[]): number {
  const parts = units.flatMap(({ factor, isFractional, isWeighed }) =>
    factor && (factor < 1 || isWeighed) && !isFractional ? factor : [],
  );
  return parts.length > 0 ? Math.min(...parts) / 2 : 0;
}

/** What rounding leaves of parts that have all gone. Of what is also weighed or cut, every rest is something. */
export function isNothing(quantity: number, units: readonly UnitSize[]): boolean {
  const size = Math.abs(roundBaseQuantity(quantity));
  return size === 0 || (size < partTolerance(units) && !units.some(({ isFractional }) => isFractional));
}

const isNearlyWhole = (count: number) => Math.abs(count - Math.round(count)) < 0.02;

/** How many of the smaller unit go into the larger. Where only four places of a 24th were kept, they are 24 all the same. */
export function countInOne(larger: number, smaller: number): number {
  const count = larger / smaller;
  return smaller < 1 && isNearlyWhole(count) ? Math.round(count) : roundBaseQuantity(count);
}

/**
 * The part of the stock unit of which all its units are whole numbers: 1/144 where a carton is broken down into 144 pieces.
 * Null where there is none, or where anything may lie between two of them.
 */
export function wholePart(units: readonly UnitSize[]): number | null {
  const factors = units.flatMap(({ factor }) => (factor && factor > 0 ? factor : []));
  const smallest = Math.min(1, ...factors);
  if (smallest === 1 || units.some(({ isFractional }) => isFractional)) return null;
  const part = 1 / Math.round(1 / smallest);
  return [1 / smallest, ...factors.map((factor) => factor / part)].every(isNearlyWhole) ? part : null;
}

/** What is there once a stock has moved. 144 pieces that go one by one are a carton, though four places can't hold 1/144. */
export const stockAfter = (before: number, change: number, part: number | null): number =>
  roundBaseQuantity(part ? Math.round((before + change) / part) * part : before + change);

/** A stock as a person counts it: in the parts of a unit that is broken down. */
export const inParts = (stock: number, part?: number | null): number => (part ? Math.round(stock / part) : stock);

/** The stock that so many are. As many as there were are all that was there. */
export const fromParts = (count: number, held: number, part?: number | null): number =>
  count === inParts(held, part) ? held : roundBaseQuantity(count * (part ?? 1));

/** How many of each unit, where the largest comes first and all are whole numbers of a part. */
export function countInParts(quantity: number, factors: readonly number[], part: number): number[] {
  let rest = Math.round(quantity / part);
  return factors.map((factor) => {
    const size = Math.round(factor / part);
    const count = Math.floor(rest / size);
    rest -= count * size;
    return count;
  });
}

/** The tolerance is that of the units in which the stock is moved. */
export function exceedsAvailable(quantity: number | string, available: number | string, tolerance: number): boolean {
  const missing = roundBaseQuantity(Number(quantity) - Number(available));
  return missing > 0 && missing >= tolerance;
}

/** What the sending and the receiving place are posted; the two always cancel. */
export function transferPostingDeltas(quantity: number | string): { ship: number; receive: number } {
  const receive = roundBaseQuantity(quantity);
  return { ship: -receive, receive };
}

/** A sale may take the stock below 0. */
export const unclampedQuantityAfter = (current: number | string, change: number | string): number =>
  Number(current) + Number(change);

/** The sale may be given as a quantity or as the change that it makes. */
export const locationSaleFits = (available: number | string, sale: number | string, tolerance: number): boolean =>
  !exceedsAvailable(Math.abs(Number(sale) || 0), available, tolerance);

/** A unit allows fractions unless it says that it doesn't. */
export const payloadFractionalFlag = (flag: unknown): boolean => ![false, 0, '0', 'false'].some((no) => no === flag);

export const storedFractionalFlag = (flag: unknown): 0 | 1 => (payloadFractionalFlag(flag) ? 1 : 0);
