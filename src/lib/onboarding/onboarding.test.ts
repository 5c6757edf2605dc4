/*
 * Pins down the sign-up rules with tables of inputs and expected answers: which step follows which
 * intent, which numbers look like demo ones, which first names pass, and what is generated for an
 * account.
 */
import { expect, it } from 'vitest';
import { firstNameError, generatePassword, generateUsername, looksLikeDemoNumber } from './account-rules';
import { getNextStep } from './steps';

it.each([
  ['account-complete', 'later', 'merchant-home'],
  ['account-complete', 'join-existing', 'merchant-home'],
  ['account-complete', 'create-now', 'store-category'],
  ['account-complete', undefined, 'store-category'],
  ['country', 'defer', 'phone'],
  ['merchant-home', undefined, undefined],
] as const)('after %s with the intent %s comes %s', (id, storeIntent, next) => {
  // merchant-home has no next step, so in the last row both sides are undefined.
  expect(getNextStep(id, { storeIntent })?.id).toBe(next);
});

it.each([
  ['24 077 7700', false],
  ['24 770 7777', true],
  ['77777', false],
  ['111 222', false],
])('%s looks like a demo number: %s', (number, looksLikeOne) => {
  expect(looksLikeDemoNumber(number)).toBe(looksLikeOne);
});

it.each([
  ['A', false],
  ['Ama2', false],
  ["Nana-Yaw O'Neil", true],
  ['N’Goran', true],
  ['Aïcha', true],
  ['Andre\u0301', true],
  ['Юлия', true],
  ['André2', false],
])('the first name %s will do: %s', (name, willDo) => {
  expect(firstNameError(name) === null).toBe(willDo);
});

it('generates what an account needs without asking', () => {
  // The letters are cut to twelve and followed by the last three digits of the phone number.
  expect(generateUsername('Ab Cd-Efghijklmn', '+233 24 123 4567')).toBe('abcdefghijkl567');
  expect(generateUsername('François', '+225 07 08 12 32 11')).toBe('francois211');
  expect(generateUsername('Юлия', '+225 07 08 12 32 11')).toBe('user211');
  // The pattern has no l, I, O, 0 or 1, which are easily misread.
  expect(generatePassword()).toMatch(/^[a-km-zA-HJ-NP-Z2-9]{24}$/);
});
