/*
 * Plays the entry into an outlet from sign-in to the screen reached, with the real services, a
 * local database and a test server whose answers can be spoiled by faults. The outcome is read
 * where a person would notice it: the addresses visited, the launch overlay, the selected outlet
 * and the rows on the device. Several cases hinge on what an earlier step left behind, such as a
 * copy, stored permissions or a recorded refusal, so the order of the steps within a test matters.
 * Spies stand in front of the services only where a failure or a count of calls is needed.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { createDbBusyError } from '@/db/db-turn';
import { ApiError } from '@/lib/api/api-error';
import { toStoreMembershipSummaries } from '@/lib/landing/post-login';
import { authService, invalidateUserStoresCache } from '@/services/access/auth';
import { loadCachedPermissions } from '@/services/access/permissions';
import { hasServerBalances } from '@/services/sync/anomalies/customer-balances';
import { runHeadlessAutoBootstrap } from '@/services/sync/anomalies/headless-bootstrap';
import { setLastSuccessfulSyncAt } from '@/services/sync/background-sync/pull/times';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { forgetLastBootstrapTime } from '@/services/sync/store/stamps';
import { useAuthStore } from '@/stores/auth-store';
import { failOutletLaunch, succeedOutletLaunch, useOutletLaunchStore } from '@/stores/outlet-launch-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { signUp } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { followWithSnapshot } from './follow-with-snapshot';
import { enterOutletAndNavigate, navigateAfterMemberships, OUTLET_OPEN_BUSY_HINT, openOutlet } from './index';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from './testing';

// With spy: true the module keeps its real code and only records the calls, which
// toHaveResolvedWith needs further down.
vi.mock('@/services/sync/anomalies/customer-balances', { spy: true });

const { storeId, customerId, owner, cashier, rep } = TINY;
const till = withNewTill();
/**
 * These are the getState functions themselves, so session() and launch() read the state anew at
 * the moment of the call, not the one at import.
 */
const session = useAuthStore.getState;
const launch = useOutletLaunchStore.getState;
const DEVICE_STATUS = /\/devices\/.*\/status$/;
/**
 * A block comes as an ordinary 200 answer. It's the body that shuts the outlet, not a failed
 * request.
 */
const BLOCKED = { kind: 'status', status: 200, body: { status: 'blocked', reason: 'device_blocked' } } as const;

const signIn = (person: { phone: string; passcode: string } = cashier, at?: string) =>
  session().login(person.phone, person.passcode, at);
const enter = (more: Partial<Parameters<typeof enterOutletAndNavigate>[0]> = {}) =>
  enterOutletAndNavigate({ storeId, router: till.router, ...more });

/**
 * One pending row in the outbox, which serves two purposes: it's the "1 change(s)" that keeps
 * somebody from leaving an outlet, and it makes the comparison of customer balances impossible to
 * answer.
 */
async function queueUnsentCustomer(): Promise<void> {
  const db = await getLocalDb();
  await db.runAsync(
    `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
     VALUES ('q', 'customers', 'ama', 'create', ?, 'pending', '2026-03-05')`,
    [JSON.stringify({ id: 'ama', store_id: storeId })],
  );
}

