/*
 * Works out which price book an outlet uses for a partner's members, and keeps the partner's
 * outlet settings and memberships. A book is first assigned, from the outlet's setting, the
 * partner or its parent; then it must be usable at the outlet, and then in effect today.
 * `pricingBookAt` gives a book only when all three hold, while `partnerRecord` reports the steps
 * one by one, so that one can see where a book drops out. Memberships are found by customer or by
 * profile, which is how one made at another outlet counts here too.
 */
import { randomUUID } from 'node:crypto';
import type { PriceBookState } from '../../../src/lib/customers/partners/record';
import { businessDateInTimezone } from '../../../src/lib/dates/store-timezone';
import {
  type EffectivePriceBook,
  type PriceBook,
  selectEffectivePriceBook,
} from '../../../src/lib/pricing/partner-book';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { outletsOfMerchant } from '../catalog/catalogs';
import { haveBooksMoved } from '../catalog/price-books';
import { zoneOf } from '../outlets';

// Partners as an outlet has them. The tills work out the same from their own copies.

export const isLive = (row: Row | undefined): row is Row => row !== undefined && !row.deleted_at;
/**
 * A row without the flag is on; only false or 0 switches it off.
 */
export const isOn = (row: Row | undefined): row is Row => isLive(row) && row.is_active !== false && row.is_active !== 0;

export const partnersOf = (store: Store, merchantId: string): Row[] =>
  store.having('partners', 'merchant_id', merchantId).filter(isLive);

export const subPartnersOf = (store: Store, partnerId: unknown): Row[] =>
  store.having('partners', 'parent_partner_id', String(partnerId)).filter(isLive);

/** What is said of a partner for one outlet; an outlet without it has the partner switched on. */
const atOutletOf = (store: Store, partner: Row | undefined, storeId: string): Row | undefined =>
  partner &&
  store.having('partner_outlets', 'partner_id', partner.id).find((row) => row.store_id === storeId && isLive(row));

/**
 * The outlet can only switch a partner off. One that is off itself stays off everywhere, whatever
 * the outlet's row says.
 */
export const isPartnerOnAt = (store: Store, partner: Row, storeId: string): boolean =>
  isOn(partner) && atOutletOf(store, partner, storeId)?.is_active !== false;

/**
 * The outlet's choice goes before the partner's own book. A null at the outlet means "nothing
 * named here" and falls through to the partner.
 */
const ownBookAt = (store: Store, partner: Row | undefined, storeId: string) =>
  atOutletOf(store, partner, storeId)?.price_book_id ?? partner?.price_book_id ?? null;

/**
 * A deleted parent counts as none, but one that is merely switched off is returned, so callers
 * have to check `isOn` themselves.
 */
const parentOf = (store: Store, partner: Row): Row | undefined => {
  const parent = partner.parent_partner_id ? store.get('partners', String(partner.parent_partner_id)) : undefined;
  return isLive(parent) ? parent : undefined;
};

/** The book that a partner brings to the outlet, whether or not it prices anything there. */
function assignedBookAt(store: Store, partner: Row, outlet: StoreRow): { book?: Row; usesParent: boolean } {
  const parent = parentOf(store, partner);
  const own = ownBookAt(store, partner, outlet.id);
  // The parent is asked only if the partner has no book of its own, and only while the parent is
  // on. Its setting at this outlet goes before its general book. The search stops there: a
  // parent's parent is not asked.
  const id = own ?? (isOn(parent) ? ownBookAt(store, parent, outlet.id) : null);
  // An own book that was deleted gives no book at all, since the parent was passed over once an id
  // was found.
  const book = id ? store.get('price_books', String(id)) : undefined;
  // `usesParent` can be true without a book, as when the parent is switched off or has none.
  return { book: isLive(book) ? book : undefined, usesParent: parent !== undefined && !own };
}

