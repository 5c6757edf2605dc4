import { isTillTier } from '@/lib/pricing/unit-price';
import { isWorthTheSame } from './following-costs';
import type { WorkspaceTier } from './workspace/data';
import { quantityRange } from './workspace/price-sources';

// Somebody who raises the price of a bottle believes that the crate is dearer too.

/** One unit of a product, as it stands after a save. */
export interface PricedUnit {
  uomId: string;
  name: string;
  /** Base units in one of this unit. */
  factor: number;
  /** Null for a unit that isn't sold, or has no price of its own. */
  priceCents: number | null;
  costCents?: number | null;
  volumePrices?: readonly Omit<WorkspaceTier, 'uomId'>[];
  /** What single outlets charge instead. */
  outletPrices?: readonly OutletPrice[];
}

export interface OutletPrice {
  storeId: string;
  storeName: string;
  cents: number;
}

/** An old price, or cost, that a save left as it was. */
export interface KeptPrice {
  uomId: string;
  unitName: string;
  /** Named so in the sentence. */
  label: string;
  cents: number;
  /** The outlet whose own price it is. */
  storeId?: string;
  /** Where the price of the unit itself is new. */
  newCents?: number | null;
}

export interface ChangedUnits {
  prices: ReadonlySet<string>;
  costs: ReadonlySet<string>;
}

/**
 * An outlet that charges the old price at every sale matters most, then a quantity that now costs more for each than one
 * alone, then packs, then the quantities that are furthest from the new price.
 */
export function weightOf({ storeId, cents, newCents }: KeptPrice): number {
  if (storeId) return 3;
  if (!newCents) return 1;
  return cents > newCents ? 2 : 1 - cents / newCents;
}

/** What of one product keeps an old price or cost, where those of the named units have just been changed. */
export function whatStays(units: readonly PricedUnit[], { prices, costs }: ChangedUnits): KeptPrice[] {
  const repriced = units.filter(({ uomId }) => prices.has(uomId));
  const kept: KeptPrice[] = [
    ...othersThan(units, prices, ({ priceCents }) => priceCents),
    ...repriced.flatMap(stayingWith),
    ...othersThan(units, costs, ({ costCents }) => costCents).map((kept) => ({
      ...kept,
      label: `the cost of ${kept.label}`,
    })),
  ];
  return kept.sort((a, b) => weightOf(b) - weightOf(a));
}

/** A pack that costs what its pieces do now has no old price. */
function othersThan(
  units: readonly PricedUnit[],
  changed: ReadonlySet<string>,
  amountOf: (unit: PricedUnit) => number | null | undefined,
): KeptPrice[] {
  const amounts = units.flatMap((unit) => {
    const cents = amountOf(unit) ?? null;
    return cents === null ? [] : [{ ...unit, cents }];
  });
  const news = amounts.filter(({ uomId }) => changed.has(uomId));
  return amounts
    .filter((unit) => news.length > 0 && !changed.has(unit.uomId) && !news.some((other) => isWorthTheSame(unit, other)))
    .map(({ uomId, name, cents }) => ({ uomId, unitName: name, label: name, cents }));
}

/** The unit's own prices beside the one that was changed. */
function stayingWith({ uomId, name, priceCents, volumePrices = [], outletPrices = [] }: PricedUnit): KeptPrice[] {
  const unit = { uomId, unitName: name, newCents: priceCents };
  const atTills = volumePrices.filter(isTillTier).map((tier) => ({
    ...unit,
    label: `${name} ${quantityRange(tier)}`,
    cents: tier.unitPriceCents,
  }));
  const atOutlets = outletPrices.map(({ storeId, storeName, cents }) => ({
    ...unit,
    storeId,
    label: `${name} in ${storeName}`,
    cents,
  }));
  return [...atTills, ...atOutlets].filter(({ cents }) => cents !== priceCents);
}

const MOST_NAMED = 6;

/** "Crate stays at ₵108.00, Pack at ₵98.00." */
export function keptText(kept: readonly KeptPrice[], money: (cents: number) => string): string {
  const named = kept.length > MOST_NAMED ? kept.slice(0, MOST_NAMED - 1) : kept;
  const parts = named.map(({ label, cents }, at) => `${label} ${at === 0 ? 'stays ' : ''}at ${money(cents)}`);
  const more = kept.length > named.length ? ` and ${kept.length - named.length} more` : '';
  const text = parts.join(', ') + more;
  return text && `${text.charAt(0).toUpperCase()}${text.slice(1)}.`;
}
