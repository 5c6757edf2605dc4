/*
 * Keeps the timestamps of pull and sync in the local app state, under a key of the outlet or a
 * shared one. Reads look under the outlet's key first and fall back to the shared one. The pull
 * cursor and the sync time are written through `writeTime`, which removes the shared value once an
 * outlet has its own. Only `getLastPullAt` also moves a value while reading.
 */
import { type LocalDb, withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import {
  lastPullAtKeyForStore,
  lastSuccessfulPullAtKeyForStore,
  lastSuccessfulSyncAtKeyForStore,
  SYNC_STATUS_KEYS,
} from '@/lib/sync/cycle/status-keys';

/**
 * Times of the pull, kept per outlet. The keys without an outlet serve only while none is open; older versions had
 * nothing else.
 */

const { LAST_PULL_AT: LAST_PULL_AT_KEY, LAST_SUCCESSFUL_SYNC_AT: LAST_SYNC_AT_KEY } = SYNC_STATUS_KEYS;

/** The given outlet, else the open one. */
export async function resolvePullCursorStoreId(storeId?: string | null): Promise<string | null> {
  // `||` lets an empty id fall through to the open outlet too, not just null or undefined.
  return storeId || (await secureStorage.getCurrentStoreId());
}

/** The server's time after which a pull by time asks for changes. */
export async function getLastPullAt(storeId?: string | null): Promise<string | null> {
  const outlet = await resolvePullCursorStoreId(storeId);
  const own = outlet && (await withLocalDb((db) => readAppState(db, lastPullAtKeyForStore(outlet))));
  if (own) return own;
  const shared = await withLocalDb((db) => readAppState(db, LAST_PULL_AT_KEY));
  if (!outlet || !shared) return shared;
  // The first outlet to ask takes the shared cursor over, and the shared key is deleted in the
  // same transaction. A second outlet without a cursor then gets null instead of a time that isn't
  // its own.
  await setLastPullAt(shared, outlet);
  console.log('[backgroundSync] Migrated legacy pull cursor to per-store key', { storeId: outlet });
  return shared;
}

export async function setLastPullAt(value: string, storeId?: string | null): Promise<void> {
  const outlet = await resolvePullCursorStoreId(storeId);
  await withDbTransaction(
    (db) => writeTime(db, value, LAST_PULL_AT_KEY, outlet && lastPullAtKeyForStore(outlet)),
    'pull:time',
  );
}

export async function getLastSuccessfulSyncAtMs(storeId?: string | null): Promise<number | null> {
  const outlet = await resolvePullCursorStoreId(storeId);
  const stored = await withLocalDb(
    async (db) =>
      (outlet && (await readAppState(db, lastSuccessfulSyncAtKeyForStore(outlet)))) ||
      (await readAppState(db, LAST_SYNC_AT_KEY)),
  );
  // `Date.parse('')` gives NaN, so a missing time and an unreadable one both end as null.
  const time = Date.parse(stored ?? '');
  return Number.isNaN(time) ? null : time;
}

export async function setLastSuccessfulSyncAt(value = nowIso(), storeId?: string | null): Promise<void> {
  const outlet = await resolvePullCursorStoreId(storeId);
  await withDbTransaction(
    (db) => writeTime(db, value, LAST_SYNC_AT_KEY, outlet && lastSuccessfulSyncAtKeyForStore(outlet)),
    'pull:time',
  );
}

/** When the outlet's last cycle ended whose pull ran to its end. */
export async function setLastSuccessfulPullAt(storeId: string, value = nowIso()): Promise<void> {
  await withDbTransaction((db) => writeAppState(db, lastSuccessfulPullAtKeyForStore(storeId), value), 'pull:time');
}

/** The newest that is known of the outlet's last pull. */
export async function readOutletPullFreshnessAt(): Promise<string | null> {
  const outlet = await resolvePullCursorStoreId();
  // The order of the keys decides, as the loop below stops at the first filled value and compares
  // no times: the end of a complete pull, then the outlet's cursor, then the shared cursor.
  const ownKeys = outlet ? [lastSuccessfulPullAtKeyForStore(outlet), lastPullAtKeyForStore(outlet)] : [];
  return withLocalDb(async (db) => {
    for (const key of [...ownKeys, LAST_PULL_AT_KEY]) {
      const value = await readAppState(db, key);
      if (value) return value;
    }
    return null;
  });
}

async function writeTime(db: LocalDb, value: string, sharedKey: string, ownKey: string | null): Promise<void> {
  await writeAppState(db, ownKey ?? sharedKey, value);
  // Runs in the caller's transaction, so the value is never lost between the two keys. If the
  // shared value stayed, another outlet with no time of its own would read it as its own.
  if (ownKey) await deleteAppState(db, sharedKey);
}