/** Only a book of the outlet's catalog that was switched on there prices its sales. */
export function isBookUsableAt(store: Store, book: Row, outlet: StoreRow): boolean {
  // Two different catalogs rule the book out at once. If either side names none, the checks below
  // decide.
  if (book.catalog_id && outlet.catalog_id && book.catalog_id !== outlet.catalog_id) return false;
  const isHere = (row: Row) => row.store_id === outlet.id && isLive(row);
  if (store.having('outlet_price_books', 'price_book_id', book.id).some(isHere)) return true;
  // Once the merchant's books have moved, only a live `outlet_price_books` row makes a book
  // usable. Until then a book of the outlet's own catalog also counts if a partner set up at this
  // outlet uses it.
  if (haveBooksMoved(store.get('merchants', outlet.merchant_id)) || book.catalog_id !== outlet.catalog_id) return false;
  return store
    .ofOutlet('partner_outlets', outlet.id)
    .filter(isLive)
    .some((row) => {
      const partner = store.get('partners', String(row.partner_id));
      // The book may be named by the outlet's row or by the partner itself, but a deleted
      // partner's own book no longer counts.
      return row.price_book_id === book.id || (isLive(partner) && partner.price_book_id === book.id);
    });
}

/** The book by which the outlet's till sells to the partner's members today. */
export function pricingBookAt(store: Store, partner: Row, outlet: StoreRow): Row | undefined {
  // The effect is worked out only for a book that is usable. With undefined as the result,
  // `pricesUnder` falls back to the public prices.
  const { book } = assignedBookAt(store, partner, outlet);
  const isUsable = book && isBookUsableAt(store, book, outlet);
  return isUsable && effectOf(store, partner, book, outlet).ok ? book : undefined;
}

/** Whether the book prices the partner's sales today, and if not, why. */
function effectOf(store: Store, partner: Row, book: Row, outlet: StoreRow): EffectivePriceBook {
  const parent = parentOf(store, partner);
  // A missing value counts as on, so a partner without a row for this outlet passes as active
  // there.
  const flag = (value: unknown) => value !== false && value !== 0;
  const day = (value: unknown) => (typeof value === 'string' ? value : null);
  // The book was chosen already, so it is passed as the partner's own even if it came from the
  // parent, and `parent_book_id` stays null. What is left to judge is the switches and the dates,
  // with today taken in the outlet's time zone.
  return selectEffectivePriceBook({
    membership: {
      partner_id: String(partner.id),
      partner_name: String(partner.name),
      partner_active: flag(partner.is_active),
      parent_partner_id: parent ? String(parent.id) : null,
      own_book_id: String(book.id),
      parent_active: parent ? flag(parent.is_active) : null,
      parent_book_id: null,
      outlet_active: flag(atOutletOf(store, partner, outlet.id)?.is_active),
    },
    booksById: {
      [String(book.id)]: {
        id: String(book.id),
        name: String(book.name),
        catalog_id: day(book.catalog_id),
        is_active: flag(book.is_active),
        deleted_at: null,
        valid_from: day(book.valid_from),
        valid_to: day(book.valid_to),
      } satisfies PriceBook,
    },
    today: businessDateInTimezone(store.now(), zoneOf(store, outlet)),
  });
}

/**
 * Any other reason leaves `price_book_state` null in the partner's record, as does having no book.
 */
const BOOK_STATES = new Map<unknown, PriceBookState>([
  ['book_inactive', 'inactive'],
  ['book_not_started', 'not_started'],
  ['book_expired', 'expired'],
]);

/** Changes what is said of a partner at one outlet. */
export function putAtOutlet(write: Writer, store: Store, partner: Row, storeId: string, changes: Row): Row {
  const before = atOutletOf(store, partner, storeId);
  // These defaults are for a first row only. An existing row is written with its id, its outlet
  // and the changes, and `changes` comes last so that it wins over a default.
  const made = { id: randomUUID(), partner_id: partner.id, is_active: true, price_book_id: null };
  return write.put('partner_outlets', { ...(before ? { id: before.id } : made), store_id: storeId, ...changes });
}

/**
 * Tills fall back to the partner's own book wherever an outlet names none. So that "no book" holds at this one, the
 * partner's book first becomes that of every other outlet.
 */
