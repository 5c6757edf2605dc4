import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { onTurn } from '@/db/on-turn';
import { useTestDb } from '@/db/testing';
import { getUserCurrentStoreIdKey, secureStorage } from '@/lib/access/secure-storage';
import { delay } from '@/lib/dates/time';
import { keyValueStore } from '@/platform/storage/key-value';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { cocoaFor, sell } from '@/services/sales/testing';
import '@/services/session';
import { lookForServer } from '@/services/session/back-online';
import { findSetupRoute } from '@/services/session/landing';
import { closeOpenOutlet } from '@/services/session/open-outlet';
import { enterOutlet, enterOutletAndNavigate, openOutlet } from '@/services/session/outlet-entry';
import { markCleanShutdown } from '@/services/session/shutdown-marks';
import { staffService } from '@/services/session/staff';
import { followTabInFront, workAtOwnOutlet } from '@/services/session/tab-in-front';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { INITIAL_SESSION } from '@/stores/session-state';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';

const { storeId, owner } = TINY;
const HIRED = { firstName: 'Yaw', lastName: 'Osei', phone: '+233240000044', passcode: '481516', role: 'cashier' };
const session = useAuthStore.getState;

let server: TestServer;
let kioskId: string;
useTestDb();

beforeEach(async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  installSyncEngine(runSyncCycle);
  server = await startTestServer();
  goOnline(server.url);
  kioskId = openSecondOutlet(server.store).id;
  useAuthStore.setState({ ...INITIAL_SESSION, isLoading: false });
  // The evening before: both outlets are on the device, and the cashier has worked on it.
  await session().login(owner.phone, owner.passcode, storeId);
  for (const id of [kioskId, storeId]) await openOutlet(id);
  await staffService.createMember(storeId, HIRED);
  await session().logout();
  await session().login(HIRED.phone, HIRED.passcode, storeId);
  await openOutlet(storeId);
  await session().logout();
});
afterEach(async () => {
  await server.stop();
  invalidateUserStoresCache();
  await secureStorage.clear();
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const sellAt = (outletId: string, cents: number) =>
  sell(cocoaFor(cents, 'cash', cents, { store_id: outletId, cashier_id: session().user?.id, customer_id: undefined }));

const salesAt = (outletId: string) =>
  server.store
    .ofOutlet('sales', outletId)
    .map((sale) => sale.total_cents)
    .sort();

async function expectAllSent(): Promise<void> {
  for (let cycle = 0; cycle < 2; cycle += 1) await runSyncCycle('manual');
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
}

it('hired staff sell before the line is there and after they have entered their passcode for it', async () => {
  goOffline();
  await session().loginWithOfflinePasscode(HIRED);
  await sellAt(storeId, 1000);
  goOnline(server.url);
  await lookForServer();
  expect(session().authMode).toBe('reauth_required');
  await sellAt(storeId, 2000);
  await session().reconnectOnlineWithPasscode(HIRED.passcode);
  await sellAt(storeId, 3000);
  await expectAllSent();
  expect(salesAt(storeId)).toEqual([1000, 2000, 3000]);
});

it('an outlet that was opened while the line was gone sends what it sold', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  goOffline();
  await openOutlet(kioskId);
  await sellAt(kioskId, 1000);
  goOnline(server.url);
  await expectAllSent();
  expect(salesAt(kioskId)).toEqual([1000]);
});

it('what two tabs sold at two outlets goes out as a person turns from one to the other', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  const { currentStoreId, selectedStore } = session();
  await openOutlet(kioskId);
  await sellAt(kioskId, 1000);
  useAuthStore.setState({ currentStoreId, selectedStore });
  await sellAt(storeId, 2000);
  await workAtOwnOutlet();
  await expectAllSent();
  expect([salesAt(kioskId), salesAt(storeId)]).toEqual([[1000], [2000]]);
});

