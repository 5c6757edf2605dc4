import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';

// Between its registration and its passcode an account has nothing that could open a lock.

const KEY = 'sign-up:awaiting-passcode';
/** Later the account may have been finished elsewhere, and hold something worth locking. */
const PATIENCE_MS = 60 * 60_000;

export const noteAwaitingPasscode = (userId: string): Promise<void> =>
  keyValueStore.setItem(KEY, `${userId} ${Date.now()}`).catch(() => {});

export const forgetAwaitingPasscode = (): Promise<void> => keyValueStore.removeItem(KEY).catch(() => {});

export async function isAwaitingPasscode(userId: string | null): Promise<boolean> {
  const [awaiting, since] = (await keyValueStore.getItem(KEY).catch(() => null))?.split(' ') ?? [];
  if (awaiting !== userId || !(Math.abs(Date.now() - Number(since)) < PATIENCE_MS)) return false;
  // An invitation can bring the account into somebody's outlet before it has a passcode.
  return (await secureStorage.getStoreIdsForUser(awaiting)).length === 0;
}
