/*
 * Drives authService against a test server that is started once for all tests, and compares both
 * ends: what secureStorage and the local database hold on the device, and what server.store holds.
 * Tests bend the conditions through server.faults, which spoils the next answer on a path, through
 * the server's clock, and by going offline. Several start a slow call, change the state while it
 * is under way, and then check that the late answer is not written. The hooks put shared state
 * back between tests, since the server and the module caches outlive each one.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { useTestDb } from '@/db/testing';
import { saveDeviceLabel } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { apiClient } from '@/services/api';
import { resetCooldownsForTests } from '@/services/api/rate-limits';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { touched } from '../../../../test/touched';
import { authService, invalidateUserStoresCache, peekCachedUserStores } from './index';
import { provideUserSwitchCleanup } from './sign-in';

const { owner, cashier, storeId } = TINY;
const HOUR = 3_600_000;

let server: TestServer;
/** How far the server's clock is ahead of ours. */
let ahead = 0;
/**
 * Registered once for the whole file, so its calls are cleared after each test, or one test would
 * see another's switches.
 */
const cleanUp = vi.fn(async (_previous: string, _next: string) => {});

useTestDb();

beforeAll(async () => {
  // The clock is a function that reads the offset at each call, so a test can move the server's
  // time without a restart. Access tokens last 1800 seconds, half of HOUR.
  server = await startTestServer({ accessTokenSeconds: 1800, now: () => new Date(Date.now() + ahead) });
  provideUserSwitchCleanup(cleanUp);
});
afterAll(() => server.stop());

