import { randomUUID } from 'node:crypto';
import type { MerchantRow, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput } from '../../http/input';

/** What a book says of a unit. One that was taken out of it keeps its row, whose version tells the change. */
export const bookPriceOf = (store: Store, bookId: unknown, productId: unknown, uomId: unknown): Row | undefined =>
  store
    .ofProduct('price_book_sell_options', String(productId))
    .find((row) => row.price_book_id === bookId && row.uom_id === uomId);

export const bookCentsOf = (price: Row | undefined): number | null =>
  price && !price.deleted_at && typeof price.sell_price_cents === 'number' ? price.sell_price_cents : null;

export const bookTokenOf = (price: Row | undefined): string => (price ? `${price.id}:${price.version}` : 'none');

/** Null takes the unit out of the book: it then sells at its public price. */
export function setBookPrice(
  write: Writer,
  store: Store,
  key: { price_book_id: string; product_id: string; uom_id: string },
  cents: number | null,
): Row {
  const before = bookPriceOf(store, key.price_book_id, key.product_id, key.uom_id);
  return write.put('price_book_sell_options', {
    ...(before ?? { id: randomUUID(), ...key }),
    ...(cents !== null && { sell_price_cents: cents }),
    deleted_at: cents === null ? store.now().toISOString() : null,
  });
}

export const livePriceBooks = (store: Store, merchantId: string): Row[] =>
  store.having('price_books', 'merchant_id', merchantId).filter((row) => !row.deleted_at);

/** The books in use that have a price of their own for the unit. */
export function booksPricing(store: Store, product: Row, unit: Row): { id: string; name: string }[] {
  const today = store.now().toISOString().slice(0, 10);
  const isInUse = ({ deleted_at, is_active, valid_to, catalog_id }: Row) =>
    !deleted_at &&
    is_active !== false &&
    !(valid_to && String(valid_to).slice(0, 10) < today) &&
    (!catalog_id || catalog_id === product.catalog_id);
  return store
    .ofProduct('price_book_sell_options', String(product.id))
    .filter((price) => price.uom_id === unit.uom_id && bookCentsOf(price) !== null)
    .flatMap((price) => {
      const book = store.get('price_books', String(price.price_book_id));
      return book && isInUse(book) ? [{ id: String(book.id), name: String(book.name) }] : [];
    });
}

/** Partners, here or at an outlet of theirs, whose members buy by the book. */
export const partnersWithBook = (store: Store, bookId: unknown): Row[] => {
  const atOutlets = new Set(
    store
      .having('partner_outlets', 'price_book_id', String(bookId))
      .filter((row) => !row.deleted_at)
      .map((row) => row.partner_id),
  );
  return store
    .all('partners')
    .filter((row) => !row.deleted_at && (row.price_book_id === bookId || atOutlets.has(row.id)));
};

/**
 * Books once belonged to no catalog, and counted wherever a partner brought them. Until an organisation has been told
 * that they no longer do, its tills keep to the old rule; one that never knew it has nothing to be told.
 */
export const booksMoved = (at: Date) => ({ price_books_migration: { dismissed_at: at.toISOString() } });

export const haveBooksMoved = (merchant: MerchantRow | undefined): boolean =>
  Boolean(asInput(asInput(merchant?.metadata).price_books_migration).dismissed_at);
