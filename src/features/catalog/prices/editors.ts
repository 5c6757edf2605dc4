/*
 * Supplies the two editors that a price session can work with, one for the catalog's prices and
 * one for a single price book. Both give the session the same shape: fetchPage turns the server's
 * rows into common unit rows, send saves changes and reports results, and the texts word the
 * session's limits and failures for each case. Ids are bound when an editor is made, so the
 * session passes just products, changes and pages. The catalog's editor alone offers
 * followCatalog.
 */
import { chunk } from '@/lib/catalog/unit-review/outcomes';
import { buildFallbackResults } from '@/lib/pricing/session/batches';
import { priceBookGridRowsToBulkUnitRows } from '@/lib/pricing/session/book-grid';
import { SESSION_MAX_ROWS } from '@/lib/pricing/session/money-cells';
import { mapPriceUpdateRowToBulkUnit } from '@/lib/pricing/session/rows';
import {
  followCatalogPrices,
  getMerchantCatalog,
  getMerchantPriceUpdate,
  savePriceUpdateRows,
} from '@/services/catalog/business-api-service';
import { getPriceBookGrid, type PriceBookRecord, savePriceBookGrid } from '@/services/catalog/price-books';
import { keptListKey } from '@/stores/kept-prices';
import type { PriceEditor } from './price-session';

/** The prices that everybody pays, and what each unit is bought for. */
export const catalogPrices = (merchantId: string): PriceEditor => ({
  kind: 'catalog',
  title: 'Update prices',
  texts: {
    loadFailed: 'Could not load sell units.',
    tooManyRows: (rows, limit) =>
      `Selected products have ${rows} sell units, which exceeds the ${limit}-row limit. Narrow your selection and try again.`,
    noUnits: 'The selected products have no existing sell units to update.',
    narrow: [
      'Narrow your filter',
      (count, limit) =>
        `${count} products match this filter, which exceeds the ${limit}-product session limit. Search or select a catalog to narrow it down.`,
    ],
    cap: [
      'Product cap',
      (limit) =>
        `Adding all matching products would exceed the ${limit}-product session limit. Clear existing picks or narrow your filter.`,
    ],
    reloadFailed: ['Review conflicts', 'Could not reload latest server prices.'],
  },
  // Products that the server has deferred are passed back beside the rows, so the caller can tell
  // them from products without units.
  async fetchPage(productIds) {
    const { rows, deferred_product_ids } = await getMerchantPriceUpdate(merchantId, productIds);
    // own_cost_cents is set after the spread, so the buying cost from the server's row stands
    // whatever the mapping returns under that name.
    return {
      rows: rows.map((row) => ({ ...mapPriceUpdateRowToBulkUnit(row), own_cost_cents: row.buy_cost_cents })),
      deferred_product_ids,
    };
  },
  async send(changes) {
    const { results, errors = [] } = await savePriceUpdateRows(merchantId, changes);
    // If the answer has no results, they are built from the sent changes and the errors, so the
    // session gets results in either case. An empty list counts as an answer and is kept.
    return results ?? buildFallbackResults(changes, errors);
  },
  async followCatalog(units) {
    // One part after another, each with at most SESSION_MAX_ROWS units. If a part fails, the later
    // ones aren't sent, but the earlier ones have already gone through.
    for (const some of chunk(units, SESSION_MAX_ROWS)) await followCatalogPrices(merchantId, some);
  },
  keptListKey: (productId) => keptListKey({ kind: 'catalog', merchantId, catalogId: null }, productId),
  // toChange comes after the spread, so a page can't switch it off. The book's list does the same.
  listProducts: (page) => getMerchantCatalog(merchantId, { ...page, toChange: true }),
});

/** What the members of a partner pay instead. */
export const bookPrices = (
  at: { merchantId: string; storeId: string; bookId: string },
  onBook: (book: PriceBookRecord) => void,
): PriceEditor => ({
  kind: 'book',
  title: 'Price book',
  texts: {
    loadFailed: 'Could not load the price grid.',
    tooManyRows: (rows, limit) =>
      `Selected products have ${rows} unit rows, exceeding the ${limit} row limit. Remove some products and try again.`,
    noUnits: 'The selected products have no sellable units in this price book’s catalog.',
    narrow: [
      'Narrow your search',
      (count, limit) => `${count} products match this search. Narrow your search to ${limit} or fewer products first.`,
    ],
    cap: [
      'Product limit',
      (limit) =>
        `Adding all matching products exceeds the ${limit} product limit. Clear some selections or narrow your search.`,
    ],
    reloadFailed: ['Price book', 'Could not reload updated rows. Showing latest save feedback.'],
  },
  async fetchPage(productIds) {
    const { price_book, rows, deferred_product_ids } = await getPriceBookGrid(at.storeId, at.bookId, productIds);
    // Called with each page that is fetched, before its rows are returned, so the caller may get
    // the book several times in one load.
    onBook(price_book);
    return { rows: priceBookGridRowsToBulkUnitRows(rows), deferred_product_ids };
  },
  // A change without a selling price is sent with an explicit null. The default replaces undefined
  // alone, so a price of 0 stays 0.
  send: (changes) =>
    savePriceBookGrid(
      at.storeId,
      at.bookId,
      changes.map(({ sell_price_cents = null, ...change }) => ({ ...change, sell_price_cents })),
    ),
  // The book's id is part of the key, so the same product in two books has two separate entries.
  keptListKey: (productId) => `${at.bookId}:${productId}`,
  listProducts: (page) => getMerchantCatalog(at.merchantId, { ...page, toChange: true }),
});
