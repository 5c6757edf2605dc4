/*
 * Checks when requests for a sync reach the engine, with a mock in its place and a clock that
 * stands still until a test moves it. Requests go through the throttle, directly, or by way of the
 * till once a sale is over. They share the time of the last start in engineState, which the mock
 * has to note itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { engineState } from '@/services/local-write/engine-state';
import {
  cancelTrailingSync,
  installSyncEngine,
  triggerForegroundSync,
  triggerThrottledSync,
} from '@/services/local-write/sync-calls';
import { provideTill, type Till } from '@/stores/till';
import { scheduleSyncResumeAfterSale } from './index';

const runCycle = vi.fn();
const NOON = Date.parse('2026-03-04T12:00:00.000Z');

beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
  // Fixes the random part of a delay, so that a planned cycle can be expected to the millisecond.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  runCycle.mockImplementation(async (trigger) => {
    engineState.lastStartMs = Date.now();
    return resultWithoutWork(trigger, { status: 'success' });
  });
  installSyncEngine(runCycle);
});
afterEach(() => {
  cancelTrailingSync();
  installSyncEngine(null);
  provideTill(null);
  // Each test begins at noon again, so a start left over from the one before would throttle its
  // first request.
  engineState.lastStartMs = 0;
  runCycle.mockReset();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('answers a burst with one cycle at once and one later', async () => {
  expect(await triggerThrottledSync(5000, 'background')).toMatchObject({ status: 'success' });
  vi.advanceTimersByTime(2000);
  const throttled = await triggerThrottledSync(5000, 'background');
  expect(throttled).toMatchObject({ status: 'skipped', errorMessage: 'Throttled' });
  // A refused request has pulled nothing and so says nothing of a pull.
  expect(throttled?.pullSuccess).toBeUndefined();
  await triggerThrottledSync(5000, 'desktop-focus');
  await triggerThrottledSync(); // for once in five minutes nothing is planned

  // Of the 5000 ms since the start, 2000 have passed and 3000 are left. The later cycle comes at
  // 3350 ms, 350 after the throttle ends.
  await vi.advanceTimersByTimeAsync(3349);
  expect(runCycle).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  // The later cycle keeps the trigger of the first refused request, although "desktop-focus" came
  // after it.
  expect(runCycle.mock.calls).toEqual([
    ['background', { userRequested: false }],
    ['background', { userRequested: false }],
  ]);
  await vi.runAllTimersAsync();
  expect(runCycle).toHaveBeenCalledTimes(2);
});

it('takes only the trigger "manual" for a person, and passes a failure on to who waits for the result', async () => {
  await triggerForegroundSync();
  await triggerForegroundSync('background');
  expect(runCycle.mock.calls.map(([, options]) => options.userRequested)).toEqual([true, false]);

  // Without this the throttled request below would be refused for the cycle just run, and never
  // meet the failure.
  engineState.lastStartMs = 0;
  runCycle.mockRejectedValue(new Error('broken'));
  await expect(triggerForegroundSync()).rejects.toThrow('broken');
  // Nobody has to handle a throttled request's failure: it comes back as null.
  expect(await triggerThrottledSync(5000)).toBeNull();
});

it('catches up as soon as the sale is over, once', async () => {
  const cart = { isMidSale: true, changed: new Set<() => void>() };
  const nothing = () => {};
  const till: Till = {
    storeId: () => null,
    setStoreId: nothing,
    hasLines: () => cart.isMidSale,
    park: async () => {},
    repointCustomer: nothing,
    flush: async () => {},
    isMidSale: () => cart.isMidSale,
    subscribe(listener) {
      cart.changed.add(listener);
      return () => cart.changed.delete(listener);
    },
  };
  provideTill(till);
  scheduleSyncResumeAfterSale();
  scheduleSyncResumeAfterSale();
  // The second call finds the first one waiting and adds no listener.
  expect(cart.changed.size).toBe(1);
  const change = () => [...cart.changed].forEach((listener) => void listener());
  change();
  expect(runCycle).not.toHaveBeenCalled();
  cart.isMidSale = false;
  change();
  // A further change after the sale must not start a second cycle.
  change();
  expect(runCycle).toHaveBeenCalledTimes(1);
});
