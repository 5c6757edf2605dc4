export type { KeyPressListener } from './key-presses';

/** A device's keyboard types into fields alone. */
export function watchKeyPresses(): () => void {
  return () => {};
}

export const watchAllKeys = watchKeyPresses;
