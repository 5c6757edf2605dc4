/*
 * Runs the staff service against a test server that is started anew for each test, with the local
 * database standing for the device. Each test begins signed in as the owner; the service is
 * called, and its answer is compared with the row in store_members or with what can be listed
 * without a network. Writes made straight to server.store play the part of changes from elsewhere,
 * and the device learns of them only by a later request. The two tests between the groups call
 * just the mapping functions.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import type { StoreMemberRow } from '@/db/schema/rows';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import { apiClient } from '@/services/api';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { staffService } from './index';
import { clearMyInvitationsCache } from './invitations';
import { mapApiEntryToStaffRow, mapRowToStaff } from './staff-member';

const { owner, cashier, rep, storeId } = TINY;

/**
 * Replaced before each test, so it may be read inside hooks and tests but not while the describe
 * blocks are being collected.
 */
let server: TestServer;
useTestDb();

// The order matters: the client has to point at the running server before signIn can log the owner
// in.
beforeEach(async () => {
  server = await startTestServer();
  goOnline(server.url);
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  await signIn(owner);
});
// The list of invitations is kept in memory between calls, so without clearing it one test could
// be given the list of the test before. The silenced console comes back with the other mocks.
afterEach(async () => {
  await server.stop();
  await secureStorage.clear();
  clearMyInvitationsCache();
  vi.restoreAllMocks();
});

/**
 * Both halves are needed: the login goes to the server with phone and passcode, and the auth store
 * is then told by hand who is signed in.
 */
async function signIn({ phone, passcode }: { phone: string; passcode: string }): Promise<void> {
  // On a device of their own: what a change of the user clears away isn't part of this.
  await secureStorage.clear();
  const { user } = await authService.login({ phone, passcode });
  useAuthStore.setState({ user, isAuthenticated: true });
}

/**
 * Reads the table directly, so that members who were taken off the team can be looked at too, with
 * their status and deleted_at. Gives null when there is no such row.
 */
async function localRow(memberId: string): Promise<StoreMemberRow | null> {
  const db = await getLocalDb();
  return db.getFirstAsync<StoreMemberRow>('SELECT * FROM store_members WHERE id = ?', [memberId]);
}

const localNames = async () => (await staffService.listMembers(storeId)).map(({ displayName }) => displayName);

