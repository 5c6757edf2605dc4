/*
 * Plays sign-in, reconnecting, start-up, sessions ended by the server and passcode changes through
 * the auth store and the services behind it, against a test server that is started anew for each
 * case. A case usually signs in online first, because that leaves the offline passcode and the
 * outlets on the device which its later steps rely on. It then alters the server's rows, plans a
 * faulty answer or cuts the network, and compares the store, the stored tokens and the notices.
 * Background sync and critical convergence are stubbed, so that they can't change the outcome.
 * Server, visited paths and the sync stub are shared by the cases and reset between them.
 */
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService, invalidateUserStoresCache } from '@/services/access/auth';
import {
  changePasscodeAndSyncLocal,
  resetForgottenPasscode,
  verifyOfflinePasscode,
} from '@/services/access/offline-passcode';
import { getStoreMembershipRole } from '@/services/access/permissions';
import { salesRefusal } from '@/services/access/selling';
import { apiClient, getLoginFailureDetails } from '@/services/api';
import { resetCooldownsForTests } from '@/services/api/rate-limits';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { queueRow } from '@/services/sync/outbox/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { INITIAL_SESSION } from '@/stores/session-state';
import { hashPasscode } from '../../../server/auth/passcodes';
import { startTestServer, type TestServer, TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import './index';
import { scheduleSessionCriticalConvergence } from './convergence';
import { persistOpenStoreId } from './open-outlet';
import { forgetUncleanShutdownCheckForTests, markCleanShutdown } from './shutdown-marks';
import { staffService } from './staff';

const { owner, cashier, storeId } = TINY;
/**
 * Gives a snapshot of the store, so it is called again for each expectation: an object kept from
 * before an action would still show the old values.
 */
const session = useAuthStore.getState;

let server: TestServer;
const visited: string[] = [];
/**
 * Rejects on purpose: a flow that triggers a sync must still succeed when that sync fails.
 * Reconnecting, for example, only logs the failure.
 */
const sync = vi.fn(() => Promise.reject(new Error('Nothing to sync with')));

useTestDb();
installSyncEngine(sync);

beforeEach(async () => {
  server = await startTestServer();
  goOnline(server.url);
  // Many cases provoke failures that the services log, which would otherwise fill the test output.
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // Each online sign-in that opens an outlet schedules this check. The stub answers at once that
  // all is well, so no warning reaches the store unless a case replaces it, as the last one here
  // does.
  vi.spyOn(storeService, 'ensureCriticalConvergence').mockResolvedValue({
    status: 'converged',
    attempts: 1,
    lastCriticalConvergenceAt: '2026-03-01T12:00:00.000Z',
  });
  await restart();
});
afterEach(async () => {
  await server.stop();
  resetCooldownsForTests();
  invalidateUserStoresCache();
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
  useNoticeStore.setState({ notices: [] });
  visited.length = 0;
  // The stub is installed once for the whole file, so its calls would add up across cases and
  // spoil the counts taken at the next start.
  sync.mockClear();
  vi.restoreAllMocks();
});

const stopNavigation = provideNavigation((path) => visited.push(path));
afterAll(stopNavigation);

/** What a new process finds: nothing in memory, everything in storage. */
async function restart(): Promise<void> {
  // A sign-in sets the mark to "0". Without this "1" the next start would take the run for a
  // crashed one and sign the person out, which only one case below wants.
  await markCleanShutdown();
  // The shutdown check runs once per process and remembers that in a module variable. As all cases
  // share one process, the variable has to be reset for a restart to be checked at all.
  forgetUncleanShutdownCheckForTests();
  useAuthStore.setState(INITIAL_SESSION);
}

const signIn = (person: { phone: string; passcode: string } = cashier, at?: string) =>
  session().login(person.phone, person.passcode, at);

const storedToken = () => secureStorage.getAuthToken();

describe('signing in', () => {
  // The online sign-in stores what is needed to check the passcode on this device, and signing out
  // leaves that in place. So the ordinary login fails without a network, while the offline one
  // finds the person and their outlet again.
  it('opens the outlet, and opens it again offline after everything was signed out', async () => {
    await signIn();
    expect(session()).toMatchObject({
      isAuthenticated: true,
      authMode: 'online',
      isLoading: false,
      user: { id: cashier.id },
      currentStoreId: storeId,
      cachedStoreIds: [storeId],
    });

    await session().logout();
    expect(session()).toMatchObject({ isAuthenticated: false, user: null, currentStoreId: null, cachedStoreIds: [] });
    goOffline();
    await expect(signIn()).rejects.toBeInstanceOf(ApiError);
    expect(session()).toMatchObject({ isAuthenticated: false, error: expect.any(String) });

    await session().loginWithOfflinePasscode({ phone: cashier.phone, passcode: cashier.passcode });
    expect(session()).toMatchObject({
      isAuthenticated: true,
      authMode: 'offline',
      currentStoreId: storeId,
      selectedStore: { id: storeId, name: 'Tiny Shop' },
    });
  });

  it('waits with the account and without an error while the person chooses an outlet', async () => {
    // With a second active membership the same phone and passcode fit two outlets, and the server
    // answers 409 instead of choosing. The login treats that status as a question: it still
    // rejects, but keeps the user from the answer and shows no error.
    server.store.change({}, (write) => {
      write.put('stores', { id: 'second', name: 'Second Shop', currency_code: 'GHS' });
      const member = { store_id: 'second', user_id: cashier.id, role: 'manager', is_active: true };
      write.put('store_members', { id: 'member-2', status: 'active', ...member });
    });
    await expect(signIn()).rejects.toMatchObject({ statusCode: 409 });
    expect(session()).toMatchObject({
      isAuthenticated: false,
      error: null,
      user: { id: cashier.id },
      isLoading: false,
    });
    // Naming the outlet settles the question, so the same credentials now go through.
    await signIn(cashier, 'second');
    expect(session()).toMatchObject({ isAuthenticated: true, currentStoreId: 'second' });
  });

  it('keeps the session closed until a passcode that must change was changed', async () => {
    // Only the flag is given here, yet the usual passcode goes on working below: a put changes the
    // named columns and keeps the others of an existing row.
    server.store.change({}, (write) => write.put('user_passcodes', { user_id: cashier.id, requires_rotation: true }));
    await signIn();
    expect(session()).toMatchObject({ isAuthenticated: false, requiresPasscodeRotation: true });
    // The tokens are already stored at this point, so a restart must not become a way around the
    // change that is due.
    await restart();
    await session().checkAuth();
    expect(session().isAuthenticated).toBe(false);

    await signIn();
    session().completeLoginAfterRotation();
    expect(session()).toMatchObject({ isAuthenticated: true, requiresPasscodeRotation: false });

    // Once the session is gone, a late call from the passcode screen has nobody to let in and must
    // not open it again.
    await session().invalidateSession();
    session().completeLoginAfterRotation();
    expect(session().isAuthenticated).toBe(false);
  });

  it('lets no suspended member back in because the outlets could not be listed', async () => {
    const db = await getLocalDb();
    await db.runAsync(
      "INSERT INTO store_members (id, store_id, user_id, role, status) VALUES ('m', 'other', ?, 'cashier', 'suspended')",
      [cashier.id],
    );
    // The failed listing makes the sign-in fall back on the memberships this device knows. That
    // query takes active ones only. If it took the suspended row too, seeding it would make the
    // person a member again.
    server.faults.next('/settings/stores', { kind: 'status', status: 500 });
    await signIn();
    expect(await db.getFirstAsync("SELECT status FROM store_members WHERE id = 'm'")).toEqual({ status: 'suspended' });
  });

  it("never hands the server's tokens to somebody else who signs in offline", async () => {
    // Both sign in online once, so that both can get in offline later. The tokens left in storage
    // are those of the second, the cashier.
    await signIn(owner);
    await signIn(cashier);
    const token = await storedToken();
    goOffline();
    await session().loginWithOfflinePasscode(cashier);
    expect(await storedToken()).toBe(token);
    // The stored user id is still the cashier's, so the tokens are dropped before the owner's
    // session opens. Otherwise the owner's work would go to the server under the cashier's name.
    await session().loginWithOfflinePasscode(owner);
    expect(await storedToken()).toBeNull();
    expect(session().user?.id).toBe(owner.id);
  });
});

describe('going online again with the passcode', () => {
  it('turns the offline session into an online one', async () => {
    await signIn();
    await session().logout();
    goOffline();
    await session().loginWithOfflinePasscode(cashier);
    // The device accepts the passcode, so the only obstacle is the missing answer, and the message
    // tells the cashier to carry on instead of blaming the passcode.
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow(/Keep selling/);
    expect(session().authMode).toBe('offline');

    goOnline(server.url);
    // A 401 without a JSON body may come from some network's own page. As it has no payload, it
    // counts as not having reached the server and not as a wrong passcode.
    server.faults.next('/auth/login-passcode', { kind: 'not-json', status: 401 });
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow(/Keep selling/);
    await session().reconnectOnlineWithPasscode(cashier.passcode);
    expect(session()).toMatchObject({ authMode: 'online', currentStoreId: storeId });
    expect(await authService.isAuthenticated()).toBe(true);
    // Their account's role is "staff", as that of everybody who was hired.
    expect(await salesRefusal()).toBeNull();
    expect(await getStoreMembershipRole(storeId, cashier.id)).toBe('cashier');

    // Meanwhile the passcode was changed on another device.
    const passcode = '135246';
    // Only the server learns the new passcode. The device still accepts the old one and refuses
    // the new one, so both attempts below depend on the server having the last word.
    server.store.change({}, (write) => {
      const passcode_salt = 'ab'.repeat(16);
      write.put('user_passcodes', {
        user_id: cashier.id,
        passcode_salt,
        passcode_hash: hashPasscode(passcode_salt, passcode),
      });
    });
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow('Incorrect passcode.');
    // The device's refusal is held back as possibly outdated while the server is asked. Its yes
    // then renews the offline copy, which the next line proves.
    await session().reconnectOnlineWithPasscode(passcode);
    expect((await verifyOfflinePasscode({ phone: cashier.phone, passcode })).user.id).toBe(cashier.id);
  });

  it('ends the session of somebody who was taken off the team meanwhile', async () => {
    await signIn();
    // The refusal carries a reason that means lost membership. That ends the session on this
    // device and puts up the notice, before the call itself rejects with the server's message.
    server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, status: 'revoked' }));
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow(/removed/);
    expect(session()).toMatchObject({ isAuthenticated: false, user: null });
    expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Access Ended' }]);
  });

  it('tells somebody who was suspended that their sales are still on this device', async () => {
    await signIn();
    // One unsent row is enough for the notice to add how the work left on this device gets to the
    // server.
    await queueRow();
    server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, status: 'suspended' }));
    const message = expect.stringContaining('The owner or a manager sends it by signing in here.');
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow(/suspended/);
    expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Access Ended', message }]);
    // The ordinary sign-in is refused as well, and its failure details have to carry the same
    // hint, since the person may try that way next.
    expect(await getLoginFailureDetails(await signIn().catch((error) => error))).toMatchObject({ message });
  });

  it("leaves the till's session as it was when the passcode is somebody else's, and gives that session back", async () => {
    await signIn();
    const token = await storedToken();
    // The server meanwhile knows this phone and passcode as another person's.
    server.store.change({}, (write) => {
      write.put('users', { id: cashier.id, phone: '+233200000000' });
      write.put('users', { id: owner.id, phone: cashier.phone });
      const { passcode_hash, passcode_salt } = server.store.get('user_passcodes', cashier.id) ?? {};
      write.put('user_passcodes', { user_id: owner.id, passcode_hash, passcode_salt });
    });
    await expect(session().reconnectOnlineWithPasscode(cashier.passcode)).rejects.toThrow(/different account/);
    expect(session()).toMatchObject({ isAuthenticated: true, user: { id: cashier.id }, currentStoreId: storeId });
    expect(await storedToken()).toBe(token);
    // Giving the foreign session back isn't awaited by the reconnect, so the server's row has to
    // be polled. Exactly one session of the owner may exist, and it must be revoked.
    await vi.waitFor(() => {
      const theirs = server.store.all('sessions').filter((row) => row.user_id === owner.id);
      expect(theirs).toMatchObject([{ revoked_at: expect.any(String) }]);
    });
  });
});

