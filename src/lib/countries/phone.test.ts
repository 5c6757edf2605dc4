/*
 * Pins down how phone text becomes a country, a dial code and national digits, and how those
 * become one international number again. The first tables cover the default country, joining,
 * parsing and display, then come the matching of two numbers and typing into an input. The default
 * country is read from the device's languages at each call, so the tests replace that global and
 * put it back afterwards.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { COUNTRY_DIAL_CODES } from './country-dial-codes';
import {
  formatPhoneForDisplay,
  getDefaultPhoneValue,
  normalizeToE164,
  type PhoneValue,
  parseE164,
  phonesMatch,
  phoneValueFromTypedText,
  toE164,
  updatePhoneValue,
} from './phone';

const GHANA: PhoneValue = { countryCode: 'GH', dialCode: '+233', nationalNumber: '' };

// Without this, tests that fall back to the default country would depend on the machine's
// language.
beforeEach(() => vi.stubGlobal('navigator', { languages: ['en-GH'] }));
afterEach(() => vi.unstubAllGlobals());

// The first home region wins: US is passed over for CI, and a plain "en" has no region at all.
it.each([
  [['en-NG', 'en-GH'], 'NG'],
  [['en-US', 'fr-CI'], 'CI'],
  [['fr-FR', 'en'], 'GH'],
  [[], 'GH'],
])('with the languages %j the country is %s', (languages, country) => {
  vi.stubGlobal('navigator', { languages });
  expect(getDefaultPhoneValue().countryCode).toBe(country);
});

// National zeros go, except where the country keeps them (+225, +39) or nothing else would remain,
// as with "000". Without a country code the dial code finds the country; +999 finds none and loses
// its zero.
it.each([
  ['+233', '024 123-4567', undefined, '+233241234567'],
  ['233', '0', 'GH', '+2330'],
  ['+233', '000', 'GH', '+233000'],
  ['+225', '0712345678', 'CI', '+2250712345678'],
  ['+39', '0612345', undefined, '+390612345'],
  ['+999', '0123', undefined, '+999123'],
])('%s and %s make an international number', (dial, national, country, expected) => {
  expect(normalizeToE164(dial, national, country)).toBe(expected);
});

it('gives a stored number of every country back as it was', () => {
  // The national part begins with 2, so no leading zero is dropped on the way back. Filtering
  // makes a failure list the numbers that changed.
  const changed = COUNTRY_DIAL_CODES.map(({ dialCode }) => `${dialCode}241234567`).filter(
    (number) => toE164(parseE164(number)) !== number,
  );
  expect(changed).toEqual([]);
  expect(parseE164('0241234567')).toEqual({ ...GHANA, nationalNumber: '0241234567' });
  expect(parseE164('233241234567')).toEqual({ ...GHANA, nationalNumber: '241234567' });
  expect(parseE164(' ')).toEqual(GHANA);
});

it.each([
  ['', '+233'],
  ['241234567', '+233 241 234 567'],
  ['0241234567', '+233 024 123 456 7'],
])('shows %s in groups', (nationalNumber, text) => {
  expect(formatPhoneForDisplay({ ...GHANA, nationalNumber })).toBe(text);
});

// A number without its code must leave exactly a dial code in front: 90123456 leaves 228 of
// 22890123456, but 12345678 leaves 9 of 912345678, and 9 is no dial code.
it.each([
  ['0241234567', '+233 24 123 4567', true],
  ['0241234567', '0241234568', false],
  ['12345678', '12345678', true],
  ['12345678', '912345678', false],
  ['90 12 34 56', '+228 90123456', true],
  ['90123456', '22890123456', true],
  ['0803 123 4567', '+234 703 123 4567', false],
  ['07 08 99 88 77', '+225708998877', true],
  ['233 0244 123 456', '+233244123456', true],
  ['0241234567', '+233233241234567', true],
  ['0233 24 123 4567', '+233241234567', true],
  ['0241234567', '+241234567', false],
  ['', '', false],
])('%s and %s are one person’s number: %s', (a, b, expected) => expect(phonesMatch(a, b)).toBe(expected));

describe('typing a number', () => {
  const TOGO: PhoneValue = { countryCode: 'TG', dialCode: '+228', nationalNumber: '' };
  const CANADA: PhoneValue = { countryCode: 'CA', dialCode: '+1', nationalNumber: '' };
  // Without a plus sign the code comes off only if enough digits follow: 9 for Ghana, 8 for Togo.
  // "2332412" leaves 4 and stays whole.
  it.each<[string, PhoneValue, string, string, string]>([
    ['a national number', GHANA, ' 024 123 4567 ', 'GH', '0241234567'],
    ['another country', GHANA, '00234 803 123 4567', 'NG', '8031234567'],
    ['a longer dial code', GHANA, '+1 242 555 1234', 'BS', '5551234'],
    ['a shared dial code', CANADA, '+1 416 555 1234', 'CA', '4165551234'],
    ['no country’s code', GHANA, '+999 123', 'GH', '999123'],
    ['the code without its plus sign', GHANA, '233241234567', 'GH', '241234567'],
    ['the code of a country with short numbers', TOGO, '22890123456', 'TG', '90123456'],
    ['a number that only begins like the code', GHANA, '2332412', 'GH', '2332412'],
  ])('takes %s', (_name, current, typed, countryCode, nationalNumber) => {
    expect(phoneValueFromTypedText(current, typed)).toMatchObject({ countryCode, nationalNumber });
  });

  // An empty dial code replaces the country as well, so Canada gives way to the default and the
  // two can't disagree.
  it('never leaves a value without its country', () => {
    expect(updatePhoneValue({ ...CANADA, dialCode: '' }, { nationalNumber: '5' })).toEqual({
      ...GHANA,
      nationalNumber: '5',
    });
  });
});
