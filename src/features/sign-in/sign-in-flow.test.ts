/*
 * Drives the sign-in flow without its screen, against a test server and a router that records
 * where it was sent. The hooks give each test a new flow, dispose of it afterwards and watch one
 * rule throughout: the navigation check may not be let go while somebody is signed in and their
 * flow still runs. Tests that dispose of a flow midway have to reset that watch themselves.
 * Trouble is staged at the server, in fetch or by going offline, and questions to the person are
 * answered through the alerts helper.
 */
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { getLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { readPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { restoreStoreStateForUser } from '@/services/session/open-outlet';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { useAuthStore } from '@/stores/auth-store';
import { isNavigationCheckHeld, subscribeToNavigationHold } from '@/stores/navigation';
import { TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import { createSignInFlow, type SignInFlow } from './sign-in-flow';
import { withAlerts } from './testing';

const { storeId, merchantId, owner, cashier, rep } = TINY;
const till = withNewTill();
const alerts = withAlerts();
/**
 * The getter itself, not its result, so each call reads the session as it is at that moment.
 */
const session = useAuthStore.getState;

let flow: SignInFlow;

/** The navigation check would have taken the screen away from somebody who was already in. */
let wasLetGoTooSoon = false;
/**
 * Catches a release in the middle of a test, which a look at the end would miss. Once true, the
 * flag stays true even if the check is held again.
 */
const stopWatching = subscribeToNavigationHold(() => {
  wasLetGoTooSoon ||= !isNavigationCheckHeld() && session().isAuthenticated;
});
afterAll(stopWatching);

beforeEach(() => {
  flow = createSignInFlow(till.router);
  wasLetGoTooSoon = false;
});
afterEach(async () => {
  // Both are read before dispose, whose own release would otherwise count against a person who is
  // rightly in.
  const wasEarly = wasLetGoTooSoon;
  const wasHeld = isNavigationCheckHeld();
  flow.dispose();
  expect(wasEarly).toBe(false);
  // The router hasn't named its new route yet.
  expect(isNavigationCheckHeld()).toBe(wasHeld);
  // dispose lets go in a timeout. Waiting for it here also keeps the release from falling into the
  // next test, after the flag has been reset.
  await vi.waitFor(() => expect(isNavigationCheckHeld()).toBe(false));
});

const state = () => flow.store.getState();

async function signIn(person: { phone: string; passcode: string } = cashier): Promise<void> {
  flow.setPhone(person.phone);
  // Written straight into the store, because setPasscode would start the sign-in itself at the
  // sixth digit and leave no promise to wait for.
  flow.store.setState({ passcode: person.passcode });
  await flow.signIn();
}

/** The probes after a failed sign-in ask the internet, which tests must not. */
function withoutInternet(): void {
  // Taken before the spy is in place; through globalThis the mock would call itself without end.
  const real = globalThis.fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) =>
    String(input).startsWith(till.server.url) ? real(input, init) : Promise.reject(new TypeError('Failed to fetch')),
  );
}

it('asks for a whole number and a whole passcode before it asks the server', async () => {
  vi.spyOn(globalThis, 'fetch');
  flow.continueWithPhone();
  expect(state()).toMatchObject({ step: 'phone', phoneError: 'Mobile number is required' });
  flow.setPhone('024 000');
  flow.continueWithPhone();
  expect(state()).toMatchObject({ step: 'phone', phoneError: 'Enter a valid mobile number' });
  // One number behind another.
  flow.setPhone('02400000020240000004');
  // Twenty digits were typed, and fifteen are the most that pass.
  flow.continueWithPhone();
  expect(state()).toMatchObject({ step: 'phone', phoneError: 'Enter a valid mobile number' });
  // Seven digits are the fewest that pass, so this gets through where the six of '024 000' did
  // not.
  flow.setPhone('024 0000');
  flow.continueWithPhone();
  expect(state()).toMatchObject({ step: 'passcode', phoneError: null });
  // '12345a' has the right length and fails all the same, since each of the six must be a digit.
  for (const [passcode, passcodeError] of [
    ['', 'Passcode is required'],
    ['12345', 'Passcode must be 6 digits'],
    ['12345a', 'Passcode must be 6 digits'],
  ]) {
    flow.store.setState({ passcode });
    await flow.signIn();
    expect(state()).toMatchObject({ passcodeError });
  }
  expect(fetch).not.toHaveBeenCalled();
});

it('signs in with the sixth digit, and takes no other meanwhile', async () => {
  flow.setPhone('024 000 0002');
  // This starts the sign-in without waiting for it. isSigningIn is already true when the call
  // returns, which is why the '7' after it is ignored.
  flow.setPasscode(cashier.passcode);
  flow.setPasscode('7');
  expect(state()).toMatchObject({ passcode: cashier.passcode, isSigningIn: true });
  await vi.waitFor(() => expect(till.visited).toEqual(['/(tabs)/store']));
});

describe('after signing in', () => {
  // The last column is the outlet that must be open afterwards; undefined means none, as for the
  // owner, who goes to the Control Centre.
  it.each([
    ['a cashier stands at the till', cashier, '/(tabs)/store', storeId],
    ['a sales rep starts at home', rep, '/(tabs)/home', storeId],
    ['an owner has the Control Centre', owner, `/merchant?merchantId=${merchantId}`, undefined],
  ])('%s', async (_who, person, href, open) => {
    await signIn(person);
    expect(till.visited).toEqual([href]);
    // The router has its order, but the flow hasn't been disposed of yet, and until then the check
    // stays held.
    expect(isNavigationCheckHeld()).toBe(true);
    if (open) expect(session().selectedStore?.id).toBe(open);
    // So it is after a reload.
    expect((await restoreStoreStateForUser(person.id)).currentStoreId).toBe(open ?? null);
  });

  it('the next cashier at a till waits for two answers, one after the other', async () => {
    await signInAt(storeId);
    await session().logout();
    const { fetch: ask, setTimeout: wait } = globalThis;
    const asked: string[] = [];
    // Requests that the person need not wait for get a promise that never settles. If the flow
    // waited for one of them, this test would hang.
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
      const path = String(input).replace(till.server.url, '');
      asked.push(path);
      const isOutletList = path === '/settings/stores';
      // The outlet list answers only after the device's status has been asked for. So the flow
      // must go on with the outlets saved on this device; waiting for the list first would block
      // both.
      if (isOutletList) await vi.waitFor(() => expect(asked.join()).toContain('/devices/'));
      const isNeeded = isOutletList || path === '/auth/login-passcode' || path.includes('/devices/');
      return isNeeded ? ask(input, init) : new Promise(() => {});
    });
    let gaveUp = 0;
    // Counts the timers of 3000 ms that get to fire. The flow gives a slow server that long, so
    // zero means that no such wait ran out.
    const count = (work: () => void, ms?: number) =>
      wait(() => {
        if (ms === 3000) gaveUp += 1;
        work();
      }, ms);
    vi.spyOn(globalThis, 'setTimeout').mockImplementation(count as typeof setTimeout);
    await signIn();
    expect(till.visited).toEqual(['/(tabs)/store']);
    expect(gaveUp).toBe(0);
    expect(asked.filter((path) => path === '/settings/stores')).toHaveLength(1);
  });

  it('somebody with several outlets chooses, and the passcode stays out of the address', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    await signIn();
    expect(till.visited).toEqual(['/(auth)/store-selection?variant=login']);
    // The choices are JSON text and are checked on their own below; what remains of the handoff
    // can then be compared exactly.
    const { choices = '', ...handoff } = readPendingStoreLogin() ?? {};
    expect(handoff).toEqual({ phone: cashier.phone, passcode: cashier.passcode, offline: false });
    expect(JSON.parse(choices)).toMatchObject([{ name: 'Tiny Shop', role: 'cashier' }, { name: 'Second Shop' }]);
  });

  it('who owns one of several outlets is signed in there, with none open', async () => {
    till.addSecondOutlet(owner.id, 'owner');
    await signIn(owner);
    expect(till.visited).toEqual(['/merchant']);
    expect(session()).toMatchObject({ isAuthenticated: true, selectedStore: null, currentStoreId: null });
    // Nor does a reload open one.
    expect(await restoreStoreStateForUser(owner.id)).toMatchObject({ currentStoreId: null });
  });

  it('an owner gets in also where this device can’t read its storage', async () => {
    await signInAt(storeId, owner);
    await session().logout();
    till.addSecondOutlet(owner.id, 'owner');
    // Set after the first sign-in and the logout, which still need a database that can be read.
    vi.spyOn(await getLocalDb(), 'getFirstAsync').mockRejectedValue(new Error('disk I/O error'));
    await signIn(owner);
    expect(till.visited).toEqual(['/merchant']);
  });

  it('somebody without an outlet has the Control Centre to create one', async () => {
    // After both writes the cashier's membership is inactive and belongs to another user, which
    // leaves no outlet to enter.
    till.server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, is_active: false }));
    till.server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, user_id: 'nobody' }));
    await signIn();
    expect(till.visited).toEqual(['/merchant']);
  });
});

