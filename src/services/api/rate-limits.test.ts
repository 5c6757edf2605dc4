/*
 * Checks how request paths map to cooldown groups, how the headers of a 429 answer become a wait,
 * how that wait is worded, and when a cooldown still counts. Cooldown ends live in module state
 * shared by all calls, so the clock test would leak into others without the cleanup after each
 * test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  getApiRateLimitWaitMs,
  parseRetryAfterMs,
  rateLimitedApiError,
  resetCooldownsForTests,
  resolveApiRateLimitGroup,
  startCooldown,
} from './rate-limits';

afterEach(() => {
  vi.useRealTimers();
  resetCooldownsForTests();
});

// Null means the path never waits. The query is cut off before matching, and `reports` must be a
// whole segment, so `/reporters` falls to `default`.
it.each([
  ['/sync/push', 'sync'],
  ['/sync/reports/today', 'sync'],
  ['/payments/initiate', 'payments'],
  ['/payments/orders/o1', 'payments'],
  ['/payments/orders/o1/status?x=1', null],
  ['/payments/verify/ref', null],
  ['/stores/s1/reports/sales', 'reports'],
  ['/reporters', 'default'],
  ['/products?next=/reports', 'default'],
  ['//healthz', null],
  ['/auth/login-passcode', null],
])('%s waits with %s', (path, group) => {
  expect(resolveApiRateLimitGroup(path)).toBe(group);
});

const NOW = Date.parse('2026-03-01T12:00:00Z');
const DEFAULT = 15_000;

// 900 s is 900,000 ms, cut to the 60,000 cap; zero or a past date leaves no positive wait, so the
// default applies.
it.each<[string, Record<string, string>, number]>([
  ['seconds', { 'retry-after': '30' }, 30_000],
  ['no wait at all', { 'retry-after': '0' }, DEFAULT],
  ['a wait beyond reason', { 'retry-after': '900' }, 60_000],
  ['a date', { 'retry-after': 'Sun, 01 Mar 2026 12:00:20 GMT' }, 20_000],
  ['a date that has passed', { 'retry-after': 'Sun, 01 Mar 2026 11:00:00 GMT' }, DEFAULT],
  ['nonsense, then a reset in seconds', { 'retry-after': 'soon', 'ratelimit-reset': '30' }, 30_000],
  ['a reset at a Unix time', { 'ratelimit-reset': String(NOW / 1000 + 12) }, 12_000],
  ['a reset that is no number', { 'ratelimit-reset': 'later' }, DEFAULT],
  ['nothing', {}, DEFAULT],
])('a 429 answer naming %s', (_case, headers, expected) => {
  expect(parseRetryAfterMs(new Headers(headers), NOW)).toBe(expected);
});

it('rounds the wait it names up to whole seconds', () => {
  expect(rateLimitedApiError(2500, true).message).toBe('Too many requests. Please wait about 3s and try again.');
  expect(rateLimitedApiError(200, false)).toMatchObject({
    message: 'API rate limit cooldown active (~1s). Skipping request.',
    statusCode: 429,
    payload: { retry_after_ms: 200 },
    retryAfterMs: 200,
  });
});

it('forgets a wait when the clock is set back', () => {
  vi.useFakeTimers({ now: NOW });
  startCooldown('sync', 30_000);
  expect(getApiRateLimitWaitMs('/sync/push')).toBe(30_000);
  // The stored end now lies 108,030,000 ms ahead, beyond the 60,000 cap, so it counts as no wait.
  vi.setSystemTime(NOW - 30 * 3_600_000);
  expect([getApiRateLimitWaitMs('/sync/push'), getApiRateLimitWaitMs()]).toEqual([0, 0]);
});
