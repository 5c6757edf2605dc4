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
  if (!isAtTill(reader)) return null;
  const { unreadCount, setUnreadCount } = useMessageStore.getState();
  if (count !== unreadCount) setUnreadCount(count);
  // This runs after every sale: the messages themselves are fetched only when there are more of them.
  if (count <= unreadCount) return null;
  const unread = await messageService.getInbox(reader.storeId, { includeRead: false });
  return unread.find(({ priority }) => priority === 'urgent') ?? null;
}
