import { addObservabilityBreadcrumb } from '@/lib/diagnostics/error-reporting';
import { subscribeToNetworkStatus } from '@/lib/network';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';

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
