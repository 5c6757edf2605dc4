// @vitest-environment jsdom
import { beforeEach, describe, expect, it } from 'vitest';
import {
  LOGIN_PIN_QUERY_SCRUB_SCRIPT,
  omitSensitiveAuthQueryParams,
  readPendingStoreLogin,
  scrubPinFromBrowserLocation,
} from './sign-in-handoff';

const address = () => location.pathname + location.search + location.hash;
/**
 * Runs the finished text in global scope, as a page would, so the escapes and the patterns
 * inserted into the template are tested too.
 */
const runPageScript = () => new Function(LOGIN_PIN_QUERY_SCRUB_SCRIPT)();

beforeEach(() => history.replaceState({ key: 'k1' }, '', '/auth/login'));

// The script and the application function clean the address separately, so both go through the
// same cases to keep them in agreement.
describe.each([
  ['the page script', runPageScript],
  ['the application', scrubPinFromBrowserLocation],
])('%s', (_name, scrub) => {
  it('takes sign-in values out of the address, and signs nobody in with them', () => {
    const entries = history.length;
    const choices = encodeURIComponent('[{"storeId":"s1","name":"A","role":"owner"}]');
    const values = `Login-PIN=&passcode=123456&phone=024&choices=${choices}`;
    history.replaceState({ key: 'k1' }, '', `/auth/login?${values}&offline=1&q=a#top`);
    scrub();
    expect(address()).toBe('/auth/login?offline=1&q=a#top');
    // The entry must be replaced, not added, or Back would return to the address with the
    // passcode. Its state object has to survive as well.
    expect([history.length, history.state]).toEqual([entries, { key: 'k1' }]);
    expect(readPendingStoreLogin()).toBeNull();
  });

  it('leaves other keys alone', () => {
    history.replaceState(null, '', '/auth/login?pin=');
    scrub();
    expect(address()).toBe('/auth/login');
    // These keys merely begin with a sensitive word, so the patterns must not match on a prefix.
    history.replaceState(null, '', '/auth/login?phones=1&pinned=2');
    scrub();
    expect(address()).toBe('/auth/login?phones=1&pinned=2');
  });
});

it('drops sensitive route parameters and those that are no text', () => {
  // Only pin sets removed. The number is left out for its type, which alone would not set the
  // flag.
  expect(omitSensitiveAuthQueryParams({ pin: '1', tab: 'a', ids: ['1', '2'], count: 5 })).toEqual({
    next: { tab: 'a', ids: ['1', '2'] },
    removed: true,
  });
  expect(omitSensitiveAuthQueryParams({ tab: 'a' }).removed).toBe(false);
});
