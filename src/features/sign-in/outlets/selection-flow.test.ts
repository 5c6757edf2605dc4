/*
 * Runs the selection flow without its screen, against a test server, the local database and the
 * real auth store. A test signs somebody in, opens a flow in some variant, taps by calling
 * `handleSelectStore` with a row, and answers dialogs through `alerts`. It then reads the flow's
 * state, the session and `till.visited`, the list of routes taken. A selection that will stop at a
 * dialog isn't awaited until the dialog has been answered, or the test would hang.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { getSessionTokenStoreId } from '@/lib/session/session-token';
import { readPendingStoreLogin, rememberPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { signInOffline, signInOnline } from '@/services/session/passcode-sign-in';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { withAlerts } from '../testing';
import { checkPendingSyncBeforeSwitch } from './leaving-check';
import { createSelectionFlow, type SelectionFlow, type SelectionVariant } from './selection-flow';

const { storeId, owner, cashier } = TINY;
const till = withNewTill();
const alerts = withAlerts();
/**
 * Called anew for each look, because a state object kept from here would go stale.
 */
const session = useAuthStore.getState;
provideNavigation((path) => till.visited.push(path));

let flow: SelectionFlow;
// A test that disposes of its flow has it disposed of again here, so `dispose` has to bear a
// second call.
afterEach(() => flow?.dispose());

/**
 * Sets the shared `flow` that `rowOf` reads, and returns only when the start is over, so the
 * outlets are there to tap.
 */
async function open(variant?: SelectionVariant, focus?: string) {
  flow = createSelectionFlow(till.router, { variant, focus });
  await flow.start();
  return flow.store.getState().outlets;
}

const rowOf = (id: string) => {
  const row = flow.store.getState().outlets.find((outlet) => outlet.id === id);
  // `unreachable` throws, so a missing outlet fails with its id instead of passing undefined on to
  // the flow.
  return row ?? expect.unreachable(`${id} isn't listed`);
};

