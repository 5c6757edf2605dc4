/*
 * Manages the coupons of a partner and tells the till what a partner's customers would pay. Coupon
 * routes work on partner_coupons rows, in which a code is unique among a merchant's live coupons,
 * and show them through couponOf. The preview route checks a coupon for one customer and stores an
 * offer, whose id it returns. The remaining routes only read: usable price books, a product
 * search, and book prices beside public ones. Creating and deleting a coupon can be repeated by a
 * caller whose answer got lost.
 */
import { randomUUID } from 'node:crypto';
import { findProducts, searchTextOf } from '../../../../src/lib/catalog/product-search';
import { atNamedOutlet, findOwnRow, ownRow } from '../../../auth/access';
import { isListedAt, listedAt } from '../../../books/catalog/listings';
import { bookCentsOf, bookPriceOf } from '../../../books/catalog/price-books';
import { publicPriceAt, tillUnitsOf } from '../../../books/catalog/till-prices';
import { offerCoupon, usableCoupon, usesOf } from '../../../books/customers/partner-coupons';
import { isBookUsableAt, isLive, isOn, pricingBookAt } from '../../../books/customers/partners';
import { notLater, type Row } from '../../../data/rows';
import { alreadyDone, badRequest, conflict } from '../../../http/errors';
import {
  asInput,
  inputList,
  optionalCents,
  optionalFlag,
  optionalNumber,
  optionalText,
  optionalTime,
  requiredName,
  requiredNumber,
  requiredText,
} from '../../../http/input';
import { byName } from '../../../http/query';
import type { Router } from '../../../http/router';
import type { Services } from '../../../services';
import { atPartner } from './records';

/**
 * Tested after the code was put in capitals, so “spring-10” is accepted and kept as “SPRING-10”.
 */
const CODE = /^[A-Z0-9_-]{3,32}$/;
/**
 * Cuts the answer after the search has run, so it limits what is shown and not what is searched.
 */
const MOST_FOUND = 20;
const MOST_PREVIEWED = 50;

