/*
 * Settles which price book a partner's member buys from, what that book charges for a unit, and
 * which minimum order and notices apply. pickPartnerMembership chooses one row,
 * selectEffectivePriceBook turns a BookMembership into a book id or a reason for having none, and
 * buildBookPriceMap and lookupBookPriceCents share one key format for the prices. Commercial terms
 * are resolved apart from the book, so a partner with its own book can still take its parent's
 * minimum. The caller hands in today's date, which keeps the choice of book independent of the
 * clock.
 */
import type { PartnerPricing } from '@/lib/cart/records';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { numberOr, readRecord } from '@/lib/values/server-row';

// Which price book and which terms a partner's member buys under.

export const PARTNER_BOOK_REASONS = {
  OK: 'ok',
  NO_PARTNER: 'no_partner',
  PARTNER_INACTIVE: 'partner_inactive',
  OUTLET_OFF: 'outlet_off',
  NO_BOOK: 'no_book',
  BOOK_MISSING: 'book_missing',
  BOOK_INACTIVE: 'book_inactive',
  BOOK_NOT_STARTED: 'book_not_started',
  BOOK_EXPIRED: 'book_expired',
} as const;

type PartnerBookReason = (typeof PARTNER_BOOK_REASONS)[keyof typeof PARTNER_BOOK_REASONS];
type Id = string | null | undefined;

/** As the database or the server has it. One that says nothing counts as on. */
type Flag = number | boolean | null | undefined;

export const isSwitchedOff = (flag: Flag): boolean => flag != null && !Number(flag);

export interface BookMembership {
  partner_id: string | null;
  partner_name: string | null;
  partner_active: Flag;
  parent_partner_id: string | null;
  own_book_id: string | null;
  parent_active: Flag;
  parent_book_id: string | null;
  outlet_active: Flag;
}

export interface PriceBook {
  id: string;
  name: string | null;
  catalog_id: string | null;
  is_active: Flag;
  deleted_at: string | null;
  valid_from: string | null;
  valid_to: string | null;
}

export interface EffectivePriceBook {
  ok: boolean;
  reason: PartnerBookReason;
  partner_id: string | null;
  partner_name: string | null;
  price_book_id: string | null;
  price_book_name: string | null;
  uses_parent_book: boolean;
}

export const localDateString = (time = new Date()): string => calendarYmd(time);

/**
 * The checks run from partner to outlet to book, and the first that fails gives the reason. A
 * partner that is off with an expired book therefore reports partner_inactive, not book_expired.
 */
export function selectEffectivePriceBook(question: {
  membership: BookMembership | null | undefined;
  booksById?: Readonly<Record<string, PriceBook>>;
  /** "YYYY-MM-DD" */
  today: string;
}): EffectivePriceBook {
  const { membership, booksById = {}, today } = question;
  const partner = {
    partner_id: membership?.partner_id || null,
    partner_name: (membership?.partner_id && membership.partner_name) || null,
  };
  const none = (reason: PartnerBookReason) => ({
    ok: false,
    reason,
    ...partner,
    price_book_id: null,
    price_book_name: null,
    uses_parent_book: false,
  });
  if (!membership?.partner_id) return none('no_partner');
  if (isSwitchedOff(membership.partner_active)) return none('partner_inactive');
  if (isSwitchedOff(membership.outlet_active)) return none('outlet_off');

  // Stricter than isSwitchedOff: a null parent_active converts to 0, so the parent lends no book,
  // while a null partner_active counts as on.
  const borrows = membership.parent_partner_id && Number(membership.parent_active);
  // An own book id wins even if that book turns out to be deleted, inactive or out of its dates.
  // The parent's book steps in only where no own id is set.
  const bookId = membership.own_book_id || (borrows ? membership.parent_book_id : null);
  if (!bookId) return none('no_book');
  const book = booksById[bookId];
  if (!book || book.deleted_at) return none('book_missing');
  if (isSwitchedOff(book.is_active)) return none('book_inactive');
  // Dates in YYYY-MM-DD order correctly as plain strings, and the slice drops a time part that
  // would upset the comparison. Both ends are inclusive: a book valid to 2025-06-30 still holds on
  // that day and expires on 2025-07-01.
  if (book.valid_from && today < book.valid_from.slice(0, 10)) return none('book_not_started');
  if (book.valid_to && today > book.valid_to.slice(0, 10)) return none('book_expired');
  return {
    ok: true,
    reason: 'ok',
    ...partner,
    price_book_id: book.id,
    price_book_name: book.name,
    uses_parent_book: !membership.own_book_id,
  };
}

export const bookPriceKey = (productId: string, uomId: string): string => `${productId}:${uomId}`;

