/*
 * Drives the breaker through runs of failures, rate limits and a clock that moved back. Each step
 * returns a new state that feeds the next call, with the time and the random source passed in, so
 * the waits can be compared exactly.
 */
import { expect, it } from 'vitest';
import {
  afterFailedCycle,
  afterRateLimit,
  BREAKER_BACKOFF_STEPS_MS,
  BREAKER_FAILURE_THRESHOLD,
  BREAKER_FAILURE_WINDOW_MS,
  BREAKER_MAX_BACKOFF_MS,
  CLOSED_CIRCUIT,
  circuitWaitMs,
  withBelievableWait,
} from './circuit-breaker';

const now = 1_800_000_000_000;
/**
 * Fixes the jitter at its upper end, where a wait is the whole step.
 */
const longest = () => 1;

/** The waits after so many failures, a second apart. */
function failures(count: number, from = CLOSED_CIRCUIT, at = now) {
  let state = from;
  const waits: number[] = [];
  for (let failure = 0; failure < count; failure += 1) {
    ({ state } = afterFailedCycle(state, at + failure * 1000, longest));
    // Read at the moment of the failure, so it shows the full wait, not what is left of it.
    waits.push(circuitWaitMs(state, at + failure * 1000));
  }
  return { state, waits };
}

it('opens at the threshold, then for longer with every failure', () => {
  // Nine failures: two without a wait, six that climb through the steps, and one more that stays
  // at the last.
  const { waits } = failures(BREAKER_FAILURE_THRESHOLD + BREAKER_BACKOFF_STEPS_MS.length);
  const last = BREAKER_BACKOFF_STEPS_MS.at(-1);
  expect(waits).toEqual([...Array(BREAKER_FAILURE_THRESHOLD - 1).fill(0), ...BREAKER_BACKOFF_STEPS_MS, last]);
});

it('counts anew after a quiet time, from the step that was reached', () => {
  const { state } = failures(BREAKER_FAILURE_THRESHOLD);
  // The last failure was at now + 2000, so this is one millisecond outside the window: the count
  // restarts, but the level stays at 1.
  const later = now + 2000 + BREAKER_FAILURE_WINDOW_MS + 1;
  expect(failures(BREAKER_FAILURE_THRESHOLD, state, later).waits.at(-1)).toBe(BREAKER_BACKOFF_STEPS_MS[1]);
});

it('waits as long as the server asks, and longer after one more failure', () => {
  const { state, waitMs } = afterRateLimit(CLOSED_CIRCUIT, now, 20_000);
  expect([waitMs, circuitWaitMs(state, now)]).toEqual([20_000, 20_000]);
  expect(afterRateLimit(CLOSED_CIRCUIT, now, 5000).waitMs).toBe(BREAKER_BACKOFF_STEPS_MS[0]);
  // The rate limit already set the count to the threshold and the level to 1, so a single failure
  // waits 30 seconds.
  expect(failures(1, state).waits).toEqual([BREAKER_BACKOFF_STEPS_MS[1]]);
});

it('doesn’t believe a wait that comes from a clock set back', () => {
  const { state } = afterRateLimit(CLOSED_CIRCUIT, now, 20_000);
  // Seen from here the wait is the maximum plus 20 seconds, too long to be real.
  const before = now - BREAKER_MAX_BACKOFF_MS;
  expect(withBelievableWait(state, before).backoffUntil).toBe(0);
  expect(withBelievableWait(state, now)).toBe(state);
});
