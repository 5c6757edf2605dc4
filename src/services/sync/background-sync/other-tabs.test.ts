// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { engineState } from '@/services/local-write/engine-state';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { syncEvents } from '@/stores/sync-events';
import { syncForAllTabs } from './other-tabs';
import { setLastSuccessfulSyncAt } from './pull/times';

// Before the modules load: they look then whether there can be other tabs.
vi.hoisted(() => {
  // Grants each lock at once by running the work, with no waiting for other holders.
  const request = async (_name: string, _options: object, work: () => unknown) => work();
  Object.assign(navigator, { locks: { request } });
});

useTestDb();

const sale: LocalDataEvent = { source: 'local-write', reason: 'sale', tables: ['sales'] };
/**
 * A channel doesn't hear its own messages, but other channels of the same name do, so this object
 * can play the second tab inside one process.
 */
const otherTab = new BroadcastChannel('local-data-events');
const runCycle = vi.fn(async () => resultWithoutWork('manual', { status: 'success' }));
let stop: () => void;

beforeEach(() => {
  for (const level of ['log', 'info'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // This tab leads unless a test says otherwise.
  vi.spyOn(getSingleInstanceManager(), 'isPrimary').mockReturnValue(true);
  installSyncEngine(runCycle);
  stop = syncForAllTabs();
});
afterEach(() => {
  stop();
  installSyncEngine(null);
  // The engine state belongs to the module and outlives a test: a cycle left here would look as if
  // it still ran in the next one.
  engineState.inFlight = null;
  runCycle.mockClear();
  vi.restoreAllMocks();
});

/** Messages arrive in order: what came before this one has been heard. */
async function heard(event: LocalDataEvent): Promise<void> {
  // Listening starts before anything is posted, so the closing message can't be missed.
  const arrived = new Promise<void>((resolve) => {
    const unsubscribe = localDataEvents.subscribe(({ reason }) => {
      if (reason !== 'last') return;
      unsubscribe();
      resolve();
    });
  });
  otherTab.postMessage(event);
  // The closing message names sync itself as its source, which starts no cycle, so it doesn't
  // disturb the counts that the tests check.
  otherTab.postMessage({ ...sale, source: 'background-sync', reason: 'last' });
  await arrived;
}

it('sends what another tab wrote, and only in the leading tab', async () => {
  localDataEvents.emit(sale); // whoever writes here asks for a sync as well
  // What sync itself wrote must not lead to another sync, or each cycle would call for the next.
  // The check below covers this event and the local one above.
  await heard({ ...sale, source: 'background-sync' });
  expect(runCycle).not.toHaveBeenCalled();
  await heard(sale);
  expect(runCycle).toHaveBeenCalledOnce();

  vi.mocked(getSingleInstanceManager().isPrimary).mockReturnValue(false);
  await heard(sale);
  // Still the one call from before: a tab that doesn't lead leaves the write to the tab that does.
  expect(runCycle).toHaveBeenCalledOnce();
});

it('pulls after another tab has written a snapshot', async () => {
  await heard({ source: 'bootstrap', reason: 'store-snapshot', tables: ['sales'] });
  expect(runCycle).toHaveBeenCalledOnce();
});

it('shows what the leading tab says of the outbox', async () => {
  const told = new Promise<void>((resolve) => {
    // Waits for the count of 2 in particular, so that a health report with another count can't end
    // the wait. If the message isn't passed on, the promise stays open and the test times out.
    syncEvents.subscribeHealth(({ pendingCount }) => {
      if (pendingCount === 2) resolve();
    });
  });
  new BroadcastChannel('sync-health').postMessage({ pendingCount: 2 });
  await told;
});

it('says how fresh the figures are also where another tab syncs', async () => {
  // Without the lead this tab runs no cycle of its own, so the time can reach its store only by
  // way of the message.
  vi.mocked(getSingleInstanceManager().isPrimary).mockReturnValue(false);
  await setLastSuccessfulSyncAt('2026-03-02T10:00:00.000Z');
  new BroadcastChannel('sync-health').postMessage({ lastSuccessfulSync: '2026-03-02T10:00:00.000Z' });
  // The message arrives later than the post, hence the polling. The store holds milliseconds,
  // while the message carries ISO text.
  await expect.poll(() => useSyncAttentionStore.getState().lastSyncAt).toBe(Date.parse('2026-03-02T10:00:00.000Z'));
});
