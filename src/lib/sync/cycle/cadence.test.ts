/*
 * Checks how the background sync interval is chosen, overridden and restored from storage. The
 * rhythm cases start from one calm daytime situation and change only the fields that matter. The
 * time is passed in as a value, so no clock has to be faked.
 */
import { expect, it } from 'vitest';
import {
  decideCadence,
  getDefaultConfig,
  type SyncSituation,
  sanitizeConfig,
  withOverride,
  withoutExpiredOverride,
} from './cadence';

/**
 * Month 2 is March, and the hour is local, as the cadence reads it, so the cases hold in every
 * time zone. An unknown reachability (null) doesn't count as offline.
 */
const calm: SyncSituation = {
  now: new Date(2026, 2, 4, 11),
  circuitWaitMs: 0,
  network: { isConnected: true, isInternetReachable: null },
  isSocketConnected: true,
};

// The rows also fix the precedence: offline beats overnight, and overnight beats partition. Hour
// 22 is already night, hour 6 no longer.
it.each<[string, Partial<SyncSituation>]>([
  ['online', {}],
  ['partition', { isSocketConnected: false }],
  ['overnight', { now: new Date(2026, 2, 4, 22), isSocketConnected: false }],
  ['overnight', { now: new Date(2026, 2, 4, 5, 59) }],
  ['online', { now: new Date(2026, 2, 4, 6) }],
  ['offline', { now: new Date(2026, 2, 4, 23), network: { isConnected: true, isInternetReachable: false } }],
  ['offline', { network: { isConnected: false, isInternetReachable: null } }],
])('syncs at the rhythm "%s"', (reason, change) => {
  expect(decideCadence(getDefaultConfig(), { ...calm, ...change }).reason).toBe(reason);
});

it('waits for the breaker, unless another rhythm is forced for a while', () => {
  const halted = { ...calm, circuitWaitMs: 90_000 };
  // 90 seconds are 1.5 minutes, rounded up to 2.
  expect(decideCadence(getDefaultConfig(), halted)).toMatchObject({ intervalMinutes: 2, reason: 'circuit_breaker' });

  const now = calm.now.getTime();
  // 0.4 rounds to 0 and is raised to the minimum of 1 minute.
  const forced = withOverride(getDefaultConfig(), 0.4, { ttlMinutes: 30 }, now);
  expect(decideCadence(forced, halted)).toMatchObject({
    intervalMinutes: 1,
    reason: 'override',
    overrideApplied: true,
  });
  const halfAnHour = 30 * 60_000;
  // At the exact expiry the override still holds, and the same object comes back; a millisecond
  // later it is gone.
  expect(withoutExpiredOverride(forced, now + halfAnHour)).toBe(forced);
  expect(withoutExpiredOverride(forced, now + halfAnHour + 1)).toEqual(getDefaultConfig());
});

it('takes only what fits from a stored configuration', () => {
  const stored = { registered: 'yes', lastIntervalMinutes: 5, overrideReason: 7 };
  expect(sanitizeConfig(stored)).toEqual({ ...getDefaultConfig(), lastIntervalMinutes: 5 });
});
