import { Vibration } from 'react-native';

const CLICK_MS = { digit: 8, delete: 12 } as const;

/** A short tick under the finger. Devices that can't vibrate stay still. */
export function playPasscodeKeyClick(kind: keyof typeof CLICK_MS = 'digit'): void {
  try {
    Vibration.vibrate(CLICK_MS[kind]);
  } catch {
    // The key counts without it.
  }
}