it('an outlet is left as soon as the tab that was in front before has ended its sync', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  vi.stubGlobal('document', {});
  vi.spyOn(getSingleInstanceManager(), 'getStatus').mockReturnValue('secondary');
  await sellAt(storeId, 2000);
  const left = enterOutlet({ storeId: kioskId, guardLeavingStore: true, deferConvergence: true });
  await delay(100);
  vi.stubGlobal('document', undefined);
  await left;
  expect([salesAt(storeId), session().selectedStore?.id]).toEqual([[2000], kioskId]);
});

it('an outlet that finishes opening in a tab behind keeps no sale back of the one in front', async () => {
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  const stop = followTabInFront();
  await secureStorage.setCurrentStoreId(kioskId);
  const key = `qivo_secure_${getUserCurrentStoreIdKey(owner.id)}`;
  page.dispatchEvent(Object.assign(new Event('storage'), { key }));
  await sellAt(storeId, 2000);
  await vi.waitFor(() => expect(salesAt(storeId)).toEqual([2000]));
  stop();
});

it('a tab that is loaded anew comes back with its own outlet, once what another one sold at the other is sent', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  });
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  const ofFirstTab = [...kept];
  await openOutlet(kioskId);
  await sellAt(kioskId, 1000);
  await markCleanShutdown();
  useAuthStore.setState(INITIAL_SESSION);
  for (const [key, value] of ofFirstTab) kept.set(key, value);
  await session().checkAuth();
  expect(session().selectedStore?.id).toBe(storeId);
  // As the workspace does at once.
  await findSetupRoute(storeId);
  await vi.waitFor(async () => expect(await secureStorage.getCurrentStoreId()).toBe(storeId));
  expect(salesAt(kioskId)).toEqual([1000]);

  await session().logout();
  expect([...kept]).toEqual([]);
});

it('an outlet that somebody was given after its download opens again without a line', async () => {
  await session().login(HIRED.phone, HIRED.passcode, storeId);
  const [member] = server.store.all('store_members').filter(({ user_id }) => user_id === session().user?.id);
  server.store.change({}, (write) => write.put('store_members', { ...member, id: 'at-kiosk', store_id: kioskId }));
  invalidateUserStoresCache();
  await openOutlet(kioskId);
  await openOutlet(storeId);
  goOffline();
  expect(await openOutlet(kioskId)).toMatchObject({ isBlocked: false });
});

it('an owner of several outlets goes online again from the Control Centre, and what a cashier has left goes out', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(kioskId);
  goOffline();
  await sellAt(kioskId, 1000);
  await closeOpenOutlet();
  session().requireOnlineLogin();
  goOnline(server.url);
  await session().reconnectOnlineWithPasscode(owner.passcode);
  expect(session()).toMatchObject({ authMode: 'online', currentStoreId: null, selectedStore: null });
  await expectAllSent();
  expect(salesAt(kioskId)).toEqual([1000]);
});

it('what waits for several outlets goes out by itself while their owner is in the Control Centre', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  goOffline();
  for (const id of [kioskId, storeId]) {
    await openOutlet(id);
    await sellAt(id, 1000);
  }
  await closeOpenOutlet();
  goOnline(server.url);
  await runSyncCycle('manual');
  await vi.waitFor(() => expect([salesAt(kioskId), salesAt(storeId)]).toEqual([[1000], [1000]]), { timeout: 30_000 });
  expect(session()).toMatchObject({ currentStoreId: null, selectedStore: null });
}, 60_000);

it('“Sync now” names the outlet whose changes wait here, where the open one has none', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  goOffline();
  await openOutlet(kioskId);
  await sellAt(kioskId, 1000);
  await openOutlet(storeId);
  goOnline(server.url);
  const answer = await syncNow();
  expect(answer?.text).toMatch(
    /^\d changes? of Tiny Kiosk waits? here\. Open Tiny Kiosk to send (it|them), or ask somebody who works there\.$/,
  );
});

