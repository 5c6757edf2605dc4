/*
 * Lets an organisation keep price books and edit their prices in a grid, through whichever of its
 * outlets the caller names. Each route first checks a right at that outlet and then finds the book
 * among the organisation's own rows. The grid hands out a token for the book price and one for the
 * public price; a save sends them back, and savePrice uses them to tell a repeat from a clash with
 * somebody else's change. A last pair of routes reports and dismisses the notice about how books
 * count now.
 */
import { randomUUID } from 'node:crypto';
import { atNamedOutlet, findOwnRow, ownRow } from '../../auth/access';
import { may } from '../../auth/roles';
import { outletsOfMerchant } from '../../books/catalog/catalogs';
import {
  bookCentsOf,
  bookPriceOf,
  booksMoved,
  bookTokenOf,
  haveBooksMoved,
  livePriceBooks,
  partnersWithBook,
  setBookPrice,
} from '../../books/catalog/price-books';
import { costOf, publicPriceOf, readSoldUnits, unitsSold, unitTokenOf } from '../../books/catalog/unit-prices';
import type { MerchantRow, Row, StoreRow } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest, conflict, HttpError } from '../../http/errors';
import {
  asInput,
  type Input,
  inputList,
  optionalCents,
  optionalFlag,
  optionalName,
  optionalText,
  requiredName,
} from '../../http/input';
import { byName, optionalDay } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const MOST_PRODUCTS = 200;
/**
 * Zero is a valid price and differs from null, which takes the price away.
 */
const MOST_CENTS = { min: 0, max: 2_147_483_647 };

