// @vitest-environment jsdom
import { beforeEach, describe, expect, it } from 'vitest';
import {
  adoptPasscodeFromRouteParams,
  clearPendingStoreLogin,
  LOGIN_PIN_QUERY_SCRUB_SCRIPT,
  omitSensitiveAuthQueryParams,
  readPendingStoreLogin,
  rememberPendingStoreLogin,
  scrubPinFromBrowserLocation,
} from './sign-in-handoff';

const address = () => location.pathname + location.search + location.hash;
/**
 * The script is text for the page head, so it is compiled here and run against the window of
 * jsdom.
 */
const runPageScript = () => new Function(LOGIN_PIN_QUERY_SCRUB_SCRIPT)();

// The pending login lives in the module and outlasts a test, so it is emptied before each one.
beforeEach(() => {
  clearPendingStoreLogin();
  history.replaceState({ key: 'k1' }, '', '/auth/login');
});

// The page script repeats the application's scrubbing in its own code; the same cases keep the two
// in step.
describe.each([
  ['the page script', runPageScript],
  ['the application', scrubPinFromBrowserLocation],
])('%s', (_name, scrub) => {
  it('moves sign-in values out of the address into the pending login', () => {
    const entries = history.length;
    // The empty Login-PIN must not hide the passcode after it, and both keys have to go.
    history.replaceState({ key: 'k1' }, '', '/auth/login?Login-PIN=&passcode=123456&phone=024&offline=1&q=a#top');
    scrub();
    expect(address()).toBe('/auth/login?offline=1&q=a#top');
    // The entry is replaced and not added, and its state object survives.
    expect([history.length, history.state]).toEqual([entries, { key: 'k1' }]);
    expect(readPendingStoreLogin()).toEqual({ phone: '024', passcode: '123456', offline: true });
    // Reading the login also takes the script's handoff off the window.
    expect(window).not.toHaveProperty('__pendingStoreLogin');
  });

  it('cleans the address of empty values without a login, and leaves other keys', () => {
    history.replaceState(null, '', '/auth/login?pin=');
    scrub();
    expect(address()).toBe('/auth/login');
    history.replaceState(null, '', '/auth/login?phones=1&pinned=2');
    scrub();
    // "phones" and "pinned" only begin like sensitive keys.
    expect(address()).toBe('/auth/login?phones=1&pinned=2');
    expect(readPendingStoreLogin()).toBeNull();
  });
});

it('fills only what the remembered login lacks', () => {
  rememberPendingStoreLogin({ phone: '024', passcode: '', offline: false });
  Object.assign(window, { __pendingStoreLogin: { phone: '999', passcode: '123456', offline: true, choices: 5 } });
  // Only the first entry of a list counts, so pin gives nothing and the passcode comes from the
  // window. The numeric choices there are ignored, which lets "[]" in, and the held offline value
  // stays false.
  adoptPasscodeFromRouteParams({ pin: ['', '1'], storeChoices: ['[]'], offline: '1' });
  expect(readPendingStoreLogin()).toEqual({ phone: '024', passcode: '123456', offline: false, choices: '[]' });
});

it('drops sensitive route parameters and those that are no text', () => {
  // The number is dropped too, but only the sensitive key sets "removed".
  expect(omitSensitiveAuthQueryParams({ pin: '1', tab: 'a', ids: ['1', '2'], count: 5 })).toEqual({
    next: { tab: 'a', ids: ['1', '2'] },
    removed: true,
  });
  expect(omitSensitiveAuthQueryParams({ tab: 'a' }).removed).toBe(false);
});