describe('after a passcode that opens several outlets', () => {
  it('signs in for the chosen one, downloads it when asked to, and enters', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    await signInOnline(cashier);
    expect(await open('login')).toMatchObject([
      { name: 'Tiny Shop', role: 'cashier', snapshot: null },
      { name: 'Second Shop', role: 'manager' },
    ]);
    // The first tap is left waiting at the download question. The second falls into that time and
    // must change nothing, which the name in the dialog then shows.
    const selected = flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
    await flow.handleSelectStore(rowOf(storeId));
    expect((await alerts.press('Download')).message).toContain('"Second Shop" is not available on this device.');
    // The notice appears while the selection is still under way, so it is polled for rather than
    // awaited.
    await vi.waitFor(() => {
      expect(flow.store.getState().notice).toMatchObject({
        title: 'Offline snapshot ready',
        message: '"Second Shop" is now cached for offline use.\nProducts: 3 • Customers: 0 • Transactions: 0',
      });
    });
    expect(readPendingStoreLogin()).toBeNull();
    // Nobody presses the notice's button; the outlet opens by itself.
    await selected;
    expect(till.visited).toEqual(['/(tabs)/home']);
    expect(session()).toMatchObject({ user: { id: cashier.id }, selectedStore: { id: SECOND_OUTLET_ID } });
  });

  it('offline signs in with the membership that was chosen', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    // Signing in at both outlets while online puts both on this device. The offline sign-in then
    // finds two memberships and has to ask.
    await signInAt(SECOND_OUTLET_ID);
    await signInAt(storeId);
    await session().logout();
    goOffline();
    expect(await signInOffline(cashier)).toBe('choose-outlet');
    await open('login');
    await flow.handleSelectStore(rowOf(storeId));
    expect(session()).toMatchObject({ authMode: 'offline', selectedStore: { id: storeId } });
    expect(till.visited).toEqual(['/(tabs)/store']);
  });

  it('has the passcode changed first, and does not sign in twice', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    till.server.store.change({}, (write) =>
      write.put('user_passcodes', { user_id: cashier.id, requires_rotation: true }),
    );
    await signInOnline(cashier);
    await open('login');
    await flow.handleSelectStore(rowOf(storeId));
    // The choice ends at the passcode dialog, which gets the passcode typed at sign-in. The outlet
    // isn't entered yet.
    expect(flow.store.getState().passcodeToChange).toBe(cashier.passcode);
    // The person is signed in by now, so the spy sees only a second login.
    const login = vi.spyOn(session(), 'login');
    const changed = flow.finishPasscodeRotation();
    // The outlet isn't on this device, so going on leads to the download question. Declining it
    // ends the opening but not the session.
    await alerts.press('Cancel');
    await changed;
    expect(login).not.toHaveBeenCalled();
    expect(session().isAuthenticated).toBe(true);
  });

  it('leads an owner to the Control Centre without a tap, except to see invitations', async () => {
    // The person owns only the second of these. One owned outlet among the choices is enough to
    // lead to the Control Centre.
    const choices = [
      { storeId: 'other', name: 'Other', role: 'cashier', memberId: 'm', logoUrl: null },
      { storeId, name: 'Tiny Shop', role: 'owner', memberId: owner.memberId, logoUrl: null },
    ];
    const handoff = { ...owner, offline: false, choices: JSON.stringify(choices) };
    rememberPendingStoreLogin(handoff);
    // With the focus on invitations the list stays up and nobody is signed in. The same waiting
    // sign-in then serves the second `open` below, which has no focus.
    expect(await open('login', 'invitations')).toHaveLength(2);
    expect(session().isAuthenticated).toBe(false);
    await open('login');
    expect(till.visited).toEqual(['/merchant']);
    expect(session()).toMatchObject({ isAuthenticated: true, selectedStore: null });
  });

  it('signs nobody in who has gone back meanwhile', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    await signInOnline(cashier);
    await open('login');
    const selected = flow.handleSelectStore(rowOf(storeId));
    // The sign-in that the tap began is still under way here. Once it settles, no session may be
    // left behind.
    flow.dispose();
    await selected;
    expect(session()).toMatchObject({ isAuthenticated: false, selectedStore: null });
  });

  it('has an owner’s session at the outlet whose changes wait on this device', async () => {
    till.addSecondOutlet(owner.id, 'owner');
    const payload = { store_id: SECOND_OUTLET_ID };
    // The only waiting change belongs to the second outlet. The token's store id then tells which
    // outlet the session was made for.
    await syncService.enqueue({ entityType: 'customers', entityId: 'ama', operation: 'create', payload });
    await signInOnline(owner);
    await open('login');
    expect(getSessionTokenStoreId(await secureStorage.getAuthToken())).toBe(SECOND_OUTLET_ID);
  });

  it('is over once the screen was left, or loaded anew: the passcode was in memory only', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    await signInOnline(cashier);
    expect(await open('login')).toHaveLength(2);
    flow.dispose();
    // Disposing of the first flow dropped the waiting sign-in, so the new one has nothing to list
    // and leads back to the welcome screen.
    expect(await open('login')).toEqual([]);
    expect(till.visited).toEqual(['/auth/welcome']);
  });
});

