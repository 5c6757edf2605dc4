import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { getQvStaffToken } from '@/lib/session/staff-embed';
import { secureKeyStore } from '@/platform/storage/secure-key-store';

export const STORAGE_KEYS = {
  AUTH_TOKEN: 'auth_token',
  REFRESH_TOKEN: 'refresh_token',
  AUTH_SESSION_ID: 'auth_session_id',
  USER_ID: 'user_id',
  USERNAME: 'username',
  DEVICE_ID: 'device_id',
  DEVICE_FINGERPRINT: 'device_fingerprint',
  DEVICE_LABEL: 'device_label',
  /** The open outlet while nobody's user id is stored; moved to the user's own key when read or written for a user. */
  CURRENT_STORE_ID: 'current_store_id',
  CURRENT_STORE_IDS_PREFIX: 'current_store_ids_',
  DEVICE_AUTH_CODE: 'device_auth_code',
  /** The stored session opens only once its person has changed their passcode. */
  PASSCODE_CHANGE_DUE: 'passcode_change_due',
} as const;

export const USER_CURRENT_STORE_ID_PREFIX = 'current_store_id__';

/** What sign-out removes. The device keeps its identity, and each user the outlets they had here. */
const SESSION_KEYS = [
  STORAGE_KEYS.AUTH_TOKEN,
  STORAGE_KEYS.REFRESH_TOKEN,
  STORAGE_KEYS.AUTH_SESSION_ID,
  STORAGE_KEYS.USER_ID,
  STORAGE_KEYS.USERNAME,
  STORAGE_KEYS.CURRENT_STORE_ID,
  STORAGE_KEYS.DEVICE_AUTH_CODE,
  STORAGE_KEYS.PASSCODE_CHANGE_DUE,
];

export function getUserCurrentStoreIdKey(userId: string): string {
  return USER_CURRENT_STORE_ID_PREFIX + userId;
}

export function isStoreInUserCache(storeId: string, storeIds: readonly string[]): boolean {
  return storeIds.includes(storeId);
}

/** Callers part their keys with ":", which the platform's key store doesn't allow. */
const storedKey = (key: string) => key.replaceAll(':', '__');

/** The one door to the platform's secure key store. Nothing is cached: every read goes to the store. */
export class SecureStorage {
  private readonly inTurn = createKeyedQueue();

  async setItem(key: string, value: string): Promise<void> {
    try {
      await secureKeyStore.setItem(storedKey(key), value);
    } catch (error) {
      console.error(`Failed to save ${key}:`, error);
      throw error;
    }
  }

  async getItem(key: string): Promise<string | null> {
    try {
      return await this.readItem(key);
    } catch {
      return null;
    }
  }

  /**
   * Like `getItem`, but a failed read fails. For values that are written anew when they are missing: a key store that
   * is locked for a moment must not cost the device its identity.
   */
  async readItem(key: string): Promise<string | null> {
    try {
      return await secureKeyStore.getItem(storedKey(key));
    } catch (error) {
      console.error(`Failed to get ${key}:`, error);
      throw error;
    }
  }

  async removeItem(key: string): Promise<void> {
    try {
      await secureKeyStore.removeItem(storedKey(key));
    } catch (error) {
      console.error(`Failed to remove ${key}:`, error);
      throw error;
    }
  }

  set(key: string, value: string): Promise<void> {
    return this.setItem(key, value);
  }

  get(key: string): Promise<string | null> {
    return this.getItem(key);
  }

  remove(key: string): Promise<void> {
    return this.removeItem(key);
  }

  /** Signs the stored session out. One removal that fails doesn't stop the others, but the caller hears of it. */
  async clear(): Promise<void> {
    const removals = await Promise.allSettled(SESSION_KEYS.map((key) => this.removeItem(key)));
    const failed = removals.find((removal) => removal.status === 'rejected');
    if (failed) throw failed.reason;
  }

  /** A staff-console session goes before the stored one. */
  async getAuthToken(): Promise<string | null> {
    return getQvStaffToken() ?? (await this.getItem(STORAGE_KEYS.AUTH_TOKEN));
  }

