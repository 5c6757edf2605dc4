import type { PriceSaveResult } from '@/lib/pricing/session/batches';
import type { BookPriceChange, PriceBookGridRow } from '@/lib/pricing/session/book-grid';
import type { Changes } from '@/lib/values/changes';
import { apiClient } from '@/services/api';

// An organisation's price books on the server, reached through any outlet that the person may work at. Each call fails
// with an `ApiError`.

export interface PriceBookRecord {
  id: string;
  name: string;
  catalog_id: string | null;
  catalog_name: string | null;
  /** "YYYY-MM-DD"; null is open-ended. */
  valid_from: string | null;
  valid_to: string | null;
  is_active: boolean;
  /** Units that it prices. */
  price_count: number;
}

export interface PriceBookInput {
  name: string;
  catalog_id?: string;
  valid_from: string | null;
  valid_to: string | null;
  is_active: boolean;
}

const booksPath = (storeId: string, ...parts: string[]) =>
  ['', 'stores', storeId, 'price-books', ...parts].map(encodeURIComponent).join('/');

export const listPriceBooks = async (storeId: string): Promise<PriceBookRecord[]> =>
  (await apiClient.get<{ price_books: PriceBookRecord[] }>(booksPath(storeId))).price_books;

/** The id is the caller's, so that a repeat after a lost answer makes no second book. */
export const createPriceBook = (storeId: string, book: PriceBookInput & { id: string }): Promise<PriceBookRecord> =>
  apiClient.post(booksPath(storeId), book);

export const updatePriceBook = (
  storeId: string,
  bookId: string,
  changes: Changes<PriceBookInput>,
): Promise<PriceBookRecord> => apiClient.patch(booksPath(storeId, bookId), changes);

/** Refused while partners buy by it. */
export const deletePriceBook = (storeId: string, bookId: string): Promise<void> =>
  apiClient.delete(booksPath(storeId, bookId));

export interface PriceBookGrid {
  price_book: PriceBookRecord;
  rows: PriceBookGridRow[];
  deferred_product_ids: string[];
}

/** At most 200 products. Those that the answer defers are to be asked for again. */
export const getPriceBookGrid = (
  storeId: string,
  bookId: string,
  productIds: readonly string[],
): Promise<PriceBookGrid> =>
  apiClient.get(`${booksPath(storeId, bookId, 'grid')}?${new URLSearchParams({ product_ids: productIds.join(',') })}`);

/** One result for each change, in their order. */
export const savePriceBookGrid = async (
  storeId: string,
  bookId: string,
  changes: readonly BookPriceChange[],
): Promise<PriceSaveResult[]> =>
  (await apiClient.put<{ results: PriceSaveResult[] }>(booksPath(storeId, bookId, 'grid'), { changes })).results;

/** How far an organisation is with what changed about its price books. */
export interface PriceBooksMigrationStatus {
  needs_attention: boolean;
  complete: boolean;
  books_needing_catalog_review: { id: string; name: string }[];
  outlets_summary: { store_id: string; store_name: string; partner_books: number }[];
}

const movePath = (storeId: string) => `/stores/${encodeURIComponent(storeId)}/price-books-move`;

export const getPriceBooksMigrationStatus = (storeId: string): Promise<PriceBooksMigrationStatus> =>
  apiClient.get(movePath(storeId));

export const dismissPriceBooksMigration = (storeId: string): Promise<PriceBooksMigrationStatus> =>
  apiClient.post(`${movePath(storeId)}/dismiss`);