export interface BookPriceRow {
  product_id: string;
  uom_id: string;
  sell_price_cents: unknown;
  deleted_at?: string | null;
}

export function buildBookPriceMap(rows: readonly BookPriceRow[] = []): Record<string, number> {
  const prices: Record<string, number> = {};
  for (const row of rows) {
    // The fallback of -1 fails the check below, so such a row is left out instead of becoming a
    // price of 0. A real 0 is kept, fractions of a cent are cut off (1250.9 becomes 1250), and a
    // later row for the same product and unit replaces an earlier one.
    const price = numberOr(row.sell_price_cents, -1);
    if (!row.deleted_at && price >= 0) prices[bookPriceKey(row.product_id, row.uom_id)] = Math.trunc(price);
  }
  return prices;
}

export function lookupBookPriceCents(
  prices: PartnerPricing['prices'] | null | undefined,
  productId: Id,
  uomId: Id,
): number | null {
  const price = productId && uomId ? prices?.[bookPriceKey(productId, uomId)] : null;
  // Tests the type, not truthiness, so that a price of 0 comes back as 0 and only a missing one as
  // null.
  return typeof price === 'number' ? price : null;
}

export const bookPriceForLine = (
  pricing: Pick<PartnerPricing, 'prices'> | null | undefined,
  productId: Id,
  uomId: Id,
): number | null => lookupBookPriceCents(pricing?.prices, productId, uomId);

/** What a partner doesn't say itself, its parent says for it. */
export function resolveEffectivePartnerCommercialTerms(terms: {
  ownMinimumOrderCents?: number | null;
  parentMinimumOrderCents?: number | null;
  ownNotices?: string | null;
  parentNotices?: string | null;
}) {
  // Zero and negative minimums count as not set. With an own minimum of 0 and a parent's of 5000,
  // the result is 5000 and uses_parent_minimum_order is true.
  const own = Math.max(0, numberOr(terms.ownMinimumOrderCents, 0));
  const minimum = own || Math.max(0, numberOr(terms.parentMinimumOrderCents, 0));
  const ownNotices = terms.ownNotices?.trim();
  const notices = ownNotices || terms.parentNotices?.trim() || null;
  return {
    minimum_order_cents: minimum,
    notices,
    uses_parent_minimum_order: own === 0 && minimum > 0,
    uses_parent_notices: !ownNotices && notices !== null,
  };
}

export function evaluatePartnerMinimumOrder(order: {
  minimumOrderCents?: number | null;
  orderTotalCents?: number | null;
}) {
  // Both amounts become whole cents of at least 0 before they are compared. A minimum of 5000
  // against a total of 4200 gives ok false and 800 remaining; a minimum of 0 is met by any total.
  const whole = (cents: unknown) => Math.max(0, Math.trunc(numberOr(cents, 0)));
  const [minimum, total] = [whole(order.minimumOrderCents), whole(order.orderTotalCents)];
  return {
    ok: total >= minimum,
    minimum_order_cents: minimum,
    order_total_cents: total,
    remaining_cents: Math.max(0, minimum - total),
  };
}

/** Of one partner's rows, the one bound to the customer's profile before one bound to the record alone. */
export function pickPartnerMembership<Row extends { customer_id: Id; profile_id?: Id; deleted_at?: Id }>(
  rows: readonly Row[],
  who: { profileColumnReady?: boolean; customerId?: Id; cardProfileId?: Id; lookupProfileId?: Id },
): Row | null {
  const live = rows.filter((row) => !row.deleted_at);
  // An empty customerId matches nothing, so rows without a customer are not picked up by accident.
  const ofCustomer = live.filter((row) => who.customerId && row.customer_id === who.customerId);
  if (!who.profileColumnReady) return ofCustomer[0] ?? null;
  const ofProfile = (profileId: Id) => live.find((row) => profileId && row.profile_id === profileId);
  // The looked-up profile goes before the card's. The last resort takes only a customer's row that
  // has no profile, so a row bound to some other profile is not chosen through the customer alone.
  return (
    ofProfile(who.lookupProfileId) ?? ofProfile(who.cardProfileId) ?? ofCustomer.find((row) => !row.profile_id) ?? null
  );
}

export const parsePriceBooksMigrationMeta = (merchantMetadata: unknown): Record<string, unknown> | null =>
  readRecord(readRecord(merchantMetadata)?.price_books_migration);

/** While it lasts, a book that a partner brings to an outlet counts as switched on there. */
export const priceBooksShimActive = (migration: Record<string, unknown> | null): boolean =>
  !migration?.dismissed_at && !(Date.parse(String(migration?.shim_until)) < Date.now());
