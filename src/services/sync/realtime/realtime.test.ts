/*
 * Drives the realtime channel from connection to pull against a test server and a local database,
 * and checks the event filter, the wake-only handlers and the emitter more directly. The tests
 * share one `socketService`, one engine state and one `cycle` mock, so each must leave no
 * listener, running sync or throttle time behind. Waiting promises are created before the action
 * that fulfils them, because an event that has passed isn't repeated.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { lastSuccessfulSyncAtKeyForStore } from '@/lib/sync/cycle/status-keys';
import * as runtime from '@/platform/app/runtime';
import { engineState } from '@/services/local-write/engine-state';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { withSignedInCashier } from '@/services/session/testing';
import { waitForActiveSync } from '@/services/sync/background-sync';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { signIn } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { shouldIgnoreSocketEvent } from './event-filter';
import { initializeWakeOnlyRealtimeSyncHandlers } from './handlers';
import { catchupCursorKey, socketService } from './socket-service';
import { startRealtime } from './start';

const { storeId, owner, products } = TINY;
const server = withSignedInCashier();
/**
 * Wraps the real sync cycle, so pulls do change the database while their calls are counted.
 */
const cycle = vi.fn(runSyncCycle);

/**
 * A test that starts handlers puts their stop function here, so that `afterEach` ends them even
 * when an assertion fails.
 */
let stop = () => {};
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The pull after an event is due as early as it may be.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  installSyncEngine(cycle);
  await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
});
// The order matters: handlers stop first so that no event asks for another pull, then the running
// sync ends, and only then is its engine taken away. Clearing `cycle` lets `settle` wait for a
// call of its own test instead of finding an old one.
afterEach(async () => {
  stop();
  stop = () => {};
  await waitForActiveSync();
  installSyncEngine(null);
  engineState.lastStartMs = 0;
  cycle.mockClear();
});

const isConnected = () => vi.waitFor(() => expect(socketService.getState()).toBe('authenticated'));
/**
 * Listens from the moment of the call and leaves after the first event, so call it before whatever
 * causes the event.
 */
const heard = (event: string) =>
  new Promise<unknown>((resolve) => {
    const listener = (payload: unknown) => {
      socketService.off(event, listener);
      resolve(payload);
    };
    socketService.on(event, listener);
  });

function nextPull(table: string): Promise<LocalDataEvent> {
  return new Promise((resolve) => {
    const unsubscribe = localDataEvents.subscribe((event) => {
      // Other writes to the table don't count. A realtime handler may write the same row sooner,
      // and that would not prove that a pull took place.
      if (event.source !== 'background-sync' || !event.tables.includes(table)) return;
      unsubscribe();
      resolve(event);
    });
  });
}

/** The pull that every connection asks for, so that the next one has its own cause. */
async function settle(): Promise<void> {
  await isConnected();
  await vi.waitFor(() => expect(cycle).toHaveBeenCalled());
  await waitForActiveSync();
  engineState.lastStartMs = 0;
}

it('brings another device’s change at once', async () => {
  stop = startRealtime();
  await settle();
  const pulled = nextPull('products');
  // The other device id is essential: a change from this device would come back as its own echo
  // and be ignored.
  const office = await signIn(server(), owner, { deviceId: 'office' });
  await office.push({
    id: 'op-1',
    entity_type: 'products',
    entity_id: products[0].id,
    operation: 'update',
    payload: { id: products[0].id, name: 'Cocoa, new tin', changed_fields: ['name'], version: 1 },
  });
  await pulled;
  const db = await getLocalDb();
  expect(await db.getFirstAsync('SELECT name FROM products WHERE id = ?', [products[0].id])).toEqual({
    name: 'Cocoa, new tin',
  });
});

describe('a token that the server refuses', () => {
  it('is renewed, and the channel opens with the new one', async () => {
    // The refused token leads to one session renewal. The same socket then connects again, and its
    // `auth` callback reads the new token from storage.
    await secureStorage.setAuthToken('worn-out');
    stop = startRealtime();
    await isConnected();
    expect(await secureStorage.getAuthToken()).not.toBe('worn-out');
  });

  it('and can’t be renewed closes the channel, until the session is good again', async () => {
    const good = (await secureStorage.getAuthToken()) ?? '';
    await secureStorage.setAuthToken('worn-out');
    // Whoever else asks for a new token meanwhile must fail as well.
    server().faults.always('/auth/refresh', { kind: 'status', status: 503 });
    const fetches = vi.spyOn(globalThis, 'fetch');
    stop = startRealtime();
    // "disconnected" is also the state before any channel opens, so a request must have gone out
    // before that state means anything.
    await vi.waitFor(() => expect(fetches).toHaveBeenCalled());
    await vi.waitFor(() => expect(socketService.getState()).toBe('disconnected'));

    server().faults.clear();
    await secureStorage.setAuthToken(good);
    // Two steps, because the session is followed only when `authMode` changes. Closing the socket
    // kept the outlet id but dropped the socket, so `connect` opens a new one for the same outlet.
    useAuthStore.getState().setAuthMode('reauth_required');
    useAuthStore.getState().setAuthMode('online');
    await isConnected();
  });
});

