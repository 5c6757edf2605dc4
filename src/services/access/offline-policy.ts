import { withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { isOnline } from '@/lib/network';
import {
  getStaleSyncCatchUpState,
  isSyncTooOld,
  OfflineReadOnlyError,
  type SyncFreshness,
} from '@/lib/session/session-policy';
import { successfulSyncFreshnessKeys } from '@/lib/sync/cycle/status-keys';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { hasOpenSale } from '@/stores/till';

export { getOfflineSalesBlockMessage, OfflineReadOnlyError } from '@/lib/session/session-policy';

/** Every service awaits this before a local write. Rejects with words for the person while new records are paused. */
export async function assertCanMutateOffline(): Promise<void> {
  if (await isOfflineMutationBlocked()) throw new OfflineReadOnlyError();
}

/** Since when a device that comes back from a long absence has had a line to catch up on. */
let catchingUpSince: number | null = null;

/**
 * A device that was away for long writes nothing new while it catches up: much of it would be about what others have
 * changed since. Without a line, or where that doesn't get on, it sells on, as the server takes late sales too. Nor does an
 * open sale wait: the download waits for it.
 */
export async function isOfflineMutationBlocked(): Promise<boolean> {
  const now = Date.now();
  const { lastSyncAt } = useSyncAttentionStore.getState();
  // The everyday case, answered without a look into the database.
  if (lastSyncAt && !isSyncTooOld({ lastSyncMs: lastSyncAt, hasActiveStore: true }, now)) return isPaused(false, now);
  return isPaused(isSyncTooOld(await readSyncFreshness(), now), now);
}

async function isPaused(isTooOld: boolean, nowMs: number): Promise<boolean> {
  if (!isTooOld) catchingUpSince = null;
  if (!isTooOld || !(await isOnline())) return false;
  catchingUpSince ??= nowMs;
  const { catchUp, isSyncing } = useSyncAttentionStore.getState();
  const { failedCycles = 0, lastCycleAt } = catchUp ?? {};
  const state = getStaleSyncCatchUpState({
    failedCycles,
    nowMs,
    lockedSinceMs: catchingUpSince,
    syncing: isSyncing,
    lastCycleAtMs: lastCycleAt,
  });
  return state === 'catching_up' && !hasOpenSale();
}

/** A sale is a new record like any other. */
export function isOfflineSalesBlocked(): Promise<boolean> {
  return isOfflineMutationBlocked();
}

export async function readSyncFreshness(): Promise<SyncFreshness> {
  const storeId = await secureStorage.getCurrentStoreId();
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
    return { lastSyncMs: times.length > 0 ? Math.max(...times) : null, hasActiveStore: storeId !== null };
  } catch (error) {
    console.warn('[SessionPolicy] Failed to read last successful sync', error);
    return { lastSyncMs: null };
  }
}
