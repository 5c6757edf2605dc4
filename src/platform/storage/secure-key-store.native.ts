/*
 * Keeps each key in `expo-secure-store` under its own name, without the prefix that the browser's
 * variant puts before it.
 */
import * as SecureStore from 'expo-secure-store';
import type { SecureKeyStore } from './secure-key-store';

export type { SecureKeyStore } from './secure-key-store';

export const secureKeyStore: SecureKeyStore = {
  getItem: (key) => SecureStore.getItemAsync(key),
  setItem: (key, value) => SecureStore.setItemAsync(key, value),
  removeItem: (key) => SecureStore.deleteItemAsync(key),
};
