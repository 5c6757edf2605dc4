import { randomUUID } from 'node:crypto';
import { lineTotalCents } from '../../../src/lib/money/line-total';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { HttpError } from '../../http/errors';
import { asInput, type Input } from '../../http/input';
import { bookCentsOf, bookPriceOf } from '../catalog/price-books';
import { publicPriceAt } from '../catalog/till-prices';
import { isLive, isOn, isPartnerOnAt, membershipsOf, personOfCustomer, pricingBookAt, subPartnersOf } from './partners';

// A coupon of a partner: for its members, at the till, so many times.

const OFFERS = 'partner_coupon_offers';
const USES = 'partner_coupon_uses';

const refuse = (error: string) => new HttpError(422, { error, code: 'coupon_refused' });

export const usesOf = (store: Store, coupon: Row): number => store.having(USES, 'coupon_id', coupon.id).length;

/** The coupon, and the partner by which the customer may use it. */
export function usableCoupon(store: Store, outlet: StoreRow, customer: Row, code: string): [coupon: Row, partner: Row] {
  const isHere = (coupon: Row) => coupon.merchant_id === outlet.merchant_id && isOn(coupon);
  const coupon = store.having('partner_coupons', 'code', code).find(isHere);
  const owner = coupon && store.get('partners', String(coupon.partner_id));
  if (!coupon || !isOn(owner)) throw refuse('There is no coupon with this code.');
  const now = store.now().toISOString();
  if (String(coupon.starts_at ?? now) > now) throw refuse('This coupon is not valid yet.');
  if (String(coupon.ends_at ?? now) < now) throw refuse('This coupon has expired.');
  const most = coupon.max_redemptions;
  if (typeof most === 'number' && usesOf(store, coupon) >= most) throw refuse('This coupon has been used up.');
  const served = [owner, ...(coupon.partner_include_sub_partners ? subPartnersOf(store, owner.id).filter(isOn) : [])];
  const memberships = membershipsOf(store, personOfCustomer(customer, outlet.merchant_id));
  const partner = served.find(({ id }) => memberships.some((row) => row.partner_id === id));
  if (!partner) throw refuse('This coupon is for the members of a partner.');
  if (!isPartnerOnAt(store, partner, outlet.id)) throw refuse('This partner is switched off at this outlet.');
  return [coupon, partner];
}

export interface CouponLine {
  product: Row;
  uomId: unknown;
  quantity: number;
  /** What the till asks for one; without it, what the partner's book says. */
  unitCents: number | undefined;
}

/**
 * What the coupon takes off, kept for when the sale comes. It counts from the public price: a member whose partner has
 * prices of its own gets the better of the two, and not both.
 */
export function offerCoupon(
  write: Writer,
  store: Store,
  { outlet, customer, coupon, partner }: { outlet: StoreRow; customer: Row; coupon: Row; partner: Row },
  lines: readonly CouponLine[],
): Row {
  const book = pricingBookAt(store, partner, outlet);
  let [asked, open] = [0, 0];
  for (const { product, uomId, quantity, unitCents } of lines) {
    const everybody = publicPriceAt(store, outlet, product, uomId, quantity);
    const members = unitCents ?? bookCentsOf(bookPriceOf(store, book?.id, product.id, uomId)) ?? everybody;
    asked += lineTotalCents(members, quantity);
    open += lineTotalCents(everybody, quantity);
  }
  const percent = Number(coupon.percent_off ?? 0);
  const total = Math.round(((coupon.stacks_on_partner_book ? asked : open) * (100 - percent)) / 100);
  if (total >= asked) throw refuse('The price is as good already as with this coupon.');
  return write.put(OFFERS, {
    id: randomUUID(),
    store_id: outlet.id,
    merchant_id: outlet.merchant_id,
    coupon_id: coupon.id,
    customer_id: customer.id,
    discount_cents: asked - total,
    total_cents: total,
  });
}

/** Whether a till was told that this coupon takes so much off a sale of at least this total. */
export function isCouponClaimProven(
  store: Store,
  storeId: string,
  claim: { validation: unknown; discountCents: number; totalCents: number },
): boolean {
  const offer = store.get(OFFERS, String(asInput(claim.validation).offer_id));
  return (
    offer?.store_id === storeId &&
    offer.discount_cents === claim.discountCents &&
    claim.totalCents >= Number(offer.total_cents) &&
    store.having(USES, 'offer_id', offer.id).length === 0
  );
}

/** A recorded sale uses its coupon once, and keeps it used when it is undone. Gives whether the discount was right. */
export function redeemCoupon(write: Writer, store: Store, sale: Row, metadata: Input): boolean {
  const discountCents = Number(sale.discount_cents ?? 0);
  const code = typeof metadata.coupon_code === 'string' ? metadata.coupon_code.trim().toUpperCase() : '';
  if (!code || discountCents <= 0) return true;
  const validation = asInput(metadata.pos_partner_benefit_validation);
  const isProven = isCouponClaimProven(store, String(sale.store_id), {
    validation,
    discountCents,
    totalCents: Number(sale.total_cents ?? 0),
  });
  const merchantId = store.get('stores', String(sale.store_id))?.merchant_id;
  const coupon = store.having('partner_coupons', 'code', code).find((row) => row.merchant_id === merchantId);
  if (isLive(coupon) && !store.get(USES, String(sale.id))) {
    const offer_id = isProven ? validation.offer_id : null;
    write.put(USES, {
      id: sale.id,
      store_id: sale.store_id,
      coupon_id: coupon.id,
      offer_id,
      customer_id: sale.customer_id,
    });
  }
  return isProven;
}