describe('entering an outlet', () => {
  it('tells how far it is, lands the person by their job, and catches up once they have arrived', async () => {
    await signIn(rep);
    const stages: string[] = [];
    // The caller names "till", but the mode stored afterwards is "field": the rep's job decides,
    // and not what was asked for.
    await enter({ workspaceMode: 'till', onProgress: ({ stage }) => stages.push(stage) });
    // "completed" comes twice, before the permissions and again after the routing. Only the last
    // four stages are compared, so those of the download may change without breaking this.
    expect(stages.slice(-4)).toEqual(['completed', 'permissions', 'routing', 'completed']);
    expect(till.visited).toEqual(['/(tabs)/home']);
    expect(useWorkspaceModeStore.getState()).toMatchObject({ mode: 'field', userId: rep.id, storeId });
    expect(session().selectedStore).toMatchObject({ id: storeId, name: 'Tiny Shop' });

    // Reaching the screen doesn't end the launch. It stays active until succeedOutletLaunch, and
    // the catch-up starts only after that, which is why the spy is set up before that call.
    expect(launch().active).toBe(true);
    const catchUp = vi.spyOn(storeService, 'catchUpStore').mockResolvedValue();
    succeedOutletLaunch();
    expect(launch().active).toBe(false);
    await vi.waitFor(() => expect(catchUp).toHaveBeenCalled());
  });

  it('gives way to a second entry without a word', async () => {
    till.addSecondOutlet(owner.id, 'owner');
    await signIn(owner, storeId);
    const first = enter();
    const second = enter({ storeId: SECOND_OUTLET_ID });
    // Neither entry may reject. The one that was overtaken resolves without navigating, so there
    // is one visit and no error on the overlay, and the second outlet is the one selected.
    await Promise.all([first, second]);
    expect(till.visited).toHaveLength(1);
    expect(launch()).toMatchObject({ storeId: SECOND_OUTLET_ID, error: null });
    expect(session().selectedStore?.id).toBe(SECOND_OUTLET_ID);
  });

  it('ends without a word when the session does, which tells that itself', async () => {
    await signIn();
    const ended = { error: 'This session has ended.', code: 'session_revoked' };
    till.server.faults.always(/./, { kind: 'status', status: 401, body: ended });
    // openOutlet accepts a list of outlets that is up to 10 seconds old, and the sign-in may just
    // have fetched one. Without this the 401 wouldn't be met at the first question.
    invalidateUserStoresCache();
    await enter();
    expect(session().isAuthenticated).toBe(false);
    expect(launch()).toMatchObject({ active: false, error: null });
    expect(till.visited).toEqual([]);
  });

  it('stops when the overlay has given up, and leaves its text alone', async () => {
    await signIn();
    const entry = enter();
    // Nothing is awaited since enter() was called, so the overlay gives up while the entry is
    // still under way. The entry then has to end quietly instead of rejecting or writing a text of
    // its own.
    failOutletLaunch('Took too long.');
    await entry;
    expect(till.visited).toEqual([]);
    expect(launch().error).toBe('Took too long.');
  });

  // outletOpenFailure picks the text on the overlay: an ordinary error keeps its message, a busy
  // database gets the hint. The caller gets the original error in both cases, hence toBe(failure).
  it.each([
    ['its own words', new Error('The disk is full.'), 'The disk is full.'],
    ['a hint when the database stays busy', createDbBusyError('database is locked'), OUTLET_OPEN_BUSY_HINT],
  ])('shows a failure in %s', async (_how, failure, message) => {
    await signIn();
    vi.spyOn(storeService, 'downloadAndBootstrapStore').mockRejectedValue(failure);
    await expect(enter()).rejects.toBe(failure);
    expect(launch()).toMatchObject({ active: true, error: message });
  });

  it('fails when the person signed out meanwhile', async () => {
    await signIn();
    const signOut = () => useAuthStore.setState({ isAuthenticated: false });
    // The stage "permissions" is reported after the outlet was opened. openOutlet looked at
    // isAuthenticated at its start, so only a later check can notice this sign-out.
    const entry = enter({ onProgress: ({ stage }) => stage === 'permissions' && signOut() });
    await expect(entry).rejects.toThrow('The active session changed while opening this store. Please try again.');
  });
});

