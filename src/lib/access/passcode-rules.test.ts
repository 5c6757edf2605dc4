/*
 * Covers the rules for a new passcode, the cleaning of typed input and the list of easy ones.
 */
import { expect, it } from 'vitest';
import {
  digitsOnlyPasscode,
  isEasyPasscode,
  newPasscodeError,
  REPEATED_DIGIT_PASSCODE_MESSAGE,
} from './passcode-rules';

// Six Arabic-Indic digits are refused because \d matches only 0 to 9, and a number is refused
// because the rule wants a string.
it.each([
  ['12345', 'Passcode must be 6 digits.'],
  ['1234567', 'Passcode must be 6 digits.'],
  ['١٢٣٤٥٦', 'Passcode must be 6 digits.'],
  [481_920, 'Passcode must be 6 digits.'],
  ['777777', REPEATED_DIGIT_PASSCODE_MESSAGE],
  ['777778', null],
])('a new passcode %j: %s', (passcode, error) => expect(newPasscodeError(passcode)).toBe(error));

it('keeps the first six digits of what is typed', () => {
  expect(digitsOnlyPasscode('12-34 5a678')).toBe('123456');
  expect(digitsOnlyPasscode(undefined)).toBe('');
});

it('knows the passcodes that everybody tries', () => {
  expect(['123456', '481920', 123_456].map(isEasyPasscode)).toEqual([true, false, false]);
});
