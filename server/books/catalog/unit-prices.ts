import { followingCosts, type UnitCost } from '../../../src/lib/catalog/following-costs';
import type { Json, Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { currencyOfCatalog, outletsWithCatalog } from './catalogs';
import { outletUnitOf, unitsWithBase } from './products';

// Catalog prices, unit by unit, as they are read and changed many at a time.

/** An answer holds at most so many units. */
const MOST_ROWS = 500;

export const unitsSold = (store: Store, product: Row): Row[] =>
  unitsWithBase(store, product).filter((unit) => unit.allow_selling ?? true);

/** Only the base unit goes for the product's own price when it has none. */
export const publicPriceOf = (product: Row, unit: Row) =>
  unit.sell_price_cents ?? (unit.uom_id === product.base_uom_id ? (product.price_cents ?? null) : null);

/** Stands for the unit as it is now. A base unit without a row of its own changes with the product. */
export const unitTokenOf = (product: Row, unit: Row): string =>
  unit.id ? `${unit.id}:${unit.version}` : `${product.id}:${product.version}`;

export const costOf = (product: Row, unit: Row): number | null => {
  if (typeof unit.buy_cost_cents === 'number') return unit.buy_cost_cents;
  return typeof product.cost_cents === 'number'
    ? Math.round(product.cost_cents * Number(unit.conversion_factor ?? 1))
    : null;
};

const figure = (value: Json | undefined) => (typeof value === 'number' ? value : null);

/** What each of the product's units costs by itself. */
export const unitCostsOf = (store: Store, product: Row): UnitCost[] =>
  unitsWithBase(store, product).map((unit) => ({
    id: String(unit.uom_id),
    factor: Number(unit.conversion_factor ?? 1),
    cents: figure(unit.buy_cost_cents) ?? (unit.uom_id === product.base_uom_id ? figure(product.cost_cents) : null),
  }));

/** After a new cost of the units that are named, those that agreed with the old one have it too, as on a till. */
export function letCostsFollow(
  write: Writer,
  store: Store,
  productId: unknown,
  { before, typed }: { before: readonly UnitCost[]; typed: readonly unknown[] },
): void {
  const product = store.get('products', String(productId));
  if (!product) return;
  const follows = followingCosts(before, unitCostsOf(store, product), new Set(typed.map(String)));
  for (const unit of unitsWithBase(store, product)) {
    const cents = follows.get(String(unit.uom_id));
    if (cents === undefined) continue;
    if (unit.id) write.derive('product_uom_stacks', { id: unit.id, buy_cost_cents: cents });
    if (unit.uom_id === product.base_uom_id) write.derive('products', { id: product.id, cost_cents: cents });
  }
}

/** The unit's volume prices, and what the dearest costs; null without any. Those of a price book are its own. */
export function volumePricesOf(store: Store, product: Row, unit: Row) {
  const tiers = store
    .ofProduct('product_price_tiers', String(product.id))
    .filter((tier) => tier.uom_id === unit.uom_id && !tier.price_book_id && !tier.deleted_at);
  const prices = tiers.map((tier) => Number(tier.unit_price_cents));
  return {
    highest_volume_price_cents: prices.length > 0 ? Math.max(...prices) : null,
    volume_prices: tiers
      .filter((tier) => !tier.store_id)
      .map(({ min_quantity, max_quantity = null, unit_price_cents, channel }) => ({
        ...{ min_quantity, max_quantity, unit_price_cents, channel },
      })),
  };
}

export interface SoldUnit {
  product: Row;
  unit: Row;
  /** What every list of prices says of a unit. */
  facts: Row;
  /** What outlets charge instead. */
  outlet_prices: { store_id: string; store_name: string; sell_price_cents: number }[];
}

/** The units of the products that are found, and the products that an answer has no room for. */
export function readSoldUnits(
  store: Store,
  ids: readonly string[],
  find: (id: string) => Row | undefined,
): { units: SoldUnit[]; deferred_product_ids: string[] } {
  const outletsOf = new Map<Json | undefined, StoreRow[]>();
  const units: SoldUnit[] = [];
  const deferred_product_ids: string[] = [];
  for (const id of new Set(ids)) {
    const product = find(id);
    if (!product || product.deleted_at) continue;
    const sold = unitsSold(store, product);
    // A product never comes in halves; the first one comes however many units it has.
    if (units.length > 0 && units.length + sold.length > MOST_ROWS) {
      deferred_product_ids.push(id);
      continue;
    }
    const outlets = outletsOf.get(product.catalog_id) ?? outletsWithCatalog(store, product.catalog_id);
    outletsOf.set(product.catalog_id, outlets);
    for (const unit of sold) {
      const outlet_prices = outlets.flatMap(({ id, name }) => {
        const cents = outletUnitOf(store, id, product.id, unit.uom_id)?.sell_price_cents;
        return typeof cents === 'number' ? [{ store_id: id, store_name: name, sell_price_cents: cents }] : [];
      });
      const facts = { ...factsOf(store, product, unit), outlet_override_count: outlet_prices.length };
      units.push({ product, unit, facts, outlet_prices });
    }
  }
  return { units, deferred_product_ids };
}

const factsOf = (store: Store, product: Row, unit: Row): Row => ({
  product_id: product.id,
  uom_id: unit.uom_id,
  name: product.name,
  sku: product.sku ?? null,
  barcode: product.barcode ?? null,
  unit_label: unit.display_name ?? store.get('global_units', String(unit.uom_id))?.name ?? 'Unit',
  conversion_factor: Number(unit.conversion_factor ?? 1),
  is_default_sell: Boolean(unit.is_default_sell ?? unit.uom_id === product.base_uom_id),
  currency_code: currencyOfCatalog(store, product.merchant_id, product.catalog_id),
});
