/*
 * Runs whole sync cycles through runSyncCycle against a test server whose answers can be made to
 * fail, get lost or come late. A sale goes from sell() into the local queue, from there to the
 * server by push, and changes made at the server come back by pull. The tests judge by the cycle's
 * result, the status of the queue row and what the server has stored. Engine, breaker, pause and
 * cooldowns are module state shared by all tests, so what one test leaves behind has to be undone
 * before the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { hasUnsettledCycleOtherThan } from '@/lib/sync/cycle/cycle-watchdog';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { resetCooldownsForTests } from '@/services/api/rate-limits';
import { CYCLE_WATCHDOG_MS, engineState } from '@/services/local-write/engine-state';
import {
  installSyncEngine,
  isSyncInProgress,
  requestSync,
  triggerThrottledSync,
} from '@/services/local-write/sync-calls';
import { withSignedInCashier } from '@/services/session/testing';
import { syncService } from '@/services/sync/outbox';
import { readRow } from '@/services/sync/outbox/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import { syncEvents } from '@/stores/sync-events';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { recordSyncSuccess } from './circuit';
import { clearDeviceSyncPause } from './device-pause';
import { runSyncCycle } from './engine';
import { pauseSync, resumeSync, waitForActiveSync } from './index';
import { cancelRetry } from './retry';

const { storeId, cashier } = TINY;
const COCOA = TINY.products[0];
const server = withSignedInCashier();

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
// Several tests end with failures booked or fake timers running. Without this reset an open
// breaker, a paused device or a cooldown would turn away the cycles of the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  recordSyncSuccess();
  clearDeviceSyncPause();
  resetCooldownsForTests();
});

/** What the till queues for a sale of one tin. */
async function sell(): Promise<{ saleId: string; rowId: string }> {
  const saleId = newId();
  const now = new Date().toISOString();
  const price = COCOA.price;
  // One unit without tax, so total, subtotal and unit price are the same number.
  const transaction = {
    id: saleId,
    store_id: storeId,
    cashier_id: cashier.id,
    total_cents: price,
    subtotal_cents: price,
    tax_cents: 0,
    payment_method: 'cash',
    payment_status: 'completed',
    created_at: now,
  };
  const line = { id: newId(), product_id: COCOA.id, product_name: COCOA.name, quantity: 1, unit_price_cents: price };
  // The movement of -1 is what stockAtServer later shows as COCOA.stock - 1; a sale booked twice
  // would show as -2.
  const movement = { adjustment_id: newId(), store_id: storeId, product_id: COCOA.id, quantity_change: -1 };
  const payload = {
    type: 'transaction',
    idempotency_key: newId(),
    transaction,
    items: [line],
    adjustments: [movement],
  };
  // The queue row's entityId carries the outlet before the sale id, while the transaction itself
  // has the bare id. soldAtServer compares bare ids, so tests use saleId for the server and rowId
  // for the queue.
  const rowId = await syncService.enqueue(
    { entityType: 'transactions', entityId: `${storeId}:${saleId}`, operation: 'create', payload },
    { db: await getLocalDb(), assertPolicy: false },
  );
  return { saleId, rowId };
}

/**
 * Matches the end of the URL, so a request with a query string after the path isn't counted.
 */
const requests = (fetches: { mock: { calls: unknown[][] } }, path: string) =>
  fetches.mock.calls.filter(([url]) => String(url).endsWith(path)).length;
const soldAtServer = () =>
  server()
    .store.ofOutlet('sales', storeId)
    .map((sale) => sale.id);
const stockAtServer = () => server().store.get('inventory', `${storeId}:${COCOA.id}`)?.quantity;
const statusOf = async (rowId: string) => (await readRow(rowId))?.sync_status;

describe('a sale', () => {
  it('made offline reaches the server once, and comes back with the changes of others', async () => {
    goOffline();
    const { saleId, rowId } = await sell();
    // Offline the cycle ends before the push, so the row isn't taken and stays 'pending' for the
    // next one.
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'skipped', pullRan: false });
    expect(await statusOf(rowId)).toBe('pending');

    goOnline(server().url);
    // Changed before the cycle starts, so that a single cycle has both a sale to send and a new
    // name to take in.
    server().store.change({}, (write) => write.put('products', { id: COCOA.id, name: 'Cocoa, new tin' }));
    expect(await runSyncCycle('manual')).toMatchObject({
      status: 'success',
      succeeded: 1,
      queueDepthBefore: 1,
      queueDepthAfter: 0,
      pullRan: true,
      pullSuccess: true,
    });
    // The second cycle finds nothing to send: processed is 0 and the server still holds one sale.
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', processed: 0 });
    expect(soldAtServer()).toEqual([saleId]);
    expect(await statusOf(rowId)).toBe('synced');
    const db = await getLocalDb();
    expect(await db.getFirstAsync('SELECT name FROM products WHERE id = ?', [COCOA.id])).toEqual({
      name: 'Cocoa, new tin',
    });
  });

  it('is not doubled when the answer got lost after the server had saved it', async () => {
    const { saleId, rowId } = await sell();
    // The server saves the sale, but the device sees a push that failed without a status code.
    // isServerAnswering then says no, and the cycle leaves out its pull.
    server().faults.next('/sync/push', { kind: 'answer-lost' });
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'failed', succeeded: 0, pullRan: false });
    expect(await statusOf(rowId)).toBe('pending');

    // The row goes out again with the idempotency_key queued in its payload. The server reports
    // success, yet holds one sale and has lowered the stock once.
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
    expect(soldAtServer()).toEqual([saleId]);
    expect(stockAtServer()).toBe(COCOA.stock - 1);
  });
});

