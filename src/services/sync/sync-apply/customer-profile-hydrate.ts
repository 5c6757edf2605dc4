/*
 * Asks the server for one page of profiles after another and writes each page together with the
 * cursor for the next. Three app state values per outlet steer it: a marker for a complete copy, a
 * cursor to go on from and a time before which no new try is made. A run reads them, decides, and
 * loops until the copy is complete, a page can't be used, the outlet changes or the page limit is
 * reached. An unusable page or an error puts the next run off; a changed outlet or the page limit
 * doesn't.
 */
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { errorText } from '@/db/sql-helpers';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import {
  applyCustomerProfileRow,
  customerProfileHydrateCursorKey,
  customerProfileHydrateMarkerKey,
  markHydrated,
} from './customer-profiles';

/**
 * Copies the merchant's customer profiles in the background, page by page, where the snapshot didn't bring them. A copy
 * that was cut off goes on where it stopped.
 */

export const CUSTOMER_PROFILE_HYDRATE_RETRY_PREFIX = 'sync:customer_profiles_hydrate_retry_at:';
export const customerProfileHydrateRetryKey = (storeId: string) => CUSTOMER_PROFILE_HYDRATE_RETRY_PREFIX + storeId;

/**
 * Six hours, or 21,600,000 ms. It is both the length of a delay that is set here and the longest
 * one that is believed when read back.
 */
export const HYDRATE_RETRY_MS = 6 * 60 * 60 * 1000;
const MAX_PAGES = 400;

interface ProfileSnapshotCursor {
  updated_at: string;
  id: string;
}

export function parseProfileSnapshotCursor(stored: string | null | undefined): ProfileSnapshotCursor | null {
  return toCursor(readRecord(stored));
}

/**
 * Both fields must be filled: half a cursor such as { id: 'i' } gives null. For a stored cursor
 * that means starting from the first page, for a page's next it means a pause.
 */
function toCursor(value: unknown): ProfileSnapshotCursor | null {
  const cursor = readRecord(value);
  const updatedAt = filledText(cursor?.updated_at);
  const id = filledText(cursor?.id);
  return updatedAt && id ? { updated_at: updatedAt, id } : null;
}

export interface ProfileHydrateState {
  marker: string | null;
  cursor: string | null;
  retryAt: string | null;
}

export type ProfileHydrateDecision = { action: 'skip' } | { action: 'fetch'; after: ProfileSnapshotCursor | null };

export function profileHydrateDecision(state: ProfileHydrateState, now = Date.now()): ProfileHydrateDecision {
  if (state.marker === '1') return { action: 'skip' };
  // A missing or unreadable time parses to NaN, which fails both comparisons below, so the copy
  // goes ahead. A time one hour ahead gives 3,600,000 and is waited for; one seven hours ahead
  // gives 25,200,000, which is over the limit, and is ignored.
  const wait = Date.parse(state.retryAt ?? '') - now;
  // A longer wait than we ever set comes from a clock that was changed.
  if (wait > 0 && wait <= HYDRATE_RETRY_MS) return { action: 'skip' };
  return { action: 'fetch', after: parseProfileSnapshotCursor(state.cursor) };
}

export interface ProfileSnapshotPage {
  unavailable?: boolean;
  rows?: readonly ServerRow[] | null;
  hasMore?: boolean;
  next?: Partial<ProfileSnapshotCursor> | null;
}

/** Runs inside the caller's transaction, so that the cursor moves with its rows. */
export async function applyCustomerProfileHydratePage(
  db: LocalDb,
  storeId: string,
  page: ProfileSnapshotPage,
): Promise<'complete' | 'continue' | 'paused'> {
  // Rows that come with an unavailable page are not written.
  if (page.unavailable) return 'paused';
  await applyCustomerProfileRow(db, page.rows ?? []);
  if (!page.hasMore) {
    await markHydrated(db, storeId);
    return 'complete';
  }
  // The rows are written by now and stay, but without a full cursor the stored one doesn't move.
  // The next run asks from the old position and takes the same rows in again.
  const next = toCursor(page.next);
  if (!next) return 'paused';
  await writeAppState(db, customerProfileHydrateCursorKey(storeId), JSON.stringify(next));
  // A marker left beside the cursor would make the next run skip the pages that are still to come.
  await deleteAppState(db, customerProfileHydrateMarkerKey(storeId));
  return 'continue';
}