describe("an outlet's team", () => {
  it('can be read without a network once it was fetched', async () => {
    const fetched = await staffService.fetchMembersFromServer(storeId);
    goOffline();
    expect(await localNames()).toEqual(['Ama Owusu', 'Esi Quaye', 'Kofi Boateng']);
    const [known] = fetched.filter(({ memberId }) => memberId === cashier.memberId);
    expect(known).toMatchObject({ username: 'kofi', role: 'cashier', status: 'active', hasPasscode: true });
    // Every field of the fetched member must come back from the device's copy as well. Only the
    // phone is held to no exact value, just to being a text.
    expect(await staffService.getMember(storeId, cashier.memberId)).toMatchObject({
      ...known,
      phone: expect.any(String),
    });
    // The right member under another outlet's id is not found: both ids have to fit.
    expect(await staffService.getMember('elsewhere', cashier.memberId)).toBeNull();
  });

  it('loses those whom the server no longer names, but nobody who was added here', async () => {
    await staffService.fetchMembersFromServer(storeId);
    const db = await getLocalDb();
    const add = (id: string, role: string) =>
      db.runAsync('INSERT INTO store_members (id, store_id, user_id, role) VALUES (?, ?, ?, ?)', [
        id,
        storeId,
        id,
        role,
      ]);
    // This owner has no queued create, unlike 'unsent' below, so the two rows cover separate
    // reasons for staying: the role of the one and the waiting outbox entry of the other.
    await add('second-owner', 'owner');
    await add('unsent', 'cashier');
    await queueRow({
      entity_type: 'store_members',
      entity_id: 'unsent',
      operation: 'create',
      payload: { id: 'unsent', store_id: storeId },
    });
    server.store.change({}, (write) => write.put('store_members', { id: rep.memberId, status: 'revoked' }));

    // Looking without refreshing must leave the row active, although the server has already
    // revoked the member. The same call with the default then takes them off.
    await staffService.fetchMembersFromServer(storeId, { refreshLocal: false });
    expect(await localRow(rep.memberId)).toMatchObject({ is_active: 1 });
    await staffService.fetchMembersFromServer(storeId);
    const gone = await localRow(rep.memberId);
    // The row is marked and not deleted, which lets the fetch further down bring the same member
    // back.
    expect(gone).toMatchObject({ is_active: 0, status: 'revoked', deleted_at: expect.any(String) });
    for (const id of ['second-owner', 'unsent']) expect(await localRow(id)).toMatchObject({ is_active: 1 });

    server.store.change({}, (write) => write.put('store_members', { id: rep.memberId, status: 'active' }));
    await staffService.fetchMembersFromServer(storeId);
    expect(await localRow(rep.memberId)).toMatchObject({ is_active: 1, status: 'active' });
    expect(await localNames()).toContain('Esi Quaye');
  });

  it('is never emptied by a list that names nobody', async () => {
    await staffService.fetchMembersFromServer(storeId);
    // A successful answer with an empty list, not an error. The caller gets the empty list as it
    // is, while the three members on the device stay.
    server.faults.next(/staff$/, { kind: 'status', status: 200, body: { members: [] } });
    expect(await staffService.fetchMembersFromServer(storeId)).toEqual([]);
    expect(await localNames()).toHaveLength(3);
  });

  it('follows every change that the server accepts', async () => {
    await staffService.fetchMembersFromServer(storeId);
    const { memberId } = cashier;
    const place = { sells_from_location_id: TINY.floorId };
    // The place is given in three ways: with a value it is stored, left out it stays as it was,
    // and present but undefined it is cleared to null.
    expect(await staffService.changeRole(storeId, memberId, 'manager', place)).toMatchObject({ role: 'manager' });
    expect(await localRow(memberId)).toMatchObject({ role_version: 1, ...place });
    await staffService.changeRole(storeId, memberId, 'manager');
    expect(await localRow(memberId)).toMatchObject(place);
    await staffService.changeRole(storeId, memberId, 'manager', { sells_from_location_id: undefined });
    expect(await localRow(memberId)).toMatchObject({ sells_from_location_id: null });

    // At an outlet whose team isn't on this device the change stands as well.
    await (await getLocalDb()).runAsync('DELETE FROM store_members WHERE id = ?', [rep.memberId]);
    const elsewhere = await staffService.changeRole(storeId, rep.memberId, 'cashier');
    expect(elsewhere).toMatchObject({ memberId: rep.memberId, role: 'cashier' });

    await staffService.suspendMember(storeId, memberId, 'Stock missing');
    // Somebody suspended keeps is_active at 1 and differs by status alone, whereas a removed
    // member also vanishes from the list.
    expect(await localRow(memberId)).toMatchObject({ status: 'suspended', is_active: 1 });
    await staffService.unsuspendMember(storeId, memberId);
    await staffService.removeMember(storeId, memberId);
    expect(await localNames()).not.toContain('Kofi Boateng');
    await staffService.restoreMember(storeId, memberId);
    // Restored without naming a role, the member is a manager, as the changes above left them, and
    // not the cashier they were at the start.
    expect(await localRow(memberId)).toMatchObject({ status: 'active', is_active: 1, role: 'manager' });
  });

  it('takes new people and new passcodes', async () => {
    const person = { displayName: 'Yaw Mensah', phone: '+233240000055', role: 'cashier', passcode: '864209' };
    const { memberId } = await staffService.inviteMember(storeId, person);
    const changed = await staffService.rotatePasscode(storeId, memberId, '975318');
    expect(changed).toMatchObject({ displayName: 'Yaw Mensah', hasPasscode: true, requiresRotation: false });
    // Signing in with the new passcode shows that the server took it. From here on the calls are
    // made as Yaw, which checkMemberStatus and leaveStore depend on, since they speak of the
    // signed-in user.
    await signIn({ phone: person.phone, passcode: '975318' });
    expect(await staffService.checkMemberStatus(storeId)).toMatchObject({ status: 'active', storeName: 'Tiny Shop' });
    await staffService.leaveStore(storeId, '975318');
    expect(await localRow(memberId)).toMatchObject({ status: 'revoked' });
  });

  it('is nothing for somebody who is not signed in', async () => {
    await secureStorage.clear();
    // Watches the request itself, to prove that the refusal comes before anything is sent.
    const send = vi.spyOn(apiClient, 'delete');
    await expect(staffService.removeMember(storeId, cashier.memberId)).rejects.toMatchObject({
      message: 'You must be signed in to remove staff members.',
      statusCode: 401,
    });
    expect(send).not.toHaveBeenCalled();
  });
});

