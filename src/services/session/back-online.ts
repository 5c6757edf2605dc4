import { subscribeToNetworkStatus } from '@/lib/network';
import { probeHealth } from '@/lib/network/probe';
import { authService } from '@/services/access/auth';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { offerOnlineReconnect } from '@/stores/online-reconnect-store';

const LOOK_INTERVAL_MS = 20_000;
const SYNC_THROTTLE_MS = 5000;

/**
 * A till can sell for days on its own copy of the passcode. Once the server answers again, the session is taken up by
 * itself where this device still holds a good one; else the person at the till is offered to enter the passcode. The
 * returned function ends that.
 */
export function followReturnOfServer(): () => void {
  const look = () => void lookForServer();
  const timer = setInterval(look, LOOK_INTERVAL_MS);
  const stopNetwork = subscribeToNetworkStatus(look);
  const stopSession = useAuthStore.subscribe((now, before) => {
    if (now.authMode !== before.authMode || now.isAuthenticated !== before.isAuthenticated) look();
  });
  look();
  return () => {
    clearInterval(timer);
    stopNetwork();
    stopSession();
  };
}

const isWithoutServer = () => {
  const { isAuthenticated, authMode } = useAuthStore.getState();
  return isAuthenticated && authMode !== null && authMode !== 'online';
};

export async function lookForServer(): Promise<void> {
  if (!isWithoutServer()) return offerOnlineReconnect(false);
  // A device that has a network can't tell by that whether the server is there.
  const { reachable, degraded } = await probeHealth();
  const isBack = reachable && !degraded;
  if (isBack) await takeUpSession();
  offerOnlineReconnect(isBack && useAuthStore.getState().authMode === 'reauth_required');
}

async function takeUpSession(): Promise<void> {
  const userId = useAuthStore.getState().user?.id;
  const outcome = await authService.ensureActiveServerSession();
  const session = useAuthStore.getState();
  if (!isWithoutServer() || session.user?.id !== userId) return;
  if (outcome === 'active' || outcome === 'refreshed') {
    session.setAuthMode('online');
    void triggerThrottledSync(SYNC_THROTTLE_MS, 'manual');
  } else if (outcome === 'missing' && session.authMode === 'offline') {
    session.requireOnlineLogin();
  }
}
