import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import type { PartnerRecord, PriceBookState } from './record';

// What a partner's price book does at an outlet, in words.

const isOnOtherCatalog = ({ price_book_catalog_id: book, outlet_catalog_id: outlet }: PartnerRecord): boolean =>
  Boolean(book && outlet && book !== outlet);

const STATES: Readonly<Record<PriceBookState, string>> = {
  inactive: 'inactive',
  not_started: 'not started',
  expired: 'expired',
};

const reasonForNoPrices = (partner: PartnerRecord): string => {
  if (isOnOtherCatalog(partner)) return 'Book on another catalog, not used here';
  const { price_book_state: state } = partner;
  return state ? `Book ${STATES[state]}, not used here` : 'Book not enabled at this outlet, not used here';
};

const isUnusableHere = ({ book_usable_at_outlet: isUsable, price_book_state: state }: PartnerRecord): boolean =>
  isUsable === false || Boolean(state);

/** A till reads a partner's notice together with its prices. */
export const isShownAtTill = (partner: PartnerRecord): boolean =>
  partner.is_active && partner.active_at_outlet && Boolean(partner.effective_price_book_id) && !isUnusableHere(partner);

/** The book that was given to the partner itself: for this outlet, or for all. */
export const assignedBookOf = (partner: Pick<PartnerRecord, 'outlet_price_book_id' | 'price_book_id'>): string | null =>
  partner.outlet_price_book_id ?? partner.price_book_id ?? null;

export function partnerBookSummary(partner: PartnerRecord, names: ReadonlyMap<string, string>): string {
  const effective = partner.effective_price_book_id;
  const nameOf = (id: string) => names.get(id) ?? 'Price book';
  const isUnusable = isUnusableHere(partner);
  if (partner.parent_partner_id && partner.uses_parent_book) {
    const parent = partner.parent_name?.trim() || 'parent';
    if (!effective) return `Uses ${parent}'s book`;
    return isUnusable
      ? `${reasonForNoPrices(partner)} (via ${parent})`
      : `Uses ${parent}'s book (${nameOf(effective)})`;
  }
  const assigned = assignedBookOf(partner);
  const book = effective ?? assigned;
  if (!book) return 'No price book';
  if (isUnusable) return reasonForNoPrices(partner);
  if (!partner.book_usable_at_outlet && !assigned) return 'No price book';
  return `Own book: ${nameOf(book)}`;
}

/** Of a book to choose that has yet to begin: the prices of the one before it end at once. */
export const untilBookBegins = (
  { is_active, valid_from: from }: { is_active: boolean; valid_from?: string | null },
  today: string,
): string | null =>
  is_active && from && from > today ? `Members pay what everybody pays until ${formatCalendarYmd(from)}` : null;

/** Why members pay what everybody pays here, though their partner has a book. */
export function partnerBookOutletWarning(partner: PartnerRecord): string | null {
  if (!isUnusableHere(partner) || !partner.effective_price_book_id) return null;
  const outlet = partner.outlet_catalog_name?.trim();
  const book = partner.price_book_catalog_name?.trim();
  if (book && outlet && isOnOtherCatalog(partner)) {
    return `This book is on catalog ${book}. This outlet uses ${outlet}, so members pay walk-in prices until you assign a ${outlet} book.`;
  }
  const { price_book_state: state } = partner;
  const isToCome = state === 'not_started';
  // One that isn't switched on here won't begin by itself.
  if (state && !(isToCome && partner.book_usable_at_outlet === false)) {
    const end = isToCome
      ? 'its first day, or until you assign another'
      : 'you change its dates or status, or assign another';
    return `This book is ${STATES[state]}, so members pay walk-in prices at this outlet until ${end}.`;
  }
  if (partner.price_book_catalog_id && partner.price_book_catalog_id === partner.outlet_catalog_id) {
    return 'This book is not enabled at this outlet. Enable it on the Price books tab, then assign it here so members get partner prices.';
  }
  return `Members pay walk-in prices at this outlet until you assign a book that matches ${outlet || 'this outlet'}.`;
}