describe('at the next start', () => {
  it('takes up the session with the outlet that was open last', async () => {
    await signIn();
    // The user now has three outlets, and the open one is neither the first nor the one signed in
    // to. No store details exist for it on this device, hence the null for the selected store.
    await secureStorage.addStoreIdForUser(cashier.id, 'older');
    await persistOpenStoreId('latest');
    await restart();
    await session().checkAuth();
    expect(session()).toMatchObject({
      isAuthenticated: true,
      authMode: 'online',
      isLoading: false,
      user: { id: cashier.id, username: 'kofi' },
      currentStoreId: 'latest',
      selectedStore: null,
      cachedStoreIds: [storeId, 'older', 'latest'],
    });
    expect(sync).not.toHaveBeenCalled();
  });

  it("opens the first of the user's outlets when the one marked open isn't theirs", async () => {
    await signIn();
    // Sets the mark without adding the outlet to the user's list. The start then falls back on the
    // first one listed, corrects the mark in storage and asks for one sync, unlike the case above,
    // which needs none.
    await secureStorage.setCurrentStoreIdForUser(cashier.id, 'not-theirs');
    await restart();
    await session().checkAuth();
    expect(session().currentStoreId).toBe(storeId);
    expect(await secureStorage.getCurrentStoreIdForUser(cashier.id)).toBe(storeId);
    expect(sync).toHaveBeenCalledTimes(1);
  });

  it('ends signed out without a network, and keeps the tokens for the next sign-in', async () => {
    await signIn();
    // An access token the server doesn't know forces a renewal, which can't happen offline. The
    // refresh token has to survive that, as a missing network says nothing about its validity.
    await secureStorage.setAuthToken('expired');
    const refresh = await secureStorage.getRefreshToken();
    goOffline();
    await restart();
    await session().checkAuth();
    expect(session()).toMatchObject({ isAuthenticated: false, user: null, isLoading: false, error: null });
    expect(await secureStorage.getRefreshToken()).toBe(refresh);
  });

  it('asks for a new sign-in after a run that nobody ended', async () => {
    await signIn();
    // The same as a restart, but without marking the end of the run: the "0" from the sign-in is
    // still there, as after a crash.
    forgetUncleanShutdownCheckForTests();
    useAuthStore.setState(INITIAL_SESSION);
    await session().checkAuth();
    expect(session().isAuthenticated).toBe(false);
    expect(await storedToken()).toBeNull();
  });

  it("doesn't sign out somebody who signed in while the check still waited", async () => {
    await signIn();
    await secureStorage.setAuthToken('expired');
    await restart();
    server.faults.next('/auth/refresh', { kind: 'slow', ms: 200 });
    const check = session().checkAuth();
    // After 50 of the 200 ms the renewal is still under way, so the owner signs in right in the
    // middle of it. The check then ends with an answer about the cashier, which must not touch the
    // new session.
    await new Promise((resolve) => setTimeout(resolve, 50));
    await signIn(owner);
    await check;
    expect(session()).toMatchObject({ isAuthenticated: true, user: { id: owner.id }, isLoading: false });
  });

  it.each([
    ['the same person, who gets its token', cashier, true],
    ['somebody else, who does not', owner, false],
  ])('gives up on a slow renewal, whose late answer finds the offline session of %s', async (_who, next, hasToken) => {
    // The owner comes first and the cashier second, so both can sign in offline but the stored
    // tokens and the renewal belong to the cashier.
    await signIn(owner);
    await signIn();
    await secureStorage.setAuthToken('expired');
    await restart();
    const send = globalThis.fetch;
    let letThrough = () => {};
    // Holds back every request until the case lets them through, so the answer arrives exactly
    // when the other session is already open.
    const network = new Promise<void>((resolve) => {
      letThrough = resolve;
    });
    vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) => network.then(() => send(input, init)));

    // Only the timeouts are faked. The five seconds that make the check give up pass at once, and
    // real time is back before the rest is awaited.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const check = session().checkAuth();
    await vi.waitFor(() => expect(fetch).toHaveBeenCalled());
    vi.advanceTimersByTime(5000);
    vi.useRealTimers();
    await check;
    expect(session()).toMatchObject({ isAuthenticated: false, isLoading: false });

    await session().loginWithOfflinePasscode({ phone: next.phone, passcode: next.passcode });
    const before = session();
    const renewal = authService.refreshSession();
    letThrough();
    await renewal;
    // Compares the object itself: even a change that set equal values would replace the state and
    // fail here.
    expect(session()).toBe(before);
    expect(await authService.isAuthenticated()).toBe(hasToken);
  });
});