describe('a passcode that has to be changed', () => {
  beforeEach(() => {
    // The passcode itself stays right; this mark at the server alone makes the flow stop and ask
    // for a new one.
    till.server.store.change({}, (write) =>
      write.put('user_passcodes', { user_id: cashier.id, requires_rotation: true }),
    );
  });

  it('is changed before the person is in', async () => {
    await signIn();
    // The step is still 'phone' because the flow moves to the outlets only after the change.
    expect(state()).toMatchObject({ mustChangePasscode: true, step: 'phone' });
    expect(session().isAuthenticated).toBe(false);
    await flow.passcodeChanged();
    expect(till.visited).toEqual(['/(tabs)/store']);
  });

  it('lets nobody in who keeps the old one', async () => {
    await signIn();
    await flow.keepPasscode();
    expect(state()).toMatchObject({ mustChangePasscode: false, passcode: '' });
    expect(session().user).toBeNull();
    expect(await secureStorage.getAuthToken()).toBeNull();
  });

  it('lets them in offline after a word about it', async () => {
    await signIn();
    // Getting in online once leaves this device what the offline sign-in below needs. The mark at
    // the server stays, so the change is still due in the second round.
    await flow.passcodeChanged();
    flow.dispose();
    // The first flow lets go while its person is still signed in, which the watch takes for a
    // release too soon. It is expected here, so the flag is cleared before the next flow begins.
    await vi.waitFor(() => expect(isNavigationCheckHeld()).toBe(false));
    wasLetGoTooSoon = false;
    flow = createSignInFlow(till.router);
    goOffline();
    // Not awaited yet: the sign-in stands still until the alert is answered, so waiting here would
    // hang.
    const again = signIn();
    expect((await alerts.press('Continue')).title).toBe('Passcode Rotation Required');
    await again;
    expect(session()).toMatchObject({ isAuthenticated: true, authMode: 'offline' });
    expect(till.visited).toEqual(['/(tabs)/store', '/(tabs)/store']);
  });
});