beforeEach(() => {
  // Some tests end offline, so each one has to begin by going online again.
  goOnline(server.url);
  // Failures provoked on purpose are logged by the code under test; this keeps them out of the
  // output until the mocks are restored.
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(async () => {
  ahead = 0;
  server.faults.clear();
  resetCooldownsForTests();
  invalidateUserStoresCache();
  cleanUp.mockClear();
  await secureStorage.clear();
  vi.restoreAllMocks();
});

const signIn = (person: { phone: string; passcode: string } = cashier) =>
  authService.login({ phone: person.phone, passcode: person.passcode });

/**
 * Looks up the session that the device holds at this moment. A test that wants an earlier session
 * must read it before the next sign-in or sign-out replaces the stored id.
 */
const serverSession = async () => server.store.get('sessions', (await secureStorage.getAuthSessionId()) ?? '');

/**
 * Access token first, refresh token second; a pair of nulls means that the device holds no
 * session.
 */
const storedTokens = () => Promise.all([secureStorage.getAuthToken(), secureStorage.getRefreshToken()]);

describe('signing in', () => {
  it('opens a session and keeps the person on the device', async () => {
    const answer = await signIn();
    expect(answer).toMatchObject({ user: { id: cashier.id }, store: { id: storeId }, membershipId: cashier.memberId });
    expect(await authService.isAuthenticated()).toBe(true);
    expect(await authService.getCurrentUser()).toMatchObject({ id: cashier.id, username: 'kofi', role: 'staff' });
    // The phone is kept under the user's id, so that several people can have one on the same
    // device.
    expect(await readAppState(await getLocalDb(), `offline_login_phone:${cashier.id}`)).toBe('233240000002');
  });

  it('leaves the session that stands alone when a passcode is wrong', async () => {
    // The owner is signed in first so that there is a session to lose; the failed attempt is the
    // cashier's.
    await signIn(owner);
    const before = await storedTokens();
    await expect(authService.login({ phone: cashier.phone, passcode: '000009' })).rejects.toMatchObject({
      statusCode: 401,
    });
    expect(await storedTokens()).toEqual(before);
    expect((await serverSession())?.revoked_at).toBeNull();
  });

  it("cleans up before the next person's tokens are stored, and ends the last one's session at the server", async () => {
    await signIn(owner);
    const first = await serverSession();
    // The check sits inside the cleanup because only there can the order be seen: the stored user
    // must still be the owner while it runs. It is set after the first sign-in, so it applies to
    // the switch alone.
    cleanUp.mockImplementationOnce(async () => expect(await secureStorage.getUserId()).toBe(owner.id));
    await signIn(cashier);
    expect(cleanUp).toHaveBeenCalledWith(owner.id, cashier.id);
    // Polls, because the old session may be ended only after signIn has already resolved.
    await vi.waitFor(() => expect(server.store.get('sessions', String(first?.id))?.revoked_at).toBeTruthy());
    expect((await serverSession())?.revoked_at).toBeNull();
  });

  it("leaves nobody's token under another one's name when the key store refuses", async () => {
    await signIn(owner);
    // Fails a single write in the middle of storing the cashier's session. Neither the owner's
    // tokens nor the cashier's may remain after that.
    vi.spyOn(secureStorage, 'setUserId').mockRejectedValueOnce(new Error('key store is locked'));
    await expect(signIn(cashier)).rejects.toThrow('key store is locked');
    expect(await storedTokens()).toEqual([null, null]);
  });

  it('refuses half an answer', async () => {
    // A status of 200 isn't enough: this body has a token but no user and no refresh token, so
    // nothing of it may be stored.
    server.faults.next('/auth/login-passcode', { kind: 'status', status: 200, body: { token: 'abc' } });
    await expect(signIn()).rejects.toBeInstanceOf(ApiError);
    expect(await secureStorage.getAuthToken()).toBeNull();
  });

  it('stores the outlet of a sign-in by outlet code', async () => {
    await authService.storeLogin(cashier.memberId, cashier.passcode);
    expect(await secureStorage.getCurrentStoreId()).toBe(storeId);
    expect(await secureStorage.getStoreIdsForUser(cashier.id)).toEqual([storeId]);
  });
});

describe('renewing the session', () => {
  it('renews an expired token once for all who met it, and answers them', async () => {
    await signIn();
    // 3600 seconds ahead is past the token's 1800, so both requests below meet an expired one at
    // the same time.
    ahead = HOUR;
    const [stores, profile] = await Promise.all([authService.getUserStores(), apiClient.get('/auth/profile')]);
    expect(stores).toMatchObject([{ id: storeId, role: 'cashier', membershipId: cashier.memberId }]);
    expect(profile).toMatchObject({ user: { id: cashier.id } });
    // One renewal brings the session to generation 2; a second one for the other caller would have
    // raised it further.
    expect((await serverSession())?.generation).toBe(2);
  });

  // Each row gives the fault at the refresh call and the expected result. 'unavailable' must leave
  // both tokens as they were, since the session may still be good; 'missing' must clear them.
  it.each<[string, Parameters<TestServer['faults']['next']>[1], string]>([
    ['a server in trouble', { kind: 'status', status: 500 }, 'unavailable'],
    ['no answer', { kind: 'no-answer' }, 'unavailable'],
    ['a refusal', { kind: 'status', status: 401 }, 'missing'],
  ])('after %s', async (_case, fault, result) => {
    await signIn();
    const before = await storedTokens();
    server.faults.next('/auth/refresh', fault);
    expect(await authService.refreshSession()).toBe(result);
    expect(await storedTokens()).toEqual(result === 'missing' ? [null, null] : before);
  });

  it("doesn't write over the session of somebody who signed in meanwhile", async () => {
    await signIn(owner);
    server.faults.next('/auth/refresh', { kind: 'slow', ms: 150 });
    const renewal = authService.refreshSession();
    // 30 ms lets the renewal get under way, while its answer is held back for 150 ms, so the
    // cashier signs in between the two.
    await new Promise((resolve) => setTimeout(resolve, 30));
    await signIn(cashier);
    // Read before the renewal is awaited, so that the late answer would show up as a difference.
    const tokens = await storedTokens();
    await renewal;
    expect(await storedTokens()).toEqual(tokens);
  });
});

describe('signing out', () => {
  it('ends the session at the server and keeps the device and its outlets', async () => {
    await signIn();
    // Records the outlet for the cashier, which the last check expects to outlive the sign-out.
    await authService.switchStoreContext(storeId);
    const session = await serverSession();
    await authService.logout();
    // logout doesn't wait for the server, so the revocation can be checked only after this promise
    // settles.
    await authService.serverHeardOfSignOut();
    expect(server.store.get('sessions', String(session?.id))?.revoked_at).toBeTruthy();
    expect(await secureStorage.getUserId()).toBeNull();
    expect(await secureStorage.getStoreIdsForUser(cashier.id)).toEqual([storeId]);
  });

  it('signs out here when the server keeps silent', async () => {
    await signIn();
    server.faults.next('/auth/logout', { kind: 'slow', ms: 60_000 });
    let hasHeard = false;
    await authService.logout();
    // Not awaited, as the answer is held back for a minute; the flag shows that logout returned
    // while the server was still silent.
    void authService.serverHeardOfSignOut().then(() => {
      hasHeard = true;
    });
    expect(await storedTokens()).toEqual([null, null]);
    expect(hasHeard).toBe(false);
  });
});

describe('the profile', () => {
  it('writes nothing for a caller who moved on while the answer was on its way', async () => {
    await signIn();
    await secureStorage.setUsername('before');
    let current = true;
    const answer = authService.refreshProfileFromServer({ isCurrent: () => current });
    // Turns false after the request was started but before its answer is handled, so isCurrent has
    // to be asked again at that point.
    current = false;
    expect(await answer).toBeNull();
    expect(await secureStorage.getUsername()).toBe('before');
  });

  it('finds out who holds a session whose name was lost', async () => {
    await signIn();
    // Only the name goes; the tokens stay, so the person can still be looked up at the server and
    // the name stored again.
    await secureStorage.clearUsername();
    expect(await authService.getCurrentUser()).toMatchObject({ id: cashier.id, username: 'kofi' });
    expect(await secureStorage.getUsername()).toBe('kofi');
  });

  it('takes a changed name over, here and at the server', async () => {
    await signIn();
    await authService.updateProfile(touched({ first_name: 'Kwame' }));
    // Only first_name was sent: the last name shows that the change is merged into the profile and
    // doesn't replace it.
    expect(await authService.getCurrentUser()).toMatchObject({ first_name: 'Kwame', last_name: 'Boateng' });
    expect(server.store.get('users', cashier.id)?.first_name).toBe('Kwame');
  });
});

describe("the user's outlets", () => {
  it('asks once for all callers, and again after an outlet changed', async () => {
    await signIn();
    const asked = vi.spyOn(apiClient, 'get');
    const first = authService.getUserStores();
    // Compares the promises themselves: a second caller joins the request under way. The call
    // after it settled is answered from the cache, so the count stays at 1.
    expect(authService.getUserStores()).toBe(first);
    await first;
    await authService.getUserStores();
    expect(asked).toHaveBeenCalledTimes(1);

    server.faults.next('/settings/stores', { kind: 'slow', ms: 80 });
    // An age of 0 forces a new request. The cache is invalidated during its 80 ms, and the answer,
    // by then outdated, must not fill it again.
    const older = authService.getUserStores({ maxAgeMs: 0 });
    invalidateUserStoresCache();
    await older;
    expect(peekCachedUserStores()).toBeNull();
  });

  it('keeps channel and audience of an outlet that was never downloaded', async () => {
    await signIn();
    const db = await getLocalDb();
    await authService.getUserStores();
    const row = () => db.getFirstAsync('SELECT name, currency_code, target FROM stores WHERE id = ?', [storeId]);
    // The row is polled for, because the outlets may be returned before they are written to the
    // database.
    await vi.waitFor(async () => {
      expect(await row()).toEqual({ name: 'Tiny Shop', currency_code: 'GHS', target: '["b2b","b2c"]' });
    });
  });
});

describe('the device at an outlet', () => {
  it('stays blocked offline once the server blocked it, and keeps selling otherwise', async () => {
    await signIn();
    // A pattern, since the path contains a device id that is created on the device.
    const status = /\/devices\/.*\/status$/;
    server.faults.next(status, { kind: 'status', status: 200, body: { status: 'blocked', reason: 'device_blocked' } });
    expect(await authService.checkDeviceAuthorization(storeId)).toMatchObject({ isAuthorized: false, isExempt: false });

    goOffline();
    expect(await authService.checkDeviceAuthorization(storeId)).toMatchObject({ isAuthorized: false });
    // Blocks are cached per outlet and device; this outlet has no record, so the device may go on
    // working there.
    expect(await authService.checkDeviceAuthorization('another')).toMatchObject({ isAuthorized: true });

    goOnline(server.url);
    // A 404 without a JSON body carries no payload, so the cached block is kept and still decides.
    server.faults.next(status, { kind: 'not-json', status: 404 });
    expect(await authService.checkDeviceAuthorization(storeId)).toMatchObject({ isAuthorized: false });
    // This 404 has a payload, so the cached block is removed and the answer becomes 'unknown',
    // which allows work. The offline check at the end proves that the record is really gone.
    server.faults.next(status, { kind: 'status', status: 404, body: { error: 'No such call' } });
    expect(await authService.checkDeviceAuthorization(storeId)).toMatchObject({ status: 'unknown' });
    goOffline();
    expect(await authService.checkDeviceAuthorization(storeId)).toMatchObject({ isAuthorized: true });
  });
});

it('takes a device back with the code that its owner gave, under the identity that the server knows', async () => {
  await signIn(owner);
  const tomorrow = new Date(Date.now() + 24 * HOUR).toISOString();
  // Puts the code straight into the server's store, tied to an older device id and valid for 24
  // hours.
  server.store.change({}, (write) =>
    write.put('device_codes', { id: 'AB12CD', store_id: storeId, device_id: 'till_android_1', expires_at: tomorrow }),
  );
  await saveDeviceLabel('Front till');
  // The request fails before any identity is adopted, so the device must keep its own id.
  await expect(authService.authorizeDevice(storeId, 'wrong')).rejects.toMatchObject({ statusCode: 400 });
  expect(await secureStorage.getDeviceId()).not.toBe('till_android_1');

  // Spaces and lower case are accepted: the code is trimmed and upper-cased to 'AB12CD' before it
  // is sent.
  await authService.authorizeDevice(storeId, ' ab12cd ');
  expect(await secureStorage.getDeviceId()).toBe('till_android_1');
  expect(await secureStorage.getCurrentStoreId()).toBe(storeId);
});

it('forgets an answer about an outlet that was left while it was on its way', async () => {
  await signIn();
  const tokens = await storedTokens();
  // Five seconds move the server's time on but stay well within the token's 1800, so the session
  // remains valid.
  ahead = 5000;
  server.faults.next('/auth/context', { kind: 'slow', ms: 100 });
  const late = authService.switchStoreContext(storeId);
  await new Promise((resolve) => setTimeout(resolve, 30));
  // The outlet changes 30 ms into a request that takes at least 100. The caller still receives the
  // late token, but neither it nor the old outlet may be stored.
  await secureStorage.setCurrentStoreId('second');
  expect(await late).toMatchObject({ token: expect.any(String) });
  expect(await storedTokens()).toEqual(tokens);
  expect(await secureStorage.getCurrentStoreId()).toBe('second');
});

it('binds the till to an outlet while offline, without a request', async () => {
  await signIn();
  goOffline();
  // Null because there is no server answer to return; the outlet is bound to the user on the
  // device all the same.
  expect(await authService.switchStoreContext(storeId)).toBeNull();
  expect(await secureStorage.getCurrentStoreIdForUser(cashier.id)).toBe(storeId);
  expect(await secureStorage.getStoreIdsForUser(cashier.id)).toEqual([storeId]);
});