/** An organisation's price books, and their prices many at a time. They are reached through any of its outlets. */
export function priceBookCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // A book without is_active counts as active, and rows marked as deleted aren't counted as
  // prices.
  const recordOf = (book: Row) => ({
    id: book.id,
    name: book.name,
    catalog_id: book.catalog_id ?? null,
    catalog_name: store.get('catalogs', String(book.catalog_id))?.name ?? null,
    valid_from: book.valid_from ?? null,
    valid_to: book.valid_to ?? null,
    is_active: book.is_active ?? true,
    price_count: store.having('price_book_sell_options', 'price_book_id', book.id).filter((row) => !row.deleted_at)
      .length,
  });

  function atBook(call: Call, right: string) {
    const at = atNamedOutlet(services, call, right);
    return { ...at, book: ownRow(store, at.outlet, 'price_books', call.params.bookId, 'price book') };
  }

  // Serves both making and changing: without a row before, nothing is carried over and a name is
  // required.
  function readFields(body: Input, before: Row = {}): Row {
    // A key that is sent replaces the old day, with null if it holds none; a key that isn't sent
    // keeps what the book had.
    const day = (key: string) => (key in body ? (optionalDay(body, key) ?? null) : (before[key] ?? null));
    const [valid_from, valid_to] = [day('valid_from'), day('valid_to')];
    // Checked on the merged days, so moving just the end before a start that is already stored is
    // refused too. The same day for both is fine.
    if (valid_from && valid_to && valid_from > valid_to) {
      throw badRequest('End date must be on or after the start date.', { errors: { valid_to: 'after the start' } });
    }
    // On a change the name is touched only if it is sent, and then it has to be a proper one.
    return {
      ...(('name' in body || !before.id) && { name: requiredName(body, 'name') }),
      is_active: optionalFlag(body, 'is_active') ?? before.is_active ?? true,
      valid_from,
      valid_to,
    };
  }

  routes.get('/stores/:storeId/price-books', (call) => {
    const { outlet } = atNamedOutlet(services, call, 'price_books:read');
    return { price_books: livePriceBooks(store, outlet.merchant_id).sort(byName).map(recordOf) };
  });

  routes.post('/stores/:storeId/price-books', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'price_books:create');
    const id = optionalName(call.body, 'id') ?? randomUUID();
    // Made by a call whose answer got lost.
    const made = findOwnRow(store, outlet, 'price_books', id);
    if (made) return recordOf(made);
    // Looked up as the outlet's own, so a book can't be tied to a catalog that ownRow doesn't find
    // there.
    const catalog = ownRow(store, outlet, 'catalogs', call.body.catalog_id, 'catalog');
    const fields = readFields(call.body);
    return store.change({ userId: user.id }, (write) =>
      recordOf(write.put('price_books', { id, merchant_id: outlet.merchant_id, catalog_id: catalog.id, ...fields })),
    );
  });

  routes.patch('/stores/:storeId/price-books/:bookId', (call) => {
    const { outlet, user, book } = atBook(call, 'price_books:update');
    // A book without a catalog can be given one here; from then on another id is refused, and
    // leaving the field out keeps the present one.
    const catalogId = optionalText(call.body, 'catalog_id') ?? book.catalog_id ?? null;
    if (book.catalog_id && catalogId !== book.catalog_id) {
      throw conflict('A price book stays with its catalog.', { code: 'CATALOG_FIXED' });
    }
    if (catalogId) ownRow(store, outlet, 'catalogs', catalogId, 'catalog');
    const fields = readFields(call.body, book);
    return store.change({ userId: user.id }, (write) =>
      recordOf(write.put('price_books', { id: book.id, catalog_id: catalogId, ...fields })),
    );
  });

  routes.delete('/stores/:storeId/price-books/:bookId', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'price_books:delete');
    const book = findOwnRow(store, outlet, 'price_books', call.params.bookId);
    // A book that is gone or was never there gets the same empty answer, so a repeated removal
    // doesn't fail.
    if (!book || book.deleted_at) return {};
    // With three partners the message names the first and says "and 2 more".
    const [partner, ...others] = partnersWithBook(store, book.id);
    if (partner) {
      const who = others.length ? `${partner.name} and ${others.length} more` : String(partner.name);
      throw conflict(`${who} still buy by this book. Give them another one first, or switch the book off.`, {
        code: 'BOOK_IN_USE',
      });
    }
    const deleted_at = now().toISOString();
    // The book and its outlet links are marked in one change with one time. Links that were
    // deleted earlier keep their own time.
    store.change({ userId: user.id }, (write) => {
      write.put('price_books', { id: book.id, deleted_at });
      for (const link of store.having('outlet_price_books', 'price_book_id', book.id)) {
        if (!link.deleted_at) write.put('outlet_price_books', { id: link.id, store_id: link.store_id, deleted_at });
      }
    });
    return {};
  });

  // Gives nothing for a product that is unknown, deleted or in another catalog. A book without a
  // catalog accepts products from any of them.
  const productInBook = (outlet: StoreRow, book: Row, id: unknown): Row | undefined => {
    const product = findOwnRow(store, outlet, 'products', id);
    const isInCatalog = !book.catalog_id || product?.catalog_id === book.catalog_id;
    return product && !product.deleted_at && isInCatalog ? product : undefined;
  };

  routes.get('/stores/:storeId/price-books/:bookId/grid', (call) => {
    const { outlet, member, book } = atBook(call, 'price_books:read');
    // Empty entries and repeats go before the limit is checked: "p1,,p1" counts as one product.
    const ids = [...new Set(call.query.get('product_ids')?.split(',').filter(Boolean) ?? [])];
    if (ids.length > MOST_PRODUCTS) throw tooMany();
    // Reading a book doesn't need this right, so members without it get null for every cost.
    const seesCosts = may(member, 'products:update');
    const { units, deferred_product_ids } = readSoldUnits(store, ids, (id) => productInBook(outlet, book, id));
    return {
      price_book: recordOf(book),
      rows: units.map(({ product, unit, facts }) => {
        const price = bookPriceOf(store, book.id, product.id, unit.uom_id);
        // Whether there is a price is decided by the cents, not by the row: a row whose price was
        // taken away reports no book_row_id, but its token is still sent for the next save.
        const cents = bookCentsOf(price);
        return {
          ...facts,
          book_price_cents: cents,
          public_price_cents: publicPriceOf(product, unit),
          cost_cents: seesCosts ? costOf(product, unit) : null,
          book_row_id: cents === null ? null : price?.id,
          snapshot_token: bookTokenOf(price),
          public_snapshot_token: unitTokenOf(product, unit),
        };
      }),
      deferred_product_ids,
    };
  });

  routes.put('/stores/:storeId/price-books/:bookId/grid', (call) => {
    const { outlet, user, book } = atBook(call, 'price_books:update');
    const sent = inputList(call.body, 'changes');
    // The limit counts products, not changes: 200 products with three units each make 600 changes
    // and pass.
    if (new Set(sent.map((change) => change.product_id)).size > MOST_PRODUCTS) throw tooMany();
    // All changes share one store change, and the results keep the order in which they were sent.
    // A refused price comes back as a result instead of being thrown, so the rows after it are
    // still handled.
    return store.change({ userId: user.id }, (write) => ({
      results: sent.map((change) => ({
        product_id: change.product_id,
        uom_id: change.uom_id,
        ...savePrice(write, book, productInBook(outlet, book, change.product_id), change),
      })),
    }));
  });

  function savePrice(write: Writer, book: Row, product: Row | undefined, sent: Input) {
    // A missing product and a unit that it isn't sold in end in the same error, before the price
    // is even read.
    const unit = product && unitsSold(store, product).find((row) => row.uom_id === sent.uom_id);
    if (!unit) return { status: 'error', error: 'This unit is no longer sold.' };
    const wanted = readPrice(sent);
    // Null is an object to typeof, so the second test keeps a wish to clear the price from being
    // taken for an error.
    if (typeof wanted === 'object' && wanted) return { status: 'error', ...wanted };
    const price = bookPriceOf(store, book.id, product.id, unit.uom_id);
    // Returned with an unchanged or clashing row too, so the sender can show the present price and
    // try again with a token that fits.
    const before = { current_cents: bookCentsOf(price), snapshot_token: bookTokenOf(price) };
    // Worked out before the comparison of prices, which needs it. Say the price was empty and 4000
    // got saved: the same call again finds 4000 under an outdated token and says saved, while 4000
    // with the current token says unchanged.
    const isStale =
      differs(sent, 'expected_token', before.snapshot_token) ||
      differs(sent, 'expected_public_token', unitTokenOf(product, unit));
    // The first answer may have been lost: what stands as it was asked for isn't changed twice.
    if (wanted === before.current_cents) return { status: isStale ? 'saved' : 'unchanged', ...before };
    // By now the wanted price differs from the one that stands, so an outdated token means that
    // writing would cover a change the sender hasn't seen.
    if (isStale) return { status: 'conflict', error: 'This price was changed elsewhere.', ...before };
    const key = { price_book_id: String(book.id), product_id: String(product.id), uom_id: String(unit.uom_id) };
    const saved = setBookPrice(write, store, key, wanted);
    // The new token lets the sender save this unit again without reading the grid first.
    return { status: 'saved', current_cents: bookCentsOf(saved), snapshot_token: bookTokenOf(saved) };
  }

  // An organisation without live books needs no attention, even while complete is still false.
  function moveStatus(merchantId: string) {
    const merchant = store.get('merchants', merchantId);
    const books = livePriceBooks(store, merchantId);
    const complete = haveBooksMoved(merchant);
    return {
      complete,
      needs_attention: !complete && books.length > 0,
      books_needing_catalog_review: books.filter((book) => !book.catalog_id).map(({ id, name }) => ({ id, name })),
      outlets_summary: outletsOfMerchant(store, merchantId).map(({ id, name }) => ({
        store_id: id,
        store_name: name,
        partner_books: store.ofOutlet('partner_outlets', id).filter((row) => !row.deleted_at && bookAt(row)).length,
      })),
    };
  }

  // The outlet's own link comes first and the partner's general book fills in when it is empty. It
  // is declared below moveStatus, which works because that runs when a route is called.
  const bookAt = (row: Row) => row.price_book_id ?? store.get('partners', String(row.partner_id))?.price_book_id;

  routes.get('/stores/:storeId/price-books-move', (call) =>
    moveStatus(atNamedOutlet(services, call, 'price_books:read').outlet.merchant_id),
  );

  routes.post('/stores/:storeId/price-books-move/dismiss', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'price_books:update');
    const merchant: MerchantRow | undefined = store.get('merchants', outlet.merchant_id);
    // Dismissing again writes nothing, so the time of the first dismissal stays.
    if (merchant && !haveBooksMoved(merchant)) {
      // The other metadata is spread in first and kept; the entry for the move is laid over it.
      const metadata = { ...asInput(merchant.metadata), ...booksMoved(now()) };
      store.change({ userId: user.id }, (write) => write.put('merchants', { ...merchant, metadata }));
    }
    return moveStatus(outlet.merchant_id);
  });
}

const tooMany = () =>
  badRequest(`Ask for at most ${MOST_PRODUCTS} products per request.`, { code: 'ROW_CAP_EXCEEDED' });

/**
 * A token that isn't sent raises no conflict, so callers who want the check have to pass it.
 */
function differs(sent: Input, key: string, now: string): boolean {
  const expected = optionalText(sent, key);
  return expected !== undefined && expected !== now;
}

/** Null takes the price away. One wrong price fails its own row, not the batch. */
function readPrice(sent: Input): number | null | { error: string } {
  // Leaving the price out must not pass for null, or an incomplete row would delete a price.
  if (sent.sell_price_cents === undefined) return { error: 'A price is missing.' };
  try {
    return optionalCents(sent, 'sell_price_cents', MOST_CENTS) ?? null;
  } catch (error) {
    // Refusals by the input check become the row's error; anything else is a real failure and goes
    // on up.
    if (error instanceof HttpError) return { error: error.body.error };
    throw error;
  }
}