it('follows the session: closed without one, at the open outlet with one', async () => {
  stop = startRealtime();
  await isConnected();
  useAuthStore.setState({ isAuthenticated: false });
  // No waiting is needed: the store calls its subscribers synchronously, and `disconnect` closes
  // the socket at once.
  expect(socketService.isConnected()).toBe(false);
  // A wake reconnects only while an outlet id is held, and `disconnect` has cleared it.
  socketService.recoverFromWake('electron-wake');
  expect([socketService.getState(), socketService.getStoreId()]).toEqual(['disconnected', null]);
  useAuthStore.setState({ isAuthenticated: true });
  await isConnected();
  expect(socketService.getStoreId()).toBe(storeId);
});

it('tells apart a catch-up and the demand for a new download', async () => {
  const catchUps = vi.fn();
  socketService.on('sync:catchup', catchUps);
  // A pull of its own would put the cursor right before the channel can complain of it.
  installSyncEngine(null);
  await waitForActiveSync();
  // The channel goes by the later of the two, and a catch-up of the test before may just have been noted.
  const keys = [lastSuccessfulSyncAtKeyForStore(storeId), catchupCursorKey(storeId)];
  await syncService.setAppStateEntries(keys.map((key) => ({ key, value: '2026-01-01' })));
  server().store.compact();
  const demand = heard('sync:bootstrap_required');
  stop = startRealtime();
  // The server's answer comes in as `sync:catchup`; `receive` passes it on under the other name
  // because `bootstrap_required` is set. That is why the catch-up listener must stay silent.
  expect(await demand).toMatchObject({ bootstrap_required: true, code: 'CURSOR_PAST_RETENTION' });
  expect(catchUps).not.toHaveBeenCalled();
  // The service outlives the test, and so would this listener.
  socketService.off('sync:catchup', catchUps);
});

it('a browser’s tab isn’t sent what it missed beside the pull that brings it', async () => {
  // Makes `readLastSyncTimestamp` return null, so no `sync:request` goes out after connecting.
  vi.spyOn(runtime, 'isWebBrowser').mockReturnValue(true);
  const catchUps = vi.fn();
  socketService.on('sync:catchup', catchUps);
  const rename = (name: string) =>
    server().store.change({}, (write) => write.put('products', { id: products[0].id, name }));
  // Changed before the channel opens, so only a catch-up or the pull could bring it; "News" below
  // is sent live.
  rename('Missed');
  stop = startRealtime();
  await settle();
  const news = heard('product:update');
  rename('News');
  // The live event gives the absence of a catch-up a point at which to be checked; straight after
  // connecting, the check would prove little.
  await news;
  expect(catchUps).not.toHaveBeenCalled();
  socketService.off('sync:catchup', catchUps);
});

describe('events', () => {
  it.each([
    ['of another outlet', { changes: { storeId: 'second' } }, true],
    ['of no named outlet', { id: 'p1' }, false],
    ['of this device', { store_id: storeId, origin_device_id: 'till-1' }, true],
    ['of another device', { store_id: storeId, origin_device_id: 'office' }, false],
  ])('%s', async (_whose, payload, isIgnored) => {
    // Set by hand because no connection is opened here; the next one overwrites it.
    socketService.deviceId = 'till-1';
    expect(await shouldIgnoreSocketEvent('product:update', payload)).toBe(isIgnored);
  });

  it('wake a browser tab only while it leads, and one pull answers many', async () => {
    await waitForActiveSync();
    cycle.mockClear();
    let canRunSync = false;
    const leader = vi.fn(async () => ({ canRunSync }));
    stop = initializeWakeOnlyRealtimeSyncHandlers(leader);
    // While one set of handlers is active, a second start adds none and gets a stop function that
    // does nothing. Calling it must leave the first set listening.
    const second = initializeWakeOnlyRealtimeSyncHandlers(leader);
    second();
    socketService.emit('product:update', { id: 'p1' });
    // The answer holds `canRunSync` as it was at this call, so raising the flag afterwards can't
    // turn this event into a pull.
    await vi.waitFor(() => expect(leader).toHaveBeenCalledOnce());

    canRunSync = true;
    for (let n = 0; n < 10; n += 1) socketService.emit('sale:update', { id: `s${n}` });
    await vi.waitFor(() => expect(cycle).toHaveBeenCalled());
    // One call for the product event and ten for the sales make 11. Leadership is asked for each
    // event, but the ten wakes share one timer and end in a single cycle.
    expect(leader).toHaveBeenCalledTimes(11);
    expect(cycle).toHaveBeenCalledExactlyOnceWith('background', { userRequested: false });
  });
});

it('calls nobody who has left, and goes on when somebody fails', async () => {
  const calls: string[] = [];
  const twice = () => calls.push('twice');
  const fails = () => {
    calls.push('fails');
    throw new Error('no');
  };
  const last = () => calls.push('last');
  socketService.on('x', twice).on('x', twice).on('x', fails).on('x', last);
  // "x" has listeners and gives true even though one throws; nobody ever listened to "y", so it
  // gives false.
  expect([socketService.emit('x'), socketService.emit('y')]).toEqual([true, false]);
  // Can be checked at once: each listener runs synchronously inside `emit`, and the error is
  // caught for that listener alone.
  expect(calls).toEqual(['twice', 'twice', 'fails', 'last']);
  socketService.off('x', twice).off('x', fails);
  socketService.emit('x');
  // The first four entries are from the first `emit`. One `off` removed both entries of `twice`,
  // so only `last` is added.
  expect(calls.slice(4)).toEqual(['last']);
  socketService.off('x', last);
});
