import { logChange, restoreLostChanges } from './change-log';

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

let restored = false;
let restoring: Promise<void> | undefined;

/** Waits only at a start: a page that goes has no time for more than the write itself. */
async function onceRestored(page: Storage): Promise<void> {
  restoring ??= restoreLostChanges(page).then(() => {
    restored = true;
  });
  await restoring;
}

export const keyValueStore: KeyValueStore = {
  async getItem(key) {
    const page = storage();
    if (page && !restored) await onceRestored(page);
    return page ? page.getItem(key) : (memory.get(key) ?? null);
  },
  async setItem(key, value) {
    const page = storage();
    if (!page) return void memory.set(key, value);
    if (!restored) await onceRestored(page);
    page.setItem(key, value);
    logChange(page, key, value);
  },
  async removeItem(key) {
    const page = storage();
    if (!page) return void memory.delete(key);
    if (!restored) await onceRestored(page);
    if (page.getItem(key) === null) return;
    page.removeItem(key);
    logChange(page, key, null);
  },
  async getAllKeys() {
    const page = storage();
    if (page && !restored) await onceRestored(page);
    return page ? Object.keys(page) : [...memory.keys()];
  },
  async multiRemove(keys) {
    for (const key of keys) await keyValueStore.removeItem(key);
  },
};

// The first look begins while the page still loads, so that its start doesn't wait for it.
keyValueStore.getItem('').catch(() => {});
