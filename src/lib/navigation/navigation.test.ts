/*
 * Checks where the navigation rules send a session: the redirect decision for a route, the
 * contextual home, the fallback for Back, and the screens where Back leaves the application. The
 * tables spread small changes over shared base sessions, so each row names only what differs.
 * Expected addresses come from the real landing helpers, which are not mocked.
 */
import { expect, it } from 'vitest';
import { pickBackFallback, resolveContextualHomeHref } from './back';
import { decideNavigation } from './check';
import { isAtRootDestination, pathsMatch } from './paths';

const SIGNED_OUT = { isAuthenticated: false, hasOpenOutlet: false, mustUpdate: false };
const NO_OUTLET = { isAuthenticated: true, hasOpenOutlet: false, mustUpdate: false, role: 'cashier' };
const AT_OUTLET = { ...NO_OUTLET, hasOpenOutlet: true };
const STAY = 'stay';

// Rule order matters in these rows. A blocked device at "auth/login" goes to the device wall
// before the open outlet's landing is considered, and on "device-auth" it stays, or the redirect
// would lead to itself.
it.each([
  [SIGNED_OUT, '(tabs)/home', 'sign-in'],
  [SIGNED_OUT, '', 'sign-in'],
  [SIGNED_OUT, 'auth/login', STAY],
  [SIGNED_OUT, '(auth)/country', STAY],
  [SIGNED_OUT, '(auth)/waiting-room', 'sign-in'],
  [{ ...SIGNED_OUT, mustUpdate: true }, '(tabs)/home', STAY],
  [NO_OUTLET, '(tabs)/home', '/(auth)/store-selection'],
  [{ ...NO_OUTLET, role: 'owner' }, '', '/merchant'],
  [NO_OUTLET, 'auth/welcome', STAY],
  [NO_OUTLET, 'auth/login', '/(auth)/store-selection'],
  [NO_OUTLET, '(auth)/waiting-room', STAY],
  [NO_OUTLET, 'merchant/devices', STAY],
  [{ ...NO_OUTLET, role: 'owner' }, 'store/field-stock', '/merchant'],
  [NO_OUTLET, 'store/team', STAY],
  [AT_OUTLET, '(tabs)/home', STAY],
  [AT_OUTLET, '', STAY],
  [AT_OUTLET, 'auth/login', 'outlet-landing'],
  [AT_OUTLET, 'auth/signup', '/(auth)/store-selection'],
  [{ ...AT_OUTLET, blockedStoreId: 'o 1' }, '(tabs)/store', '/(auth)/device-auth?storeId=o%201'],
  [{ ...AT_OUTLET, blockedStoreId: 'o1' }, 'auth/login', '/(auth)/device-auth?storeId=o1'],
  [{ ...AT_OUTLET, blockedStoreId: 'o1' }, '(auth)/device-auth', STAY],
])('leads %j at "%s" to %s', (session, route, destination) => {
  // Splitting an empty string would give one empty segment, while the root route has none.
  const decision = decideNavigation({ ...session, segments: route === '' ? [] : route.split('/') });
  // A replace is compared by its address, the other decisions by their type, so one column serves
  // both.
  expect(decision.type === 'replace' ? decision.href : decision.type).toBe(destination);
});

const home = {
  pathname: '/customers',
  workspaceMode: 'till' as const,
  isAuthenticated: true,
  hasSelectedStore: true,
  role: 'cashier',
  unauthenticatedLanding: '/auth/login',
};

// A merchant path wins even over being signed out. "/(auth)/store-selection" loses its group when
// normalised, so it is recognised by its last segment.
it.each([
  [{}, '/(tabs)/home'],
  [{ pathname: '/merchant/devices?tab=1', isAuthenticated: false }, '/merchant'],
  [{ isAuthenticated: false }, '/auth/login'],
  [{ pathname: '/(auth)/store-selection' }, '/(auth)/store-selection'],
  [{ hasSelectedStore: false, workspaceMode: 'field' as const }, '/(tabs)/home'],
  [{ hasSelectedStore: false, role: 'owner' }, '/merchant'],
])('knows where somebody belongs: %j', (change, href) => {
  expect(resolveContextualHomeHref({ ...home, ...change })).toBe(href);
});

it('goes back to a place that is another one', () => {
  // The current path normalises to "/reports", so a candidate that differs only in group, query,
  // hash or trailing slash is passed over.
  const from = { currentPath: '/(tabs)/reports?day=1', contextualHome: '/(tabs)/home' };
  expect(pickBackFallback({ ...from, explicitFallback: ' /merchant ' })).toBe('/merchant');
  expect(pickBackFallback({ ...from, explicitFallback: '/reports/#top' })).toBe('/(tabs)/home');
  expect(pickBackFallback({ ...from, contextualHome: '/reports' })).toBeNull();
  expect(pathsMatch('/(tabs)/', '/')).toBe(true);
});

it('leaves the application only from the first tab and from the first screens', () => {
  // The last segment is compared with the first tab, whose route group is dropped.
  const isRoot = (route: string, isAuthenticated: boolean, hasStore: boolean, firstTab = '/(tabs)/store') =>
    isAtRootDestination({ segments: route.split('/'), isAuthenticated, hasStore, firstTab });
  expect(isRoot('(tabs)/store', true, true)).toBe(true);
  expect(isRoot('(tabs)/home', true, true)).toBe(false);
  expect(isRoot('(tabs)/home', true, true, '/(tabs)/home')).toBe(true);
  expect(isRoot('(tabs)/store', true, true, '/(tabs)/home')).toBe(false);
  expect(isRoot('auth/welcome', false, false)).toBe(true);
  // Picking an outlet is a root only while none is open; the next case has one, so Back stays
  // inside.
  expect(isRoot('(auth)/store-selection', true, false)).toBe(true);
  expect(isRoot('(auth)/store-selection', true, true)).toBe(false);
});
