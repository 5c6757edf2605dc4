/*
 * Checks what the server has on file about a device's sync after a heartbeat. The first test goes
 * through whole cycles, where the follow-up step decides whether a heartbeat is due; the others
 * call `reportSyncHealthHeartbeat` directly with a made-up result and so pass by that throttle.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow, secondsAgo } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { runSyncCycle } from './engine';
import { reportSyncHealthHeartbeat } from './heartbeat';

const { storeId } = TINY;
const server = withSignedInCashier();
/**
 * Reads the server's store anew at each call, and gives undefined as long as no device is filed
 * there, which lets the tests poll it.
 */
const healthAtServer = () => server().store.ofOutlet('store_devices', storeId)[0]?.health;

afterEach(() => void vi.useRealTimers());

it('follows a cycle, but not each of those that end alike', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const { timestamp } = await runSyncCycle('manual');
  expect(await vi.waitUntil(healthAtServer)).toMatchObject({ last_push_at: timestamp, last_pull_at: timestamp });

  // Watching starts after the first heartbeat has arrived, so the single call counted below
  // belongs to the third cycle; the second ended like the first and stayed silent.
  const calls = vi.spyOn(globalThis, 'fetch');
  await runSyncCycle('manual');
  // Exactly the interval: 300,000 ms is not less than 300,000 ms, so the same news is sent again.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 });
  const later = await runSyncCycle('manual');
  await vi.waitFor(() => expect(healthAtServer()).toMatchObject({ last_pull_at: later.timestamp }));
  expect(calls.mock.calls.filter(([url]) => String(url).endsWith('/heartbeat'))).toHaveLength(1);
});

it('tells what waits here, for which outlet and since when', async () => {
  const [old, recent] = [secondsAgo(2 * 86_400), secondsAgo(60)];
  // A failed row that needs review counts as failed but not as waiting: 2 pending + max(0, 1
  // failed - 1 in review) gives a `waiting_count` of 2.
  const stopped = { sync_status: 'failed', retry_policy_reason: 'needs_review', last_error: 'Refused' } as const;
  await queueRow({ ...stopped, entity_type: 'cash_ups', payload: { store_id: storeId }, created_at: old });
  await queueRow({ payload: { store_id: storeId } });
  await queueRow({ payload: { store_id: 'other' }, created_at: recent });
  const errorMessage = 'Pull failed: no answer';
  await reportSyncHealthHeartbeat(resultWithoutWork('manual', { status: 'partial', errorMessage }));
  // The plain counts span the whole outbox, the other outlet's row included, hence 2 pending.
  // `queue_report` covers this outlet alone, hence 1. An error that begins with "Pull failed" also
  // keeps a partial cycle without sent rows from counting as a push.
  expect(healthAtServer()).toMatchObject({
    last_push_at: null,
    last_pull_at: null,
    last_error: errorMessage,
    pending_count: 2,
    failed_count: 1,
    waiting_count: 2,
    needs_review_count: 1,
    queue_report: { pending: 1, failed: 1, oldestWaitingAt: old },
    other_outlet_reports: [{ store_id: 'other', pending: 1, failed: 0, oldestWaitingAt: recent }],
    unresolved_money_conflicts_over_24h: 1,
  });
});

it('doesn’t report a pull that was left out', async () => {
  const { timestamp, ...result } = resultWithoutWork('manual', { status: 'success' });
  // `pullSuccess` is true here although nothing was pulled; `pullRan` tells the two apart.
  await reportSyncHealthHeartbeat({ ...result, timestamp, pullSuccess: true, pullRan: false });
  expect(healthAtServer()).toMatchObject({ last_push_at: timestamp, last_pull_at: null });
});

it('signs nobody out when the server no longer accepts the session', async () => {
  // Each request is refused, the heartbeat's included. The call resolves all the same, because it
  // catches its own errors.
  server().faults.always(/./, { kind: 'status', status: 401 });
  await reportSyncHealthHeartbeat(resultWithoutWork('manual', { status: 'failed' }));
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
});
