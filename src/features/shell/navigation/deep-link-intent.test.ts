// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import {
  captureInitialDeepLink,
  clearDeepLinkIntent,
  DEEP_LINK_INTENT_TTL_MS,
  deepLinkArrivedAt,
  isRestorableDeepLink,
  markDeepLinkArrived,
  peekDeepLinkIntent,
  recordDeepLinkRestore,
  resolveDeepLinkRestore,
} from './deep-link-intent';

// The intent lies in sessionStorage, which the tests of this file share.
beforeEach(clearDeepLinkIntent);

/**
 * Changes the address without loading a page. The time is passed in, so the tests need no fake
 * clock.
 */
const openPageAt = (path: string, at: number) => {
  history.replaceState(null, '', path);
  return captureInitialDeepLink(at);
};

// Groups in brackets, queries and trailing slashes are dropped before the comparison:
// "/(tabs)/store?x=1" becomes "/store", a landing. "/merchant" counts only as a whole path, so the
// devices page below it is kept. Two leading slashes would name another host.
it.each([
  ['/timeline/123', true],
  ['/merchant/devices', true],
  ['/merchant/', false],
  ['/(tabs)/store?x=1', false],
  ['/auth/login', false],
  ['//elsewhere.example/till', false],
  ['timeline', false],
])('keeps a page opened at %s: %s', (path, isKept) => {
  expect(isRestorableDeepLink(path)).toBe(isKept);
});

it('remembers where the page was opened, for a quarter of an hour and two returns', () => {
  expect(openPageAt('/timeline/123?tab=items#top', 0)).toBe('/timeline/123?tab=items');
  // A landing or a step of signing in is refused without touching what was kept before.
  expect(openPageAt('/home', 1)).toBeNull();
  expect(openPageAt('/device-auth?storeId=1', 1)).toBeNull();
  // Opened at 0 and read at exactly the limit, it still counts; one millisecond later, as below,
  // it is gone.
  expect(peekDeepLinkIntent(DEEP_LINK_INTENT_TTL_MS)).toBe('/timeline/123?tab=items');

  markDeepLinkArrived(5);
  markDeepLinkArrived(9);
  // The first arrival stands, and the second mark changes nothing.
  expect(deepLinkArrivedAt(9)).toBe(5);
  // The third try exceeds the two allowed and clears the intent as well.
  expect([1, 2, 3].map(() => recordDeepLinkRestore(10))).toEqual([true, true, false]);
  expect(peekDeepLinkIntent(10)).toBeNull();

  openPageAt('/orders', 0);
  expect(peekDeepLinkIntent(DEEP_LINK_INTENT_TTL_MS + 1)).toBeNull();
  // Reading an expired intent also removes it from storage.
  expect(sessionStorage).toHaveLength(0);
});

it.each([
  ['while signing in', { inAuthFlow: true }, null],
  ['at a landing', {}, { action: 'go', href: '/orders?id=1' }],
  ['there for the first time', { pathname: '/orders/' }, { action: 'arrived' }],
  ['there again', { pathname: '/orders', arrivedAt: 1 }, null],
  ['elsewhere', { pathname: '/customers' }, { action: 'clear' }],
  ['taken away soon after the arrival', { arrivedAt: 2000 }, { action: 'go', href: '/orders?id=1' }],
  ['at a landing long after the arrival', { arrivedAt: 1999 }, { action: 'clear' }],
])('answers for somebody who is %s', (_where, change, answer) => {
  // With the clock at 10,000, an arrival at 2000 is 8000 ms old, just within the settling time, so
  // the person is brought back. One at 1999 is 8001 ms old, and the intent is cleared.
  const at = { intent: '/orders?id=1', pathname: '/(tabs)/home', inAuthFlow: false, arrivedAt: null, nowMs: 10_000 };
  expect(resolveDeepLinkRestore({ ...at, ...change })).toEqual(answer);
});
