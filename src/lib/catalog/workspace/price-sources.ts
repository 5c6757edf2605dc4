/*
 * Collects the prices of a product's units and settles which one is in force. buildPriceSources
 * walks the sold units: a running discount or else the list price comes first, followed by
 * quantity prices and price book rates. An outlet's listing, where one is found, puts its own
 * prices before the catalog's; without one, the price carries a note on how many outlets differ.
 * buildPricingOverviewGroups then regroups that flat list by unit for display.
 */
import { activeDiscountCents } from '@/lib/pricing/unit-price';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { groupBy } from '@/lib/values/group-by';
import type { DiscountFields } from '../product';
import {
  listingUnitOf,
  liveUnits,
  type OutletListing,
  type ProductWorkspaceData,
  type UnitDiscount,
  unitLabelOf,
  type WorkspaceTier,
  type WorkspaceUnit,
} from './data';

/** In the order in which they are listed. Of the first three, the first that exists is in force. */
const SOURCE_LABELS = {
  timed_discount: 'Discount',
  outlet: 'Outlet price',
  catalog: 'Catalog price',
  tier: 'Quantity price',
  price_book: 'Price book',
} as const;
/**
 * The order of the keys above is the sort rank in buildPricingOverviewGroups, so moving one
 * changes which line comes first and can be marked as current.
 */
const SOURCES = Object.keys(SOURCE_LABELS);

export interface PriceSource {
  uomId: string;
  unitLabel: string;
  priceCents: number;
  source: keyof typeof SOURCE_LABELS;
  detail?: string;
}

type Price = Omit<PriceSource, 'uomId' | 'unitLabel'>;

export const priceSourceLabel = (source: PriceSource['source']): string => SOURCE_LABELS[source];

/** Quantity prices and price books hold only for their own quantities and partners. */
export const isForEverySale = ({ source }: Price): boolean => source !== 'tier' && source !== 'price_book';

/**
 * A unit with a percentage but no discount price yields nothing, while a discount price of 0 is
 * kept.
 */
export function discountsFromUnits(units: readonly ({ uom_id: string } & Partial<DiscountFields>)[]): UnitDiscount[] {
  return units.flatMap(({ uom_id: uomId, discount_price_cents: discountPriceCents, ...unit }) =>
    discountPriceCents == null
      ? []
      : {
          uomId,
          discountPriceCents,
          percentage: unit.discount_percentage ?? null,
          startDate: unit.discount_start_date ?? null,
          endDate: unit.discount_end_date ?? null,
        },
  );
}

/** Null for a discount that isn't running. */
function chargedCents(
  discount: UnitDiscount,
  listCents: number | null,
  currency: string | null | undefined,
  now: Date,
): number | null {
  const row = {
    discount_price_cents: discount.discountPriceCents,
    discount_percentage: discount.percentage,
    discount_start_date: discount.startDate,
    discount_end_date: discount.endDate,
  };
  return activeDiscountCents(row, listCents, currency, now);
}

/** The named outlet's; without a name, the one listing that this device's data has. */
export function listingOf(data: ProductWorkspaceData, storeId?: string | null): OutletListing | undefined {
  // In the catalog's view without a storeId the id stays undefined and no listing is picked.
  const id = storeId ?? (data.source === 'store' ? data.listings[0]?.store_id : undefined);
  return data.listings.find((listing) => listing.store_id === id);
}

/**
 * Null for a pack without a price of its own. Unlike listPriceOf, this doesn't borrow the base
 * unit's, so callers can tell the two cases apart.
 */
export function catalogPriceOf({ product }: ProductWorkspaceData, unit: WorkspaceUnit): number | null {
  return unit.sell_price_cents ?? (unit.uom_id === product.base_uom_id ? product.price_cents : null);
}

/** What the till charges without a discount. A unit without a price of its own goes for that of the base unit. */
export function listPriceOf(data: ProductWorkspaceData, unit: WorkspaceUnit, listing?: OutletListing): Price {
  const base = liveUnits(data.units).find(({ uom_id }) => uom_id === data.product.base_uom_id);
  // Both of the unit's own prices go before either of the base unit's. A carton at 2000 in the
  // catalog stays at 2000 where the outlet charges 150 for the base piece; with no price of its
  // own it goes for 150, not for 150 times its factor.
  for (const priced of base ? [unit, base] : [unit]) {
    const outlet = listingUnitOf(listing, priced.uom_id)?.sell_price_cents;
    if (outlet != null) return { source: 'outlet', priceCents: outlet };
    if (priced.sell_price_cents != null) return { source: 'catalog', priceCents: priced.sell_price_cents };
  }
  return { source: 'catalog', priceCents: data.product.price_cents };
}

