/*
 * Picks the unit that a product is sold in by default and works out its price, cost and margin, or
 * gives a message when no unit can be sold. Flags arrive in several forms and are settled before
 * the pick; missing amounts of the chosen unit then fall back to the product's.
 */
import { pickDefaultEligibleUnit } from '@/lib/cart/sell-options';

export const NOT_AVAILABLE_TO_SELL = 'Not available to sell';

export type Flag = boolean | number | string | null;

export interface HeadlineUnit {
  uomId: string;
  label: string;
  isBase: boolean;
  conversionFactor?: number | null;
  outletPriceCents?: number | null;
  sellPriceCents?: number | null;
  buyCostCents?: number | null;
  /** What a customer pays under a discount that holds now. */
  discountCents?: number | null;
  allowSelling?: Flag;
  posEnabled?: Flag;
  isDefaultPos?: Flag;
  isDefaultSell?: Flag;
}

export type PriceHeadline =
  | { kind: 'none'; message: string }
  | {
      kind: 'unit';
      uomId: string;
      unitLabel: string;
      isBase: boolean;
      priceCents: number;
      costCents: number | null;
      /** Of what a customer pays now. */
      marginPct: number | null;
      baseNote: string | null;
    };

/**
 * Not the opposite of isOn: a missing flag is neither, so such a unit stays eligible without
 * becoming a default.
 */
const isOff = (flag?: Flag) => flag === false || flag === 0 || flag === '0';
export const isOn = (flag?: Flag) => flag === true || flag === 1 || flag === '1';
const aboveZero = (value?: number | null) => (value && value > 0 ? value : null);

function baseNoteOf(base: HeadlineUnit | undefined): string | null {
  if (!base) return null;
  if (isOff(base.allowSelling)) return `Stock counts in ${base.label}; ${base.label} is not sold on its own.`;
  return isOff(base.posEnabled) ? `${base.label} is not sold in store; customers in store buy in larger units.` : null;
}

/** Price, cost and margin of the unit that is sold by default. */
export function buildPriceHeadline(product: {
  units: readonly HeadlineUnit[];
  basePriceCents: number;
  baseCostCents: number | null;
}): PriceHeadline {
  const unit = pickDefaultEligibleUnit(
    product.units.map((each) => ({
      ...each,
      eligible: !isOff(each.allowSelling) && !isOff(each.posEnabled),
      isDefaultPos: isOn(each.isDefaultPos),
      isDefaultSell: isOn(each.isDefaultSell),
    })),
  );
  if (!unit) return { kind: 'none', message: NOT_AVAILABLE_TO_SELL };
  // Not times the factor: the till charges the base unit's price for a pack that has none.
  const priceCents = unit.outletPriceCents ?? unit.sellPriceCents ?? product.basePriceCents;
  // The base unit counts as 1 whatever factor is stored, and a factor that is missing or not above
  // zero also becomes 1.
  const factor = unit.isBase ? 1 : (aboveZero(unit.conversionFactor) ?? 1);
  const baseCost = aboveZero(product.baseCostCents);
  // A cost of 0 counts as unknown. Without a buying cost of its own, a pack of 12 with a base cost
  // of 25 comes to 300.
  const costCents = aboveZero(unit.buyCostCents) ?? (baseCost && Math.round(baseCost * factor));
  // A discount changes the margin but not the priceCents returned. Paying 400 for a cost of 300
  // gives 25 percent, and a cost of 500 gives minus 25.
  const paidCents = unit.discountCents ?? priceCents;
  return {
    kind: 'unit',
    uomId: unit.uomId,
    unitLabel: unit.label,
    isBase: unit.isBase,
    priceCents,
    costCents,
    marginPct: costCents && paidCents > 0 ? ((paidCents - costCents) / paidCents) * 100 : null,
    baseNote: baseNoteOf(product.units.find(({ isBase }) => isBase)),
  };
}
