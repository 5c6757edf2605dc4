/*
 * Runs the permission services against a test server and a local test database, with a cashier
 * signed in. The first group follows the server's answer through memory, device storage and
 * overlapping requests, the second the role read from local memberships, and the third what a
 * screen sees when it joins both. Grants, the outlet list and the network state live outside the
 * cases, so they are set up or cleared around each one. Faults at the server and spies on the
 * database bring about slow, refused and failing answers.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { isOnline } from '@/lib/network';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService, invalidateUserStoresCache } from '@/services/access/auth';
import { useAuthStore } from '@/stores/auth-store';
import { hidePermissionDenied, usePermissionDeniedStore } from '@/stores/permission-denied-store';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import type { PermissionSubject } from './access';
import {
  clearEffectivePermissionsMemory,
  createAccessStore,
  followAccess,
  hasWarehouse,
  loadCachedPermissions,
  lookupStoreMembershipRole,
  peekCachedPermissionsSync,
  permissionAccess,
  refreshEffectivePermissions,
  refreshEffectivePermissionsIfStale,
  subscribeEffectivePermissions,
} from './index';

const { owner, cashier, storeId } = TINY;
const PATH = /me\/permissions/;

let server: TestServer;
useTestDb();

beforeEach(async () => {
  server = await startTestServer();
  goOnline(server.url);
  // Several cases provoke failures that the services log and survive, so the console is kept
  // quiet.
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const signedIn = await authService.login({ phone: cashier.phone, passcode: cashier.passcode });
  useAuthStore.setState({ isAuthenticated: true, user: signedIn.user });
});
afterEach(async () => {
  await server.stop();
  await secureStorage.clear();
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
  // Emptying the device storage isn't enough, since grants also stay in the module's memory and
  // would answer in the next case.
  clearEffectivePermissionsMemory();
  invalidateUserStoresCache();
  hidePermissionDenied();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The device has noticed that there is no network. */
async function loseNetwork(): Promise<void> {
  goOffline();
  // Asking is part of the setup, because followAccess goes by the cached network status and
  // doesn't check the line itself.
  expect(await isOnline()).toBe(false);
}

/** Gives the cashier another job at the server. */
function promote(role: string): void {
  // Only the server changes. The device learns of the new job when it asks for permissions again.
  server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role }));
}

async function joinLocally(userId: string, member: { role: string; store_id?: string; is_active?: number }) {
  const { role, store_id = storeId, is_active = 1 } = member;
  // The id is built from outlet and role, so memberships in one case must differ in at least one
  // of them.
  const db = await getLocalDb();
  await db.runAsync('INSERT INTO store_members (id, store_id, user_id, role, is_active) VALUES (?, ?, ?, ?, ?)', [
    `${store_id}-${role}`,
    store_id,
    userId,
    role,
    is_active,
  ]);
}

describe("the server's answer", () => {
  const refresh = (options = {}) => refreshEffectivePermissions(storeId, cashier.id, options);

  it('is kept for the next start, also without a network', async () => {
    expect(await refresh()).toMatchObject({ role: 'cashier', fullAccess: false, orgRole: null });
    // Emptying the memory stands for a restart: the copy in the device storage remains, and
    // loading it fills the memory again.
    clearEffectivePermissionsMemory();
    expect(peekCachedPermissionsSync(storeId, cashier.id)).toBeNull();
    goOffline();
    const stored = await loadCachedPermissions(storeId, cashier.id);
    expect(stored?.permissions).toContain('sales:create');
    expect(peekCachedPermissionsSync(storeId, cashier.id)).toEqual(stored);
  });

  it('is asked for once by everybody, and anew by whoever insists', async () => {
    // The delay keeps the first request under way while the other three callers arrive.
    server.faults.always(PATH, { kind: 'slow', ms: 40 });
    const [first, second] = [refresh(), refresh()];
    promote('manager');
    // The first forced call doesn't join the running request, which wasn't forced and may have
    // missed the promotion. The second one joins the forced request.
    const [forced, joined] = [refresh({ force: true }), refresh({ force: true })];
    // Being the very same object, and not just equal, shows that both callers shared one request.
    expect(await first).toBe(await second);
    expect(await forced).toBe(await joined);
    expect(await forced).not.toBe(await first);
  });

  it('never gives way to an older one that arrives later', async () => {
    const seen = vi.fn();
    const stop = subscribeEffectivePermissions(storeId, cashier.id, seen);
    // Only the first request is slow, so the forced one started after it is answered earlier.
    server.faults.next(PATH, { kind: 'slow', ms: 120 });
    const arrivals = vi.spyOn(server.faults, 'take');
    const slow = refresh();
    // The slow request must have reached the server first. Otherwise the forced one could pick up
    // the delay, or the slow one could already see the promotion.
    await vi.waitFor(() => expect(arrivals).toHaveBeenCalled());
    promote('manager');
    const newest = await refresh({ force: true });
    // The slow fetch has the lower number. It finds a higher one applied, so it returns that newer
    // grant instead of its own.
    expect(await slow).toEqual(newest);
    // The late answer is neither saved nor passed on, so the listener hears only of the manager's
    // grant.
    expect(seen).toHaveBeenCalledTimes(1);
    expect((await loadCachedPermissions(storeId, cashier.id))?.role).toBe('manager');
    stop();
  });

  it('is fresh for a minute, and so is a failure', async () => {
    const { fetchedAt } = await refresh();
    const passTo = (ms: number) => vi.setSystemTime(Date.parse(fetchedAt) + ms);
    // Only the date is faked. Timers keep running, so requests to the server can still finish.
    vi.useFakeTimers({ toFake: ['Date'] });
    // An age of 59,999 ms is below the limit of 60,000 and the cached grant is returned. At
    // exactly 60,000 ms it is no longer fresh, and the server is asked.
    passTo(59_999);
    expect((await refresh({ maxAgeMs: 60_000 })).fetchedAt).toBe(fetchedAt);
    expect(await refreshEffectivePermissionsIfStale(storeId, cashier.id)).toBeNull();
    passTo(60_000);
    expect((await refresh({ maxAgeMs: 60_000 })).fetchedAt).not.toBe(fetchedAt);

    // The last success was at about 60,000 ms, so 140 seconds have passed and the next call really
    // asks.
    passTo(200_000);
    server.faults.next(PATH, { kind: 'status', status: 403 });
    await expect(refreshEffectivePermissionsIfStale(storeId, cashier.id)).rejects.toMatchObject({ statusCode: 403 });
    // The background question asks for no notice, so a 403 must not open the dialog for denied
    // permissions.
    expect(usePermissionDeniedStore.getState().visible).toBe(false);
    // The failure has just been noted, so nothing is asked and the answer is null. Force skips
    // this pause.
    expect(await refreshEffectivePermissionsIfStale(storeId, cashier.id)).toBeNull();
    expect(await refreshEffectivePermissionsIfStale(storeId, cashier.id, 60_000, { force: true })).not.toBeNull();
  });
});

