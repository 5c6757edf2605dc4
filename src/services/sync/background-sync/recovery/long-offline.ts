import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import {
  clearSyncRecoveryState,
  createDeferredRecoveryState,
  getSyncRecoveryState,
  isCursorRecoveryResolvedByServer,
  isSyncRecoveryPending,
  isUpgradeRefreshOwed,
  type SyncRecoveryState,
  setSyncRecoveryState,
  shouldAttemptSyncRecovery,
} from '@/db/marks/sync-recovery-state';
import { errorText } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { isAbortError } from '@/lib/async/abort';
import { nowIso } from '@/lib/dates/time';
import { LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS } from '@/lib/session/session-policy';
import { noteFailedWrite } from '@/platform/storage/no-room';
import { prefetchStoreProductThumbnails } from '@/services/catalog/product-images';
import { type BootstrapStatus, storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';
import { isMidSale } from '@/stores/till';
import type { CycleGuard } from '../cycle-context';
import { scheduleSyncResumeAfterSale } from '../index';
import { flushOutboundBeforeBootstrap } from './flush';

/** Least time between two downloads that only the device's own absence asks for. */
const LONG_OFFLINE_BOOTSTRAP_COOLDOWN_MS = 6 * 3_600_000;

const lastRunKey = (storeId: string) => `sync:long_offline_bootstrap_at:${storeId}`;

/** "not_done": the pull goes on with the change feed, unless the outlet's recovery is still owed. */
export type LongOfflineRecovery = 'downloaded' | 'not_done' | 'deferred_for_selling';

interface Recovery {
  storeId: string;
  ageHours: number;
  /** What the outlet owes by a demand of the server; null when the device has only been away for long. */
  previous: SyncRecoveryState | null;
  guard: CycleGuard;
}

/**
 * Brings the open outlet back to where changes can be pulled one by one: by a new download, once nothing unsent could
 * get lost in it and nobody is selling. Never fails; why it was put off stands in the outlet's recovery state.
 */
export async function runLongOfflineBootstrapRecovery(
  ageHours: number,
  previous: SyncRecoveryState | null = null,
  guard: CycleGuard = {},
): Promise<LongOfflineRecovery> {
  if (guard.signal?.aborted) return 'not_done';
  const storeId = await secureStorage.getCurrentStoreId();
  if (!storeId) {
    console.warn('[backgroundSync] Long-offline bootstrap skipped: no current store id');
    return 'not_done';
  }
  if (isMidSale()) {
    console.log('[backgroundSync] Long-offline bootstrap deferred: cashier is mid-sale');
    scheduleSyncResumeAfterSale();
    return 'deferred_for_selling';
  }
  const recovery = { storeId, ageHours, previous, guard };
  try {
    if (!(await isDue(recovery)) || !(await isSafe(recovery))) return 'not_done';
    return (await recover(recovery)) ? 'downloaded' : 'not_done';
  } catch (error) {
    if (!isAbortError(error)) console.warn('[backgroundSync] Long-offline bootstrap recovery failed', error);
    noteFailedWrite(error);
    await putOff(recovery, errorText(error));
    return 'not_done';
  }
}

async function isDue({ storeId, previous }: Recovery): Promise<boolean> {
  if (previous) {
    if (shouldAttemptSyncRecovery(previous)) return true;
    const { nextAttemptAt, attempts } = previous;
    console.log('[backgroundSync] Bootstrap recovery deferred by backoff', { storeId, nextAttemptAt, attempts });
    return false;
  }
  const lastRun = Date.parse((await withLocalDb((db) => readAppState(db, lastRunKey(storeId)))) ?? '');
  const sinceMs = Date.now() - lastRun;
  // A run in the future was noted by a clock that has been set since.
  if (!(sinceMs >= 0 && sinceMs < LONG_OFFLINE_BOOTSTRAP_COOLDOWN_MS)) return true;
  console.log('[backgroundSync] Long-offline bootstrap skipped (cooldown active)');
  return false;
}

/** A download replaces local tables: whatever could be lost in it goes to the server first. */
async function isSafe(recovery: Recovery): Promise<boolean> {
  const { guard } = recovery;
  const { remainingCritical } = await flushOutboundBeforeBootstrap(guard);
  if (guard.signal?.aborted) return false;
  if (remainingCritical > 0) {
    console.warn(
      '[backgroundSync] Deferring long-offline bootstrap: unsynced sales/stock still pending',
      remainingCritical,
    );
    await putOff(recovery, 'Critical outbound changes are still waiting to upload', remainingCritical);
    return false;
  }
  return !(await isAlreadyDownloading(recovery));
}

/** A download that somebody else began sends this device's changes first, and so may be waiting for this very cycle. */
async function isAlreadyDownloading(recovery: Recovery): Promise<boolean> {
  const { storeId, ageHours } = recovery;
  if (!storeService.isBootstrapInProgress(storeId)) return false;
  console.warn('[backgroundSync] Long-offline bootstrap skipped: store bootstrap already in progress', {
    storeId,
    ageHours: Math.round(ageHours),
  });
  await putOff(recovery, 'A store bootstrap is already in progress');
  return true;
}

/** Only a demand of the server is remembered; a device that was away finds that out again by itself. */
async function putOff({ storeId, previous, guard }: Recovery, error: string, criticalPending?: number): Promise<void> {
  if (!previous || guard.signal?.aborted) return;
  await setSyncRecoveryState(storeId, createDeferredRecoveryState({ previous, criticalPending, error }));
}

async function recover(recovery: Recovery): Promise<boolean> {
  const { storeId, ageHours, previous, guard } = recovery;
  console.warn('[backgroundSync] Triggering long-offline bootstrap recovery', {
    storeId,
    ageHours: Math.round(ageHours),
    thresholdHours: LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS,
  });
  // The feed may well go on, but in a shape that the data here doesn't have.
  if (isUpgradeRefreshOwed(previous)) return downloadOutlet(recovery);
  const status = await askHowToCatchUp(storeId, guard);
  if (guard.signal?.aborted) return false;
  if (!status.incremental_ok) return downloadOutlet(recovery);

  console.log('[backgroundSync] Long-offline recovery using incremental catch-up', { storeId, reason: status.reason });
  if (isCursorRecoveryResolvedByServer(previous, status)) await clearSyncRecoveryState(storeId);
  return false;
}

async function askHowToCatchUp(storeId: string, { signal }: CycleGuard): Promise<BootstrapStatus> {
  try {
    return await storeService.fetchBootstrapStatus(storeId, { signal });
  } catch (error) {
    console.warn('[backgroundSync] Bootstrap status check failed; falling back to snapshot', error);
    return { incremental_ok: false, snapshot_required: true, reason: 'status_failed', lost: [] };
  }
}

async function downloadOutlet(recovery: Recovery): Promise<boolean> {
  const { storeId, guard } = recovery;
  const { signal } = guard;
  // Once more: the server was asked meanwhile.
  if (await isAlreadyDownloading(recovery)) return false;
  await storeService.downloadAndBootstrapStore(storeId, {
    force: true,
    skipPreSync: true,
    skipCatchUp: true,
    signal,
  });
  if (signal?.aborted) return false;
  const owed = await getSyncRecoveryState(storeId);
  if (signal?.aborted) return false;
  if (isSyncRecoveryPending(owed)) {
    console.warn('[backgroundSync] Bootstrap completed without clearing recovery state');
    const error = 'Bootstrap completed without a usable oplog watermark';
    await setSyncRecoveryState(storeId, createDeferredRecoveryState({ previous: owed, error }));
    return false;
  }
  await withDbTransaction((db) => writeAppState(db, lastRunKey(storeId), nowIso()), 'long-offline:last-run');
  localDataEvents.emit({ source: 'bootstrap', reason: 'long-offline-bootstrap', tables: RECOVERED_TABLES });
  void prefetchStoreProductThumbnails(storeId);
  console.log('[backgroundSync] Long-offline bootstrap recovery completed');
  return true;
}

const RECOVERED_TABLES = [
  'stores',
  'store_settings',
  'products',
  'inventory',
  'product_categories',
  'global_units',
  'product_uom_stacks',
  'product_price_tiers',
];
