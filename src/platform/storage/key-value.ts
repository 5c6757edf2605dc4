/**
 * The device's ordinary key-value store: preferences, caches and persisted state. Nothing secret belongs here.
 * In a browser it is local storage; outside a page (tests, scripts) it lives in memory.
 */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  getAllKeys(): Promise<string[]>;
  multiRemove(keys: readonly string[]): Promise<void>;
}

const memory = new Map<string, string>();

const storage = (): Storage | null => (typeof localStorage === 'undefined' ? null : localStorage);

export const keyValueStore: KeyValueStore = {
  async getItem(key) {
    const page = storage();
    return page ? page.getItem(key) : (memory.get(key) ?? null);
  },
  async setItem(key, value) {
    const page = storage();
    if (page) page.setItem(key, value);
    else memory.set(key, value);
  },
  async removeItem(key) {
    const page = storage();
    if (page) page.removeItem(key);
    else memory.delete(key);
  },
  async getAllKeys() {
    const page = storage();
    return page ? Object.keys(page) : [...memory.keys()];
  },
  async multiRemove(keys) {
    for (const key of keys) await keyValueStore.removeItem(key);
  },
};
