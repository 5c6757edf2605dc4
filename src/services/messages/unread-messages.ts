import type { StaffMessage } from '@/lib/messages/staff-message';
import { getCachedNetworkStatus } from '@/lib/network';
import { useAuthStore } from '@/stores/auth-store';
import { useMessageStore } from '@/stores/message-store';
import { openStoreIdOf } from '@/stores/session-state';
import { messageService } from './message-service';

export interface Reader {
  storeId: string;
  userId: string;
}

function isAtTill({ storeId, userId }: Reader): boolean {
  const session = useAuthStore.getState();
  return session.user?.id === userId && openStoreIdOf(session) === storeId;
}

/** Brings the unread count up to date, and gives the newest urgent one among them. Without the server the count stays. */
export async function checkUnreadMessages(reader: Reader): Promise<StaffMessage | null> {
  if (useAuthStore.getState().authMode !== 'online' || !getCachedNetworkStatus().isOnline) return null;
  const count = await messageService.getUnreadCount(reader.storeId);
  // This runs after every sale: the messages themselves are fetched only when there are more of them. The count is
  // kept only after that, so that an urgent one is still news at the next try if the connection breaks in between.
  const hasNews = isAtTill(reader) && count > useMessageStore.getState().unreadCount;
  const unread = hasNews ? await messageService.getInbox(reader.storeId, { includeRead: false }) : [];
  if (!isAtTill(reader)) return null;
  const { unreadCount, setUnreadCount } = useMessageStore.getState();
  if (count !== unreadCount) setUnreadCount(count);
  return unread.find(({ priority }) => priority === 'urgent') ?? null;
}
