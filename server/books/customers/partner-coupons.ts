import { randomUUID } from 'node:crypto';
import { payableCents } from '../../../src/lib/money';
import { lineTotalCents } from '../../../src/lib/money/line-total';
import { tillPriceCents } from '../../../src/lib/orders/booking-edit';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { badRequest, HttpError } from '../../http/errors';
import { asInput, type Input } from '../../http/input';
import { publicPriceAt } from '../catalog/till-prices';
import { customerIdOf } from './customers';
import { pricesUnder } from './member-prices';
import { isLive, isOn, isPartnerOnAt, membershipsOf, personOfCustomer, pricingBookAt, subPartnersOf } from './partners';

// A coupon of a partner: for its members, at the till, so many times.

const OFFERS = 'partner_coupon_offers';
const USES = 'partner_coupon_uses';

const USED_UP = 'This coupon has been used up.';

const refuse = (error: string) => new HttpError(422, { error, code: 'coupon_refused' });

export const usesOf = (store: Store, coupon: Row): number => store.having(USES, 'coupon_id', coupon.id).length;

const isUsedUp = (store: Store, coupon: Row): boolean =>
  typeof coupon.max_redemptions === 'number' && usesOf(store, coupon) >= coupon.max_redemptions;

/** The coupon, and the partner by which the customer may use it. */
export function usableCoupon(store: Store, outlet: StoreRow, customer: Row, code: string): [coupon: Row, partner: Row] {
  const isHere = (coupon: Row) => coupon.merchant_id === outlet.merchant_id && isOn(coupon);
  const coupon = store.having('partner_coupons', 'code', code).find(isHere);
  const owner = coupon && store.get('partners', String(coupon.partner_id));
  if (!coupon || !isOn(owner)) throw refuse('There is no coupon with this code.');
  const now = store.now().toISOString();
  if (String(coupon.starts_at ?? now) > now) throw refuse('This coupon is not valid yet.');
  if (String(coupon.ends_at ?? now) < now) throw refuse('This coupon has expired.');
  if (isUsedUp(store, coupon)) throw refuse(USED_UP);
  const served = [owner, ...(coupon.partner_include_sub_partners ? subPartnersOf(store, owner.id).filter(isOn) : [])];
  const memberships = membershipsOf(store, personOfCustomer(customer, outlet.merchant_id));
  const partner = served.find(({ id }) => memberships.some((row) => row.partner_id === id));
  if (!partner) throw refuse(`This coupon is for the members of ${owner.name}.`);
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
    const members = unitCents ?? tillPriceCents(pricesUnder(store, outlet, book, product, uomId), quantity);
    asked += lineTotalCents(members, quantity, outlet.currency_code);
    open += lineTotalCents(everybody, quantity, outlet.currency_code);
  }
  const percent = Number(coupon.percent_off ?? 0);
  const full = coupon.stacks_on_partner_book ? asked : open;
  const total = payableCents((full * (100 - percent)) / 100, outlet.currency_code);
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

interface CouponClaim {
  storeId: string;
  customerId: unknown;
  /** What the till was told when it asked for the coupon. */
  validation: unknown;
  discountCents: number;
  totalCents: number;
}

/** The offer by which this customer may take so much off a sale of at least its total. It serves one sale. */
function offerBehind(store: Store, claim: CouponClaim): Row | undefined {
  const offer = store.get(OFFERS, String(asInput(claim.validation).offer_id));
  const isRight =
    offer?.store_id === claim.storeId &&
    customerIdOf(offer.customer_id, store) === claim.customerId &&
    offer.discount_cents === claim.discountCents &&
    claim.totalCents >= Number(offer.total_cents) &&
    store.having(USES, 'offer_id', offer.id).length === 0;
  return isRight ? offer : undefined;
}

/** Asked before a wallet or a card is charged: there the sale can still be refused. */
export function requireCoupon(store: Store, claim: CouponClaim): void {
  const offer = offerBehind(store, claim);
  if (!offer) throw badRequest('Apply the coupon again: it does not take this much off the sale.');
  const coupon = store.get('partner_coupons', String(offer.coupon_id));
  if (coupon && isUsedUp(store, coupon)) throw refuse(USED_UP);
}

/** What the owner should hear of a sale that stands. */
export type CouponFault = 'not-offered' | 'used-up';

/**
 * A recorded sale uses its coupon once, and keeps it used when it is undone. Each use counts, also one too many: two
 * tills may both have been offered the last one.
 */
export function redeemCoupon(write: Writer, store: Store, sale: Row, metadata: Input): CouponFault | null {
  const discountCents = Number(sale.discount_cents ?? 0);
  const code = typeof metadata.coupon_code === 'string' ? metadata.coupon_code.trim().toUpperCase() : '';
  if (!code || discountCents <= 0) return null;
  const offer = offerBehind(store, {
    storeId: String(sale.store_id),
    customerId: sale.customer_id,
    validation: metadata.pos_partner_benefit_validation,
    discountCents,
    totalCents: Number(sale.total_cents ?? 0),
  });
  const merchantId = store.get('stores', String(sale.store_id))?.merchant_id;
  // A code may have been given to a new coupon, once the old one was removed.
  const coupon = offer
    ? store.get('partner_coupons', String(offer.coupon_id))
    : store.having('partner_coupons', 'code', code).find((row) => row.merchant_id === merchantId && isLive(row));
  const wasUsedUp = coupon !== undefined && isUsedUp(store, coupon);
  if (coupon) {
    write.put(USES, {
      id: sale.id,
      store_id: sale.store_id,
      coupon_id: coupon.id,
      offer_id: offer?.id ?? null,
      customer_id: sale.customer_id,
    });
  }
  if (!offer) return 'not-offered';
  return wasUsedUp ? 'used-up' : null;
}
