import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';
import { pushPlatform } from '@/platform/app/push';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { answerSyncPush } from './answer-push';
import { pushService } from './push-service';

/** Gets pushes for whoever works at the open outlet, and answers them. The returned function ends that. */
export function startPushNotifications(): () => void {
  if (!pushPlatform.canReceive) return () => {};
  let triedFor = '';
  /** The server sends to whoever has given it the token last, for the outlets of that merchant. */
  let registeredFor = '';
  const follow = () => {
    const session = useAuthStore.getState();
    const storeId = openStoreIdOf(session);
    const { isOnline } = getCachedNetworkStatus();
    const conditions = [session.user?.id, storeId, isOnline].join();
    // A try that failed is repeated when one of them changes, not with every change of the session.
    if (conditions === triedFor) return;
    triedFor = conditions;
    if (!session.user || !storeId) return pushService.removeListeners();
    // Not earlier: the tap that opened the application is given once, and needs an outlet to be answered.
    pushService.onSyncNotification((push, { source }) => answerSyncPush(push, source));
    const owner = [session.user.id, session.selectedStore?.merchant_id ?? storeId].join();
    if (!isOnline || registeredFor === owner) return;
    pushService
      .registerWithServer()
      .then((isDone) => {
        if (isDone) registeredFor = owner;
      })
      .catch((error) => console.error('[usePushNotifications] Registration failed:', error));
  };
  const stops = [useAuthStore.subscribe(follow), subscribeToNetworkStatus(follow), () => pushService.removeListeners()];
  follow();
  return () => {
    for (const stop of stops) stop();
  };
}