describe('a copy that is here', () => {
  const NEWCOMER = { phone: '+233240000099', passcode: '862413' };
  // Counts the products of all outlets on the device. In the test below that is the one outlet, so
  // the number must equal the server's.
  const countProducts = async () => (await (await getLocalDb()).getAllAsync('SELECT id FROM products')).length;

  // The newcomer's own download succeeds, but it must not empty the copy that the others work
  // with. The proof is twofold: the number of products is unchanged, and the cashier can still
  // open the outlet offline, which takes the row, the metadata and an active membership.
  it('stays when somebody opens the outlet who has no job there yet', async () => {
    await signInAt(storeId);
    const newcomer = await signUp(till.server, NEWCOMER.phone, 'Yaw');
    await newcomer.post('/stores/join', { storeCode: TINY.storeCode, passcode: NEWCOMER.passcode });
    await signInAt(storeId, NEWCOMER);
    expect(await runHeadlessAutoBootstrap(storeId)).toEqual({ ok: true });
    expect(await countProducts()).toBe(TINY.products.length);
    goOffline();
    await session().loginWithOfflinePasscode(cashier);
    expect(await openOutlet(storeId)).toMatchObject({ isBlocked: false });
  });

  // Sets back the time of the last download for whatever outlets are here. The default of 300 days
  // is far beyond the week after which a large shop is owed a snapshot in any case.
  const growOld = async (days = 300) => {
    const db = await getLocalDb();
    const time = new Date(Date.now() - days * 86_400_000).toISOString();
    await db.runAsync("UPDATE app_state SET value = ? WHERE key LIKE 'bootstrap:last_time:%'", [time]);
  };

  it('is renewed once, though the next cashier opens the outlet while its new snapshot is on the way', async () => {
    await signInAt(storeId);
    await growOld();
    const requests = vi.spyOn(globalThis, 'fetch');
    // The question about the status goes to "/bootstrap/status" and has no "/bootstrap?" in it, so
    // only downloads of the snapshot are counted.
    const asked = () => requests.mock.calls.filter(([url]) => String(url).includes('/bootstrap?')).length;
    till.server.faults.next(/bootstrap\/status$/, { kind: 'slow', ms: 1500 });
    const first = runHeadlessAutoBootstrap(storeId);
    // The slow status answer holds the first download for 1.5 seconds. Waiting for its first
    // request makes sure that the second attempt really begins while the first is running.
    await vi.waitFor(() => expect(requests).toHaveBeenCalled());
    followWithSnapshot(storeId, 0);
    expect(await first).toEqual({ ok: true });
    const later = vi.spyOn(storeService, 'owesSnapshot');
    followWithSnapshot(storeId, 0);
    // After the download owesSnapshot says false, and followWithSnapshot returns before it asks
    // for anything. Waiting for that answer gives a second download the chance to show up before
    // the requests are counted.
    await vi.waitFor(() => expect(later).toHaveResolvedWith(false));
    expect(asked()).toBe(1);
  });

  it('of a large shop is renewed once a week, and the next day only where a customer owes something else here', async () => {
    const { store } = till.server;
    // Negative, positive and missing balances, and one customer who is deleted on the server. A
    // comparison that trips over one of them would call an unchanged copy different and download
    // it for nothing.
    const balances = { creditor: -500, debtor: 700, neither: null };
    store.change({}, (write) => {
      for (const [id, credit_balance_cents] of Object.entries(balances))
        write.put('customers', { id, store_id: storeId, name: id, credit_balance_cents });
      write.put('customers', { id: 'creditor', deleted_at: store.now().toISOString() });
    });
    await signInAt(storeId);
    const db = await getLocalDb();
    // Two rows that the server's balances for this outlet can't contain: a customer of the other
    // outlet, and one with version 0. Neither may count as a difference.
    await db.execAsync(`INSERT INTO customers (id, store_id, credit_balance_cents, version)
      VALUES ('next door', '${SECOND_OUTLET_ID}', 100, 1), ('only here', '${storeId}', 100, 0)`);
    const metadata = await storeService.getBootstrapMetadata(storeId);
    // 5000 is the lowest count that makes a shop large, as isDue asks for fewer than that. It's
    // set again in each follow, so that the size doesn't depend on what a download has stored
    // meanwhile.
    const becomeLarge = () =>
      storeService.saveBootstrapMetadata(storeId, {
        version: '1',
        generatedAt: null,
        ...metadata,
        counts: { transactions: 5000 },
      });
    const downloads = vi.spyOn(storeService, 'downloadAndBootstrapStore');
    const follow = async (days: number) => {
      await becomeLarge();
      await growOld(days);
      followWithSnapshot(storeId, 0);
    };
    // Waits for the start of the download and then for its end. Otherwise the next follow would
    // change the age and the counts while the import is still writing them.
    const expectDownloads = async (count: number) => {
      await vi.waitFor(() => expect(downloads).toHaveBeenCalledTimes(count));
      await downloads.mock.results.at(-1)?.value;
    };

    // Two days are within the week, so the balances decide. They agree, isDue gives false, and
    // nothing is downloaded.
    await follow(2);
    await vi.waitFor(() => expect(hasServerBalances).toHaveResolvedWith(true));
    await db.runAsync('UPDATE customers SET credit_balance_cents = 1 WHERE id = ?', [customerId]);
    // The balance now differs, but with an unsent change nobody can tell whose figure is right:
    // the comparison gives null. The next try would come after five minutes, which this test
    // doesn't wait for, so there is still no download.
    await queueUnsentCustomer();
    await follow(2);
    await vi.waitFor(() => expect(hasServerBalances).toHaveResolvedWith(null));
    await db.runAsync('DELETE FROM sync_queue');
    // With the outbox empty the difference counts, and the first download comes after two days
    // only.
    await follow(2);
    await expectDownloads(1);
    // Eight days are over the week, so isDue says yes before it compares any balances.
    await follow(8);
    await expectDownloads(2);
    // A till whose pull has failed since yesterday lacks what the others were paid.
    store.change({}, (write) => write.put('customers', { id: customerId, credit_balance_cents: 900 }));
    // The copy is made two days old again just below, so it can't be the weekly rule that brings
    // the third download.
    await setLastSuccessfulSyncAt(new Date(Date.now() - 2 * 86_400_000).toISOString(), storeId);
    await follow(2);
    await expectDownloads(3);
    // A server that doesn't know the digest.
    const fetchReal = globalThis.fetch;
    // Only the counts get a made-up answer, one without a digest. The rest goes to the fetch that
    // was taken before the spy, or the mock would call itself and the download couldn't run.
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) =>
      String(url).endsWith('/sync/counts') ? Response.json({ server_counts: { products: 3 } }) : fetchReal(url, init),
    );
    await follow(2);
    await expectDownloads(4);
  });

  it('is renewed less and less often while the download keeps failing, as nothing is sent during one', async () => {
    await signInAt(storeId);
    await growOld();
    const waits: number[] = [];
    const { setTimeout: realTimeout } = globalThis;
    // Timers under a minute run as they are. Longer ones are noted in minutes and fire at once,
    // except the sixth, whose work is replaced by nothing: that ends a chain which would otherwise
    // go on for as long as the download fails.
    const hurry = (work: () => void, ms = 0) => {
      if (ms < 60_000) return realTimeout(work, ms);
      waits.push(ms / 60_000);
      return realTimeout(waits.length < 6 ? work : () => {}, 0);
    };
    vi.spyOn(globalThis, 'setTimeout').mockImplementation(hurry as typeof setTimeout);
    till.server.faults.always(/bootstrap$/, { kind: 'status', status: 403 });
    followWithSnapshot(storeId);
    await vi.waitFor(() => expect(waits).toHaveLength(6));
    // The first minute is the ordinary wait after an opening. Behind the other five stand five
    // failed downloads: the pause doubles from 5 to 40, and then comes 60 rather than 80.
    expect(waits).toEqual([1, 5, 10, 20, 40, 60]);
  });

  it('waits for the server to say who an administrator is that was never here before', async () => {
    await signInAt(storeId);
    const admin = await signUp(till.server, NEWCOMER.phone, 'Yaw');
    const { user } = await admin.post('/auth/complete-onboarding', { passcode: NEWCOMER.passcode });
    const place = { merchant_id: TINY.merchantId, user_id: user.id, role_key: 'admin', is_own_account: true };
    till.server.store.change({}, (write) => write.put('merchant_members', { id: 'hired', ...place, is_active: true }));
    await session().login(NEWCOMER.phone, NEWCOMER.passcode);
    invalidateUserStoresCache();
    // For somebody known here the copy would do after such an answer. The administrator's standing
    // is still "unknown", so openOutlet passes the error on instead of saying that they have no
    // access.
    till.server.faults.next(/settings\/stores$/, { kind: 'not-json', status: 200 });
    await expect(openOutlet(storeId)).rejects.toThrow('non-JSON');
    // Four seconds, to show that the time limit for known people isn't applied here. openOutlet
    // waits for the call itself when only the server can say who somebody is.
    till.server.faults.always(/settings\/stores$/, { kind: 'slow', ms: 4000 });
    await session().login(NEWCOMER.phone, NEWCOMER.passcode);
    await openOutlet(storeId);
    expect(session().selectedStore?.id).toBe(storeId);
  });
});

