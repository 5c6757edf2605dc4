/*
 * Dresses an outlet with special cases once its products, stock and customers exist: offers,
 * outlet prices, nearly empty shelves, sales on terms and a partner with its own price book and
 * coupon. Name tables drive the first three through named, which pairs products in the shop with a
 * value by exact name. COUPON is shared, so sellOnTerms uses the same code and percentage that
 * addPartner stores for the partner.
 */
import { balanceAt, floorOf, moveStock } from '../books/stock/stock';
import type { Stocked } from './catalog';
import { Random } from './random';
import { DAY, type Shop, sell, type Trade } from './trade';

// What makes a register worth looking at: offers, prices of its own, shelves that run out, a partner.

// Less than a pack saves, and than the co-op's members do.
const OFFERS = { 'Adom jasmine rice 5 kg': 5, 'Air freshener 300 ml': 5, 'Akoma milk powder 400 g': 5 };
/**
 * In cents for one base unit, above the usual price: Kola Star 500 ml is 750 by SHELVES and 850
 * here.
 */
const CORNER_PRICES = { 'Aburi spring water 500 ml': 300, 'Kola Star 500 ml': 850, 'Butter bread 1 loaf': 1700 };
const LEFT_ON_THE_SHELF = {
  'Aluminium foil 8 m': 0,
  'Candles 6 pieces': 0,
  'African black soap 200 g': 3,
  'Baby oil 200 ml': 6,
  'Eggs 30 pieces': 2,
};
export const DEMO_COUPON = 'COOP10';
const COUPON = { code: DEMO_COUPON, percent_off: 10 };

/**
 * A key must match the full name with its size; one that matches nothing is passed over silently.
 */
const named = <T>(shop: Shop, table: Record<string, T>): [Stocked, T][] =>
  shop.products.flatMap((product): [Stocked, T][] => {
    const value = table[product.name];
    // Compared with undefined, since 0 is a real value: it empties the shelf of aluminium foil.
    return value === undefined ? [] : [[product, value]];
  });

/**
 * Rounds to whole tens of cents: 2400 less 8 percent is 2208, which becomes 2210.
 */
const less = (cents: number, percent: number) => Math.round((cents * (100 - percent)) / 1000) * 10;

export function startOffers({ store, write }: Trade, shop: Shop): void {
  const now = store.now();
  for (const [product, percent] of named(shop, OFFERS)) {
    // The offer price is rounded to the cent, not to tens: 11200 with 5 percent off gives 10640.
    write.put('products', {
      id: product.id,
      discount_price_cents: Math.round((product.price * (100 - percent)) / 100),
      discount_percentage: percent,
      discount_start_date: now.toISOString(),
      discount_end_date: new Date(now.getTime() + 60 * DAY).toISOString(),
    });
  }
}

export function setOutletPrices({ store, write }: Trade, shop: Shop): void {
  for (const [product, cents] of named(shop, CORNER_PRICES)) {
    const unit = {
      store_id: shop.outlet.id,
      product_id: product.id,
      uom_id: store.get('products', product.id)?.base_uom_id,
    };
    write.put('store_product_sell_options', { ...unit, is_active: true, sell_price_cents: cents });
  }
}

/** A count would call the rest missing: it went back to the warehouse. */
export function emptyShelves({ store, write, random }: Trade, shop: Shop): void {
  const storeId = shop.outlet.id;
  // One transfer id serves all the movements of this call, which ties them together.
  const back = { type: 'transfer', reason: 'Back to the warehouse', reference: { type: 'transfer', id: random.id() } };
  const warehouseId = String(store.all('inventory_locations').find(({ code }) => code === 'tema')?.id);
  // Ids of its own, so that the rest of the demo stays as it is.
  const own = new Random(39 + shop.outlet.name.length);
  for (const [{ id: productId }, left] of named(shop, LEFT_ON_THE_SHELF)) {
    // With 40 on the floor and 3 to stay, change is -37 and the warehouse receives 37. Both halves
    // are needed to keep the total stock equal.
    const change = left - balanceAt(store, storeId, productId, floorOf(store, storeId) ?? '');
    const goods = { ...back, storeId, productId, by: shop.team.storekeeper };
    moveStock(write, store, { ...goods, id: random.id(), change });
    moveStock(write, store, { ...goods, id: own.id(), change: -change, locationId: warehouseId });
  }
}

/** One customer pays half and owes the rest; a member of the partner brings its coupon. */
export function sellOnTerms(trade: Trade, shop: Shop, time: Date): void {
  const cashOf = (name: string) => ({
    customer: shop.customers.find((row) => row.name === name),
    method: 'cash',
    leastLines: 3,
  });
  sell(trade, shop, time, { ...cashOf('Hilltop Guest House'), isPartPaid: true });
  // Four minutes after the first sale. This customer's name contains Chop Bar, so addPartner
  // enrols it as a member; the guest house does not match there.
  sell(trade, shop, new Date(time.getTime() + 4 * 60_000), { ...cashOf('Blessed Hands Chop Bar'), coupon: COUPON });
}

/** Its members buy staples 8 % cheaper, and have a coupon. */
export function addPartner({ write, random }: Trade, { outlet, products, customers }: Shop): void {
  // Called anew for each row, so that every one gets its own id.
  const ofMerchant = () => ({ id: random.id(), merchant_id: outlet.merchant_id });
  const book = write.put('price_books', {
    ...ofMerchant(),
    catalog_id: outlet.catalog_id,
    name: 'Co-op prices',
    valid_from: null,
    valid_to: null,
    is_active: true,
  });
  for (const product of products.filter(({ shelf }) => /^(Rice|Cooking oil|Tomato|Water)/.test(shelf))) {
    const prices = [[product.pieceId, product.price] as const, [product.packId, product.packPrice] as const];
    for (const [unitId, cents] of prices) {
      // A product sold without a pack has no second price, so just its piece enters the book.
      if (!unitId || !cents) continue;
      const price = { product_id: product.id, uom_id: unitId, sell_price_cents: less(cents, 8) };
      write.put('price_book_sell_options', { ...price, id: random.id(), price_book_id: book.id });
    }
  }
  // The partner needs the book's id, and the outlet link, members and coupon need the partner's,
  // which fixes the order of these writes.
  const partner = write.put('partners', {
    ...ofMerchant(),
    name: 'Makola Caterers Co-op',
    price_book_id: book.id,
    parent_partner_id: null,
    minimum_order_cents: 0,
    notices: null,
    is_active: true,
  });
  write.put('partner_outlets', { id: random.id(), partner_id: partner.id, store_id: outlet.id, is_active: true });
  write.put('outlet_price_books', { id: random.id(), store_id: outlet.id, price_book_id: book.id });
  for (const { id, profile_id } of customers.filter(({ name }) => /Chop Bar|Catering|Canteen/.test(String(name)))) {
    write.put('partner_members', { ...ofMerchant(), partner_id: partner.id, customer_id: id, profile_id });
  }
  const coupon = { ...COUPON, is_active: true, starts_at: null, ends_at: null };
  write.put('partner_coupons', { ...coupon, ...ofMerchant(), partner_id: partner.id });
}
