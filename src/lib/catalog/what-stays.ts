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
  /** The outlet's own price, which goes by its others. */
  isOwn?: boolean;
  /** Packs at the catalog's price go by it, also where the outlet keeps a price of its own for this unit. */
  newCatalogCents?: number | null;
  costCents?: number | null;
  volumePrices?: readonly Omit<WorkspaceTier, 'uomId'>[];
  /** What single outlets charge instead. */
  outletPrices?: readonly OutletPrice[];
}

export interface OutletPrice {
  storeId: string;
  storeName: string;
  cents: number;
  /** What the outlet would charge without it. */
  catalogCents: number | null;
}

/** An old price, or cost, that a save left as it was. */
export interface KeptPrice {
  kind: 'price' | 'cost' | 'quantity' | 'outlet';
  uomId: string;
  unitName: string;
  /** Named so in the sentence. */
  label: string;
  cents: number;
  /** The outlet whose own price it is. */
  storeId?: string;
  /** Where the price of the unit itself is new. */
  newCents?: number | null;
  /** Old beside what a delivery came for, or from another day: whoever changes it begins anew. */
  isPast?: boolean;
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

/**
 * What of one product keeps an old price or cost, where those of the named units have just been changed. What was known
 * to be old before goes when it is changed itself.
 */
export function whatStays(
  units: readonly PricedUnit[],
  { prices, costs }: ChangedUnits,
  earlier: readonly KeptPrice[] = [],
): KeptPrice[] {
  const kept: KeptPrice[] = [
    ...othersThan(units, prices, 'price', earlier),
    ...units.flatMap(stayingWith).filter((price) => prices.has(price.uomId) || isAmong(earlier, price)),
    ...othersThan(units, costs, 'cost', earlier),
  ];
  return kept.sort((a, b) => weightOf(b) - weightOf(a));
}

const findIn = (list: readonly KeptPrice[], { kind, uomId, storeId, cents }: KeptPrice) =>
  list.find((old) => old.kind === kind && old.uomId === uomId && old.storeId === storeId && old.cents === cents);

export const isAmong = (list: readonly KeptPrice[], price: KeptPrice) => findIn(list, price) !== undefined;

/** A pack that costs what its pieces do now has no old price. */
function othersThan(
  units: readonly PricedUnit[],
  changed: ReadonlySet<string>,
  kind: 'price' | 'cost',
  earlier: readonly KeptPrice[],
): KeptPrice[] {
  const amounts = units.flatMap((unit) => {
    const cents = (kind === 'price' ? unit.priceCents : unit.costCents) ?? null;
    const label = kind === 'price' ? unit.name : `the cost of ${unit.name}`;
    if (cents === null) return [];
    const inCatalog = (kind === 'price' && unit.newCatalogCents) || cents;
    const { uomId, name: unitName, factor, isOwn } = unit;
    return { kind, uomId, unitName, label, cents, factor, isOwn, inCatalog };
  });
  const news = amounts.filter(({ uomId }) => changed.has(uomId));
  const others = amounts.filter(({ uomId }) => !changed.has(uomId));
  // Whoever goes on from the bottle to the crate that was named isn't told that the bottle stays.
  const isGoingOn = news.every(({ uomId }) =>
    earlier.some((old) => old.kind === kind && old.uomId === uomId && !old.isPast),
  );
  const isRight = (unit: (typeof amounts)[number]) =>
    news.some((other) => isWorthTheSame(unit, unit.isOwn ? other : { ...other, cents: other.inCatalog }));
  return others
    .filter((unit) => (isGoingOn ? isAmong(earlier, unit) : !isRight(unit)))
    .map((unit) => (isGoingOn && findIn(earlier, unit)?.isPast ? { ...unit, isPast: true } : unit));
}

/** The unit's own prices beside the one that was changed. */
function stayingWith({ uomId, name, priceCents, volumePrices = [], outletPrices = [] }: PricedUnit): KeptPrice[] {
  const unit = { uomId, unitName: name };
  const atTills = volumePrices.filter(isTillTier).map((tier) => ({
    ...unit,
    kind: 'quantity' as const,
    label: `${name} ${quantityRange(tier)}`,
    cents: tier.unitPriceCents,
    newCents: priceCents,
  }));
  const atOutlets = outletPrices.map(({ storeId, storeName, cents, catalogCents }) => ({
    ...unit,
    kind: 'outlet' as const,
    storeId,
    label: `${name} in ${storeName}`,
    cents,
    newCents: catalogCents,
  }));
  return [...atTills, ...atOutlets].filter(({ cents, newCents }) => cents !== newCents);
}

const MOST_NAMED = 6;

/** "Crate stays at ₵108.00, Pack at ₵98.00." At least so many are named. */
export function keptText(kept: readonly KeptPrice[], money: (cents: number) => string, least = 0): string {
  const named = kept.length > MOST_NAMED ? kept.slice(0, Math.max(MOST_NAMED - 1, least)) : kept;
  const parts = named.map(({ kind, label, cents, newCents }, at) => {
    const instead = kind === 'outlet' && newCents != null ? ` (${money(newCents)} in the catalog)` : '';
    const dearer = kind === 'quantity' && newCents && cents > newCents ? ' (more than a single one costs)' : '';
    return `${label} ${at === 0 ? 'stays ' : ''}at ${money(cents)}${instead}${dearer}`;
  });
  const more = kept.length > named.length ? ` and ${kept.length - named.length} more` : '';
  const text = parts.join(', ') + more;
  return text && `${text.charAt(0).toUpperCase()}${text.slice(1)}.`;
}
