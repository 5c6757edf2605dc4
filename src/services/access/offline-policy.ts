import { withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { isSyncTooOld, OfflineReadOnlyError, type SyncFreshness } from '@/lib/session/session-policy';
import { successfulSyncFreshnessKeys } from '@/lib/sync/cycle/status-keys';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';

export { getOfflineSalesBlockMessage, OfflineReadOnlyError } from '@/lib/session/session-policy';

/** Every service awaits this before a local write. Rejects with words for the person while new records are paused. */
export async function assertCanMutateOffline(): Promise<void> {
  if (await isOfflineMutationBlocked()) throw new OfflineReadOnlyError();
}

/**
 * A device that was away for long writes nothing new until it has synced: the server would have to refuse or undo much
 * of it.
 */
export async function isOfflineMutationBlocked(): Promise<boolean> {
  const now = Date.now();
  const { lastSyncAt } = useSyncAttentionStore.getState();
  // The everyday case, answered without a look into the database.
  if (lastSyncAt && !isSyncTooOld({ lastSyncMs: lastSyncAt, hasActiveStore: true }, now)) return false;
  return isSyncTooOld(await readSyncFreshness(), now);
}

/** A sale is a new record like any other. */
export function isOfflineSalesBlocked(): Promise<boolean> {
  return isOfflineMutationBlocked();
}

export async function readSyncFreshness(): Promise<SyncFreshness> {
  let storeId: string | null = null;
  let hasActiveStore: boolean | undefined;
  try {
    storeId = await secureStorage.getCurrentStoreId();
    hasActiveStore = Boolean(storeId);
  } catch {
    // Unknown, which pauses nothing.
  }
  try {
    const keys = successfulSyncFreshnessKeys(storeId);
    const stored = await withLocalDb((db) =>
      db.getAllAsync<{ value: string | null }>(
        `SELECT value FROM app_state WHERE key IN (${keys.map(() => '?').join(', ')})`,
        keys,
      ),
    );
    const { lastSyncAt } = useSyncAttentionStore.getState();
    const times = [...stored.map(({ value }) => Date.parse(value ?? '')), lastSyncAt ?? 0].filter((time) => time > 0);
    return { lastSyncMs: times.length > 0 ? Math.max(...times) : null, hasActiveStore };
  } catch (error) {
    console.warn('[SessionPolicy] Failed to read last successful sync', error);
    return { lastSyncMs: null };
  }
}