describe('when the server ended the session', () => {
  const endAtServer = () =>
    server.store.change({}, (write) => {
      for (const { id } of server.store.all('sessions')) write.put('sessions', { id, revoked_at: '2026-01-01' });
    });

  it('says so once for all calls that find out, and leads to the sign-in screen', async () => {
    await signIn();
    endAtServer();
    // Two calls find out at the same time, as when a screen loads several things at once. Both
    // reject, but a single notice may result.
    const calls = [apiClient.get('/auth/profile'), apiClient.get('/settings/stores')];
    for (const result of await Promise.allSettled(calls)) expect(result.status).toBe('rejected');

    const { notices } = useNoticeStore.getState();
    expect(notices).toMatchObject([{ title: 'Session Expired', buttons: [{ text: 'OK' }] }]);
    expect(session()).toMatchObject({ isAuthenticated: false, currentStoreId: storeId, cachedStoreIds: [storeId] });
    expect(visited).toEqual([]);
    const [notice] = notices;
    if (notice) answerNotice(notice, notice.buttons[0]);
    // A second answer to the same notice must not navigate again, so the list of visited paths
    // still holds one entry.
    if (notice) answerNotice(notice);
    expect(visited).toEqual(['/auth/login']);
  });

  it('leaves the person in peace when the caller deals with it', async () => {
    await signIn();
    endAtServer();
    // This call passes its 401 on to the caller, so neither the notice nor the end of the session
    // follows from it.
    await expect(authService.refreshProfileFromServer()).rejects.toMatchObject({ statusCode: 401 });
    expect(session().isAuthenticated).toBe(true);
  });
});