describe('the list', () => {
  it('is not for those who work from the Control Centre', async () => {
    await signInAt(storeId, owner);
    await open();
    expect(till.visited).toEqual(['/merchant']);
  });

  it('is for staff who once signed up by themselves', async () => {
    till.addSecondOutlet(cashier.id, 'manager');
    // The account's own role says owner, while the memberships say cashier and manager. The list
    // must go by the memberships.
    till.server.store.change({}, (write) => write.put('users', { id: cashier.id, role: 'owner' }));
    await signInAt(storeId);
    expect(await open('switch')).toHaveLength(2);
    expect(till.visited).toEqual([]);
  });

  it('leads on to the waiting room who has an employer and no shop, unless they came to choose one', async () => {
    await signInAt(storeId);
    // The sign-in may have left the memberships in the cache, which would hide the change made on
    // the server below.
    invalidateUserStoresCache();
    // Takes away the only outlet and adds a membership of the organisation instead: an employer,
    // but no shop.
    till.server.store.change({}, (write) => {
      write.put('store_members', { id: cashier.memberId, status: 'revoked', is_active: false });
      const { merchantId: merchant_id } = TINY;
      write.put('merchant_members', {
        id: 'hired',
        merchant_id,
        user_id: cashier.id,
        role_key: 'team_member',
        is_active: true,
      });
    });
    // Somebody who came to switch stays at the empty list; without a variant the same person is
    // led on.
    expect(await open('switch')).toEqual([]);
    expect(till.visited).toEqual([]);
    await open();
    expect(till.visited).toEqual([`/(auth)/waiting-room?merchantId=${TINY.merchantId}`]);
  });

  it('shows what is on this device when the server fails', async () => {
    await signInAt(storeId);
    invalidateUserStoresCache();
    till.server.faults.always('/settings/stores', { kind: 'status', status: 500, body: { error: 'Broken' } });
    // The snapshot shows that the row came from this device. The server's error text stands beside
    // the list, not in its place.
    expect(await open()).toMatchObject([{ id: storeId, snapshot: { version: expect.any(String) } }]);
    expect(alerts.current()?.title).toBe('Connection Issue');
    expect(flow.store.getState()).toMatchObject({ isLoading: false, loadError: 'Broken' });
  });

  it('says so when not even this device can be read', async () => {
    await signInAt(storeId);
    goOffline();
    // Offline, the cached list is the only source, so now there is none. Loading must still end,
    // or the screen would show its waiting view for good.
    vi.spyOn(storeService, 'listCachedStores').mockRejectedValue(new Error('The disk is gone'));
    await open();
    expect(alerts.current()?.message).toBe('Offline store list unavailable. Reconnect to refresh your stores.');
    expect(flow.store.getState().isLoading).toBe(false);
  });

  it('takes the first of two taps', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    // Both outlets are brought onto this device first, so neither tap stops at a download
    // question.
    await signInAt(SECOND_OUTLET_ID);
    await signInAt(storeId);
    await open('switch');
    // Both calls start before either is awaited. The first in the array is the first tap, and the
    // one that must win.
    await Promise.all([flow.handleSelectStore(rowOf(SECOND_OUTLET_ID)), flow.handleSelectStore(rowOf(storeId))]);
    expect(till.visited).toHaveLength(1);
    expect(session().selectedStore?.id).toBe(SECOND_OUTLET_ID);
  });

  it('opens an outlet that is here at once, and stops at the wall for a blocked device', async () => {
    await signInAt(storeId);
    await open('switch');
    await flow.handleSelectStore(rowOf(storeId));
    expect(till.visited).toEqual(['/(tabs)/store']);
    await open('switch');
    // The request itself succeeds with 200; it is the body that blocks the device. The outlet
    // opened a moment ago must be closed as well, hence the null at the end.
    const body = { status: 'blocked', reason: 'device_blocked' };
    till.server.faults.always(/\/devices\/.*\/status$/, { kind: 'status', status: 200, body });
    await flow.handleSelectStore(rowOf(storeId));
    expect(till.visited[1]).toBe(`/(auth)/device-auth?storeId=${storeId}&storeName=Tiny%20Shop`);
    expect(session().selectedStore).toBeNull();
  });

  it('says that the store could not be downloaded when the connection ends', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    await signInAt(storeId);
    await open();
    // Set only after the list has loaded, so that just the download loses its connection.
    till.server.faults.always(/bootstrap/, { kind: 'no-answer' });
    const selected = flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
    await alerts.press('Download');
    await selected;
    expect(alerts.current()?.title).toBe("Couldn't Download Store");
  });

  it('signs nobody out whose session could only not be renewed', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    await signInAt(storeId);
    await open();
    // The token no longer serves, and the renewal gets no answer. Silence isn't a refusal, so the
    // person stays signed in and reads about the connection instead.
    await secureStorage.setAuthToken('expired');
    till.server.faults.always('/auth/refresh', { kind: 'no-answer' });
    const selected = flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
    await alerts.press('Download');
    await selected;
    expect(alerts.current()?.title).toBe("Couldn't Download Store");
    expect(session().isAuthenticated).toBe(true);
  });

  // The first two texts are recognised by a part of them, whatever their case. The third fits no
  // known cause and gets the general title.
  it.each([
    ['DATABASE IS LOCKED by another', 'Device still saving'],
    ['Failed to fetch', "Couldn't Download Store"],
    ['The disk is full', 'Download Failed'],
  ])('says "%s" as "%s"', async (message, title) => {
    till.addSecondOutlet(cashier.id, 'cashier');
    await signInAt(storeId);
    await open();
    vi.spyOn(storeService, 'downloadAndBootstrapStore').mockRejectedValue(new Error(message));
    const selected = flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
    await alerts.press('Download');
    await selected;
    expect(alerts.current()?.title).toBe(title);
    // An opener that stayed busy would block the next attempt.
    expect(flow.opener.isBusy()).toBe(false);
  });
});

