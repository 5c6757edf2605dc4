import type { LocalDb, ReadDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { normalizePhoneDigits, phonesMatch } from '@/lib/countries/phone';

/**
 * The number somebody last signed in with. It stands apart from `users.phone`, which the server's answers overwrite,
 * so that a person finds the way in again with the number they know.
 */
const KEY_PREFIX = 'offline_login_phone:';

export const offlineLoginPhoneKey = (userId: string): string => KEY_PREFIX + userId;

export function readOfflineLoginPhone(db: LocalDb, userId: string): Promise<string | null> {
  return readAppState(db, offlineLoginPhoneKey(userId));
}

export async function persistOfflineLoginPhone(
  db: LocalDb,
  userId: string,
  phone: string | null | undefined,
): Promise<void> {
  const digits = normalizePhoneDigits(phone);
  if (userId && digits) await writeAppState(db, offlineLoginPhoneKey(userId), digits);
}

/** All saved numbers by user id, in the order in which they were read. */
export async function loadOfflineLoginPhonesByUserId(db: ReadDb): Promise<Map<string, string>> {
  const phones = new Map<string, string>();
  try {
    const rows = await db.getAllAsync<{ key: string; value: string | null }>(
      'SELECT key, value FROM app_state WHERE substr(key, 1, ?) = ?',
      [KEY_PREFIX.length, KEY_PREFIX],
    );
    for (const { key, value } of rows) if (value) phones.set(key.slice(KEY_PREFIX.length), value);
  } catch (error) {
    console.warn('[offlinePasscode] Failed to load offline login phones', error);
  }
  return phones;
}

export async function resolveOfflineUserIdByPhone(db: LocalDb, phone: string): Promise<string | null> {
  const digits = normalizePhoneDigits(phone);
  if (!digits) return null;
  for (const [userId, saved] of await loadOfflineLoginPhonesByUserId(db)) if (phonesMatch(saved, digits)) return userId;
  return null;
}

/** Puts the number somebody signs in with back into their row, after an answer of the server replaced it. */
export async function reinforceOfflineLoginPhone(userId: string, db?: LocalDb): Promise<void> {
  if (!userId) return;
  try {
    await writing(db, async (handle) => writePhone(handle, userId, await readOfflineLoginPhone(handle, userId)));
  } catch (error) {
    console.warn('[passcodeService] Failed to reinforce offline login phone', error);
  }
}

export async function reinforceAllOfflineLoginPhones(db?: LocalDb): Promise<void> {
  try {
    await writing(db, async (handle) => {
      for (const [userId, phone] of await loadOfflineLoginPhonesByUserId(handle))
        await writePhone(handle, userId, phone);
    });
  } catch (error) {
    console.warn('[passcodeService] Failed to reinforce offline login phones', error);
  }
}

const writing = (db: LocalDb | undefined, work: (db: LocalDb) => Promise<void>) =>
  db ? work(db) : withDbTransaction(work, 'offlineLoginPhone');

async function writePhone(db: LocalDb, userId: string, phone: string | null): Promise<void> {
  if (phone) await db.runAsync('UPDATE users SET phone = ? WHERE id = ?', [phone, userId]);
}