describe('changing the passcode', () => {
  const opensOffline = (passcode: string) =>
    verifyOfflinePasscode({ passcode, phone: cashier.phone }).then(
      () => true,
      () => false,
    );

  it('changes the way in on this device only once the server accepted it', async () => {
    await signIn();
    const change = { currentPasscode: '000001', newPasscode: '864209' };
    await expect(changePasscodeAndSyncLocal(change)).rejects.toMatchObject({ statusCode: 401 });
    expect(session().isAuthenticated).toBe(true);
    // The refused change must leave the old passcode as the offline way in. Had the device been
    // updated first, it would now disagree with the server.
    expect([await opensOffline(cashier.passcode), await opensOffline('864209')]).toEqual([true, false]);

    await changePasscodeAndSyncLocal({ ...change, currentPasscode: cashier.passcode });
    expect([await opensOffline(cashier.passcode), await opensOffline('864209')]).toEqual([false, true]);
  });

  it('sends a wrong one to the server once, or it would count as two guesses', async () => {
    await signIn();
    const body = { code: 'invalid_credentials' };
    // The prepared 401 answers one request only. If the client took it for an expired token and
    // tried again, that second try would get the test server's own answer.
    server.faults.next(/accept$/, { kind: 'status', status: 401, body });
    await expect(staffService.acceptInvitation('none', '000001')).rejects.toMatchObject({ statusCode: 401 });
  });

  it('leaves the session alone in which a forgotten one was replaced', async () => {
    await signIn();
    const { phone } = cashier;
    await authService.requestPasscodeReset(phone);
    const code = server.messages.at(-1)?.code ?? '';
    const verificationToken = (await authService.verifyPasscodeReset(phone, code)).verification_token ?? '';
    const reset = { phone, verificationToken, newPasscode: '864209' };
    // Handing over the signed-in user marks the reset as one made from within a session, which has
    // to go on working against the server afterwards.
    await resetForgottenPasscode(reset, session().user ?? undefined);
    await expect(apiClient.get('/auth/profile')).resolves.toBeDefined();
    expect(await opensOffline('864209')).toBe(true);
  });

  it("moves an owner's passcode of earlier versions to the server and off the device", async () => {
    await secureStorage.setItem('offline_passcode_ama', '864209');
    await signIn(owner);
    // The sign-in doesn't wait for the migration, so its end shows only in the old entry
    // disappearing. Signing in with that passcode then proves that the server took it over.
    await vi.waitFor(async () => expect(await secureStorage.getItem('offline_passcode_ama')).toBeNull());
    await signIn({ ...owner, passcode: '864209' });
    expect(session().user?.id).toBe(owner.id);
  });
});

it('shows no warning about an outlet that is no longer open', async () => {
  await signIn();
  let finish = () => {};
  vi.mocked(storeService.ensureCriticalConvergence).mockImplementation(
    () =>
      new Promise((resolve) => {
        finish = () =>
          resolve({ status: 'error', reason: 'sync_failed', attempts: 2, lastCriticalConvergenceAt: null });
      }),
  );
  scheduleSessionCriticalConvergence(storeId, 'login', cashier.id);
  // The sign-in made the first call and the line above the second. Only when that one has started
  // does "finish" hold the function that resolves it.
  await vi.waitFor(() => expect(storeService.ensureCriticalConvergence).toHaveBeenCalledTimes(2));
  session().setCurrentStore('elsewhere');
  finish();
  // Nothing returned here can be awaited, so a short pause lets the late failure run through its
  // handlers before the absence of a warning means anything.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(session()).toMatchObject({ offlineRecoveryMessage: null, criticalConvergenceWarning: null });
});