describe('leaving the open outlet', () => {
  // Writes a pending change straight into the queue. The outlet's id doubles as the row's id, so
  // this works once for each outlet, and `store_id` in the payload says whose change it is.
  const queueFor = async (outlet: string) => {
    const db = await getLocalDb();
    await db.runAsync(
      `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
       VALUES (?, 'customers', 'c', 'create', ?, 'pending', '2026-03-05')`,
      [outlet, JSON.stringify({ id: 'c', store_id: outlet })],
    );
  };

  it('waits for its own changes, and asks about those of others', async () => {
    await signInAt(storeId);
    // With an empty queue there is nothing to send and nothing to ask.
    expect(await checkPendingSyncBeforeSwitch('next')).toBe(true);
    await queueFor('another');
    const asked = checkPendingSyncBeforeSwitch('next');
    expect((await alerts.press('Wait')).message).toContain('There are 1 other changes waiting to sync.');
    expect(await asked).toBe(false);

    await queueFor(storeId);
    // The target is the open outlet itself, written in capitals. Nothing is being left, so its own
    // waiting change doesn't matter.
    expect(await checkPendingSyncBeforeSwitch(storeId.toUpperCase())).toBe(true);
    // The change is still queued after the attempt to send it, so the switch is refused without a
    // choice.
    expect(await checkPendingSyncBeforeSwitch('next')).toBe(false);
    expect(alerts.current()?.message).toContain('1 change(s) from the current store still need to sync.');
    // Forgets the calls made so far, so that the last expectation speaks of the offline attempt
    // alone.
    till.sync.mockClear();
    goOffline();
    expect(await checkPendingSyncBeforeSwitch('next')).toBe(false);
    expect(alerts.current()?.message).toContain('have not synced yet. Connect to the internet');
    expect(till.sync).not.toHaveBeenCalled();
  });
});

describe('switching to another outlet', () => {
  it.each(['the person goes back', 'the opening is called off'])(
    'stays at the open one when %s while its changes are sent',
    async (how) => {
      till.addSecondOutlet(cashier.id, 'cashier');
      await signInAt(SECOND_OUTLET_ID);
      await signInAt(storeId);
      const payload = { store_id: storeId };
      await syncService.enqueue({ entityType: 'customers', entityId: 'ama', operation: 'create', payload });
      await open('switch');
      let shown: string | undefined;
      // Stands in for one sending, the moment at which the person interrupts. The message is read
      // before that, as it may be gone afterwards.
      till.sync.mockImplementationOnce(async () => {
        shown = flow.opener.store.getState().opening?.message;
        if (how === 'the person goes back') flow.dispose();
        else flow.opener.cancel();
        // Marks the change as sent, so nothing in the queue holds the switch back. Only the
        // interruption can keep the first outlet open.
        await (await getLocalDb()).runAsync("UPDATE sync_queue SET sync_status = 'synced'");
        return { status: 'success' } as Awaited<ReturnType<typeof till.sync>>;
      });
      await flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
      expect(shown).toBe('Sending local changes…');
      expect(session().selectedStore?.id).toBe(storeId);
      expect(flow.opener.isBusy()).toBe(false);
      expect(till.visited).toEqual([]);
    },
  );

  it('waits for the changes that the open one has not sent', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    await signInAt(SECOND_OUTLET_ID);
    await signInAt(storeId);
    await syncService.enqueue({
      entityType: 'customers',
      entityId: 'ama',
      operation: 'create',
      payload: { store_id: storeId },
    });
    await open('switch');
    // Not awaited: the test needs only the alert, which comes up because the change is still in
    // the queue after the sending.
    void flow.handleSelectStore(rowOf(SECOND_OUTLET_ID));
    await vi.waitFor(() => expect(alerts.current()?.title).toBe('Sync Required'));
    expect(session().selectedStore?.id).toBe(storeId);
  });
});
