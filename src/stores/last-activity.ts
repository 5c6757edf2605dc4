import { keyValueStore } from '@/platform/storage/key-value';

/** Selling and signing in count as activity; looking at screens doesn't. */
const LAST_ACTIVITY_KEY = 'session:last_activity_v1';

/** A till rings up many products a minute, and a minute lost changes nothing. */
const WRITE_INTERVAL_MS = 60_000;

let lastActivityMs: number | null = null;
let lastWriteMs = 0;

/**
 * When the signed-in user last did something that counts, or null when that isn't known. The stored time counts too:
 * it outlives a restart, and another tab may be selling while this one lies idle.
 */
export async function readLastActivityMs(): Promise<number | null> {
  try {
    const stored = Date.parse((await keyValueStore.getItem(LAST_ACTIVITY_KEY)) ?? '');
    if (!Number.isNaN(stored)) return Math.max(stored, lastActivityMs ?? stored);
  } catch (error) {
    console.warn('[SessionPolicy] Failed to read last activity', error);
  }
  return lastActivityMs;
}

/** Don't wait for it. It never fails, and a sale doesn't depend on it. */
export async function recordMeaningfulActivity(now = Date.now()): Promise<void> {
  lastActivityMs = now;
  if (Math.abs(now - lastWriteMs) < WRITE_INTERVAL_MS) return;
  lastWriteMs = now;
  try {
    await keyValueStore.setItem(LAST_ACTIVITY_KEY, new Date(now).toISOString());
  } catch (error) {
    console.warn('[SessionPolicy] Failed to persist last activity', error);
  }
}

/** The session is over: the next one starts counting anew. */
export async function clearSessionPolicyActivity(): Promise<void> {
  lastActivityMs = null;
  lastWriteMs = 0;
  try {
    await keyValueStore.removeItem(LAST_ACTIVITY_KEY);
  } catch (error) {
    console.warn('[SessionPolicy] Failed to forget last activity', error);
  }
}
