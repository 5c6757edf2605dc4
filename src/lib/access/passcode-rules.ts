export const PASSCODE_LENGTH = 6;

export const REPEATED_DIGIT_PASSCODE_MESSAGE =
  'Passcode cannot be the same digit six times (like 000000). Use at least two different digits.';
export const WEAK_PASSCODE_HINT = 'Weak passcode detected. Consider changing.';
export const NEW_PASSCODE_RULE = '6 digits. You can’t use the same digit 6 times (like 000000).';

/** The first guesses of anybody who wants in: runs, pairs, keypad patterns, years. */
const EASY_PASSCODES = new Set([
  ...['012345', '123456', '234567', '345678', '456789', '567890'],
  ...['987654', '876543', '765432', '654321', '543210', '098765'],
  ...['121212', '131313', '101010', '202020', '112233', '332211', '123123', '321321', '123321', '111222', '112211'],
  ...['147258', '258369', '159753', '147852', '159357', '789456', '000001', '100000', '123654', '696969'],
  ...['200000', '202024', '202025', '202026'],
]);

/** What a passcode field keeps of a keystroke or a paste. */
export function digitsOnlyPasscode(input: unknown): string {
  return String(input ?? '')
    .replace(/\D/g, '')
    .slice(0, PASSCODE_LENGTH);
}

export function isRepeatedDigitPasscode(value: unknown): boolean {
  return typeof value === 'string' && /^(\d)\1{5}$/.test(value);
}

export function isEasyPasscode(value: unknown): boolean {
  return typeof value === 'string' && EASY_PASSCODES.has(value);
}

/** Why a new passcode is refused, or null when it may be used. */
export function newPasscodeError(value: unknown): string | null {
  if (typeof value !== 'string' || !/^\d{6}$/.test(value)) return 'Passcode must be 6 digits.';
  return isRepeatedDigitPasscode(value) ? REPEATED_DIGIT_PASSCODE_MESSAGE : null;
}
