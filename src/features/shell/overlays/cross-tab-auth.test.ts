// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import {
  CROSS_TAB_AUTH_TOKEN_KEY,
  CROSS_TAB_AUTH_USER_ID_KEY,
  decideCrossTabAuthAction,
  subscribeCrossTabAuthReload,
} from './cross-tab-auth';

// Runs after a failed test too, so the fake clock can't leak into the next one.
afterEach(() => vi.useRealTimers());

// A row holds what happened, the key, the old and new values and the expected action. A null key
// is what the browser reports when the whole storage is cleared.
it.each([
  ['another user signed in', CROSS_TAB_AUTH_USER_ID_KEY, 'ama', 'kofi', 'reload'],
  ['the user signed out', CROSS_TAB_AUTH_USER_ID_KEY, 'ama', null, 'reload'],
  ['the same user was written again', CROSS_TAB_AUTH_USER_ID_KEY, 'ama', 'ama', 'ignore'],
  ['the token was renewed', CROSS_TAB_AUTH_TOKEN_KEY, 'old', 'new', 'ignore'],
  ['the token went', CROSS_TAB_AUTH_TOKEN_KEY, 'old', null, 'reload'],
  ['a token came', CROSS_TAB_AUTH_TOKEN_KEY, null, 'new', 'ignore'],
  ['everything was cleared', null, null, null, 'ignore'],
])('when %s in another tab', (_what, key, oldValue, newValue, action) => {
  expect(decideCrossTabAuthAction({ key, oldValue, newValue })).toBe(action);
});

// Ties the two key constants to what the store really writes: if its names changed, the listener
// would watch entries that nobody touches.
it('watches the entries that the secure store writes', async () => {
  await secureStorage.setItem(STORAGE_KEYS.USER_ID, 'ama');
  await secureStorage.setItem(STORAGE_KEYS.AUTH_TOKEN, 'token');
  expect(localStorage.getItem(CROSS_TAB_AUTH_USER_ID_KEY)).toBe('ama');
  expect(localStorage.getItem(CROSS_TAB_AUTH_TOKEN_KEY)).toBe('token');
});

it('loads the page anew once for all that a sign-out changes, and not after the end', () => {
  vi.useFakeTimers();
  const reload = vi.fn();
  const stop = subscribeCrossTabAuthReload({ reload });
  const signOutElsewhere = () => {
    for (const key of [CROSS_TAB_AUTH_TOKEN_KEY, CROSS_TAB_AUTH_USER_ID_KEY]) {
      // The events come at 0 and 40 ms. The second one moves the 50 ms delay on, so the reload is
      // due at 90 ms, not at 50.
      window.dispatchEvent(new StorageEvent('storage', { key, oldValue: 'x', newValue: null }));
      vi.advanceTimersByTime(40);
    }
  };
  signOutElsewhere();
  // 80 ms have passed by now; these 10 reach the 90.
  vi.advanceTimersByTime(10);
  expect(reload).toHaveBeenCalledOnce();
  signOutElsewhere();
  // The second sign-out still has 10 ms to wait here, so stopping must drop its timer as well as
  // the listener.
  stop();
  vi.advanceTimersByTime(1000);
  expect(reload).toHaveBeenCalledOnce();
});
