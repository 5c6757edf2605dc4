/*
 * Brings an outlet's local price books in line with the list in the server's bootstrap answer, but
 * only while a mark in the local database asks for it. Two marks with keys of their own share one
 * path: a run finds its mark, fetches the list, then writes the listed rows, marks the others as
 * deleted and removes the mark. An error on the way leaves the mark in place, and a later run
 * starts over.
 */
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { importBootstrapPullSnapshot } from '@/services/sync/sync-apply/pull-snapshot';

/** `app_state`: "pending" while an outlet's price books are to be compared with the server's. */
export const OUTLET_PRICE_BOOKS_REPULL_KEY = 'outlet_price_books_repull_v1';
/**
 * A key of its own, so that either comparison can be pending or finished without touching the
 * other.
 */
export const OUTLET_PRICE_BOOKS_OPLOG_CATCHUP_KEY = 'outlet_price_books_oplog_catchup_v1';
const PENDING = 'pending';

/**
 * Works on the caller's database handle, so the mark can be written in the same transaction as the
 * change that makes the comparison necessary.
 */
export const markOutletPriceBooksRepullPending = (db: LocalDb): Promise<void> =>
  writeAppState(db, OUTLET_PRICE_BOOKS_REPULL_KEY, PENDING);
export const markOutletPriceBooksOplogCatchupPending = (db: LocalDb): Promise<void> =>
  writeAppState(db, OUTLET_PRICE_BOOKS_OPLOG_CATCHUP_KEY, PENDING);

const isPending = (key: string): Promise<boolean> =>
  withLocalDb(async (db) => (await readAppState(db, key)) === PENDING);
export const isOutletPriceBooksRepullPending = () => isPending(OUTLET_PRICE_BOOKS_REPULL_KEY);
export const isOutletPriceBooksOplogCatchupPending = () => isPending(OUTLET_PRICE_BOOKS_OPLOG_CATCHUP_KEY);

/** True when the price books were compared. Never fails: the mark then stays for the next cycle. */
export const runOutletPriceBooksRepullIfNeeded = (storeId: string | null) =>
  runIfPending(storeId, OUTLET_PRICE_BOOKS_REPULL_KEY, 'outletPriceBooksRepull');
export const runOutletPriceBooksOplogCatchupIfNeeded = (storeId: string | null) =>
  runIfPending(storeId, OUTLET_PRICE_BOOKS_OPLOG_CATCHUP_KEY, 'outletPriceBooksOplogCatchup');

/**
 * False can mean that there is no outlet, that no mark is set, or that the attempt failed. Only
 * the last of these logs a warning.
 */
async function runIfPending(storeId: string | null, key: string, tag: string): Promise<boolean> {
  if (!storeId) return false;
  try {
    if (!(await isPending(key))) return false;
    // Fetched before the transaction begins, so that the database is not held while the network
    // answers.
    const rows = await fetchOutletPriceBooks(storeId);
    const result = await withDbTransaction(async (db) => {
      // An older server sends no list: there is nothing to compare with, now or later.
      const reconciled = rows && (await reconcileOutletPriceBooksFromSnapshot(db, storeId, rows));
      // Removed in the same transaction as the rows are written: if the writing fails, the mark
      // stays too, and a half-done comparison can't pass for a finished one.
      await deleteAppState(db, key);
      return reconciled;
    }, `${tag}:${storeId}`);
    console.log(`[${tag}] Reconciled outlet_price_books from bootstrap snapshot`, storeId, result);
    return true;
  } catch (error) {
    console.warn(`[${tag}] Snapshot reconcile failed; will retry next cycle`, error);
    return false;
  }
}

/**
 * Null when the answer holds no list. An empty list is something else: it says that the outlet has
 * no price books, and all of its local ones are then marked as deleted.
 */
async function fetchOutletPriceBooks(storeId: string): Promise<ServerRow[] | null> {
  const path = `/stores/${encodeURIComponent(storeId)}/bootstrap`;
  const answer = await apiClient.get(path, undefined, { skipSessionInvalidation: true });
  const rows = isRecord(answer) ? answer.outlet_price_books : null;
  return Array.isArray(rows) ? rows.filter(isRecord) : null;
}

/** Writes the outlet's price books as the server lists them, and takes away those that it no longer does. */
export async function reconcileOutletPriceBooksFromSnapshot(
  db: LocalDb,
  storeId: string,
  rows: readonly ServerRow[],
): Promise<{ imported: number; tombstoned: number }> {
  await importBootstrapPullSnapshot(db, storeId, { outlet_price_books: rows });
  const listed = rows.flatMap((row) => (row.price_book_id ? String(row.price_book_id) : []));
  // The ids travel as one JSON parameter, however many there are. COALESCE is needed because NULL
  // NOT IN a filled list is not true in SQL, and a local row without a price_book_id would stay
  // for good. With A and B listed, a local C at version 3 is marked as deleted at version 4.
  const { changes } = await db.runAsync(
    `UPDATE outlet_price_books SET deleted_at = ?1, updated_at = ?1, version = COALESCE(version, 1) + 1
     WHERE store_id = ?2 AND deleted_at IS NULL AND COALESCE(price_book_id, '') NOT IN (SELECT value FROM json_each(?3))`,
    [nowIso(), storeId, JSON.stringify(listed)],
  );
  // The first number counts the rows that were listed, whether or not they changed anything here;
  // the second counts the rows that were marked as deleted.
  return { imported: rows.length, tombstoned: changes };
}