export function setBookAt(write: Writer, store: Store, partner: Row, outlet: StoreRow, bookId: string | null): void {
  // Say the partner's book is B and outlet 2 names C. Setting none at outlet 1 leaves outlet 2 on
  // C, writes B at outlet 3, and clears the book on the partner and at outlet 1. Setting an actual
  // book touches only the one outlet.
  if (bookId === null && partner.price_book_id) {
    for (const { id } of outletsOfMerchant(store, outlet.merchant_id)) {
      if (id === outlet.id || atOutletOf(store, partner, id)?.price_book_id) continue;
      putAtOutlet(write, store, partner, id, { price_book_id: partner.price_book_id });
    }
    write.put('partners', { id: partner.id, price_book_id: null });
  }
  putAtOutlet(write, store, partner, outlet.id, { price_book_id: bookId });
}

export function partnerRecord(store: Store, partner: Row, outlet: StoreRow) {
  const details = store.get('partner_details', String(partner.id));
  // This is the assigned book, so `effective_price_book_id` may name one that prices nothing
  // today; `book_usable_at_outlet` and `price_book_state` help to tell why.
  const { book, usesParent } = assignedBookAt(store, partner, outlet);
  const nameOf = (table: string, id: unknown) => store.get(table, String(id))?.name ?? null;
  return {
    id: partner.id,
    name: partner.name,
    kind: details?.kind ?? 'other',
    notes: details?.notes ?? null,
    notices: partner.notices ?? null,
    minimum_order_cents: partner.minimum_order_cents ?? 0,
    is_active: isOn(partner),
    active_at_outlet: isPartnerOnAt(store, partner, outlet.id),
    parent_partner_id: partner.parent_partner_id ?? null,
    parent_name: partner.parent_partner_id ? nameOf('partners', partner.parent_partner_id) : null,
    uses_parent_book: usesParent,
    member_count: membersOf(store, partner.id).length,
    sub_partner_count: subPartnersOf(store, partner.id).length,
    price_book_id: partner.price_book_id ?? null,
    outlet_price_book_id: atOutletOf(store, partner, outlet.id)?.price_book_id ?? null,
    effective_price_book_id: book?.id ?? null,
    book_usable_at_outlet: book && isBookUsableAt(store, book, outlet),
    price_book_state: (book && BOOK_STATES.get(effectOf(store, partner, book, outlet).reason)) ?? null,
    price_book_catalog_id: book?.catalog_id ?? null,
    price_book_catalog_name: book?.catalog_id ? nameOf('catalogs', book.catalog_id) : null,
    outlet_catalog_id: outlet.catalog_id ?? null,
    outlet_catalog_name: outlet.catalog_id ? nameOf('catalogs', outlet.catalog_id) : null,
    delivery: details?.delivery ?? null,
    currency_code: outlet.currency_code,
  };
}

export const membersOf = (store: Store, partnerId: unknown): Row[] =>
  store.having('partner_members', 'partner_id', String(partnerId)).filter(isLive);

/** A customer of an outlet, or somebody whom all outlets of the merchant share. */
export interface Person {
  /**
   * The fields bear the column names of `partner_members`, because `addMember` spreads a person
   * straight into the new row.
   */
  merchant_id: string;
  customer_id: string | null;
  profile_id: string | null;
}

export const personOfCustomer = (customer: Row, merchantId: string): Person => ({
  merchant_id: merchantId,
  customer_id: String(customer.id),
  profile_id: customer.profile_id ? String(customer.profile_id) : null,
});

/** Their memberships, also those made at another outlet. */
export function membershipsOf(store: Store, { merchant_id, customer_id, profile_id }: Person): Row[] {
  const by = (column: string, id: string | null) => (id ? store.having('partner_members', column, id) : []);
  // A membership that has both ids turns up in both lookups, and the Set keeps it once. Rows of
  // other merchants or of deleted partners are dropped.
  return [...new Set([...by('customer_id', customer_id), ...by('profile_id', profile_id)])].filter(
    (row) => isLive(row) && row.merchant_id === merchant_id && isLive(store.get('partners', String(row.partner_id))),
  );
}

export function addMember(
  write: Writer,
  store: Store,
  partner: Row,
  person: Person,
): { member: Row; created: boolean } {
  // Somebody who joined at another outlet is found through the shared profile and gets no second
  // row. `created` tells `joinByInvite` whether a place was used.
  const known = membershipsOf(store, person).find((row) => row.partner_id === partner.id);
  if (known) return { member: known, created: false };
  const member = write.put('partner_members', { id: randomUUID(), partner_id: partner.id, ...person });
  return { member, created: true };
}