describe('permissions at the door', () => {
  const PERMISSIONS = /\/staff\/me\/permissions$/;

  // The same failure is played twice. Before any permissions are stored it ends the entry; after
  // one good entry the stored ones carry it. A 403 is an answer and wins over what is stored.
  it('goes by the stored ones when the server fails, and by its refusal when it refuses', async () => {
    await signInAt(storeId);
    till.server.faults.next(PERMISSIONS, { kind: 'status', status: 500 }, 5);
    await expect(enter()).rejects.toThrow('Could not load your store permissions. Please try again.');
    // Drops what may be left of the faults, so that the next entry gets real permissions and
    // stores them.
    till.server.faults.clear();
    await enter();
    expect(await loadCachedPermissions(storeId, cashier.id)).toMatchObject({ role: 'cashier' });

    till.server.faults.next(PERMISSIONS, { kind: 'status', status: 500 }, 5);
    await enter();
    till.server.faults.clear();
    till.server.faults.next(PERMISSIONS, { kind: 'status', status: 403, body: { error: 'Not any more.' } });
    await expect(enter()).rejects.toThrow('Not any more.');
  });

  it('needs a known membership while offline, whatever job the caller names', async () => {
    await signInAt(storeId);
    goOffline();
    const db = await getLocalDb();
    // The outlet's row and data stay, and only the memberships go. openCopy then finds no active
    // standing and refuses, and a memberRole from the caller doesn't replace it.
    await db.runAsync('DELETE FROM store_members');
    await expect(enter()).rejects.toThrow('You have no access to this outlet');
    await expect(enter({ memberRole: 'cashier' })).rejects.toThrow('You have no access to this outlet');
    expect(till.visited).toEqual([]);
  });
});