export function partnerBenefitCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const path = '/stores/:storeId/partners';

  // Fills in fields that a row may lack: without is_active a coupon counts as active, without
  // max_redemptions the limit is null. The redemption count is worked out on each read through
  // usesOf.
  const couponOf = (coupon: Row) => ({
    id: coupon.id,
    code: coupon.code,
    percent_off: coupon.percent_off,
    max_redemptions: coupon.max_redemptions ?? null,
    starts_at: coupon.starts_at ?? null,
    ends_at: coupon.ends_at ?? null,
    is_active: coupon.is_active ?? true,
    partner_include_sub_partners: coupon.partner_include_sub_partners ?? false,
    stacks_on_partner_book: coupon.stacks_on_partner_book ?? false,
    redemption_count: usesOf(store, coupon),
  });

  routes.get(`${path}/:partnerId/coupons`, (call) => {
    const { partner } = atPartner(services, call, 'partners:read');
    const coupons = store.having('partner_coupons', 'partner_id', partner.id).filter(isLive);
    return { data: { coupons: coupons.map(couponOf) } };
  });

  routes.post(`${path}/:partnerId/coupons`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'promotions:create');
    const { body } = call;
    const code = requiredName(body, 'code').toUpperCase();
    if (!CODE.test(code)) throw badRequest('Code: 3–32 letters, numbers, - or _.', { errors: { code: 'a code' } });
    // Both ends are allowed, so a coupon takes off something but never the whole price.
    const percent_off = requiredNumber(body, 'percent_off', { min: 0.01, max: 99.99 });
    // Holds the times as the caller sent them, before any correction. It is stored with the
    // coupon, because a repeated request can only be recognised by what was asked.
    const asked = {
      percent_off,
      max_redemptions: optionalCents(body, 'max_redemptions', { min: 1 }) ?? null,
      starts_at: optionalTime(body, 'starts_at') ?? now().toISOString(),
      ends_at: optionalTime(body, 'ends_at') ?? null,
    };
    // A caller's clock may run ahead of the server's, which would make a coupon meant for now
    // start later.
    const starts_at = notLater(asked.starts_at, now().toISOString());
    // By how much the start was moved. The end moves by the same amount, so the coupon runs as
    // long as was asked: 10:05 to 11:05 with the start set to 10:00 ends at 11:00.
    const fastByMs = Date.parse(asked.starts_at) - Date.parse(starts_at);
    const ends_at = asked.ends_at && new Date(Date.parse(asked.ends_at) - fastByMs).toISOString();
    // The caller may bring its own id, and a second request with that id then finds the coupon
    // made by the first.
    const id = optionalText(body, 'id') ?? randomUUID();
    const made = store.get('partner_coupons', id);
    // This comes before the two answers below, so that another partner's coupon is never shown
    // here.
    if (made && made.partner_id !== partner.id) throw conflict('This id belongs to another coupon.');
    // Same id, but another code or percentage: the stored coupon is handed back with the error, so
    // the caller sees what really exists. Other differences are not compared, and the stored
    // coupon is returned unchanged.
    if (made && (made.code !== code || made.percent_off !== percent_off)) throw alreadyDone({ data: couponOf(made) });
    if (made) return { data: couponOf(made) };
    // The lookup by code spans merchants, so rows of others are left out here, and so are deleted
    // coupons, whose codes may be used again.
    const isHere = (row: Row) => row.merchant_id === outlet.merchant_id && isLive(row);
    const taken = store.having('partner_coupons', 'code', code).find(isHere);
    // Recognises a repeat that brought no id. It compares with the stored asked values, since
    // starts_at and ends_at on the row may have been moved, and falls back to the row itself where
    // asked is missing.
    const isRepeat = (row: Row) =>
      row.partner_id === partner.id &&
      Object.entries(asked).every(([key, value]) => asInput(row.asked ?? row)[key] === value);
    if (taken && isRepeat(taken)) return { data: couponOf(taken) };
    if (taken) throw conflict(`There is a coupon ${code} already. Choose another code.`, { code: 'COUPON_EXISTS' });
    // The corrected times are spread after the asked ones and replace them, while the originals
    // survive under asked. Turning the order round would store the uncorrected times.
    const coupon = store.change({ userId: user.id }, (write) =>
      write.put('partner_coupons', {
        ...asked,
        ...{ starts_at, ends_at, asked },
        id,
        merchant_id: outlet.merchant_id,
        partner_id: partner.id,
        code,
        is_active: optionalFlag(body, 'is_active') ?? true,
        partner_include_sub_partners: optionalFlag(body, 'partner_include_sub_partners') ?? false,
        stacks_on_partner_book: optionalFlag(body, 'stacks_on_partner_book') ?? false,
      }),
    );
    return { data: couponOf(coupon) };
  });

  routes.delete(`${path}/:partnerId/coupons/:couponId`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'promotions:update');
    const coupon = findOwnRow(store, outlet, 'partner_coupons', call.params.couponId);
    // A coupon that is missing, deleted or another partner's gives the same empty answer, and
    // nothing is written.
    if (!isLive(coupon) || coupon.partner_id !== partner.id) return {};
    const deleted_at = now().toISOString();
    store.change({ userId: user.id }, (write) => write.put('partner_coupons', { id: coupon.id, deleted_at }));
    return {};
  });

  routes.post(`${path}/pos/preview-totals`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'sales:create');
    const customer = ownRow(store, outlet, 'customers', call.body.customer_id, 'customer');
    // Codes are stored in capitals, so what was typed at the till must be brought to the same form
    // before the lookup.
    const code = requiredText(call.body, 'coupon_code').toUpperCase();
    const [coupon, partner] = usableCoupon(store, outlet, customer, code);
    // Without a chosen unit a line counts in the product's base unit. A line without a unit price
    // passes that gap on to offerCoupon.
    const lines = inputList(call.body, 'items').map((item) => {
      const product = ownRow(store, outlet, 'products', item.product_id, 'product');
      return {
        product,
        uomId: optionalText(item, 'selected_uom_id') ?? product.base_uom_id,
        quantity: requiredNumber(item, 'quantity', { min: 0 }),
        unitCents: optionalNumber(item, 'unit_price_cents', { min: 0 }),
      };
    });
    // Although this is a preview, it writes: the offer must exist in the store for its id to mean
    // something later. The change carries no user.
    const offer = store.change({}, (write) => offerCoupon(write, store, { outlet, customer, coupon, partner }, lines));
    const { discount_cents } = offer;
    return {
      data: {
        coupon: { code, discount_cents },
        pos_partner_benefit_validation: {
          offer_id: offer.id,
          coupon_id: coupon.id,
          partner_id: partner.id,
          customer_id: customer.id,
          discount_cents,
        },
      },
    };
  });

  routes.get(`${path}/outlet-books`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    const here = store.ofOutlet('outlet_price_books', outlet.id).filter(isLive);
    // Links and books are filtered separately, because a live link may point to a book that was
    // deleted.
    const books = here.map((row) => store.get('price_books', String(row.price_book_id))).filter(isLive);
    const usable = books.filter((book) => isBookUsableAt(store, book, outlet)).sort(byName);
    const bookOf = ({ id, name, is_active, valid_from }: Row) => {
      return { id, name, is_active: is_active ?? true, valid_from: valid_from ?? null };
    };
    return { data: { books: usable.map(bookOf) } };
  });

  routes.get(`${path}/till-products`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    const search = call.query.get('search')?.trim() ?? '';
    // An empty search finds nothing, where it might otherwise list the whole catalogue.
    if (!search) return { data: { products: [] } };
    const listed = listedAt(store, outlet.id)
      .map((id) => store.get('products', id))
      .filter(isOn);
    const found = findProducts(listed, search, searchTextOf, byName);
    return {
      data: { products: found.slice(0, MOST_FOUND).map(({ id, name, sku }) => ({ id, name, sku: sku ?? null })) },
    };
  });

  routes.get(`${path}/:partnerId/till-prices`, (call) => {
    const { outlet, partner } = atPartner(services, call, 'partners:read');
    // Drops empty and repeated ids before the limit applies, so “a,,a,b” gives a and b and uses
    // two of the 50 places.
    const ids = [...new Set(call.query.get('product_ids')?.split(',').filter(Boolean) ?? [])].slice(0, MOST_PREVIEWED);
    const book = pricingBookAt(store, partner, outlet);
    const rows = ids.flatMap((id) => {
      const product = findOwnRow(store, outlet, 'products', id);
      // Products that are deleted or not listed at this outlet are left out without an error, so
      // the answer may cover fewer products than were asked for.
      if (!isLive(product) || !isListedAt(store, outlet.id, id)) return [];
      // One row for each unit the till sells the product in. The book price is null when no book
      // applies to this partner here, while the public price is worked out either way.
      return tillUnitsOf(store, outlet, product).map((unit) => ({
        product_id: id,
        uom_id: unit.uom_id,
        name: product.name,
        unit_label: unit.display_name ?? store.get('global_units', String(unit.uom_id))?.name ?? 'Unit',
        book_price_cents: book ? bookCentsOf(bookPriceOf(store, book.id, id, unit.uom_id)) : null,
        public_price_cents: publicPriceAt(store, outlet, product, unit.uom_id),
      }));
    });
    return { data: { rows, currency_code: outlet.currency_code } };
  });
}
