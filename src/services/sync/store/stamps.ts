/*
 * Keeps the notes on an outlet's last snapshot in two places: its description as JSON in secure
 * storage, and the times of the last snapshot and sync as app state in the local database. The
 * description also carries the snapshot id that the database had when it was saved, so that a
 * later read can tell whether the database still has one. It must therefore be saved after the
 * snapshot is written. Getting and setting the times logs a failure and goes on, while forgetting
 * one passes the failure to the caller.
 */
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { lastSuccessfulSyncAtKeyForStore, SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { readSnapshotId } from '@/services/sync/sync-apply/pull-position';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import type { BootstrapCounts } from './bootstrap-payload';

/** Describes the last snapshot written for an outlet. Without one the outlet can't be opened offline. */
export interface BootstrapMetadata {
  version: string;
  generatedAt: string | null;
  counts?: BootstrapCounts;
}

const findSnapshotId = (storeId: string) => withLocalDb((db) => readSnapshotId(db, storeId));

export const getBootstrapMetadataKey = (storeId: string) => `store_bootstrap_meta_${storeId}`;

export async function getBootstrapMetadata(storeId: string): Promise<BootstrapMetadata | null> {
  const stored = await secureStorage.getItem(getBootstrapMetadataKey(storeId));
  if (!stored) return null;
  const record = readRecord(stored);
  if (!record) console.warn('[StoreService] Failed to parse bootstrap metadata from secure storage');
  // A note that can't be parsed ends here too: it has no version, so the outlet is treated like
  // one without a note.
  const version = filledText(record?.version);
  if (!version) return null;
  // A browser that runs out of space clears the database and leaves this note.
  if (record?.snapshotId && !(await findSnapshotId(storeId))) return null;
  return { version, generatedAt: filledText(record?.generatedAt), counts: readCounts(record?.counts) };
}

export function readCounts(value: unknown): BootstrapCounts | undefined {
  if (!isRecord(value)) return undefined;
  // Entries are dropped one by one, so { sales: 3, items: '4' } gives { sales: 3 }. An object
  // without numbers gives {} and not undefined.
  return Object.fromEntries(
    Object.entries(value).flatMap(([kind, count]) => (typeof count === 'number' ? [[kind, count]] : [])),
  );
}

export async function saveBootstrapMetadata(storeId: string, metadata: BootstrapMetadata): Promise<void> {
  // The id is empty when the database holds no snapshot. The reader then skips its look at the
  // database and accepts the note by its version alone.
  const note = { ...metadata, snapshotId: await findSnapshotId(storeId) };
  await secureStorage.setItem(getBootstrapMetadataKey(storeId), JSON.stringify(note));
}

export async function clearBootstrapMetadata(storeId: string): Promise<void> {
  await secureStorage.removeItem(getBootstrapMetadataKey(storeId));
}

export const lastBootstrapKey = (storeId: string) => `bootstrap:last_time:${storeId}`;

/** When the outlet's last snapshot was written. */
export async function getLastBootstrapTime(storeId: string): Promise<string | null> {
  try {
    return await withLocalDb((db) => readAppState(db, lastBootstrapKey(storeId)));
  } catch (error) {
    console.warn('[StoreService] Failed to get last bootstrap time:', error);
    return null;
  }
}

export async function setLastBootstrapTime(storeId: string): Promise<void> {
  try {
    await withDbTransaction((db) => writeAppState(db, lastBootstrapKey(storeId), nowIso()), 'bootstrap:time');
  } catch (error) {
    console.warn('[StoreService] Failed to set last bootstrap time:', error);
  }
}

/** The outlet counts as not recent: the next look at it asks for a new download. */
export async function forgetLastBootstrapTime(storeId: string): Promise<void> {
  await withDbTransaction((db) => deleteAppState(db, lastBootstrapKey(storeId)), 'bootstrap:time');
}

/** A snapshot holds all that a sync would have brought. */
export async function stampLastSuccessfulSyncAt(storeId: string): Promise<void> {
  // One instant serves both the database and the store in memory, so that the two agree.
  const now = nowIso();
  try {
    // The outlet's own key is written and the general one removed in one transaction, so neither
    // change stands without the other.
    await withDbTransaction(async (db) => {
      await writeAppState(db, lastSuccessfulSyncAtKeyForStore(storeId), now);
      await deleteAppState(db, SYNC_STATUS_KEYS.LAST_SUCCESSFUL_SYNC_AT);
    }, 'bootstrap:synced');
  } catch (error) {
    console.warn('[StoreService] Failed to stamp last successful sync after bootstrap', error);
  }
  // This is reached after a failed write too, so the time in memory moves on even when the
  // database kept the old one.
  useSyncAttentionStore.getState().setLastSyncAt(Date.parse(now));
}