describe('an outlet with unsent changes', () => {
  const MESSAGE =
    '1 change(s) from your current outlet still need to sync. Stay on it until sync finishes, then switch.';
  const leave = (to = SECOND_OUTLET_ID) => enter({ storeId: to, guardLeavingStore: true });

  beforeEach(async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    await signInAt(storeId);
    await queueUnsentCustomer();
    // The sign-in may have synced already. From here on only the calls made by leaving count,
    // which the offline case relies on.
    till.sync.mockClear();
  });

  it('is not left before they are sent', async () => {
    await expect(leave()).rejects.toThrow(MESSAGE);
    expect(session().selectedStore?.id).toBe(storeId);
    // The same outlet in capitals isn't another one: outletLeftFor compares in lower case, so
    // nothing is being left and the guard has no say. The entry may still fail for other reasons,
    // so only the message is checked.
    await leave(storeId.toUpperCase()).catch(() => {});
    expect(launch().error).not.toBe(MESSAGE);

    // The changes are counted again after the sync. This one run marks the row as synced, the
    // count falls from 1 to 0, and the way is free.
    till.sync.mockImplementationOnce(async () => {
      await (await getLocalDb()).runAsync("UPDATE sync_queue SET sync_status = 'synced'");
      return { status: 'success' } as Awaited<ReturnType<typeof till.sync>>;
    });
    await leave();
    expect(session().selectedStore?.id).toBe(SECOND_OUTLET_ID);
  });

  it('is not left offline, and no sync is tried', async () => {
    // Without a line sendChangesOf returns the count it found before it starts any sync, so the
    // message is the same as after a failed one.
    goOffline();
    await expect(leave()).rejects.toThrow(MESSAGE);
    expect(till.sync).not.toHaveBeenCalled();
  });
});