// In the first row ' Ama ' and a missing last name join to 'Ama ' and are trimmed to 'Ama'. A
// blank name falls back to the username, and with neither the fixed texts appear. The status is
// 'revoked' throughout because these entries carry neither a status nor is_active.
it.each([
  [{ first_name: ' Ama ', last_name: null, username: 'ama' }, 'Ama', 'ama'],
  [{ first_name: ' ', username: 'ama' }, 'ama', 'ama'],
  [{}, 'Staff Member', 'unknown'],
])('calls %j "%s"', (user, displayName, username) => {
  const row = mapApiEntryToStaffRow({ member: { id: 'm', user }, passcode: null });
  expect(mapRowToStaff(row)).toMatchObject({ displayName, username, status: 'revoked', hasPasscode: false });
});

it('reads the mark of a passcode that must change in all its spellings', () => {
  const requires = (flag: unknown) =>
    mapRowToStaff(mapApiEntryToStaffRow({ member: {}, passcode: { requires_rotation: flag } })).requiresRotation;
  // Any number but zero counts as set, hence the 2. Of texts only 'true' and '1' do, so 'yes'
  // lands in the second list.
  expect([true, 1, 2, '1', 'true'].map(requires)).not.toContain(false);
  expect([false, 0, '0', 'yes', null, undefined].map(requires)).not.toContain(true);
});

describe('invitations', () => {
  // Runs after the outer hook, so the server is up and the owner is the one who sends this
  // invitation.
  beforeEach(async () => {
    server.store.change({}, (write) => {
      write.put('users', { id: 'guest', username: 'guest', phone: '+233240000077', first_name: 'Guest' });
    });
    await staffService.sendInvitation(storeId, { userId: 'guest', role: 'cashier' });
  });

  it('are asked for once in a while, and anew after one was settled', async () => {
    const [invitation] = await staffService.listStoreInvitations(storeId, 'pending');
    expect(invitation).toMatchObject({ invitee_user_id: 'guest', role: 'cashier' });
    if (!invitation) return;
    // Readdresses the invitation to the cashier, whose phone and passcode are at hand for signing
    // in.
    server.store.change({}, (write) =>
      write.put('store_invitations', { id: invitation.id, invitee_user_id: cashier.id }),
    );
    await signIn(cashier);
    // Set up after signing in, so that requests made by the login can't disturb the count below.
    const asked = vi.spyOn(apiClient, 'get');
    // Two calls at the same moment share one request, and a third gets the very same array, as
    // toBe demands.
    const [mine] = await Promise.all([staffService.listMyInvitations(), staffService.listMyInvitations()]);
    expect(await staffService.listMyInvitations()).toBe(mine);
    expect(mine).toMatchObject([{ store: { name: 'Tiny Shop' }, inviter: { firstName: 'Ama' } }]);
    expect(asked).toHaveBeenCalledTimes(1);

    await staffService.declineInvitation(invitation.id);
    // Declining has to drop the kept list, or the settled invitation would still be in it.
    expect(await staffService.listMyInvitations('pending')).toEqual([]);
    await signIn(owner);
    expect(await staffService.listMyInvitations()).toEqual([]);
  });
});
