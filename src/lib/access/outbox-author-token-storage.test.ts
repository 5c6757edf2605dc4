/*
 * Checks that a token is found only under its exact outlet and user: an empty token leaves the
 * earlier one in place, a newer one replaces it, and a different letter case or a missing user
 * finds nothing.
 */
import { expect, it } from 'vitest';
import { getOutboxAuthorToken, saveOutboxAuthorToken } from './outbox-author-token-storage';

it('keeps one token for each user and outlet, until a newer one comes', async () => {
  await saveOutboxAuthorToken('store-a', 'u1', 'first');
  await saveOutboxAuthorToken('store-a', 'u1', '');
  expect(await getOutboxAuthorToken('store-a', 'u1')).toBe('first');
  await saveOutboxAuthorToken('store-a', 'u1', 'second');
  expect(await getOutboxAuthorToken('store-a', 'u1')).toBe('second');
  for (const [storeId, userId] of [
    ['store-b', 'u1'],
    ['STORE-A', 'u1'],
    ['store-a', null],
  ] as const) {
    expect(await getOutboxAuthorToken(storeId, userId)).toBeNull();
  }
});