  setAuthToken(token: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.AUTH_TOKEN, token);
  }

  clearAuthToken(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.AUTH_TOKEN);
  }

  getRefreshToken(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.REFRESH_TOKEN);
  }

  setRefreshToken(token: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.REFRESH_TOKEN, token);
  }

  clearRefreshToken(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.REFRESH_TOKEN);
  }

  getAuthSessionId(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.AUTH_SESSION_ID);
  }

  setAuthSessionId(id: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.AUTH_SESSION_ID, id);
  }

  clearAuthSessionId(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.AUTH_SESSION_ID);
  }

  getUserId(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.USER_ID);
  }

  setUserId(id: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.USER_ID, id);
  }

  clearUserId(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.USER_ID);
  }

  getUsername(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.USERNAME);
  }

  setUsername(name: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.USERNAME, name);
  }

  clearUsername(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.USERNAME);
  }

  getDeviceId(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.DEVICE_ID);
  }

  setDeviceId(id: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.DEVICE_ID, id);
  }

  getDeviceFingerprint(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.DEVICE_FINGERPRINT);
  }

  setDeviceFingerprint(fingerprint: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.DEVICE_FINGERPRINT, fingerprint);
  }

  getDeviceLabel(): Promise<string | null> {
    return this.getItem(STORAGE_KEYS.DEVICE_LABEL);
  }

  setDeviceLabel(label: string): Promise<void> {
    return this.setItem(STORAGE_KEYS.DEVICE_LABEL, label);
  }

  /** The outlet the user last opened. The legacy outlet is adopted only when it is one of this user's own. */
  async getCurrentStoreIdForUser(userId: string | null | undefined): Promise<string | null> {
    if (!userId) return null;
    const own = await this.getItem(getUserCurrentStoreIdKey(userId));
    if (own) return own;

    const legacy = await this.getItem(STORAGE_KEYS.CURRENT_STORE_ID);
    if (!legacy) return null;
    const isOwn = isStoreInUserCache(legacy, await this.getStoreIdsForUser(userId));
    const settled = isOwn ? this.setCurrentStoreIdForUser(userId, legacy) : this.clearLegacyGlobalStoreId();
    // What the key store doesn't take in now is settled at the next reading.
    await settled.catch(() => undefined);
    return isOwn ? legacy : null;
  }

  async setCurrentStoreIdForUser(userId: string | null | undefined, storeId: string | null | undefined): Promise<void> {
    if (!userId || !storeId) return;
    await this.setItem(getUserCurrentStoreIdKey(userId), storeId);
    await this.clearLegacyGlobalStoreId();
  }

  async clearCurrentStoreIdForUser(userId: string | null | undefined): Promise<void> {
    if (userId) await this.removeItem(getUserCurrentStoreIdKey(userId));
  }

  clearLegacyGlobalStoreId(): Promise<void> {
    return this.removeItem(STORAGE_KEYS.CURRENT_STORE_ID);
  }

  async getCurrentStoreId(): Promise<string | null> {
    const userId = await this.getUserId();
    return userId ? this.getCurrentStoreIdForUser(userId) : this.getItem(STORAGE_KEYS.CURRENT_STORE_ID);
  }

  async setCurrentStoreId(storeId: string): Promise<void> {
    const userId = await this.getUserId();
    if (userId) await this.setCurrentStoreIdForUser(userId, storeId);
    else await this.setItem(STORAGE_KEYS.CURRENT_STORE_ID, storeId);
  }

  async clearCurrentStoreId(): Promise<void> {
    await this.clearLegacyGlobalStoreId();
    await this.clearCurrentStoreIdForUser(await this.getUserId());
  }

  getStoreIdsKey(userId: string): string {
    return STORAGE_KEYS.CURRENT_STORE_IDS_PREFIX + userId;
  }

  /** The outlets cached on this device for the user, in the order they were added. */
  async getStoreIdsForUser(userId: string | null | undefined): Promise<string[]> {
    if (!userId) return [];
    return parseStoreIds(await this.getItem(this.getStoreIdsKey(userId)), userId);
  }

  async addStoreIdForUser(userId: string | null | undefined, storeId: string | null | undefined): Promise<void> {
    if (!userId || !storeId) return;
    await this.updateStoreIds(userId, (ids) => (ids.includes(storeId) ? ids : [...ids, storeId]));
  }

  async removeStoreIdForUser(userId: string | null | undefined, storeId: string | null | undefined): Promise<void> {
    if (!userId) return;
    await this.updateStoreIds(userId, (ids) => ids.filter((id) => id !== storeId));
  }

  async clearStoreIdsForUser(userId: string | null | undefined): Promise<void> {
    if (!userId) return;
    const key = this.getStoreIdsKey(userId);
    await this.inTurn(key, () => this.removeItem(key));
  }

  /** One update of a list at a time, or the later write would drop what the earlier one added. */
  private updateStoreIds(userId: string, change: (ids: string[]) => string[]): Promise<void> {
    const key = this.getStoreIdsKey(userId);
    return this.inTurn(key, async () => {
      const ids = parseStoreIds(await this.readItem(key), userId);
      const next = change(ids);
      if (next === ids) return;
      if (next.length > 0) await this.setItem(key, JSON.stringify(next));
      else await this.removeItem(key);
    });
  }
}

function parseStoreIds(stored: string | null, userId: string): string[] {
  if (!stored) return [];
  try {
    const list: unknown = JSON.parse(stored);
    return Array.isArray(list) ? list.filter((id): id is string => typeof id === 'string') : [];
  } catch (error) {
    console.warn('[secureStorage] Failed to parse cached store IDs', userId, error);
    return [];
  }
}

export const secureStorage = new SecureStorage();
