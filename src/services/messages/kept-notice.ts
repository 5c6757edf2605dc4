import { showNotice } from '@/stores/notices';
import { useNotificationStore } from '@/stores/notification-store';
import { notificationHistoryService } from './notification-history';

/**
 * For what sync has found out about somebody's work or money, and says once. Nobody may be there to read it: a phone also
 * syncs without a screen, and the tab that did may end with the session. So it stands under Notifications as well, unread
 * until somebody has said OK.
 */
export function showKeptNotice({ title, message }: { title: string; message: string }): void {
  const notifications = useNotificationStore.getState;
  notifications().incrementUnread();
  notificationHistoryService
    .add({ type: 'sync_news', title, body: message })
    .catch((error) => console.warn('[Notices] Could not be kept', error));
  const onPress = () => notifications().setUnreadCount(Math.max(0, notifications().unreadCount - 1));
  showNotice({ title, message, buttons: [{ text: 'OK', onPress }] });
}
