/*
 * Compares two states of one product, before and after a save, and hands whatStays the current
 * units with the ids of those whose price or cost moved. Units are matched by uom_id among the
 * live ones, so one that first appears in the later state can count as changed only through an
 * outlet price. The two id sets are returned beside the kept prices.
 */
import { type ChangedUnits, type KeptPrice, type PricedUnit, whatStays } from '../what-stays';
import {
  listingUnitOf,
  liveUnits,
  type ProductWorkspaceData,
  unitLabelOf,
  type WorkspaceTier,
  type WorkspaceUnit,
} from './data';
import { catalogPriceOf, listingOf } from './price-sources';

/**
 * The product's cost stands in for the base unit alone. A pack without a buying cost gives null,
 * so a new product cost doesn't mark it as changed.
 */
const costOf = ({ product }: ProductWorkspaceData, unit: WorkspaceUnit) =>
  unit.buy_cost_cents ?? (unit.uom_id === product.base_uom_id ? product.cost_cents : null);

/** At an outlet, what its own till charges for the unit instead of the catalog's price. */
const ownPriceOf = (data: ProductWorkspaceData, uomId: string) =>
  listingUnitOf(listingOf(data), uomId)?.sell_price_cents ?? null;

/** What keeps an old price or cost after a save that led from one state of a product to the other. */
export function keptSince(
  before: ProductWorkspaceData,
  now: ProductWorkspaceData,
  { canViewCosts }: { canViewCosts: boolean },
): ChangedUnits & { kept: KeptPrice[] } {
  const pairs = liveUnits(now.units).map((unit) => {
    const old = liveUnits(before.units).find(({ uom_id }) => uom_id === unit.uom_id);
    // Null when the outlet sets no price, so adding or removing one counts as new just as changing
    // it does.
    const own = ownPriceOf(now, unit.uom_id);
    return {
      unit,
      own,
      isOwnNew: own !== ownPriceOf(before, unit.uom_id),
      isListNew: old !== undefined && catalogPriceOf(now, unit) !== catalogPriceOf(before, old),
      isCostNew: old !== undefined && costOf(now, unit) !== costOf(before, old),
    };
  });
  // An outlet's new price is held against what its till charges, the catalog's against the catalog.
  const isOfOutlet = pairs.some(({ isOwnNew }) => isOwnNew);
  // One new outlet price switches all units to their outlet prices, with the catalog's for those
  // that have none.
  const units = pairs.map(({ unit, own, isOwnNew }): PricedUnit => {
    const { uom_id: uomId } = unit;
    const cents = (isOfOutlet ? own : null) ?? catalogPriceOf(now, unit);
    return {
      uomId,
      name: unitLabelOf(unit),
      factor: unit.conversion_factor || 1,
      priceCents: unit.allow_selling === false ? null : cents,
      costCents: canViewCosts ? costOf(now, unit) : null,
      volumePrices: now.tiers?.filter((tier) => tier.uomId === uomId && before.tiers?.some((old) => isSame(old, tier))),
      outletPrices: isOwnNew ? [] : outletPricesOf(now, uomId),
    };
  });
  const idsOf = (isNew: (pair: (typeof pairs)[number]) => boolean) =>
    new Set(pairs.filter(isNew).map(({ unit }) => unit.uom_id));
  const changed = {
    prices: idsOf(({ isOwnNew, isListNew }) => isOwnNew || isListNew),
    costs: idsOf(({ isCostNew }) => isCostNew),
  };
  return { ...changed, kept: whatStays(units, changed) };
}

/**
 * The upper bound isn't compared: a tier whose maxQuantity alone moved still counts as the same.
 */
const isSame = (a: WorkspaceTier, b: WorkspaceTier) =>
  a.uomId === b.uomId && a.minQuantity === b.minQuantity && a.unitPriceCents === b.unitPriceCents;

const outletPricesOf = ({ listings }: ProductWorkspaceData, uomId: string) =>
  listings.flatMap((listing) => {
    // An outlet price of 0 is kept; only a missing one drops the outlet.
    const cents = listing.listed ? listingUnitOf(listing, uomId)?.sell_price_cents : null;
    return cents == null ? [] : [{ storeId: listing.store_id, storeName: listing.store_name, cents }];
  });
