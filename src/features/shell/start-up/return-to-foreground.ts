import { deviceDenialReason } from '@/lib/access/device-access';
import { ApiError } from '@/lib/api/api-error';
import { getCachedNetworkStatus } from '@/lib/network';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { extractCutoffAtFromPayload } from '@/lib/sync/membership-loss';
import { subscribeToAppState } from '@/platform/app-state';
import { authService } from '@/services/access/auth';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { drainSyncThenLogout } from '@/services/session/membership-loss';
import { staffService } from '@/services/session/staff';
import { isSyncPaused } from '@/services/sync/background-sync';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';

const THROTTLE_MS = 5000;

/**
 * Whenever somebody comes back to the application at an open outlet: brings the outlet up to date, and makes sure that
 * they still belong to it. The returned function ends that.
 */
export function catchUpWhenBack(): () => void {
  if (isQvStaffEmbedRequest()) return () => {};
  return subscribeToAppState((state) => {
    const { isAuthenticated, user, selectedStore } = useAuthStore.getState();
    if (state !== 'active' || !isAuthenticated || !user || !selectedStore || !getCachedNetworkStatus().isOnline) return;
    console.log('[usePushNotifications] App resumed, triggering sync check...');
    // The person in front of a lock waits for the database.
    const isFree = !isSyncPaused() && !useSessionLockStore.getState().isLocked;
    if (isFree) void triggerThrottledSync(THROTTLE_MS, 'background');
    void leaveLostOutlet(selectedStore.id, user.id);
  });
}

/** Signs out whoever lost access to the outlet, once what they sold before is uploaded. No answer changes nothing. */
export async function leaveLostOutlet(storeId: string, userId: string): Promise<void> {
  try {
    // After hours away the token has run out, and a refusal for that says nothing about the outlet.
    const session = await authService.ensureActiveServerSession();
    if (session !== 'active' && session !== 'refreshed') return;
    const answer = await staffService.checkMemberStatus(storeId);
    const { status, suspendedAt, revokedAt } = answer;
    if (status !== 'suspended' && status !== 'revoked') return;
    console.log('[usePushNotifications] Access revoked/suspended, draining then logout...');
    const lostAt = status === 'suspended' ? suspendedAt : revokedAt;
    await drainSyncThenLogout({
      reason: status,
      storeId,
      userId,
      cutoffAt: lostAt || extractCutoffAtFromPayload(answer),
    });
  } catch (error) {
    console.warn('[usePushNotifications] Status check failed:', error);
    // A refused device is the sync engine's matter: its user is still on the team.
    if (!(error instanceof ApiError) || error.statusCode !== 403 || deviceDenialReason(error)) return;
    const cutoffAt = extractCutoffAtFromPayload(error.payload ?? error);
    await drainSyncThenLogout({ reason: 'not_member', storeId, userId, cutoffAt });
  }
}
