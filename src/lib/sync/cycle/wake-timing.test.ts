/*
 * Checks the delay after a server wake and the planning of one later run, with fixed draws and
 * times in place of chance and the clock.
 */
import { expect, it } from 'vitest';
import { computeSocketWakeDelayMs, planTrailingSync, TRAILING_SYNC_MAX_THROTTLE_MS } from './wake-timing';

// Half a draw gives 300 + 750 = 1050 ms. A draw of 2 is cut to 1, and NaN counts as 0.
it.each([
  [0, 300],
  [0.5, 1050],
  [2, 1800],
  [Number.NaN, 300],
])('spreads the tills that one change wakes: a draw of %s waits %s ms', (drawn, delay) => {
  expect(computeSocketWakeDelayMs(() => drawn)).toBe(delay);
});

it('plans one later run, at the earliest time that anybody asked for', () => {
  // Due at 10000 + 3000 + 50 + 700 = 13750, which is 2750 ms after now.
  const ask = { now: 11_000, lastSyncAt: 10_000, throttleMs: 3000, jitterMs: 700, pendingDueAt: null };
  const plan = { schedule: true, dueAt: 13_750, waitMs: 2750 };
  expect(planTrailingSync(ask)).toEqual(plan);
  expect(planTrailingSync({ ...ask, pendingDueAt: 14_000 })).toEqual(plan);
  expect(planTrailingSync({ ...ask, pendingDueAt: 13_000 })).toEqual({ schedule: false });
  // Negative jitter counts as 0, so the run was due at 13050. That has passed, and the wait stops
  // at 0.
  expect(planTrailingSync({ ...ask, now: 20_000, jitterMs: -5 })).toEqual({ schedule: true, dueAt: 13_050, waitMs: 0 });
  const rare = { ...ask, throttleMs: TRAILING_SYNC_MAX_THROTTLE_MS };
  expect(planTrailingSync(rare).schedule).toBe(true);
  expect(planTrailingSync({ ...rare, throttleMs: rare.throttleMs + 1 }).schedule).toBe(false);
});
