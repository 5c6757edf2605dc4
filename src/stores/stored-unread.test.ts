/*
 * Checks how the message store's unread count is written to and read back from the key-value
 * storage.
 */
import { expect, test, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { useMessageStore } from './message-store';

test('the unread count outlives a restart, never falls below zero, and survives a spoiled copy', async () => {
  const { decrementUnread, incrementUnread, loadFromStorage } = useMessageStore.getState();
  decrementUnread();
  incrementUnread();
  // Clears the count in memory only, so the 1 must come from storage. Without the floor, -1 + 1
  // would have stored 0.
  useMessageStore.setState({ unreadCount: 0 });
  await loadFromStorage();
  expect(useMessageStore.getState()).toMatchObject({ unreadCount: 1, lastCheckedAt: null });

  vi.spyOn(console, 'error').mockReturnValue();
  await keyValueStore.setItem('@pos/message-store', '{');
  await loadFromStorage();
  expect(useMessageStore.getState().unreadCount).toBe(1);
});
