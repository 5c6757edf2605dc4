import { secureStorage } from '@/lib/access/secure-storage';
import type { GateBReleaseEvent } from '@/lib/sync/push/gate-b-release';
import { keyValueStore } from '@/platform/storage/key-value';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { pauseSync, resumeSync } from '@/services/sync/background-sync';
import { getLastSuccessfulSyncAtMs } from '@/services/sync/background-sync/pull/times';
import { cancelRegisteredSocketPull, getRealtimeChannel } from '@/services/sync/realtime/channel';
import { clearLastPullServerCounts, setLastPullServerStoreId } from '@/services/sync/server-counts';
import { useAuthStore } from '@/stores/auth-store';
import { useMessageStore } from '@/stores/message-store';
import { dismissOutletLaunch } from '@/stores/outlet-launch-store';
import { hidePermissionDenied } from '@/stores/permission-denied-store';
import { NO_OUTLET } from '@/stores/session-state';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { CART_STORAGE_KEY, getTill, type Till } from '@/stores/till';
import { resetWorkspaceMode } from '@/stores/workspace-mode-store';

/** Screen state that must not outlive a session. */
const EPHEMERAL_PREFIXES = ['pos-ui:', 'pos-search:', 'pos-modal:'];

/** After a sign-out nothing of the last user is left on the till: a sale of theirs is paused. Never fails. */
export async function clearSessionStateOnLogout(userId: string | null): Promise<void> {
  // An outlet that was opening has nobody to open for, and would cover the sign-in screen with its failure.
  dismissOutletLaunch();
  try {
    await withoutSync('[SessionCleanup] Error clearing logout state:', async () => {
      forgetServerState();
      disconnectSocketSafely();
      await clearUserState(userId);
    });
  } catch {
    // Logged. The session has ended all the same.
  }
}

/** Before somebody else's session begins on this device. */
export async function clearSessionStateForUserSwitch(previousUserId: string, nextUserId: string): Promise<void> {
  console.info('[SessionCleanup] Clearing session state for user switch', { previousUserId, nextUserId });
  await withoutSync('[SessionCleanup] Error clearing user switch state:', async () => {
    forgetServerState();
    disconnectSocketSafely();
    await secureStorage.clearLegacyGlobalStoreId();
    await clearUserState(previousUserId);
    useAuthStore.setState({
      ...NO_OUTLET,
      cachedStoreIds: await secureStorage.getStoreIdsForUser(nextUserId),
      deviceAuthStatus: null,
      offlineRecoveryMessage: null,
      lastCriticalConvergenceAt: null,
      criticalConvergenceWarning: null,
    });
    await releaseHeldChanges({ kind: 'author_sign_in', userId: nextUserId, forceAllForUser: true });
  });
}

/** After another outlet was downloaded and opened. The till that already belongs to it keeps its sale. */
export async function clearSessionStateOnStoreSwitch(newStoreId: string): Promise<void> {
  // Else it would pass for as fresh as the outlet from before.
  const lastSyncAt = await getLastSuccessfulSyncAtMs(newStoreId).catch(() => null);
  useSyncAttentionStore.getState().setLastSyncAt(lastSyncAt);
  const previousStoreId = getTill()?.storeId() ?? null;
  if (previousStoreId === newStoreId) return setLastPullServerStoreId(newStoreId);

  console.info('[SessionCleanup] Clearing session state for store switch', { newStoreId });
  await withoutSync('[SessionCleanup] Error clearing session state:', async () => {
    forgetServerState();
    setLastPullServerStoreId(newStoreId);
    disconnectSocketSafely(newStoreId);
    await clearPersistedCartState(useAuthStore.getState().user?.id ?? null);
    getTill()?.setStoreId(newStoreId);
    await clearEphemeralUiState();
    await releaseHeldChanges({ kind: 'store_switch', storeId: newStoreId, previousStoreId });
  });
}

async function withoutSync(failure: string, work: () => Promise<void>): Promise<void> {
  pauseSync();
  try {
    await work();
  } catch (error) {
    console.error(failure, error);
    throw error;
  } finally {
    resumeSync();
  }
}

function forgetServerState(): void {
  cancelRegisteredSocketPull();
  clearLastPullServerCounts();
  useSyncAnomalyStore.getState().clearAnomaly();
}

/** With an outlet, the connection stays when it serves that outlet already. */
function disconnectSocketSafely(nextStoreId?: string): void {
  try {
    const channel = getRealtimeChannel();
    const attachedTo = channel?.getStoreId();
    if (!nextStoreId || (attachedTo && attachedTo !== nextStoreId)) channel?.disconnect();
  } catch {
    // A connection that can't be ended is not worth a cart that stays.
  }
}

async function clearUserState(userId: string | null): Promise<void> {
  // Jobs are guessed from this list while the database is busy: nobody gets the last user's.
  invalidateUserStoresCache();
  await clearPersistedCartState(userId);
  resetWorkspaceMode();
  await clearEphemeralUiState();
  hidePermissionDenied();
  useMessageStore.getState().setUnreadCount(0);
}

/** Parked sales stay: each belongs to one user and outlet. An open one joins them. */
async function clearPersistedCartState(userId: string | null): Promise<void> {
  try {
    const till = await loadTill();
    await till?.park(userId);
    till?.setStoreId(null);
    await till?.flush();
  } catch (error) {
    console.error('[SessionCleanup] Failed to clear persisted cart storage', error);
  }
}

/** Before the register was opened, a sale from before a restart lies only in the device's store. */
async function loadTill(): Promise<Till | null> {
  if (!getTill() && (await keyValueStore.getItem(CART_STORAGE_KEY))) await import('@/stores/cart');
  return getTill();
}

async function clearEphemeralUiState(): Promise<void> {
  try {
    const keys = await keyValueStore.getAllKeys();
    const ephemeral = keys.filter((key) => EPHEMERAL_PREFIXES.some((prefix) => key.startsWith(prefix)));
    if (ephemeral.length > 0) await keyValueStore.multiRemove(ephemeral);
  } catch (error) {
    console.error('[SessionCleanup] Failed to clear ephemeral UI keys', error);
  }
}

/** Changes that waited for this person or outlet go with the next sync; otherwise when their wait runs out. */
async function releaseHeldChanges(event: GateBReleaseEvent): Promise<void> {
  try {
    const { syncService } = await import('@/services/sync/outbox');
    await syncService.releaseGateBWaitingRows(event);
  } catch {
    // They still go when their wait runs out.
  }
}
