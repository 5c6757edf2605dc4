import { decideTillPersona } from '../../../src/lib/cart/persona';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { bookCentsOf, bookPriceOf } from '../catalog/price-books';
import { publicPricesOf } from '../catalog/till-prices';
import { isPartnerOnAt, membershipsOf, personOfCustomer, pricingBookAt } from './partners';

/** The book by which the outlet's till sells to the customer; of several partners, by that of the one who was chosen. */
export function bookOfCustomer(store: Store, outlet: StoreRow, customer: Row, chosen: unknown): Row | undefined {
  const partners = membershipsOf(store, personOfCustomer(customer, outlet.merchant_id))
    .map(({ partner_id }) => store.get('partners', String(partner_id)))
    .filter((partner) => partner !== undefined && isPartnerOnAt(store, partner, outlet.id))
    .filter((partner, at, all) => all.indexOf(partner) === at);
  const choices = partners.map((partner) => ({ partnerId: String(partner?.id), partnerName: String(partner?.name) }));
  const persona = decideTillPersona(choices, typeof chosen === 'string' ? chosen : null);
  const partner = persona.status === 'partner' ? store.get('partners', persona.partnerId) : undefined;
  return partner && pricingBookAt(store, partner, outlet);
}

/** What the till asks for one, with the volume prices beside it: the book's price, else everybody's. */
export function pricesUnder(store: Store, outlet: StoreRow, book: Row | undefined, product: Row, uomId: unknown) {
  const ofBook = book && bookCentsOf(bookPriceOf(store, book.id, product.id, uomId));
  return typeof ofBook === 'number'
    ? { unit_price_cents: ofBook, price_tiers: [], price_source: 'price_book' }
    : { ...publicPricesOf(store, outlet, product, uomId), price_source: 'public' };
}
