import { type KeptPrice, type PricedUnit, whatStays } from '../what-stays';
import { listingUnitOf, liveUnits, type ProductWorkspaceData, unitLabelOf, type WorkspaceUnit } from './data';
import { catalogPriceOf, listingOf } from './price-sources';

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
): KeptPrice[] {
  const changed = { prices: new Set<string>(), costs: new Set<string>() };
  const units = liveUnits(now.units).map((unit): PricedUnit => {
    const { uom_id: uomId } = unit;
    const old = liveUnits(before.units).find((other) => other.uom_id === uomId);
    const own = ownPriceOf(now, uomId);
    const isOwnNew = own !== ownPriceOf(before, uomId);
    const listCents = catalogPriceOf(now, unit);
    const isListNew = old !== undefined && listCents !== catalogPriceOf(before, old);
    if (isOwnNew || isListNew) changed.prices.add(uomId);
    if (old && costOf(now, unit) !== costOf(before, old)) changed.costs.add(uomId);
    return {
      uomId,
      name: unitLabelOf(unit),
      factor: unit.conversion_factor || 1,
      priceCents: unit.allow_selling === false ? null : isListNew && !isOwnNew ? listCents : (own ?? listCents),
      costCents: canViewCosts ? costOf(now, unit) : null,
      volumePrices: now.tiers?.filter(
        (tier) =>
          tier.uomId === uomId &&
          before.tiers?.some(
            ({ minQuantity, unitPriceCents, ...other }) =>
              other.uomId === uomId && minQuantity === tier.minQuantity && unitPriceCents === tier.unitPriceCents,
          ),
      ),
      outletPrices: isOwnNew ? [] : outletPricesOf(now, uomId),
    };
  });
  return whatStays(units, changed);
}

const outletPricesOf = ({ listings }: ProductWorkspaceData, uomId: string) =>
  listings.flatMap((listing) => {
    const cents = listing.listed ? listingUnitOf(listing, uomId)?.sell_price_cents : null;
    return cents == null ? [] : [{ storeId: listing.store_id, storeName: listing.store_name, cents }];
  });