describe('a sign-in that fails', () => {
  it('at a refusal says so, takes the digits away and offers no way round it', async () => {
    await signIn({ ...cashier, passcode: '000001' });
    expect(state()).toMatchObject({ passcode: '', dialog: { title: 'Sign-In Failed', isCredentialIssue: true } });
    // A refusal with 401 is final, so no question about going offline may be left on the screen.
    expect(alerts.current()).toBeNull();
  });

  it('at a server that fails offers the copy on this device', async () => {
    // Without an earlier sign-in there would be no copy on this device to fall back on.
    await signInAt(storeId);
    await session().logout();
    withoutInternet();
    till.server.faults.always('/auth/login-passcode', { kind: 'status', status: 500 });

    const first = signIn();
    await alerts.press('Try Again');
    await first;
    // The failure was not about the digits, so they stay, and the second try can start without
    // typing anything.
    expect(state()).toMatchObject({ passcode: cashier.passcode, dialog: { isCredentialIssue: false } });

    const second = flow.signIn();
    await alerts.press('Try Offline');
    await second;
    expect(session().authMode).toBe('offline');
    expect(till.visited).toEqual(['/(tabs)/store']);
  });

  it('offline names what is wrong', async () => {
    goOffline();
    await signIn();
    expect(alerts.current()).toMatchObject({
      title: 'Offline Login Not Available',
      message: 'No passcode for these details is saved on this device. Connect to the internet and sign in once.',
    });
  });

  it('offline asks the server all the same once the line is back', async () => {
    goOffline();
    await signIn();
    expect(alerts.current()?.title).toBe('Offline Login Not Available');
    // What was found out a moment ago still says that there is none.
    setApiBaseUrlForTests(till.server.url);
    // The flow still believes it is offline and finds no saved passcode. Before it gives up, it
    // probes the line by force, and that leads it to the server.
    await flow.signIn();
    expect(till.visited).toEqual(['/(tabs)/store']);
  });

  it('offline counts wrong passcodes', async () => {
    await signInAt(storeId);
    await session().logout();
    goOffline();
    await signIn({ ...cashier, passcode: '000001' });
    expect(state().dialog?.title).toBe('Incorrect Passcode');
    // Nine more make ten wrong tries in all. The last must be answered with the lock, but at which
    // try the lock begins is left open.
    for (let attempt = 0; attempt < 9; attempt += 1) await signIn({ ...cashier, passcode: '000001' });
    expect(state().dialog?.title).toBe('Too Many Attempts');
  });
});

