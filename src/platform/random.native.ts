import { getRandomValues } from 'expo-crypto';

/** Cryptographically strong random bytes; the device's engine has no `crypto` object of its own. */
export function randomBytes(length: number): Uint8Array {
  return getRandomValues(new Uint8Array(length));
}
