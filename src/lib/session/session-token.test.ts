/*
 * Builds tokens by hand and checks what is read from their claims: expiry with its margin, issue
 * time, user and outlet. Only the middle part is decoded, so plain words can serve as head and
 * signature.
 */
import { expect, it, vi } from 'vitest';
import {
  getSessionTokenExpiryMs,
  getSessionTokenIssuedAtMs,
  getSessionTokenStoreId,
  getSessionTokenUserId,
  isSessionTokenExpired,
} from './session-token';

const token = (claims: unknown) => `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
const inSeconds = (seconds: number) => Date.now() / 1000 + seconds;

// The margin is 60 s, so 61 s left is still usable and 30 s is not. Whatever yields no positive
// expiry, from a missing token to time 0, counts as expired.
it.each([
  ['61 s left', token({ exp: inSeconds(61) }), false],
  ['30 s left', token({ exp: inSeconds(30) }), true],
  ['a time written as text', token({ exp: String(inSeconds(3600)) }), false],
  ['no time', token({}), true],
  ['time 0', token({ exp: 0 }), true],
  ['no token', null, true],
  ['one part only', 'abc', true],
  ['a list for a payload', token([1]), true],
  ['unreadable text', 'a.%%%.b', true],
])('a token with %s is expired: %s', (_name, value, expected) => {
  // A payload that fails to decode is reported by console.warn, which would clutter the test
  // output.
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(isSessionTokenExpired(value)).toBe(expected);
});

it('reads whose token it is and for which outlet', () => {
  // A blank claim counts as missing, so the next one is tried: sub, then user_id, then id.
  expect(getSessionTokenUserId(token({ sub: ' ', user_id: ' Kofi Ñ ', id: 'x' }))).toBe('Kofi Ñ');
  expect(getSessionTokenStoreId(token({ ctx: { store_id: 's-1' }, store_id: 's-2' }))).toBe('s-1');
  expect(getSessionTokenStoreId(token({ ctx: { store_id: ' ' }, store_id: 's-2' }))).toBe('s-2');
  expect(getSessionTokenExpiryMs(token({ exp: 5 }))).toBe(5000);
  expect(getSessionTokenIssuedAtMs(token({ iat: 0 }))).toBeNull();
});
