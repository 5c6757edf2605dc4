import { mapDetailPermissions } from '../product-permissions';
import type { ChangedUnits, PricedUnit } from '../what-stays';
import {
  listingUnitOf,
  liveUnits,
  type ProductWorkspaceData,
  unitLabelOf,
  type WorkspaceTier,
  type WorkspaceUnit,
} from './data';
import { buildPriceSources, catalogPriceOf, listingOf } from './price-sources';

const costOf = ({ product }: ProductWorkspaceData, unit: WorkspaceUnit) =>
  unit.buy_cost_cents ?? (unit.uom_id === product.base_uom_id ? product.cost_cents : null);

/** At an outlet, what its own till charges for the unit instead of the catalog's price. */
const ownPriceOf = (data: ProductWorkspaceData, uomId: string, storeId?: string) =>
  listingUnitOf(listingOf(data, storeId), uomId)?.sell_price_cents ?? null;

/** What the unit goes for under a discount that is new. */
function newDiscountOf(before: ProductWorkspaceData, now: ProductWorkspaceData, uomId: string): number | undefined {
  const [old, cents] = [before, now].map(
    (data) =>
      buildPriceSources(data).find((price) => price.source === 'timed_discount' && price.uomId === uomId)?.priceCents,
  );
  return cents === old ? undefined : cents;
}

/** A product's prices after a save that led from one state of it to the other, and whose are new. By default, at the open outlet. */
export function pricesSince(
  before: ProductWorkspaceData,
  now: ProductWorkspaceData,
  storeId?: string,
): { units: PricedUnit[]; changed: ChangedUnits } {
  const changed = { prices: new Set<string>(), costs: new Set<string>() };
  // At an outlet, whoever may change a product sees its costs.
  const seesCosts = now.source === 'store' || mapDetailPermissions(now.permissions).canViewCosts;
  const units = liveUnits(now.units).map((unit): PricedUnit => {
    const { uom_id: uomId } = unit;
    const old = liveUnits(before.units).find(({ uom_id }) => uom_id === uomId);
    const own = ownPriceOf(now, uomId, storeId);
    const isOwnNew = own !== ownPriceOf(before, uomId, storeId);
    const catalogCents = catalogPriceOf(now, unit);
    const isListNew = isOwnNew || (old && catalogCents !== catalogPriceOf(before, old));
    const discount = isListNew ? undefined : newDiscountOf(before, now, uomId);
    if (isListNew || discount) changed.prices.add(uomId);
    if (old && costOf(now, unit) !== costOf(before, old)) changed.costs.add(uomId);
    return {
      uomId,
      name: unitLabelOf(unit),
      factor: unit.conversion_factor || 1,
      priceCents: unit.allow_selling === false ? null : (discount ?? own ?? catalogCents),
      isOwn: own !== null,
      newCatalogCents: isListNew && !isOwnNew ? catalogCents : null,
      costCents: seesCosts ? costOf(now, unit) : null,
      volumePrices: now.tiers
        ?.filter((tier) => tier.uomId === uomId && before.tiers?.some((old) => isSame(old, tier)))
        // Beside a discount only lower ones count.
        .filter(({ unitPriceCents }) => unitPriceCents < (discount ?? Number.POSITIVE_INFINITY)),
      outletPrices: isOwnNew || discount || catalogCents === null ? [] : outletPricesOf(now, uomId, catalogCents),
    };
  });
  return { units, changed };
}

const isSame = (a: WorkspaceTier, b: WorkspaceTier) =>
  a.uomId === b.uomId && a.minQuantity === b.minQuantity && a.unitPriceCents === b.unitPriceCents;

const outletPricesOf = ({ listings }: ProductWorkspaceData, uomId: string, catalogCents: number) =>
  listings.flatMap((listing) => {
    const cents = listing.listed ? listingUnitOf(listing, uomId)?.sell_price_cents : null;
    return cents == null ? [] : [{ storeId: listing.store_id, storeName: listing.store_name, cents, catalogCents }];
  });