describe('without anybody asking again', () => {
  beforeEach(() => installSyncEngine(runSyncCycle));
  afterEach(async () => {
    // The order matters: with the engine removed and the retry cancelled first, nothing new should
    // start while the last cycle is awaited. Otherwise a follow-up could run on into the next
    // test.
    installSyncEngine(null);
    cancelRetry();
    await engineState.inFlight;
  });

  /** The work is done once, when the server has answered such a request and the device hasn't heard it yet. */
  function beforeAnswer(path: string, work: () => unknown): void {
    // Taken before the spy is set, as the mock would otherwise call itself without end.
    const realFetch = fetch;
    let isDone = false;
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
      const answer = await realFetch(url, init);
      if (isDone || !String(url).includes(path)) return answer;
      // Set before the work is awaited, so that another request to the same path meanwhile passes
      // straight through and doesn't start the work again.
      isDone = true;
      engineState.lastStartMs = 1; // the follower needn't wait for its throttle
      await work();
      return answer;
    });
  }

  const renameAtServer = () =>
    server().store.change({}, (write) => write.put('products', { id: COCOA.id, name: 'Cocoa, new tin' }));
  async function expectRenamedHere(): Promise<void> {
    const db = await getLocalDb();
    // The follow-up cycle runs after the awaited one has returned, so the test polls until the
    // query finds a row.
    await vi.waitUntil(() => db.getFirstAsync("SELECT 1 FROM products WHERE name = 'Cocoa, new tin'"));
  }

  it('a sale goes that was made after the cycle’s upload', async () => {
    // In runCycle the push comes before the pull, so a sale made during the pull has missed its
    // upload and processed stays 0. It reaches the server by the follow-up that requestSync asks
    // for.
    beforeAnswer('/sync/pull', () => sell().then(requestSync));
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', processed: 0 });
    await vi.waitFor(() => expect(soldAtServer()).toHaveLength(1));
  });

  it('a sale goes that was made during a download', async () => {
    beforeAnswer('/bootstrap', () => sell().then(requestSync));
    await storeService.downloadAndBootstrapStore(storeId);
    await vi.waitFor(() => expect(soldAtServer()).toHaveLength(1));
  });

  it('a change comes that the server told of too late for the cycle’s pull', async () => {
    // Takes in what the server already has, so that the rename below is the one change still to
    // come.
    await runSyncCycle('manual');
    beforeAnswer('/sync/pull', () => {
      renameAtServer();
      // Not awaited: the cycle can't go on before this callback returns, so waiting here for a
      // sync could make each wait for the other.
      void triggerThrottledSync(5000, 'background');
    });
    await runSyncCycle('manual');
    await expectRenamedHere();
  });

  it('a change comes whose pull was stopped by a pause', async () => {
    renameAtServer();
    // The pause falls between the server's answer and the device's handling of it, so the rename
    // is not taken in. After resumeSync the pull has to come without a further call from the test.
    beforeAnswer('/sync/pull', pauseSync);
    expect(await runSyncCycle('manual')).toMatchObject({ pullRan: false });
    resumeSync();
    await expectRenamedHere();
  });

  it('a change comes whose pull failed after the upload had arrived', async () => {
    // With a sale that arrives, the failed pull makes the cycle 'partial'; with nothing sent it
    // would be 'failed'.
    await sell();
    renameAtServer();
    server().faults.always('/sync/pull', { kind: 'status', status: 500 });
    // Only the timeout functions are faked, so the clock and other timers stay real while the
    // planned retry can be fired by hand.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'partial' });
    // The server is healed before the clock moves on, so the retry that bookResult planned meets a
    // working pull. Real timers come back right after, because the retried cycle and the polling
    // need them.
    server().faults.clear();
    engineState.lastStartMs = 1;
    vi.advanceTimersByTime(12_000);
    vi.useRealTimers();
    await expectRenamedHere();
  });
});