describe('an outlet that does not open', () => {
  it('stays closed to a blocked device', async () => {
    const body = { status: 'blocked', reason: 'device_blocked' };
    // The block comes with status 200: it is a regular answer to act on, not a failed request.
    till.server.faults.always(/\/devices\/.*\/status$/, { kind: 'status', status: 200, body });
    await signIn();
    expect(alerts.current()).toMatchObject({ title: 'Blocked', message: 'This phone was blocked. Ask the owner.' });
    expect(session()).toMatchObject({ selectedStore: null, currentStoreId: null });
    expect(till.visited).toEqual([]);
  });

  it('can be called off while it downloads, and tried again', async () => {
    till.server.faults.next(/\/bootstrap$/, { kind: 'slow', ms: 10_000 });
    const entry = signIn();
    // Waits for the message of the download itself, so that cancel meets the slow request and not
    // a step before it.
    await vi.waitFor(() => expect(flow.opener.store.getState().opening?.message).toBe('Fetching store snapshot…'));
    flow.opener.cancel();
    await entry;
    expect(flow.opener.isBusy()).toBe(false);
    expect(session().selectedStore).toBeNull();

    // The list outlives the opening that was called off, so the person can choose again without
    // loading it anew.
    const [outlet] = state().outlets ?? [];
    if (!outlet) throw new Error('The list is gone');
    goOffline();
    // This row has no snapshot on the device, so without a line it is refused before the opener
    // starts.
    await flow.enter(outlet);
    expect(alerts.current()).toMatchObject({
      title: 'Offline',
      message: 'Connect to the internet to access this store.',
    });
    goOnline(till.server.url);
    // Two choices at once: the second must be dropped while the first is opening, so there is one
    // visit, and it is to the first outlet.
    await Promise.all([flow.enter(outlet), flow.enter({ ...outlet, id: SECOND_OUTLET_ID })]);
    expect(till.visited).toEqual(['/(tabs)/store']);
    expect(session().selectedStore?.id).toBe(storeId);
  });

  it('does not open behind somebody who has left the screen', async () => {
    till.server.faults.next(/\/bootstrap$/, { kind: 'slow', ms: 10_000 });
    const entry = signIn();
    await vi.waitFor(() => expect(flow.opener.isBusy()).toBe(true));
    flow.dispose();
    await vi.waitFor(() => expect(isNavigationCheckHeld()).toBe(false));
    // Leaving the screen was meant to let the check go, signed in or not, so the flag starts
    // afresh for what follows.
    wasLetGoTooSoon = false;
    await entry;
    expect(session().selectedStore).toBeNull();
    expect(till.visited).toEqual([]);
  });
});
