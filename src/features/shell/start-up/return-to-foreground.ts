import { getCachedNetworkStatus } from '@/lib/network';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { subscribeToAppState } from '@/platform/app/app-state';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { leaveLostOutlet } from '@/services/session/leave-lost-outlet';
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
