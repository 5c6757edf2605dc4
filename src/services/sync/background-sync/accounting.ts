import { secureStorage } from '@/lib/access/secure-storage';
import { catchUpCycleOutcome } from '@/lib/session/session-policy';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { isTransientCriticalConvergenceWarning } from '@/lib/sync/drift/convergence-warning';
import { syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';
import { replaceRoute } from '@/stores/navigation';
import {
  isAutoClearableSyncAttention,
  shouldClearResolvedSyncAttention,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import { noteDeviceSyncDenial } from './device-pause';
import { setLastSuccessfulPullAt, setLastSuccessfulSyncAt } from './pull/times';

/** Refuses this device at one outlet only. At the next outlet it may sync again. */
const IGNORED_DEVICE_DENIAL_REASON = 'device_allowlist';

/** The server refuses this device: automatic sync stops, and a blocked device is shown the wall. Never fails. */
export async function applyDeviceAccessPause(reason: string): Promise<void> {
  if (reason === IGNORED_DEVICE_DENIAL_REASON) return;
  noteDeviceSyncDenial(reason);
  if (reason !== 'device_blocked') return;
  const standing = { isAuthorized: false, requiresCode: false, requiresReclaim: false, policyActive: false };
  try {
    useAuthStore.setState({ deviceAuthStatus: { ...standing, status: 'blocked', reason } });
    const storeId = await secureStorage.getCurrentStoreId();
    if (storeId) replaceRoute(`/(auth)/device-auth?storeId=${encodeURIComponent(storeId)}`);
  } catch (error) {
    console.warn('[backgroundSync] Could not show that this device is blocked', error);
  }
}

/** A clean cycle takes back what earlier ones had to warn of. */
export async function clearResolvedSyncWarnings(result: SyncCycleResult): Promise<void> {
  if (!result.pullSuccess || !result.pullRan) return;
  const attention = useSyncAttentionStore.getState();
  if (attention.hasPendingPull && isAutoClearableSyncAttention(attention.reason)) {
    if (shouldClearResolvedSyncAttention(result, await syncService.getSummary())) attention.clearPendingPull();
  }
  const { offlineRecoveryMessage, criticalConvergenceWarning } = useAuthStore.getState();
  const resolved = {
    ...(isTransientCriticalConvergenceWarning(offlineRecoveryMessage) && { offlineRecoveryMessage: null }),
    ...(isTransientCriticalConvergenceWarning(criticalConvergenceWarning) && { criticalConvergenceWarning: null }),
  };
  if (Object.keys(resolved).length > 0) useAuthStore.setState(resolved);
}

/** Remembers how fresh the outlet's data is: a till that has been away for long may not write. Never fails. */
export async function recordCatchUpFreshness(result: SyncCycleResult): Promise<void> {
  try {
    // A pull that ran and failed brought nothing: it must not make old data look fresh.
    if (result.pullRan && result.pullSuccess) await setLastSuccessfulPullAt();
    if (result.status === 'success') {
      await setLastSuccessfulSyncAt();
      useSyncAttentionStore.getState().setLastSyncAt(Date.now());
    }
  } catch (error) {
    console.warn('[backgroundSync] Failed to persist last successful pull timestamp', error);
  }
  const storeId = await secureStorage.getCurrentStoreId().catch(() => null);
  if (storeId) useSyncAttentionStore.getState().recordCatchUpCycle(storeId, catchUpCycleOutcome(result));
}