describe('the job in the local membership', () => {
  const lookup = (at: string | null, userId: string | null = cashier.id) => lookupStoreMembershipRole(at, userId);

  it('counts while the membership is active; without an outlet the best one counts', async () => {
    // The three memberships set an active lower job against an active higher one and an owner's
    // job that has ended.
    await joinLocally(cashier.id, { role: 'cashier' });
    await joinLocally(cashier.id, { role: 'manager', store_id: 'second' });
    await joinLocally(cashier.id, { role: 'owner', store_id: 'left', is_active: 0 });
    expect(await lookup(storeId)).toEqual({ role: 'cashier', status: 'ok' });
    expect(await lookup('left')).toEqual({ role: null, status: 'ok' });
    // Manager ranks before cashier, and the owner's membership doesn't count because it is
    // inactive.
    expect(await lookup(null)).toEqual({ role: 'manager', status: 'ok' });
    expect(await lookup(storeId, null)).toEqual({ role: null, status: 'ok' });
  });

  it("is the owner's for whoever owns the merchant, but in no outlet they don't belong to", async () => {
    const db = await getLocalDb();
    await db.runAsync("INSERT INTO merchants (id, name, owner_user_id, status) VALUES ('m', 'M', ?, 'active')", [
      owner.id,
    ]);
    // With no membership at all, the search across outlets falls through to the merchants. The
    // question about a single outlet never looks there.
    expect((await lookup(null, owner.id)).role).toBe('owner');
    expect((await lookup(storeId, owner.id)).role).toBeNull();
  });

  it("is guessed from the list of the user's outlets while the database is stuck", async () => {
    // This fills the cached list of outlets from which the role is guessed later. It has to happen
    // before the database stops answering.
    await authService.getUserStores();
    const db = await getLocalDb();
    const read = vi.spyOn(db, 'getFirstAsync').mockRejectedValue(new Error('database is locked'));
    // A single attempt spares the case the waits between retries.
    const retry = { maxAttempts: 1 };
    expect(await lookupStoreMembershipRole(storeId, cashier.id, retry)).toEqual({ role: 'cashier', status: 'busy' });
    expect(await hasWarehouse()).toBe(false);
    read.mockRestore();
  });

  it('goes with a warehouse that is in use', async () => {
    const db = await getLocalDb();
    const add = (id: string, type: string, isActive: number | null) =>
      db.runAsync('INSERT INTO inventory_locations (id, location_type, is_active) VALUES (?, ?, ?)', [
        id,
        type,
        isActive,
      ]);
    await add('floor', 'floor', 1);
    await add('closed', 'warehouse', 0);
    expect(await hasWarehouse()).toBe(false);
    // With no value for is_active the warehouse counts as in use, unlike the one closed with 0.
    await add('open', 'warehouse', null);
    expect(await hasWarehouse()).toBe(true);
  });
});