export async function runCustomerProfileHydrate(): Promise<void> {
  const storeId = await secureStorage.getCurrentStoreId();
  if (!storeId) return;
  const decision = profileHydrateDecision(await readHydrateState(storeId));
  if (decision.action === 'skip') return;
  try {
    const outcome = await copyPages(storeId, decision.after);
    if (outcome === 'paused') await deferHydrate(storeId);
  } catch (error) {
    // A failure to store the delay is dropped, so that the caller gets the error that stopped the
    // copy.
    await deferHydrate(storeId).catch(() => undefined);
    throw error;
  }
}

/** Stops after so many pages; the next run goes on from the stored cursor. */
async function copyPages(storeId: string, start: ProfileSnapshotCursor | null) {
  const deviceId = await getOrCreateDeviceId();
  let after = start;
  for (let pages = 0; pages < MAX_PAGES; pages += 1) {
    // The request is made before the transaction opens, so the database isn't held while the
    // network answers.
    const page = await fetchProfilePage(deviceId, after);
    if (!page) return 'paused';
    // The page may be another merchant's by now, and would count as this outlet's.
    if ((await secureStorage.getCurrentStoreId()) !== storeId) return 'continue';
    const outcome = await withDbTransaction(
      (db) => applyCustomerProfileHydratePage(db, storeId, page),
      'customer-profile-hydrate:page',
    );
    // Past this line the outcome is 'continue', which is given only when page.next makes a full
    // cursor. The next line therefore can't yield null and send the loop back to the first page.
    if (outcome !== 'continue') return outcome;
    after = toCursor(page.next);
  }
  return 'continue';
}

async function fetchProfilePage(
  deviceId: string,
  after: ProfileSnapshotCursor | null,
): Promise<ProfileSnapshotPage | null> {
  const answer = await apiClient.post<{ customer_profile_snapshot?: ProfileSnapshotPage | null } | undefined>(
    '/sync/pull',
    {
      device_id: deviceId,
      hydrate_customer_profiles: true,
      profile_snapshot_after: after,
      last_sync: nowIso(),
    },
    {},
    { skipSessionInvalidation: true },
  );
  // An answer without a snapshot counts as a pause, not as an empty last page, which would mark
  // the copy complete.
  return answer?.customer_profile_snapshot ?? null;
}

function readHydrateState(storeId: string): Promise<ProfileHydrateState> {
  return withLocalDb(async (db) => ({
    marker: await readAppState(db, customerProfileHydrateMarkerKey(storeId)),
    cursor: await readAppState(db, customerProfileHydrateCursorKey(storeId)),
    retryAt: await readAppState(db, customerProfileHydrateRetryKey(storeId)),
  }));
}

function deferHydrate(storeId: string): Promise<void> {
  const retryAt = new Date(Date.now() + HYDRATE_RETRY_MS).toISOString();
  return withDbTransaction(
    (db) => writeAppState(db, customerProfileHydrateRetryKey(storeId), retryAt),
    'customer-profile-hydrate:defer',
  );
}

/**
 * Set before the run starts and cleared in finally, so a failed run doesn't block later ones. It
 * guards only runs begun through the scheduler, not direct calls of runCustomerProfileHydrate.
 */
let isHydrating = false;

/** Starts a copy in the background, unless one is running. */
export function scheduleCustomerProfileHydrate(): void {
  if (isHydrating) return;
  isHydrating = true;
  runCustomerProfileHydrate()
    .catch((error) => console.warn('[customer-profile-hydrate] background copy paused', errorText(error)))
    .finally(() => {
      isHydrating = false;
    });
}
