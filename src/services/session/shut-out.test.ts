/*
 * Checks that a device respects what the server has said about a person, even after the network is
 * gone, and that nothing passes from one user to the next on a shared till. The till helper
 * supplies the server and the signed-in starting point; the cases change memberships or plan
 * answers there and then go through sync, sign-in, outlet entry or the staff service. Since the
 * device learns of a change only by asking, each suspension needs a call that hears of it before
 * it can count offline. The last cases cover late profiles, invitations, a malformed team and the
 * log file.
 */
import { describe, expect, it, vi } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { loggingService } from '@/lib/diagnostics/logger';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { CART_STORAGE_KEY } from '@/stores/till';
import { TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import { listOutletsOnDevice, openOutlet } from './outlet-entry';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from './outlet-entry/testing';
import { signInOffline } from './passcode-sign-in';
import { loginAtSharedTill } from './sign-in';
import { staffService } from './staff';

const { storeId, cashier, owner, rep } = TINY;
const till = withNewTill();
const session = useAuthStore.getState;

/**
 * Changes the server's row only. The device keeps believing the old status until some call brings
 * the news.
 */
const setStatus = (status: 'active' | 'suspended') =>
  till.server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, status }));

// Comes first: a sync loads the cart.
it('pauses a sale that lies only on the device when another outlet is opened', async () => {
  till.addSecondOutlet(cashier.id, 'cashier');
  await signInAt(storeId);
  // Written straight to storage and not through the cart's store, as after a start in which
  // nothing has loaded the cart yet. Opening another outlet must still find the item, empty the
  // cart and park the sale under its user and outlet.
  await keyValueStore.setItem(
    CART_STORAGE_KEY,
    JSON.stringify({ state: { storeId, items: [{ id: 'a', quantity: 1 }] } }),
  );
  await openOutlet(SECOND_OUTLET_ID);
  expect(JSON.parse((await keyValueStore.getItem(CART_STORAGE_KEY)) ?? '')).toMatchObject({ state: { items: [] } });
  const parked = JSON.parse((await keyValueStore.getItem('pos-parked-tills-v1')) ?? '');
  expect(parked.state.sessions).toMatchObject([{ userId: cashier.id, storeId, cart: { items: [{ id: 'a' }] } }]);
});

describe('somebody who was suspended', () => {
  // Each way swallows its own refusal, because what counts is the trace it leaves on the device. A
  // sign-in by phone records the loss for the users whom the passcode fits here, one by name for
  // the user and outlet of that member.
  it.each([
    ['a sync', () => runSyncCycle('manual').catch(() => {})],
    [
      'a sign-in',
      () =>
        session()
          .login(cashier.phone, cashier.passcode)
          .catch(() => {}),
    ],
    ['a sign-in by name', () => loginAtSharedTill(cashier.memberId, cashier.passcode).catch(() => {})],
    ['the access check', () => staffService.checkMemberStatus(storeId)],
  ])('stays out without a network, once %s has said so', async (_way, hear) => {
    await signInAt(storeId);
    setStatus('suspended');
    await hear();
    await session().logout();
    goOffline();
    expect(await signInOffline(cashier)).toEqual({ unavailable: expect.stringContaining('no access') });

    // The way back: a successful online sign-in has to lift the recorded loss, or somebody
    // reinstated would stay locked out offline.
    goOnline(till.server.url);
    setStatus('active');
    await signInAt(storeId);
    await session().logout();
    goOffline();
    expect(await signInOffline(cashier)).toBe('signed-in');
  });

  it('does not get in by way of another outlet, with or without a network', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    // This first visit leaves the membership of the first outlet on the device. Without it, the
    // later refusals could simply mean that the outlet is unknown here.
    await signInAt(storeId);
    await session().logout();
    setStatus('suspended');
    await signInAt(SECOND_OUTLET_ID);

    await expect(loginAtSharedTill(cashier.memberId, cashier.passcode)).rejects.toThrow('suspended');
    await expect(openOutlet(storeId)).rejects.toThrow('no access');
    goOffline();
    expect((await listOutletsOnDevice()).map(({ id }) => id)).toEqual([SECOND_OUTLET_ID]);
    await expect(openOutlet(storeId)).rejects.toThrow('no access');
    // None of the refused attempts may have closed or replaced the outlet that was open.
    expect(session().selectedStore?.id).toBe(SECOND_OUTLET_ID);
  });
});

it('does not store a profile that arrives after somebody else has signed in', async () => {
  await signInAt(storeId);
  // Delays the cashier's profile by 1.5 seconds, long enough for the other sign-in to finish
  // first. The late answer then gives null, and the stored user id stays that of the newcomer.
  till.server.faults.next('/auth/profile', { kind: 'slow', ms: 1500 });
  const late = authService.refreshProfileFromServer();
  await session().login(rep.phone, rep.passcode);
  expect(await late).toBeNull();
  expect(await secureStorage.getUserId()).toBe(rep.id);
});

it("never shows one user another's invitations", async () => {
  await session().login(cashier.phone, cashier.passcode);
  // The planned answer serves the first request only, so an invitation shown after the second
  // sign-in could come only from what was kept for the cashier.
  till.server.faults.next('/users/me/invitations', {
    kind: 'status',
    status: 200,
    body: { invitations: [{ id: 'i' }] },
  });
  expect(await staffService.listMyInvitations()).toHaveLength(1);
  await session().login(rep.phone, rep.passcode);
  expect(await staffService.listMyInvitations()).toEqual([]);
});

it('tells the screens of a fetched team, and takes a team that is no list for empty', async () => {
  await signInAt(storeId, owner);
  const heard = vi.fn();
  const stop = localDataEvents.subscribe(heard);
  // The members arrive as a string where a list is expected. The result must be an empty list
  // instead of an error, and the listeners still hear that the table changed.
  till.server.faults.next(/\/staff$/, { kind: 'status', status: 200, body: { members: 'none' } });
  expect(await staffService.fetchMembersFromServer(storeId)).toEqual([]);
  stop();
  expect(heard).toHaveBeenCalledWith(expect.objectContaining({ tables: expect.arrayContaining(['store_members']) }));
});

it('writes a failed download and a failed sync into the log file', async () => {
  await signInAt(storeId);
  till.server.faults.always(/bootstrap|\/sync\/pull/, {
    kind: 'status',
    status: 400,
    body: { error: 'Out of order.' },
  });
  // Forced, because the outlet is already open and its download might otherwise be skipped. Both
  // failures are swallowed here, as only their entries in the log matter.
  await openOutlet(storeId, { force: true }).catch(() => {});
  await runSyncCycle('manual').catch(() => {});
  // The pattern wants the download's entry before that of the sync, so the two calls above can't
  // be swapped. It is polled since the entries may be written after the calls have ended.
  await vi.waitFor(async () => expect(await loggingService.getLogs()).toMatch(/\[Download\][\s\S]*\[Sync\]/));
});
