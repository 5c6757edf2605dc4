import { addObservabilityBreadcrumb } from '@/lib/error-reporting';
import { subscribeToNetworkStatus } from '@/lib/network';
import { subscribeToAppState } from '@/platform/app-state';
import { getRuntimeTarget } from '@/platform/runtime';
import { isSyncPaused, triggerThrottledSync } from '@/services/background-sync';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';

const THROTTLE_MS = 10_000;

/** Asks for a sync at every word that the server can be reached; the throttle makes few of many. */
export function syncWhenOnline(): () => void {
  return subscribeToNetworkStatus((status) => {
    console.info('[RootLayoutNav] Network state changed:', status);
    const message = status.isOnline ? 'netinfo-online' : 'netinfo-offline';
    addObservabilityBreadcrumb({ category: 'network', message });
    if (status.isOnline && useAuthStore.getState().isAuthenticated) void triggerThrottledSync(THROTTLE_MS, 'manual');
  });
}

/**
 * Asks for one when somebody comes back to a phone that isn't locked. The sync engine itself follows the tabs of a
 * browser and the window of the desktop shell.
 */
export function syncWhenBack(): () => void {
  if (getRuntimeTarget() !== 'native') return () => {};
  return subscribeToAppState((state) => {
    const isFree = !isSyncPaused() && !useSessionLockStore.getState().isLocked;
    const isWanted = state === 'active' && isFree && useAuthStore.getState().isAuthenticated;
    if (isWanted) void triggerThrottledSync(THROTTLE_MS, 'background');
  });
}
