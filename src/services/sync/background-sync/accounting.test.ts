/*
 * Hands made-up cycle results to the accounting functions and reads from the stores and stored
 * times what they changed; no real cycle runs. Each test first sets up the attention, the queue or
 * the server's clock. The clock difference, the attention's reason and the memory of a wrong clock
 * live in modules and outlast a test, so tests that touch the first two put them back at their
 * end.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { forgetServerClock, noteServerDate } from '@/lib/api/server-clock';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { getTransientCriticalConvergenceWarning } from '@/lib/sync/drift/convergence-warning';
import { isOfflineMutationBlocked } from '@/services/access/offline-policy';
import { queueRow, syncAs } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { useNoticeStore } from '@/stores/notices';
import { type SyncAttentionReason, useSyncAttentionStore } from '@/stores/sync-attention-store';
import { clearResolvedSyncWarnings, recordCatchUpFreshness } from './accounting';
import { getLastSuccessfulSyncAtMs, readOutletPullFreshnessAt, setLastSuccessfulSyncAt } from './pull/times';

useTestDb();

/**
 * The starting point for the other results: a test overrides only the field that it wants to
 * spoil.
 */
const clean = resultWithoutWork('manual', { status: 'success', pullSuccess: true, pullRan: true });
const atShop = { session: { userId: null, storeId: 'shop-a', tokenIat: null } };
/**
 * This is the getter, not a snapshot: each `attention()` reads the state as it is at that moment.
 */
const attention = useSyncAttentionStore.getState;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await syncAs('shop-a');
  // `setState` merges, so only these two fields start anew; a pending pull and its reason would
  // stay from the test before.
  useSyncAttentionStore.setState({ lastSyncAt: null, catchUp: null });
});

it.each<[SyncAttentionReason, boolean]>([
  ['offline', false],
  ['schema_drift', true],
])('a clean cycle answers the attention "%s" or leaves it', async (reason, stays) => {
  attention().markPendingPull(reason);
  // Without a pull that ran, the function returns before it looks at any reason, so both rows keep
  // their attention here.
  await clearResolvedSyncWarnings({ ...clean, pullRan: false });
  expect(attention().hasPendingPull).toBe(true);
  await clearResolvedSyncWarnings(clean);
  expect(attention().hasPendingPull).toBe(stays);
  attention().clearPendingPull();
});

// The limit is ten minutes either way: 11 minutes are 660,000 ms and exceed 600,000, 9 minutes are
// 540,000 and do not. The row with 9 comes last and leaves the clock remembered as right, which
// the next test needs to see its one notice.
it.each([
  [-11, 'clock_skew'],
  [11, 'clock_skew'],
  [9, null],
])('a clock that is %i minutes off is told of until it is set, whatever waits', async (minutes, reason) => {
  // A failed row waits throughout, to show that the clock's warning comes and goes without regard
  // to the queue.
  await queueRow({ sync_status: 'failed', retry_policy_reason: 'needs_review', payload: { store_id: 'shop-a' } });
  const reasonWhenOff = async (minutesOff: number) => {
    // A positive number puts the server behind the till, so the till runs ahead. `toUTCString`
    // drops the milliseconds, an error of less than a second that cannot carry 9 or 11 minutes
    // across the limit.
    noteServerDate(new Date(Date.now() - minutesOff * 60_000).toUTCString(), Date.now());
    await clearResolvedSyncWarnings(clean);
    return attention().reason;
  };
  expect(await reasonWhenOff(minutes)).toBe(reason);
  expect(await reasonWhenOff(0)).toBe(null);
  await reasonWhenOff(minutes);
  // A reason that asks for an update of the device outranks the clock: the wrong clock must not
  // overwrite it.
  attention().markPendingPull('schema_drift');
  await clearResolvedSyncWarnings(clean);
  expect(attention().reason).toBe('schema_drift');
  attention().clearPendingPull();
  forgetServerClock();
});

it('tells once of a wrong clock, and not anew when a sleep has hidden the difference', async () => {
  useNoticeStore.setState({ notices: [] });
  noteServerDate(new Date(Date.now() - 2 * 86_400_000).toUTCString(), Date.now());
  await clearResolvedSyncWarnings(clean);
  // With the difference unknown the clock check returns early, so both the warning and the memory
  // that it was told of survive. The third cycle finds the clock wrong again, but already known as
  // wrong, and shows no second notice.
  forgetServerClock();
  await clearResolvedSyncWarnings(clean);
  expect(attention().reason).toBe('clock_skew');
  noteServerDate(new Date(Date.now() - 2 * 86_400_000).toUTCString(), Date.now());
  await clearResolvedSyncWarnings(clean);
  expect(useNoticeStore.getState().notices).toMatchObject([{ title: "Check this device's date and time" }]);
  attention().clearPendingPull();
  forgetServerClock();
});

it('a pull answers the news of the server, whatever waits to be sent', async () => {
  // The waiting row would hold back a reason such as "offline"; news of the server is answered
  // before the queue is even asked.
  await queueRow({ payload: { store_id: 'shop-a' } });
  attention().markPendingPull('push_received');
  await clearResolvedSyncWarnings(clean);
  expect(attention().hasPendingPull).toBe(false);
});

it('keeps the attention while changes wait, and takes back only its own warnings', async () => {
  await queueRow({ payload: { store_id: 'shop-a' } });
  attention().markPendingPull('offline');
  const criticalConvergenceWarning = getTransientCriticalConvergenceWarning('login');
  // Both fields are checked for a transient convergence warning. Only the first holds one, so the
  // passcode message must come through untouched.
  useAuthStore.setState({ criticalConvergenceWarning, offlineRecoveryMessage: 'Change your passcode soon.' });
  await clearResolvedSyncWarnings(clean);
  expect(attention().hasPendingPull).toBe(true);
  expect(useAuthStore.getState()).toMatchObject({
    criticalConvergenceWarning: null,
    offlineRecoveryMessage: 'Change your passcode soon.',
  });
});

it('lets a till write again that was away for long, but only after a pull that brought something', async () => {
  await setLastSuccessfulSyncAt('2026-01-01T00:00:00.000Z');
  expect(await isOfflineMutationBlocked()).toBe(true);
  // The failed cycle is counted, but no time is stamped, so the till stays blocked.
  await recordCatchUpFreshness({ ...clean, status: 'failed', pullSuccess: false }, atShop);
  expect(attention().catchUp).toMatchObject({ storeId: 'shop-a', failedCycles: 1 });
  expect(await readOutletPullFreshnessAt()).toBeNull();
  expect(await isOfflineMutationBlocked()).toBe(true);

  useSyncAttentionStore.setState({ catchUp: null });
  // Put off for an open sale, or with more to come.
  await recordCatchUpFreshness({ ...clean, pullRan: false }, atShop);
  expect(await isOfflineMutationBlocked()).toBe(true);

  // Only now have both the pull and the whole cycle succeeded: the stamped time moves from January
  // to the present and the block falls.
  await recordCatchUpFreshness(clean, atShop);
  expect(attention().catchUp).toMatchObject({ failedCycles: 0 });
  expect(await isOfflineMutationBlocked()).toBe(false);
  expect(await getLastSuccessfulSyncAtMs()).toBeGreaterThan(Date.now() - 60_000);
});
