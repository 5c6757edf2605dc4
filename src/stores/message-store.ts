/*
 * Counts unread messages in memory and writes each change through to storage. The setters go
 * through one helper, which updates the screen's state first and doesn't wait for the write.
 * Loading sets the state directly, so what was just read isn't written back.
 */
import { create } from 'zustand';
import { nowIso } from '@/lib/dates/time';
import { readUnread, writeUnread } from './stored-unread';

const KEY = '@pos/message-store';

interface MessageState {
  unreadCount: number;
  lastCheckedAt: string | null;
  setUnreadCount(unreadCount: number): void;
  incrementUnread(): void;
  decrementUnread(): void;
  markAllAsRead(): void;
  loadFromStorage(): Promise<void>;
}

/** How many staff messages wait for the person at the till, as the server last said. The count outlives a restart. */
export const useMessageStore = create<MessageState>()((set, get) => {
  // The time defaults to the one in the store at the moment of the call; only markAllAsRead passes
  // a new one.
  const change = (unreadCount: number, lastCheckedAt = get().lastCheckedAt) => {
    set({ unreadCount, lastCheckedAt });
    // A failed write is logged, and the new count stays in memory.
    writeUnread(KEY, { unreadCount, lastCheckedAt }).catch((error) =>
      console.error('[MessageStore] Failed to persist state:', error),
    );
  };
  return {
    unreadCount: 0,
    lastCheckedAt: null,
    setUnreadCount: (unreadCount) => change(unreadCount),
    incrementUnread: () => change(get().unreadCount + 1),
    // Stops at zero, so a decrement too many can't make the count negative.
    decrementUnread: () => change(Math.max(0, get().unreadCount - 1)),
    markAllAsRead: () => change(0, nowIso()),
    async loadFromStorage() {
      try {
        const stored = await readUnread(KEY, 'lastCheckedAt');
        if (stored) set({ unreadCount: stored.count, lastCheckedAt: stored.time });
      } catch (error) {
        console.error('[MessageStore] Failed to load from storage:', error);
      }
    },
  };
});