describe('a blocked device', () => {
  it('stands at the wall with nothing open, online and off, also after it had worked there', async () => {
    await signInAt(storeId);
    till.server.faults.always(DEVICE_STATUS, BLOCKED);
    await enter({ storeName: 'Salt & Pepper' });
    const wall = `/(auth)/device-auth?storeId=${storeId}&storeName=`;
    expect(till.visited).toEqual([`${wall}Salt%20%26%20Pepper`]);
    expect(launch().active).toBe(false);
    // The device had worked here, so a selection and cached ids existed. A refusal has to clear
    // them all, not merely skip the opening.
    expect(session()).toMatchObject({ selectedStore: null, currentStoreId: null, cachedStoreIds: [] });

    // Offline nobody can be asked, and openCopy goes by the last known answer about the device.
    // The block must have been kept, or pulling the plug would open the outlet.
    goOffline();
    await enter();
    // No storeName was given this time, so the address ends right after "storeName=".
    expect(till.visited.at(-1)).toBe(wall);
    expect(session().selectedStore).toBeNull();
  });

  it('is judged for the outlet that opens, whatever another answer says late', async () => {
    await signIn();
    const standing = { isAuthorized: true, requiresCode: false, requiresReclaim: false, storeId, deviceId: 'd' };
    let answerLate = () => {};
    vi.spyOn(authService, 'checkDeviceAuthorization').mockImplementationOnce(
      () =>
        new Promise((resolve) => {
          answerLate = () => resolve({ ...standing, isAuthorized: false, reason: 'device_blocked' });
        }),
    );
    // This call takes the mocked answer, which hangs until answerLate. The check within openOutlet
    // comes second and gets the real one.
    const other = session().checkDeviceAuth('other');
    expect(await openOutlet(storeId)).toMatchObject({ isBlocked: false });
    answerLate();
    expect(await other).toMatchObject({ reason: 'device_blocked' });
    // The late "blocked" reaches the one who asked for it, but it must not replace the standing of
    // the outlet that has been opened since.
    expect(session().deviceAuthStatus).toMatchObject({ isAuthorized: true });
  });

  it('is stopped by the download as well', async () => {
    await signIn();
    till.server.faults.next(/\/bootstrap$/, { kind: 'status', status: 403, body: { reason: 'device_blocked' } });
    // The two faults for the status are used up in order. The first answer names no block, so the
    // opening gets as far as the download; that is refused, and the check that follows it finds
    // the block.
    till.server.faults.next(DEVICE_STATUS, { kind: 'status', status: 200, body: {} });
    till.server.faults.next(DEVICE_STATUS, BLOCKED);
    expect(await openOutlet(storeId)).toEqual({ isBlocked: true });
  });
});