describe('callers', () => {
  it('share one cycle, and all get its result', async () => {
    await sell();
    const fetches = vi.spyOn(globalThis, 'fetch');
    const [first, ...others] = await Promise.all([
      runSyncCycle('manual'),
      runSyncCycle('background'),
      runSyncCycle('desktop-focus'),
    ]);
    expect(first).toMatchObject({ status: 'success', succeeded: 1 });
    // toBe asks for the very same object: the later callers got the first cycle's result and not
    // an equal one from a cycle of their own.
    for (const other of others) expect(other).toBe(first);
    expect(requests(fetches, '/sync/push')).toBe(1);
  });

  it('who asked for a pull get one, together, when the cycle under way left its own out', async () => {
    let endCycle = (_result: SyncCycleResult) => {};
    // The engine is kept busy by a promise that the test ends itself, so it can choose the result
    // that the waiting callers get. The executor runs at once, so endCycle is already the real one
    // when it is called.
    engineState.inFlight = new Promise((end) => {
      endCycle = end;
    });
    const asked = [1, 2].map(() => runSyncCycle('manual', { userRequested: true }));
    const automatic = runSyncCycle('background');
    // Gives the three calls time to reach their wait for inFlight. Ended sooner, they would find
    // an idle engine and start a cycle without having shared this one.
    await new Promise(setImmediate);
    const skipped = resultWithoutWork('background', { pullRan: false });
    // Cleared before the promise ends, as runAnnounced does in its finally block. Otherwise the
    // callers who need a pull would find inFlight still set and be handed the skipped result.
    engineState.inFlight = null;
    endCycle(skipped);

    const [first, second] = await Promise.all(asked);
    expect(first).toMatchObject({ status: 'success', pullRan: true });
    // The first to wake starts the pull, and the second then finds that cycle in inFlight and
    // joins it. The automatic caller asked for no pull of its own and takes the skipped result.
    expect(second).toBe(first);
    expect(await automatic).toBe(skipped);
  });

  it('are turned away while sync is paused, until the last pause has ended', async () => {
    const paused = { status: 'skipped', errorMessage: 'Sync paused for critical database operation' };
    pauseSync();
    // Pauses are counted: after two of them one resume still leaves sync paused.
    pauseSync();
    expect(await runSyncCycle('manual')).toMatchObject(paused);
    resumeSync();
    expect(await runSyncCycle('manual')).toMatchObject(paused);
    resumeSync();
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success' });
  });

  it('are turned away in a tab that does not lead', async () => {
    vi.stubGlobal('document', {});
    vi.spyOn(getSingleInstanceManager(), 'getStatus').mockReturnValue('secondary');
    expect(await runSyncCycle('manual')).toMatchObject({
      status: 'skipped',
      errorMessage: expect.stringContaining('Another tab'),
    });
  });

  it('see nothing of a cycle that ran by itself and found nothing', async () => {
    // Takes in what is there already, so that the next background cycle is idle.
    await runSyncCycle('background');
    const seen: boolean[] = [];
    const unsubscribe = syncEvents.subscribe((isSyncing) => seen.push(isSyncing));
    await runSyncCycle('background');
    expect(seen).toEqual([]);
    await sell();
    await runSyncCycle('background');
    // A quiet cycle doesn't announce its start, but this one sent a sale and so isn't idle: its
    // end is announced, which gives a single false. The manual cycle after it adds true and false.
    expect(seen).toEqual([false]);
    await runSyncCycle('manual');
    expect(seen).toEqual([false, true, false]);
    unsubscribe();
  });
});

