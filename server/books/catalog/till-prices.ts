import { pickDefaultEligibleUnit } from '../../../src/lib/cart/sell-options';
import { pickEffectivePriceTierRows } from '../../../src/lib/catalog/price-tiers';
import type { TierChannel } from '../../../src/lib/catalog/product';
import { resolvePosUnitPriceCents, tiersBeside } from '../../../src/lib/pricing/unit-price';
import { isFigure, type Row, type StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { outletUnitOf, unitsWithBase } from './products';

// What a till of the outlet asks for a unit, worked out here by the till's own rule.

const cents = (value: unknown): number | null => (isFigure(value) ? value : null);
const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);

export const discountOf = (row: Row | undefined) => ({
  discount_price_cents: cents(row?.discount_price_cents),
  discount_percentage: cents(row?.discount_percentage),
  discount_start_date: text(row?.discount_start_date),
  discount_end_date: text(row?.discount_end_date),
  promo_partner_id: text(row?.promo_partner_id),
});

/** A switch that says nothing is on. */
export const isOn = (flag: unknown) => Boolean(flag ?? true);

/** The units in which the outlet's till sells a product. */
export const tillUnitsOf = (store: Store, outlet: StoreRow, product: Row): Row[] =>
  unitsWithBase(store, product).filter((unit) => {
    const own = outletUnitOf(store, outlet.id, product.id, unit.uom_id);
    return isOn(unit.allow_selling) && isOn(own?.is_active) && isOn(own?.pos_enabled ?? unit.pos_enabled);
  });

/** Of those, the unit that a tap sells. */
const byDefault = (units: readonly Row[]): Row | undefined =>
  pickDefaultEligibleUnit(
    units.map((row) => ({
      row,
      uomId: String(row.uom_id),
      eligible: true,
      isDefaultPos: Boolean(row.is_default_pos),
      isDefaultSell: Boolean(row.is_default_sell),
    })),
  )?.row;

/** In which a catalog sells the product, at its tills where they have any of it. */
export function defaultSellUnitOf(store: Store, product: Row): Row | undefined {
  const sold = unitsWithBase(store, product).filter((unit) => isOn(unit.allow_selling));
  return byDefault(sold.filter((unit) => isOn(unit.pos_enabled))) ?? byDefault(sold);
}

/** Whose price an outlet's own is: the base unit's where its till sells that, else that of the unit which it sells. */
export function pricedUnitAt(store: Store, outlet: StoreRow, product: Row): Row | undefined {
  const sold = tillUnitsOf(store, outlet, product);
  const isBase = (unit: Row) => unit.uom_id === product.base_uom_id;
  return sold.find(isBase) ?? byDefault(sold) ?? unitsWithBase(store, product).find(isBase);
}

/** For everybody: with the outlet's own price, a running discount, and the volume price of that quantity. */
export const publicPriceAt = (store: Store, outlet: StoreRow, product: Row, uomId: unknown, quantity = 1): number =>
  resolvePosUnitPriceCents({ ...questionOf(store, outlet, product, uomId), quantity }).unitPriceCents;

/** The same for any quantity. */
export function publicPricesOf(store: Store, outlet: StoreRow, product: Row, uomId: unknown) {
  const { priceTiers, ...question } = questionOf(store, outlet, product, uomId);
  const { unitPriceCents: unit_price_cents, isDiscount } = resolvePosUnitPriceCents(question);
  return { unit_price_cents, price_tiers: tiersBeside(isDiscount ? unit_price_cents : null, priceTiers) };
}

const channelOf = ({ channel }: Row): TierChannel => (channel === 'b2b' || channel === 'b2c' ? channel : 'both');

function questionOf(store: Store, outlet: StoreRow, product: Row, uomId: unknown) {
  const units = unitsWithBase(store, product);
  const priceOf = (id: unknown) =>
    cents(outletUnitOf(store, outlet.id, product.id, id)?.sell_price_cents) ??
    cents(units.find((row) => row.uom_id === id)?.sell_price_cents);
  const unit = units.find((row) => row.uom_id === uomId);
  const tiers = store
    .ofProduct('product_price_tiers', String(product.id))
    .filter((tier) => !tier.deleted_at && !tier.price_book_id && (tier.store_id ?? outlet.id) === outlet.id)
    .filter((tier) => (tier.uom_id ?? product.base_uom_id) === uomId);
  return {
    product: {
      ...discountOf(product),
      price_cents: priceOf(product.base_uom_id) ?? cents(product.price_cents) ?? 0,
      currency_code: outlet.currency_code,
    },
    sellOption: unit && {
      ...discountOf(unit),
      sell_price_cents: priceOf(uomId),
      conversion_factor: Number(unit.conversion_factor ?? 1),
    },
    now: store.now(),
    priceTiers: pickEffectivePriceTierRows(tiers, outlet.id).map((tier) => ({
      channel: channelOf(tier),
      min_quantity: Number(tier.min_quantity ?? 0),
      max_quantity: cents(tier.max_quantity),
      unit_price_cents: Number(tier.unit_price_cents ?? 0),
    })),
  };
}
