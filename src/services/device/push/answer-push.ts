import {
  getNotificationBody,
  getNotificationTitle,
  isForAnotherOutlet,
  type SyncPushData,
} from '@/lib/messages/sync-push';
import { messageOr } from '@/lib/values/error-message';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { leaveLostOutlet } from '@/services/session/leave-lost-outlet';
import { enterOutletAndNavigate } from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { replaceRoute } from '@/stores/navigation';
import { showNotice } from '@/stores/notices';
import { useNotificationStore } from '@/stores/notification-store';
import { openStoreIdOf } from '@/stores/session-state';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { PUSH_SYNC_THROTTLE_MS } from './in-background';
import type { PushSource } from './push-service';
import { offerOutletSwitch } from './switch-offer';

const openOutletId = () => openStoreIdOf(useAuthStore.getState());

type Mark = (action: string) => Promise<void>;

/** What the running application does with a sync push. Never fails. */
export async function answerSyncPush(push: SyncPushData, source?: PushSource, recorded?: Mark): Promise<void> {
  const { user } = useAuthStore.getState();
  const storeId = openOutletId();
  if (!user || !storeId) return;
  const mark = recorded ?? (await record(push, source, storeId, user.id));
  if (isForAnotherOutlet(push.store_id, storeId)) {
    // A push that merely arrives never interrupts a sale.
    if (source !== 'tap') return;
    if (!(await offerOutletSwitch(push))) return mark('dismissed');
    if (await switchOutlet(push.store_id, push.store_name)) await answerSyncPush(push, 'tap', mark);
  } else if (push.reason === 'suspended' || push.reason === 'removed') {
    // The push may be days old: only the server's word signs somebody out.
    await leaveLostOutlet(storeId, user.id);
  } else if (await sync()) {
    await mark('synced');
  }
}

/** Puts it into the history, and gives the way to note what became of it. */
async function record(
  push: SyncPushData,
  source: PushSource | undefined,
  openStoreId: string,
  userId: string,
): Promise<Mark> {
  if (source === 'receive' && push.silent !== true) useNotificationStore.getState().incrementUnread();
  const warn = (error: unknown) => console.warn('[usePushNotifications] History not written:', error);
  // What is tapped has mostly been listed when it came.
  const listed = source === 'tap' ? await notificationHistoryService.findByData({ ...push }).catch(warn) : null;
  const item =
    listed ??
    (await notificationHistoryService
      .add({
        type: push.reason ?? 'sync',
        title: push.notificationTitle ?? getNotificationTitle(push),
        body: push.notificationBody ?? getNotificationBody(push),
        data: { ...push },
        storeId: push.store_id ?? openStoreId,
        storeName: push.store_name,
        userId,
      })
      .catch(warn));
  const mark: Mark = async (action) => {
    if (item) await notificationHistoryService.updateAction(item.id, action).catch(warn);
  };
  if (source === 'tap') await mark('tapped');
  return mark;
}

/** The cycle that pulls takes the attention away again. A weightier reason, such as a needed update, keeps its place. */
async function sync(): Promise<boolean> {
  const { hasPendingPull, markPendingPull } = useSyncAttentionStore.getState();
  if (!hasPendingPull) markPendingPull('push_received');
  const result = await triggerThrottledSync(PUSH_SYNC_THROTTLE_MS, 'background');
  return result?.pullRan === true && result.pullSuccess === true;
}

/** Whether that outlet is open afterwards: its device check may have said no. */
async function switchOutlet(storeId: string, storeName: string | undefined): Promise<boolean> {
  try {
    await enterOutletAndNavigate({ storeId, storeName, guardLeavingStore: true, router: { replace: replaceRoute } });
  } catch (error) {
    console.error('[usePushNotifications] Store switch failed:', error);
    showNotice({ title: 'Store Switch Failed', message: messageOr(error, 'Failed to switch stores.') });
    return false;
  }
  return openOutletId() === storeId;
}
