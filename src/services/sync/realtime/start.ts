import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { initializeRealtimeSyncHandlers, initializeWakeOnlyRealtimeSyncHandlers } from './handlers';
import { socketService } from './socket-service';

/**
 * Keeps the realtime channel open for the open outlet while its session is backed by the server, and answers what comes
 * through it. The returned function ends both.
 */
export function startRealtime(): () => void {
  const isBrowser = getRuntimeTarget() === 'web-browser';
  if (isBrowser && isQvStaffEmbedRequest()) return () => {};
  const stopHandlers = isBrowser ? initializeWakeOnlyRealtimeSyncHandlers() : initializeRealtimeSyncHandlers();
  const stopSession = useAuthStore.subscribe((now, before) => {
    const hasChanged = now.authMode !== before.authMode || now.isAuthenticated !== before.isAuthenticated;
    if (hasChanged || openStoreIdOf(now) !== openStoreIdOf(before)) followSession();
  });
  // A channel that was given up for a session that could not be renewed: this shows that it is good again.
  const stopSync = useSyncAttentionStore.subscribe((now, before) => {
    if (now.lastSyncAt !== before.lastSyncAt) followSession();
  });
  const stopNetwork = reconnectWhenOnline();
  followSession();
  return () => {
    for (const stop of [stopHandlers, stopSession, stopSync, stopNetwork]) stop();
    socketService.disconnect();
  };
}

function followSession(): void {
  const session = useAuthStore.getState();
  const storeId = openStoreIdOf(session);
  if (!session.isAuthenticated || !storeId) socketService.disconnect();
  else if (session.authMode === 'online') void socketService.connect(storeId);
}

/** Not after the pause that grew while there was no network. */
function reconnectWhenOnline(): () => void {
  let wasOnline = getCachedNetworkStatus().isOnline;
  return subscribeToNetworkStatus(({ isOnline }) => {
    if (isOnline && !wasOnline && !socketService.isConnected()) socketService.reconnect();
    wasOnline = isOnline;
  });
}