/** What everybody pays for one: the list price, or less while a discount runs. */
function priceInForce(data: ProductWorkspaceData, unit: WorkspaceUnit, now: Date, listing?: OutletListing): Price {
  const currency = (listing ?? data.listings[0])?.currency_code;
  const listCents = listingUnitOf(listing, unit.uom_id)?.sell_price_cents ?? catalogPriceOf(data, unit);
  // Discounts given with the data replace those on the units, even when the list is empty. One
  // that isn't running becomes infinite and can't pass the comparison. The first below the list
  // price wins, not the lowest: at 500, discounts of 600, 450 and 400 in that order give 450.
  // Where the list price is null or 0, a running discount passes at whatever amount.
  const discount = (data.discounts ?? discountsFromUnits(data.units))
    .filter(({ uomId }) => uomId === unit.uom_id)
    .map((each) => ({
      cents: chargedCents(each, listCents, currency, now) ?? Number.POSITIVE_INFINITY,
      endDate: each.endDate,
    }))
    .find(({ cents }) => cents < (listCents || Number.POSITIVE_INFINITY));
  return discount ? discountPrice(discount.cents, discount.endDate) : listPriceOf(data, unit, listing);
}

/** The catalog's own view has no outlet's prices beside it. */
function withOthersCounted(price: Price, data: ProductWorkspaceData, unit: WorkspaceUnit, now: Date): Price {
  // An outlet counts only if it lists the product, its list price is an outlet price and the
  // amount there differs. That outlet price may be the base unit's, so a pack without one of its
  // own can count too.
  const others = data.listings.filter(
    (listing) =>
      listing.listed &&
      listPriceOf(data, unit, listing).source === 'outlet' &&
      priceInForce(data, unit, now, listing).priceCents !== price.priceCents,
  );
  if (others.length === 0) return price;
  const outlets = others.length === 1 ? '1 outlet' : `${others.length} outlets`;
  const told = `Not at ${outlets}, see Catalog listings`;
  return { ...price, detail: price.detail ? `${price.detail} · ${told}` : told };
}

export function quantityRange({ minQuantity, maxQuantity }: Omit<WorkspaceTier, 'uomId'>): string {
  // The bounds are compared as stored and rounded only for the text: 5 without an upper bound
  // reads "from 5", 5 and 5 "exactly 5", 5 and 9 "5 to 9".
  const least = roundBaseQuantity(minQuantity);
  if (maxQuantity === null) return `from ${least}`;
  return maxQuantity === minQuantity ? `exactly ${least}` : `${least} to ${roundBaseQuantity(maxQuantity)}`;
}

const discountPrice = (priceCents: number, endDate: string | null): Price => ({
  source: 'timed_discount',
  priceCents,
  ...(endDate && { detail: `until ${endDate.slice(0, 10)}` }),
});

/** For each sold unit: the price in force, then its quantity prices, then its price book rates. */
export function buildPriceSources(
  data: ProductWorkspaceData,
  { storeId, now = new Date() }: { storeId?: string | null; now?: Date } = {},
): PriceSource[] {
  const listing = listingOf(data, storeId);
  const sold = liveUnits(data.units).filter((unit) => unit.allow_selling !== false);
  return sold.flatMap((unit) => {
    const own = <Row extends { uomId: string }>(rows: readonly Row[] = []) =>
      rows.filter(({ uomId }) => uomId === unit.uom_id);
    const inForce = priceInForce(data, unit, now, listing);
    // The price in force is one entry and stays first; the others keep the order of their rows.
    const prices: Price[] = [
      listing ? inForce : withOthersCounted(inForce, data, unit, now),
      ...own(data.tiers).map(
        (tier): Price => ({ source: 'tier', priceCents: tier.unitPriceCents, detail: quantityRange(tier) }),
      ),
      ...own(data.bookRates).map(
        (rate): Price => ({
          source: 'price_book',
          priceCents: rate.sellPriceCents,
          detail: rate.priceBookName || undefined,
        }),
      ),
    ];
    return prices.map((price) => ({ ...price, uomId: unit.uom_id, unitLabel: unitLabelOf(unit) }));
  });
}

export interface PricingOverviewGroup {
  uomId: string;
  unitLabel: string;
  lines: (Price & { label: string; current: boolean })[];
}

/** Every price of each unit, the catalog's too where another is in force. */
export function buildPricingOverviewGroups(
  sources: readonly PriceSource[],
  { catalogPrices }: { catalogPrices?: ReadonlyMap<string, number | null> } = {},
): PricingOverviewGroup[] {
  return [...groupBy(sources, ({ uomId }) => uomId)].map(([uomId, own]) => {
    // A new array, so that the push and the sort below leave the caller's sources as they were.
    const prices: Price[] = own.map(({ source, priceCents, detail }) => ({ source, priceCents, detail }));
    const catalogPrice = catalogPrices?.get(uomId);
    // Added only where the unit has no catalog line yet, so that it isn't shown twice. With a
    // discount of 450 in force and a catalog price of 500, both appear, the discount first.
    if (catalogPrice != null && !own.some(({ source }) => source === 'catalog')) {
      prices.push({ source: 'catalog', priceCents: catalogPrice });
    }
    // Only the first line can be current, and not even that one if it is a quantity or price book
    // rate. Lines of the same source keep their order, as the sort is stable.
    const lines = prices
      .sort((a, b) => SOURCES.indexOf(a.source) - SOURCES.indexOf(b.source))
      .map((price, at) => ({
        ...price,
        label: priceSourceLabel(price.source),
        current: at === 0 && isForEverySale(price),
      }));
    return { uomId, unitLabel: own[0]?.unitLabel ?? '', lines };
  });
}
