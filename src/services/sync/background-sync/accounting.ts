import { secureStorage } from '@/lib/access/secure-storage';
import { serverClockOffsetMs } from '@/lib/api/server-clock';
import { catchUpCycleOutcome } from '@/lib/session/session-policy';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { isTransientCriticalConvergenceWarning } from '@/lib/sync/drift/convergence-warning';
import { rememberDeviceBlock } from '@/services/access/auth/device-authorization';
import { wrongClockNotice } from '@/services/messages/wrong-clock';
import { syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';
import { replaceRoute } from '@/stores/navigation';
import { showQuietNotice } from '@/stores/quiet-notice';
import {
  isAutoClearableSyncAttention,
  isDeviceUpdateAttention,
  type SyncAttentionReason,
  shouldClearResolvedSyncAttention,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import type { SyncCycleContext } from './cycle-context';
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
    if (!storeId) return;
    // Whoever cuts the network now must meet the wall as well.
    await rememberDeviceBlock(storeId, reason);
    replaceRoute(`/(auth)/device-auth?storeId=${encodeURIComponent(storeId)}`);
  } catch (error) {
    console.warn('[backgroundSync] Could not show that this device is blocked', error);
  }
}

/** They only say that the server has news, whatever still waits to be sent. */
const ANSWERED_BY_PULL: readonly SyncAttentionReason[] = ['push_received', 'server_update'];

/** A clean cycle takes back what earlier ones had to warn of. */
export async function clearResolvedSyncWarnings(result: SyncCycleResult): Promise<void> {
  if (!result.pullSuccess || !result.pullRan) return;
  const attention = useSyncAttentionStore.getState();
  const { reason } = attention;
  if (attention.hasPendingPull && reason !== 'clock_skew' && isAutoClearableSyncAttention(reason)) {
    const isAnswered =
      ANSWERED_BY_PULL.some((answered) => answered === reason) ||
      shouldClearResolvedSyncAttention(result, await syncService.getSummary());
    if (isAnswered) attention.clearPendingPull();
  }
  const { offlineRecoveryMessage, criticalConvergenceWarning } = useAuthStore.getState();
  const resolved = {
    ...(isTransientCriticalConvergenceWarning(offlineRecoveryMessage) && { offlineRecoveryMessage: null }),
    ...(isTransientCriticalConvergenceWarning(criticalConvergenceWarning) && { criticalConvergenceWarning: null }),
  };
  if (Object.keys(resolved).length > 0) useAuthStore.setState(resolved);
  warnOfWrongClock();
}

const WRONG_CLOCK_MS = 10 * 60_000;

let isClockKnownWrong = false;

/** What is sold by a wrong clock is in no shift and in no "today". */
function warnOfWrongClock(): void {
  const offsetMs = serverClockOffsetMs();
  // Not known after a sleep, until the server has answered again.
  if (offsetMs === null) return;
  const { hasPendingPull, reason, markPendingPull, clearPendingPull } = useSyncAttentionStore.getState();
  const isWrong = Math.abs(offsetMs) > WRONG_CLOCK_MS;
  if (isWrong && !isClockKnownWrong) showQuietNotice(wrongClockNotice());
  isClockKnownWrong = isWrong;
  if (isWrong && !(hasPendingPull && isDeviceUpdateAttention(reason))) markPendingPull('clock_skew');
  if (!isWrong && reason === 'clock_skew') clearPendingPull();
}

/** Remembers how fresh the outlet's data is: a till that has been away for long may not write. Never fails. */
export async function recordCatchUpFreshness(
  result: SyncCycleResult,
  { session: { storeId } }: Pick<SyncCycleContext, 'session'>,
): Promise<void> {
  if (!storeId) return;
  try {
    // A pull that failed, was put off or isn't through must not make old data look fresh.
    if (result.pullRan && result.pullSuccess) {
      await setLastSuccessfulPullAt(storeId);
      if (result.status === 'success') await setLastSuccessfulSyncAt(undefined, storeId);
      const isOpen = (await secureStorage.getCurrentStoreId()) === storeId;
      if (isOpen && result.status === 'success') useSyncAttentionStore.getState().setLastSyncAt(Date.now());
    }
  } catch (error) {
    console.warn('[backgroundSync] Failed to persist last successful pull timestamp', error);
  }
  useSyncAttentionStore.getState().recordCatchUpCycle(storeId, catchUpCycleOutcome(result));
}
