/*
 * Exercises the emitter on three fronts: how counts become a status, who hears of a change, and
 * what survives a restart through the stored record. Each case builds its own emitter, so
 * listeners and counts start fresh, but the stored record is shared and has to be removed before
 * each case.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { SyncEventEmitter, type SyncHealthState } from './sync-events';

const KEY = 'sync:health_state';

beforeEach(() => keyValueStore.removeItem(KEY));

// The limits are exclusive: 6 failures exceed 5 and give an error, while 5 still only warn; 11
// pending exceed 10 and warn, while 10 stay healthy.
it.each([
  [{ failedCount: 6, pendingCount: 0 }, 'error'],
  [{ failedCount: 5, pendingCount: 0 }, 'warning'],
  [{ failedCount: 0, pendingCount: 11 }, 'warning'],
  [{ failedCount: 0, pendingCount: 10 }, 'healthy'],
])('rates %j as %s', (counts, status) => {
  const events = new SyncEventEmitter();
  events.updateHealth(counts);
  expect(events.getState().status).toBe(status);
});

it('tells spinners of cycles and everybody of the health', () => {
  const events = new SyncEventEmitter();
  const cycles: boolean[] = [];
  const health: SyncHealthState[] = [];
  const stop = events.subscribe((isSyncing) => cycles.push(isSyncing));
  const stopHealth = events.subscribeHealth((state) => health.push(state));
  // Only the health subscription calls back at once with the present state, hence 0 and 1.
  expect([cycles.length, health.length]).toEqual([0, 1]);

  events.emit(true);
  // Emitting leaves the status as it was; this update rates the merged state anew, and 3 pending
  // during a cycle give "syncing".
  events.setPendingCount(3);
  expect(events.getState()).toMatchObject({ status: 'syncing', pendingCount: 3 });
  stop();
  stopHealth();
  events.emit(false);
  expect(cycles).toEqual([true]);
  // The last state heard dates from before unsubscribing, so the later end of the cycle doesn't
  // show in it.
  expect(health.at(-1)?.isSyncing).toBe(true);
});

it('goes on when a listener fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const events = new SyncEventEmitter();
  const heard = vi.fn();
  // The failing listener is registered first, so the second is reached only if the loop outlives
  // the throw.
  events.subscribe(() => {
    throw new Error('no screen');
  });
  events.subscribe(heard);
  events.emit(true);
  expect(heard).toHaveBeenCalledExactlyOnceWith(true);
});

it('counts failed cycles until the next recount, and a success leaves them', () => {
  const events = new SyncEventEmitter();
  for (let cycle = 0; cycle < 3; cycle++) events.recordSyncFailure();
  // A success patches only its own time, so 3 failures and the last error stay, and 3 rates as a
  // warning.
  events.recordSyncSuccess('2026-01-01T00:00:00.000Z');
  expect(events.getState()).toMatchObject({
    failedCount: 3,
    lastError: 'Sync failed',
    status: 'warning',
    lastSuccessfulSync: '2026-01-01T00:00:00.000Z',
  });
});

describe('over a restart', () => {
  it('takes up the last stored record, without its running cycle', async () => {
    const before = new SyncEventEmitter();
    before.emit(true);
    before.updateHealth({ pendingCount: 1 });
    before.recordSyncFailure('Timed out');
    // Earlier updates started writes without waiting; this one queues behind them, so awaiting it
    // awaits them all.
    await before.persist();

    const after = new SyncEventEmitter();
    await after.init();
    expect(after.getState()).toEqual({ ...before.getState(), isSyncing: false });
  });

  it('keeps what was said before the stored record was read', async () => {
    await keyValueStore.setItem(KEY, JSON.stringify({ pendingCount: 40, lastSuccessfulSync: 'then' }));
    const events = new SyncEventEmitter();
    const loading = events.init();
    // Said while the read is still pending, so it is laid over the stored record: 2 beats 40, and
    // the stored time fills the gap.
    events.setPendingCount(2);
    await loading;
    expect(events.getState()).toMatchObject({ pendingCount: 2, lastSuccessfulSync: 'then' });
  });

  it('starts anew when the record can’t be read', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    await keyValueStore.setItem(KEY, '{half');
    const events = new SyncEventEmitter();
    await events.init();
    expect(events.getState().status).toBe('healthy');
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
  });
});
