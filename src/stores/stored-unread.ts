import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';

export const writeUnread = (key: string, value: { unreadCount: number; [timeKey: string]: unknown }): Promise<void> =>
  keyValueStore.setItem(key, JSON.stringify(value));

/** An unread count as the device keeps it, with the time under `timeKey`; null before the first one. */
export async function readUnread(key: string, timeKey: string): Promise<{ count: number; time: string | null } | null> {
  const text = await keyValueStore.getItem(key);
  const stored: unknown = text ? JSON.parse(text) : null;
  if (!isRecord(stored)) return null;
  const time = stored[timeKey];
  return { count: Number(stored.unreadCount) || 0, time: typeof time === 'string' ? time : null };
}
