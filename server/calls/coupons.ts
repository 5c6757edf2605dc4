/*
 * Previews what a partner's coupon takes off a sale, without writing anything. The call finds the
 * outlet, the customer and the coupon, prices each item by the partner's price book or the shelf,
 * and takes the percentage from the sum. A coupon that cannot be used ends the call with a 422
 * whose text says why.
 */
import { atNamedOutlet, ownRow } from '../auth/access';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { HttpError } from '../http/errors';
import { type Input, inputList, optionalText, requiredNumber, requiredText } from '../http/input';
import type { Router } from '../http/router';
import type { Services } from '../services';

const refuse = (error: string) => new HttpError(422, { error, code: 'coupon_refused' });

/**
 * Only an exact false switches a row off; a row without is_active is live.
 */
const isLive = (row: Row | undefined): row is Row => row !== undefined && !row.deleted_at && row.is_active !== false;

/** The partner's own price where its book has one, else the shelf's. */
function memberPriceOf(store: Store, outlet: StoreRow, bookId: unknown, item: Input): number {
  const product = ownRow(store, outlet, 'products', item.product_id, 'product');
  const listing = store.get('store_products', `${outlet.id}:${product.id}`);
  // The price of one base unit: the outlet's own, else the product's, else 0.
  const baseCents = Number(listing?.price_cents ?? product.price_cents ?? 0);
  const unitId = optionalText(item, 'selected_uom_id') ?? product.base_uom_id;
  const booked = store
    .all('price_book_sell_options')
    .find(
      (row) => row.price_book_id === bookId && row.product_id === product.id && row.uom_id === unitId && isLive(row),
    );
  // Tests for a number and not for truth, so a booked price of 0 holds.
  if (typeof booked?.sell_price_cents === 'number') return booked.sell_price_cents;
  if (unitId === product.base_uom_id) return baseCents;
  const pack = store
    .all('product_uom_stacks')
    .find((row) => row.product_id === product.id && row.uom_id === unitId && !row.deleted_at);
  const here = store.get('store_product_sell_options', `${outlet.id}:${product.id}:${unitId}`);
  // The outlet's price for the unit comes first, then the pack's, then one worked out from the
  // base: 250 cents with a factor of 12 gives 3000.
  return Number(here?.sell_price_cents ?? pack?.sell_price_cents ?? baseCents * Number(pack?.conversion_factor ?? 1));
}

/**
 * Expects the code in upper case, as only the stored one is converted here.
 */
function usableCoupon(store: Store, outlet: StoreRow, customer: Row, code: string): Row {
  const coupon = store.all('partner_coupons').find((row) => {
    const partner = store.get('partners', String(row.partner_id));
    return (
      String(row.code).toUpperCase() === code &&
      isLive(row) &&
      isLive(partner) &&
      partner.merchant_id === outlet.merchant_id
    );
  });
  if (!coupon) throw refuse('There is no coupon with this code.');
  // ISO times in UTC sort as text in order of time. A missing start or end falls back to now and
  // passes, and a coupon is still good at the very moment of ends_at.
  const now = store.now().toISOString();
  if (String(coupon.starts_at ?? now) > now) throw refuse('This coupon is not valid yet.');
  if (String(coupon.ends_at ?? now) < now) throw refuse('This coupon has expired.');
  // A member matches by customer or by profile. The profile must be set, or two missing ones would
  // count as equal.
  const isMember = store
    .all('partner_members')
    .filter((row) => row.partner_id === coupon.partner_id && !row.deleted_at)
    .some((row) => row.customer_id === customer.id || (row.profile_id && row.profile_id === customer.profile_id));
  if (!isMember) throw refuse('This coupon is for the members of a partner.');
  return coupon;
}

export function couponCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.post('/stores/:storeId/partners/pos/preview-totals', (call) => {
    const { store: outlet } = atNamedOutlet(services, call, 'sales:create');
    const customer = ownRow(store, outlet, 'customers', call.body.customer_id, 'customer');
    const coupon = usableCoupon(store, outlet, customer, requiredText(call.body, 'coupon_code').toUpperCase());
    const bookId = store.get('partners', String(coupon.partner_id))?.price_book_id;
    const goodsCents = inputList(call.body, 'items').reduce(
      (sum, item) => sum + memberPriceOf(store, outlet, bookId, item) * requiredNumber(item, 'quantity', { min: 0 }),
      0,
    );
    // Rounds once, on the whole sum: 2 items at 1250 cents with 15 percent off give 375. A coupon
    // without a percentage takes off 0.
    const discount = { discount_cents: Math.round((goodsCents * Number(coupon.percent_off ?? 0)) / 100) };
    const validation = { coupon_id: coupon.id, partner_id: coupon.partner_id, customer_id: customer.id, ...discount };
    return { data: { coupon: { code: coupon.code, ...discount }, pos_partner_benefit_validation: validation } };
  });
}
