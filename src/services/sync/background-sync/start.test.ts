/*
 * Takes the sync engine through one life: not installed, started, given another rhythm, woken by
 * its interval and stopped. The steps build on each other, since the interval that wakes it is the
 * one that the override registers.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { BACKGROUND_SYNC_TASK_NAME } from '@/constants/background-tasks';
import { withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { backgroundTasks } from '@/platform/app/background-task';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { withSignedInCashier } from '@/services/session/testing';
import { syncEvents } from '@/stores/sync-events';
import '@/services/device/os-task';
import { setBackgroundSyncOverride } from './schedule';
import { startSyncEngine } from './start';

withSignedInCashier();
afterEach(async () => {
  await backgroundTasks.unregister(BACKGROUND_SYNC_TASK_NAME);
  vi.useRealTimers();
});

it('answers who asks and syncs by itself, from the start on and at the rhythm that is set', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(await triggerForegroundSync()).toMatchObject({ status: 'skipped' });

  // Promises, timeouts and the date stay real, so the awaited database work can finish.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const register = vi.spyOn(backgroundTasks, 'register');
  const stop = startSyncEngine();
  await setBackgroundSyncOverride(2, { reason: 'support' });
  // 2 minutes give max(60, 2 * 60) = 120 seconds. Only the last call counts, as the start may
  // register a rhythm first.
  expect(register).toHaveBeenLastCalledWith(BACKGROUND_SYNC_TASK_NAME, 120);
  const reason = await withLocalDb((db) => readAppState(db, SYNC_STATUS_KEYS.OVERRIDE_REASON));
  expect(reason).toBe('support');

  // Listens before the clock moves, or the event could be missed.
  const ended = new Promise((end) => {
    syncEvents.subscribe(end);
  });
  vi.advanceTimersByTime(120_000);
  expect(await ended).toBe(false);
  expect(await triggerForegroundSync()).toMatchObject({ status: 'success' });
  stop();
  expect(await triggerForegroundSync()).toMatchObject({ status: 'skipped' });
});