describe('the copy on the device', () => {
  it('opens for nobody who is signed out', async () => {
    await signInAt(storeId);
    await session().logout();
    goOffline();
    // The copy is still on the device, as the next test shows. What stops the opening is the check
    // of isAuthenticated, which comes before any copy is used.
    await expect(openOutlet(storeId)).rejects.toThrow('Sign in again before opening this store.');
    expect(session().selectedStore).toBeNull();
  });

  it('serves an offline sign-in, although the network is back', async () => {
    await signInAt(storeId);
    await session().logout();
    // An offline sign-in leaves the session in a mode that opens the copy straight away. The
    // network works here, and still no address under "/stores/" may be asked.
    await session().loginWithOfflinePasscode({ phone: cashier.phone, passcode: cashier.passcode });
    vi.spyOn(globalThis, 'fetch');
    expect(await openOutlet(storeId)).toMatchObject({ isBlocked: false, store: { id: storeId } });
    expect(fetch).not.toHaveBeenCalledWith(expect.stringContaining('/stores/'), expect.anything());
  });

  it('serves when it is old and the server fails, but not somebody whom the server refuses', async () => {
    await signInAt(storeId);
    const download = vi.spyOn(storeService, 'downloadAndBootstrapStore');
    // Without a payload an ApiError counts as no sensible answer, so the copy is opened. The one
    // two steps on has a payload and the status 403: that is a refusal, and the copy must not get
    // round it.
    download.mockRejectedValueOnce(new ApiError('The connection was lost during the download.'));
    expect(await openOutlet(storeId)).toMatchObject({ isBlocked: false, status: 'fresh' });
    download.mockRejectedValueOnce(new ApiError('You no longer work here.', 403, undefined, {}));
    await expect(openOutlet(storeId)).rejects.toThrow('You no longer work here.');
  });

  it('serves nobody whom the server refuses as it is asked what it has lost', async () => {
    await signInAt(storeId);
    // Without the time of the last download, and with changes that were sent before, the opening
    // has to ask the server for its status. That is the request which is refused below.
    await forgetLastBootstrapTime(storeId);
    vi.spyOn(syncService, 'hasSentChanges').mockResolvedValue(true);
    const refuse = (reason: string) => {
      till.server.faults.clear();
      const body = { error: 'You no longer work here.', reason };
      till.server.faults.always(/bootstrap\/status$/, { kind: 'status', status: 403, body });
    };
    // That stops the sync of a device, and not its till.
    refuse('device_pending');
    expect(await openOutlet(storeId)).toMatchObject({ isBlocked: false });
    // Unlike "device_pending", this reason is about the person. It ends the opening and is
    // recorded as a loss of membership.
    refuse('suspended');
    await expect(openOutlet(storeId)).rejects.toThrow('You no longer work here.');
    goOffline();
    // The recorded loss outlasts the connection: openCopy no longer finds an active standing,
    // although the data is here.
    await expect(openOutlet(storeId)).rejects.toThrow('You have no access to this outlet');
  });

  // Even a 403 or a 404 doesn't count as a refusal when it comes as a page: there is no payload,
  // so something else may have answered in the server's place. A 429 does come from the server,
  // but says nothing about the person.
  it.each([
    ['a page', { kind: 'not-json', status: 403 }],
    ['a page that knows nothing of the address', { kind: 'not-json', status: 404 }],
    ['"too many requests"', { kind: 'rate-limited', waitSeconds: 30 }],
  ] as const)('serves while %s is all that answers', async (_what, fault) => {
    await signIn();
    await enter();
    invalidateUserStoresCache();
    till.server.faults.always(/./, fault);
    await enter();
    expect(till.visited).toHaveLength(2);
  });
});

describe('after the memberships were loaded', () => {
  const go = (stores: object[], merchants = [{ id: 'm', name: 'M', isOwner: false, memberRoleKey: 'cashier' }]) =>
    navigateAfterMemberships({ stores: toStoreMembershipSummaries(stores), merchants, router: till.router });

  // The third case has one outlet only, and yet it isn't entered: an owner goes to the
  // organisation's home.
  it.each([
    ['nobody has placed them yet', [], '/(auth)/waiting-room?merchantId=m'],
    ['several outlets offer themselves', [{ id: 'a' }, { id: 'b' }], '/(auth)/store-selection'],
    ['they own the organisation', [{ id: 'a', role: 'owner', merchantId: 'm' }], '/merchant?merchantId=m'],
  ])('when %s', async (_why, stores, href) => {
    await go(stores);
    expect(till.visited).toEqual([href]);
  });

  it('enters the only outlet, offline from the copy on the device only', async () => {
    await signIn();
    goOffline();
    await expect(go([{ id: SECOND_OUTLET_ID }])).rejects.toThrow('Connect to the internet to download this shop.');
    // The copy and the line are checked before the entry begins, so a refusal here leaves no
    // overlay behind.
    expect(launch().active).toBe(false);
  });
});
