/*
 * Brings an outlet's listings and unit overrides into line with one complete answer from the
 * server, but by default only when the compared figures differ and no recent refresh stands in the
 * way. The pull position is noted before the download, the answer is written in short transactions
 * that share one tally, and a last transaction sweeps away what no piece named. The time stamp and
 * the event for screens come only after that.
 */
import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { chunkList } from '@/db/sql-helpers';
import { isOnline } from '@/lib/network';
import { apiClient } from '@/services/api';
import { requestFollowUpSync } from '@/services/sync/background-sync';
import { notePullPosition } from '@/services/sync/sync-apply/pull-position';
import { localDataEvents } from '@/stores/local-data-events';
import { detectServerCatalogDrift } from './catalog-drift';
import {
  applyListings,
  applySellOptions,
  type EnvelopeApply,
  finalizeCatalogEnvelope,
  type ListingEnvelope,
  readCompleteEnvelope,
} from './listing-envelope';
import { isThrottled, type RefreshOptions, type RefreshResult, skipped, stampRefresh } from './refresh';

const REFRESH_KEY = 'local_integrity:last_server_catalog_refresh';

/** A till may sell between two pieces. */
const ROWS_A_TRANSACTION = 250;

const TABLES = ['products', 'store_products', 'store_product_sell_options'];

export interface CatalogRefreshResult extends RefreshResult {
  /** Products that the outlet lists and this device lacks: only a download of the outlet brings them. */
  missingProductIds?: string[];
  needsBootstrap?: true;
}

/** Makes what the outlet lists, and what it changes about the units, match the server. */
export async function refreshCatalogFromServer(
  storeId: string,
  { force, serverCounts }: RefreshOptions = {},
): Promise<CatalogRefreshResult> {
  if (!storeId) return skipped('no_store');
  if (!(await isOnline())) return skipped('offline');
  const drift = await withLocalDb((db) => detectServerCatalogDrift(db, storeId, serverCounts));
  // With `force`, neither equal figures nor a recent refresh stops the download. The drift is
  // still worked out above, as the log line reports it.
  if (!force && !drift.serverCountMismatch && !drift.serverDigestMismatch) return skipped('no_drift');
  if (!force && (await withLocalDb((db) => isThrottled(db, REFRESH_KEY)))) return skipped('throttled');

  // Must come before the request: the function it gives is called in the last transaction, to tell
  // whether anything newer came meanwhile.
  const bringBackWhatCame = await withLocalDb((db) => notePullPosition(db, storeId));
  const answer = await apiClient.get(`/products?store_id=${encodeURIComponent(storeId)}&envelope=1`);
  const envelope = readCompleteEnvelope(answer);
  if (!envelope) return skipped('incomplete_envelope');

  const { applied, missingProductIds } = await applyInPieces(storeId, envelope, bringBackWhatCame);
  // Stamped only after the last piece, so a refresh that threw or got an incomplete answer doesn't
  // hold back the next one.
  await stampRefresh(REFRESH_KEY);
  localDataEvents.emit({ source: 'background-sync', reason: 'server-refresh:catalog', tables: TABLES });
  console.info('[serverCatalogRefresh] Applied catalog listing envelope', {
    storeId,
    applied,
    listings: envelope.listings.length,
    complete: true,
    as_of: envelope.asOf,
    drift,
  });
  return { applied, skipped: false, ...(missingProductIds.length > 0 && { missingProductIds, needsBootstrap: true }) };
}

/** What a failure leaves half done, the next refresh does again. */
async function applyInPieces(
  storeId: string,
  { listings, sellOptions, asOf }: ListingEnvelope,
  bringBackWhatCame: (db: LocalDb) => Promise<boolean>,
) {
  const label = `catalogRefresh:${storeId}`;
  // One object goes through all pieces, since the final sweep needs the keys kept by every one of
  // them. 600 listings make pieces of 250, 250 and 100.
  const apply: EnvelopeApply = {
    storeId,
    asOf,
    applied: 0,
    keptProductIds: new Set(),
    keptOptionKeys: new Set(),
    missingProductIds: [],
  };
  for (const [index, records] of chunkList(listings, ROWS_A_TRANSACTION).entries()) {
    await withDbTransaction((db) => applyListings(db, apply, records), `${label}:L${index}`);
  }
  for (const [index, records] of chunkList(sellOptions, ROWS_A_TRANSACTION).entries()) {
    await withDbTransaction((db) => applySellOptions(db, apply, records), `${label}:S${index}`);
  }
  // Must run last: before the final piece, rows that are still to come would look unnamed and be
  // swept away.
  const hasNewer = await withDbTransaction(async (db) => {
    await finalizeCatalogEnvelope(db, apply);
    return bringBackWhatCame(db);
  }, `${label}:final`);
  if (hasNewer) requestFollowUpSync();
  return apply;
}
