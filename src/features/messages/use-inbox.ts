import { useEffect, useEffectEvent, useState } from 'react';
import { useServerData } from '@/components/data';
import { showError } from '@/components/overlays/alerts';
import { isNotFound } from '@/lib/api/api-error';
import type { StaffMessage } from '@/lib/messages/staff-message';
import { messageOr } from '@/lib/values/error-message';
import { messageService } from '@/services/messages/message-service';
import { useAuthStore } from '@/stores/auth-store';
import { useMessageStore } from '@/stores/message-store';

/** The signed-in person's messages at the outlet, and what they can do with one. */
export function useInbox(storeId: string) {
  const userId = useAuthStore((session) => session.user?.id);
  const [isBusy, setIsBusy] = useState(false);
  const inbox = useServerData(`${storeId}:${userId}`, async (signal) => {
    const messages = await messageService.getInbox(storeId);
    if (!signal.aborted) useMessageStore.getState().setUnreadCount(countUnread(messages));
    return messages;
  });

  // The workspace's badge hears of a new message first.
  const followCount = useEffectEvent((unreadCount: number) => {
    if (inbox.data && unreadCount !== countUnread(inbox.data)) inbox.retry();
  });
  useEffect(
    () =>
      useMessageStore.subscribe((now, before) => now.unreadCount > before.unreadCount && followCount(now.unreadCount)),
    [],
  );

  /** Its sender has taken it back. Left in the list, it could be neither acknowledged nor dismissed. */
  function dropIfDeleted(error: unknown): void {
    if (isNotFound(error)) inbox.retry();
  }

  /** Whether the server has taken it. */
  async function act(what: string, call: () => Promise<void>): Promise<boolean> {
    setIsBusy(true);
    const isDone = await call().then(
      () => true,
      (error) => {
        showError(`Could not ${what} the message`, messageOr(error, 'Try again.'));
        dropIfDeleted(error);
        return false;
      },
    );
    setIsBusy(false);
    if (isDone) inbox.retry();
    return isDone;
  }

  return {
    inbox,
    isBusy,
    /** Without a word when it fails: the message then stays new. */
    markRead({ id, read_at }: StaffMessage): void {
      if (read_at) return;
      messageService.markAsRead(id, storeId).then(inbox.retry, (error) => {
        console.warn('[Messages] Not marked as read:', error);
        dropIfDeleted(error);
      });
    },
    acknowledge: (id: string) => act('acknowledge', () => messageService.acknowledgeMessage(id, storeId)),
    dismiss: (id: string) => act('dismiss', () => messageService.dismissMessage(id, storeId)),
  };
}

export const countUnread = (messages: readonly StaffMessage[]): number =>
  messages.filter(({ read_at }) => !read_at).length;