describe('a screen', () => {
  const stops: (() => void)[] = [];
  afterEach(() => {
    // Taking the functions out of the list while stopping them leaves nothing behind for the next
    // case.
    for (const stop of stops.splice(0)) stop();
  });

  const atOutlet = (change: Partial<PermissionSubject> = {}): PermissionSubject => ({
    userId: cashier.id,
    accountRole: 'cashier',
    storeId,
    storeOwnerUserId: owner.id,
    ...change,
  });

  // A store can be handed in, so that a second subject takes over the one that an earlier subject
  // filled.
  function open(subject: PermissionSubject, held = createAccessStore()) {
    stops.push(followAccess(held, subject));
    // This is a function because the access is a snapshot: it has to be built anew to show the
    // store's present state.
    const access = () => permissionAccess(held.getState(), subject);
    return { held, access, settled: () => vi.waitFor(() => expect(access().loading).toBe(false)) };
  }

  it('learns from the server what the user may do, and hears of every change', async () => {
    const { access, settled } = open(atOutlet());
    expect(access()).toMatchObject({ loading: true, role: null });
    // While loading, the guard refuses but shows no message, as the refusal isn't certain yet.
    expect(access().guard('sales', 'void')).toBe(false);
    expect(usePermissionDeniedStore.getState().visible).toBe(false);

    await settled();
    const sell = vi.fn();
    expect(access().guard('sales', 'create', sell)).toBe(true);
    expect(sell).toHaveBeenCalledOnce();
    // The same callback is passed again, so the check above that it ran once is about the allowed
    // action only.
    expect(access().guard('sales', 'void', sell)).toBe(false);
    expect(usePermissionDeniedStore.getState()).toMatchObject({
      visible: true,
      permission: 'sales:void',
      message: "You don't have permission to void sales.",
    });
    // With no pairs to check, canAny finds none that is allowed and canAll finds none that is
    // refused.
    expect([access().canAny([]), access().canAll([])]).toEqual([false, true]);

    promote('manager');
    // The screen doesn't make this request. Its subscription hears of the saved grant and updates
    // the store.
    await refreshEffectivePermissions(storeId, cashier.id, { force: true });
    expect(access()).toMatchObject({ role: 'manager' });
    expect(access().can('sales', 'void')).toBe(true);
  });

  it('hears of a change also after a fast clock was set right', async () => {
    const now = Date.now();
    // The device's clock runs an hour ahead, so the first grants carry a time in the future.
    vi.useFakeTimers({ toFake: ['Date'], now: now + 3_600_000 });
    const { access, settled } = open(atOutlet());
    await settled();
    await refreshEffectivePermissions(storeId, cashier.id);
    vi.setSystemTime(now);
    promote('manager');
    // The new grant looks an hour older than the held one. It still gets through, because the
    // subscription takes answers in the order of their requests and doesn't compare their times.
    await refreshEffectivePermissions(storeId, cashier.id, { force: true });
    expect(access()).toMatchObject({ role: 'manager' });
  });

  it('answers at once with what the device holds, and not for another outlet', async () => {
    await refreshEffectivePermissions(storeId, cashier.id);
    server.faults.always(PATH, { kind: 'slow', ms: 500 });
    const { held, access, settled } = open(atOutlet());
    await settled();
    expect(access().role).toBe('cashier');
    // The first follower ends here and leaves the list, so it isn't stopped a second time after
    // the case.
    stops.pop()?.();
    // The access is read before the new follower has done anything. The store still holds the
    // cashier's role for the first outlet, but the key differs, so it counts as loading with no
    // role.
    expect(open(atOutlet({ storeId: 'second' }), held).access()).toMatchObject({ loading: true, role: null });
  });

  it('goes by the local membership while the server is out of reach', async () => {
    await loseNetwork();
    await joinLocally(cashier.id, { role: 'cashier' });
    const { access, settled } = open(atOutlet());
    await settled();
    // Nothing was cached and the membership answered "ok", so there is no grant and the role alone
    // decides what is allowed.
    expect(access()).toMatchObject({ role: 'cashier', grantCache: null, unresolved: false });
    expect([access().can('sales', 'create'), access().can('sales', 'void')]).toEqual([true, false]);
  });

  it('refuses without a word when nobody can tell the role', async () => {
    await loseNetwork();
    const db = await getLocalDb();
    // Neither the membership nor a loaded outlet list can name a role now. The account's own role,
    // cashier, isn't taken in their place.
    vi.spyOn(db, 'getFirstAsync').mockRejectedValue(new Error('disk I/O error'));
    const { access, settled } = open(atOutlet());
    await settled();
    expect(access()).toMatchObject({ role: null, unresolved: true });
    // The action is one a cashier normally may do. It is refused, but as the role is unresolved,
    // nobody is told that they lack the permission.
    expect(access().guard('sales', 'create')).toBe(false);
    expect(usePermissionDeniedStore.getState().visible).toBe(false);
  });

  it('forgets everything once nobody is signed in', async () => {
    const { held, settled } = open(atOutlet());
    await settled();
    // The same store goes on without a user. That empties both the store and the grants in memory,
    // which the last line checks.
    const { access } = open(atOutlet({ userId: null }), held);
    await vi.waitFor(() => expect(access()).toMatchObject({ loading: false, role: null, grantCache: null }));
    expect(peekCachedPermissionsSync(storeId, cashier.id)).toBeNull();
  });
});
