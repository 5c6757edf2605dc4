/*
 * Counts unseen notifications in memory and stores the count together with the time it was last
 * cleared. Every change made through the setters is written at once, while loading only fills the
 * state from storage.
 */
import { create } from 'zustand';
import { nowIso } from '@/lib/dates/time';
import { readUnread, writeUnread } from './stored-unread';

const KEY = '@notification_unread_count';

interface NotificationState {
  unreadCount: number;
  lastSeenAt: string | null;
  incrementUnread(): void;
  markAllAsRead(): void;
  setUnreadCount(unreadCount: number): void;
  loadFromStorage(): Promise<void>;
}

/** How many pushes nobody has looked at. The count outlives a restart. */
export const useNotificationStore = create<NotificationState>()((set, get) => {
  // Leaving out the time keeps the stored one, so a new push doesn't alter when somebody last
  // looked.
  const change = (unreadCount: number, lastSeenAt = get().lastSeenAt) => {
    set({ unreadCount, lastSeenAt });
    // Nobody awaits the write, so a failure is swallowed here instead of becoming an unhandled
    // rejection.
    writeUnread(KEY, { unreadCount, lastSeenAt }).catch(() => {});
  };
  return {
    unreadCount: 0,
    lastSeenAt: null,
    incrementUnread: () => change(get().unreadCount + 1),
    markAllAsRead: () => change(0, nowIso()),
    setUnreadCount: (unreadCount) => change(unreadCount),
    async loadFromStorage() {
      try {
        const stored = await readUnread(KEY, 'lastSeenAt');
        // With nothing stored, the state stays as it is.
        if (stored) set({ unreadCount: stored.count, lastSeenAt: stored.time });
      } catch (error) {
        console.error('[NotificationStore] Failed to load from storage:', error);
      }
    },
  };
});
