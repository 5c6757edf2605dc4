/*
 * Pins the rules for idle sign-out, the reload lock setting and the pause of new records on a
 * device that hasn't synced for long. The sync functions get the current time as an argument, so
 * their cases need no fake timers. Only the idle hours depend on shared state, the API address and
 * the page's host, which that test sets itself.
 */
import { describe, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { LIVE_WEB_DOMAINS, PRODUCTION_API_URL, STAGING_API_URL } from '@/constants/deployment';
import {
  catchUpCycleOutcome,
  getIdleLogoutReason,
  getPosIdleLogoutHours,
  getStaleSyncCatchUpState,
  isSyncTooOld,
  parsePosIdleLogoutHours,
  parsePosPwaReloadPasscodeLock,
} from './session-policy';

const HOUR = 3_600_000;
const MINUTE = 60_000;

// Days are named only for whole multiples of 24: 168 / 24 is 7 days, while 30 leaves a rest of 6
// and stays in hours.
it.each([
  [1, '1 hour'],
  [6, '6 hours'],
  [24, '1 day'],
  [30, '30 hours'],
  [168, '7 days'],
])('names %i idle hours as %s', (hours, text) => {
  expect(getIdleLogoutReason(hours)).toBe(
    `You were signed out after ${text} of inactivity. Sign in again to continue.`,
  );
});

// The live host is stubbed while the staging API is still set, so the first 6 comes from the host
// alone. The stub is gone before the production API is set, so the second 6 comes from the API
// alone.
it('keeps a tester signed in for a week, but nobody at a live host', () => {
  setApiBaseUrlForTests(STAGING_API_URL);
  expect(getPosIdleLogoutHours()).toBe(168);
  vi.stubGlobal('window', { location: { hostname: LIVE_WEB_DOMAINS[0] } });
  expect(getPosIdleLogoutHours()).toBe(6);
  vi.unstubAllGlobals();
  setApiBaseUrlForTests(PRODUCTION_API_URL);
  expect(getPosIdleLogoutHours()).toBe(6);
});

it('reads settings leniently', () => {
  expect(['', undefined, 'x', '0', '-2', ' 12 '].map(parsePosIdleLogoutHours)).toEqual([6, 6, 6, 6, 6, 12]);
  // Only the listed off words switch the lock off; a missing or unknown value leaves it on.
  expect([null, ' OFF ', '0', 'yes', 'x'].map(parsePosPwaReloadPasscodeLock)).toEqual([true, false, false, true, true]);
});

describe('a device that was offline for long', () => {
  const now = 1000 * HOUR;
  const hoursAgo = (hours: number) => now - hours * HOUR;

  // The limit is inclusive: 168 hours pauses, 167 doesn't. A last sync at 0 would be 1000 hours
  // old, so those two rows pass through the outlet check alone. A clock set back gives a negative
  // age, which counts as fresh.
  it.each([
    ['synced within the week', { lastSyncMs: hoursAgo(167), hasActiveStore: true }, false],
    ['synced a week ago', { lastSyncMs: hoursAgo(168), hasActiveStore: true }, true],
    ['never synced', { lastSyncMs: null, hasActiveStore: true }, false],
    ['has no open outlet', { lastSyncMs: 0, hasActiveStore: false }, false],
    ["can't tell its outlet", { lastSyncMs: 0 }, false],
    ['has a clock that was set back', { lastSyncMs: now + HOUR, hasActiveStore: true }, false],
  ])('that %s: paused %#', (_case, freshness, isPaused) => {
    expect(isSyncTooOld(freshness, now)).toBe(isPaused);
  });

  // Unchanged, this is 6 minutes of lock without a cycle, beyond the 5 allowed without progress,
  // hence stalled. Each row changes only what should tip the result, and the last two show that
  // the time limit and the failures outrank a running cycle.
  const catchUp = { failedCycles: 0, nowMs: now, lockedSinceMs: now - 6 * MINUTE, syncing: false };
  it.each([
    ['a cycle runs', { syncing: true }, 'catching_up'],
    ['a cycle just ended', { lastCycleAtMs: now - MINUTE }, 'catching_up'],
    ['nothing happens', {}, 'stalled'],
    ['it takes for ever', { syncing: true, lockedSinceMs: now - 31 * MINUTE }, 'stalled'],
    ['cycles keep failing', { syncing: true, failedCycles: 3 }, 'download_failing'],
  ])('while %s', (_case, change, state) => {
    expect(getStaleSyncCatchUpState({ ...catchUp, ...change })).toBe(state);
  });

  // A partial cycle completes the catch-up if its download succeeded. A skipped status is checked
  // first, so its false pullSuccess doesn't count as a failure.
  it.each([
    [{ status: 'success', pullSuccess: true, pullRan: true }, 'completed'],
    [{ status: 'partial', pullSuccess: true, pullRan: true }, 'completed'],
    [{ status: 'success', pullSuccess: true, pullRan: false }, 'skipped'],
    [{ status: 'partial', pullSuccess: false, pullRan: true }, 'failed'],
    [{ status: 'failed' }, 'failed'],
    [{ status: 'skipped', pullSuccess: false }, 'skipped'],
  ])('counts the cycle %j as %s', (cycle, outcome) => {
    expect(catchUpCycleOutcome(cycle)).toBe(outcome);
  });
});