describe('a server that refuses', () => {
  it('the session gets one renewal a request', async () => {
    const { rowId } = await sell();
    const fetches = vi.spyOn(globalThis, 'fetch');
    // Two refusals: one for the first try and one for the repeat after the renewal. The request
    // then gives up without a second renewal, and the row goes back to 'pending'.
    server().faults.next('/sync/push', { kind: 'status', status: 401 }, 2);
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'failed' });
    expect(requests(fetches, '/auth/refresh')).toBe(1);
    expect(await statusOf(rowId)).toBe('pending');

    // With a single 401 the repeat after the renewal gets through, and the user stays signed in.
    server().faults.next('/sync/push', { kind: 'status', status: 401 });
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
  });

  it('again and again is left alone by sync that nobody asked for', async () => {
    server().faults.always('/sync/pull', { kind: 'status', status: 500 });
    // Three failures in a row open the breaker, so the fourth background cycle is skipped. A
    // manual one passes it, and its success closes the breaker for background sync too.
    for (let failures = 0; failures < 3; failures += 1) {
      expect(await runSyncCycle('background')).toMatchObject({
        status: 'failed',
        errorMessage: expect.stringMatching(/^Pull failed/),
      });
    }
    expect(await runSyncCycle('background')).toMatchObject({
      status: 'skipped',
      errorMessage: expect.stringMatching(/^Circuit breaker OPEN \(wait \d+s\)$/),
    });
    server().faults.clear();
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success' });
    expect(await runSyncCycle('background')).toMatchObject({ status: 'success' });
  });

  it('for too many requests is given the time it asks for', async () => {
    const { saleId } = await sell();
    server().faults.next('/sync/push', { kind: 'rate-limited', waitSeconds: 20 });
    // runCycle throws a rate limit instead of putting it in a result, and bookError passes it on,
    // so the caller sees a rejection.
    await expect(runSyncCycle('manual')).rejects.toMatchObject({ statusCode: 429 });
    expect(await runSyncCycle('manual')).toMatchObject({ errorMessage: 'API rate limited (wait 20s)' });
    // Two barriers hold after a 429: the cooldown of the API, which stops even a manual cycle, and
    // the breaker. With the cooldown cleared the breaker still stops background sync, while a
    // manual cycle gets through.
    resetCooldownsForTests();
    expect(await runSyncCycle('background')).toMatchObject({ errorMessage: 'Circuit breaker OPEN (wait 20s)' });
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success' });
    expect(soldAtServer()).toEqual([saleId]);
  });

  it('this device is asked again only when a person does', async () => {
    const visited: string[] = [];
    const stopNavigation = provideNavigation((path) => visited.push(path));
    await sell();
    // The refusal is thrown by the cycle, but bookError turns it into a skipped result, so here
    // the caller sees no rejection.
    server().faults.next('/sync/push', { kind: 'status', status: 403, body: { reason: 'device_blocked' } });
    const paused = {
      status: 'skipped',
      errorMessage: 'Device access paused (device_blocked)',
      pullError: 'device_blocked',
    };
    expect(await runSyncCycle('background')).toMatchObject(paused);
    expect(useAuthStore.getState().deviceAuthStatus).toMatchObject({ isAuthorized: false, status: 'blocked' });
    expect(visited).toEqual([`/(auth)/device-auth?storeId=${storeId}`]);

    // The fault was good for one request, so the server would accept the device by now; it is the
    // remembered pause that turns this cycle away. The manual cycle clears the pause before it
    // looks at the gates.
    expect(await runSyncCycle('background')).toMatchObject(paused);
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
    expect(await runSyncCycle('background')).toMatchObject({ status: 'success' });
    stopNavigation();
  });
});

it('gives up a cycle that hangs, but not the rows that it may still be sending', async () => {
  const { saleId, rowId } = await sell();
  const realFetch = fetch;
  const heldPushes: (() => void)[] = [];
  const pushed = new Promise<void>((hasPushed) => {
    vi.spyOn(globalThis, 'fetch').mockImplementation((url, init) => {
      // The request really goes out, but without the abort signal, so the watchdog can't end it.
      // The cycle keeps hanging on an answer that the test holds back.
      const answer = realFetch(url, { ...init, signal: null });
      // Only the first push is held; the pushes of later cycles go through.
      if (heldPushes.length > 0 || !String(url).endsWith('/sync/push')) return answer;
      return new Promise((resolve) => {
        heldPushes.push(() => resolve(answer));
        hasPushed();
      });
    });
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const hung = runSyncCycle('manual');
  await pushed;
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const idle = expect(waitForActiveSync(1000)).rejects.toThrow('A sync is still finishing');
  await vi.advanceTimersByTimeAsync(CYCLE_WATCHDOG_MS);
  await idle;
  // bookError builds this result from the watchdog's own time limit and doesn't work out a
  // cadence, hence the exact duration and the null.
  expect(await hung).toMatchObject({ status: 'failed', durationMs: CYCLE_WATCHDOG_MS, cadence: null });
  expect(isSyncInProgress()).toBe(false);
  vi.useRealTimers();

  // The engine is free again, but the hung cycle still holds its token, which runCycle gives back
  // only when it has really ended. Until then its row stays 'processing' and a new cycle leaves it
  // alone; otherwise two cycles could be sending it at once.
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', processed: 0 });
  expect(await statusOf(rowId)).toBe('processing');

  // Now the hung cycle can end and give back its token. The next cycle reclaims the row and sends
  // it again, and the server still holds the sale once.
  heldPushes[0]?.();
  await vi.waitFor(() => expect(hasUnsettledCycleOtherThan()).toBe(false));
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
  expect(soldAtServer()).toEqual([saleId]);
});