it('the till of an outlet sends on while another one was only created', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  const outlet = { name: 'Third', store_code: '333-222-GH', currency_code: 'GHS', country_code: 'GH' };
  const { id } = await storeService.createStore(outlet);
  expect(await secureStorage.getStoreIdsForUser(owner.id)).toContain(id);
  await sellAt(storeId, 1000);
  await expectAllSent();
  expect(salesAt(storeId)).toEqual([1000]);
});

it('a till that missed more than one pull brings goes on by itself, and counts as up to date only then', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  await expectAllSent();
  const { lastSyncAt } = useSyncAttentionStore.getState();
  const customer = server.store.get('customers', TINY.customerId);
  server.store.change({}, (write) => {
    for (let n = 0; n < 25_000; n += 1) write.put('customers', { ...customer, id: `customer-${n}`, phone: null });
  });
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', pullRan: false });
  expect(useSyncAttentionStore.getState().lastSyncAt).toBe(lastSyncAt);
  const countHere = () => readRows("SELECT COUNT(*) AS n FROM customers WHERE id LIKE 'customer-%'");
  expect(await countHere()).toEqual([{ n: 20_000 }]);
  await vi.waitFor(async () => expect(await countHere()).toEqual([{ n: 25_000 }]), { timeout: 30_000, interval: 200 });
}, 90_000);

it('sales made while the server answers nothing but errors go by themselves afterwards', async () => {
  await session().login(owner.phone, owner.passcode, storeId);
  await openOutlet(storeId);
  server.faults.always('/sync/push', { kind: 'status', status: 500, body: { error: 'Broken' } });
  for (const cents of [1000, 2000, 3000]) {
    await sellAt(storeId, cents);
    for (let cycle = 0; cycle < 3; cycle += 1) await runSyncCycle('manual');
  }
  server.faults.clear();
  await runSyncCycle('manual');
  // A row that met a fault is left alone for ten minutes.
  await onTurn('test', (db) => db.runAsync("UPDATE sync_queue SET last_conflict_at = '2026-01-01T00:00:00.000Z'"));
  await expectAllSent();
  expect(salesAt(storeId)).toEqual([1000, 2000, 3000]);
}, 60_000);

it('forty sales get through a line that brings five kilobytes a second', async () => {
  await session().login(HIRED.phone, HIRED.passcode, storeId);
  await openOutlet(storeId);
  goOffline();
  const cartItems = Array.from({ length: 8 }, (_, index) => ({
    product_id: TINY.products[index % 3]?.id,
    product_name: `Something with a name of its own, ${index}`,
    quantity: 1,
    unit_price_cents: 100,
  }));
  const of = { store_id: storeId, cashier_id: session().user?.id, customer_id: undefined };
  for (let sales = 0; sales < 40; sales += 1) await sell(cocoaFor(800, 'cash', 800, { ...of, cartItems }));
  goOnline(server.url);
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation((url, options) =>
    // Cut off by the time that a request is given.
    String(options?.body ?? '').length > 60 * 5000
      ? Promise.reject(new TypeError('Failed to fetch'))
      : fetch(url, options),
  );
  await expectAllSent();
  expect(salesAt(storeId)).toHaveLength(40);
});

it('an outlet that is here opens within seconds on a line that has just died', async () => {
  const visited: string[] = [];
  const enter = (id: string) =>
    enterOutletAndNavigate({ storeId: id, router: { replace: (route) => void visited.push(route) } });
  await session().login(owner.phone, owner.passcode, storeId);
  for (const id of [kioskId, storeId]) await enter(id);
  server.faults.always(/./, { kind: 'slow', ms: 12_000 });
  const before = Date.now();
  await enter(kioskId);
  expect(Date.now() - before).toBeLessThan(8000);
  expect(visited).toHaveLength(3);
  expect(session()).toMatchObject({ selectedStore: { id: kioskId }, isLoading: false });
}, 60_000);
