import { keyValueStore } from './key-value';

/** The platform's store for tokens and device identity. Keys may hold letters, digits, ".", "-" and "_". */
export interface SecureKeyStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
}

/** Browsers have no key store; other tabs watch these names to notice a sign-in or sign-out. */
const BROWSER_SECURE_PREFIX = 'qivo_secure_';

export const secureKeyStore: SecureKeyStore = {
  getItem: (key) => keyValueStore.getItem(BROWSER_SECURE_PREFIX + key),
  setItem: (key, value) => keyValueStore.setItem(BROWSER_SECURE_PREFIX + key, value),
  removeItem: (key) => keyValueStore.removeItem(BROWSER_SECURE_PREFIX + key),
};
