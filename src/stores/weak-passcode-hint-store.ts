import { create } from 'zustand';
import { isEasyPasscode, isRepeatedDigitPasscode } from '@/lib/access/passcode-rules';

export const useWeakPasscodeHintStore = create<{ visible: boolean }>()(() => ({ visible: false }));

/** Held in memory only while the hint shows, so that the person can change the passcode without typing it again. */
let weakPasscode: string | null = null;

/** Looks at the passcode of a successful sign-in. One repeated digit is no matter of a hint: it must be changed. */
export function noteSignInPasscode(passcode: string): void {
  const isWeak = isEasyPasscode(passcode) && !isRepeatedDigitPasscode(passcode);
  weakPasscode = isWeak ? passcode : null;
  useWeakPasscodeHintStore.setState({ visible: isWeak });
}

export function getWeakSignInPasscode(): string | null {
  return weakPasscode;
}

export function clearWeakPasscodeHint(): void {
  weakPasscode = null;
  useWeakPasscodeHintStore.setState({ visible: false });
}
