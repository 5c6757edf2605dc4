/*
 * Signs people in at a test outlet and checks which route store entry yields: a workspace when the
 * outlet is set up, the setup wizard or the waiting page when it isn't. Most steps alter rows at
 * the test server through change and then call enter, so the result shows what the device learns
 * from the server. The last test goes through navigateAfterStoreEntry instead and reads from
 * till.visited where the router was sent.
 */
import { describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { findSetupRoute, navigateAfterStoreEntry, resolvePostStoreEntryRoute, SESSION_CHANGED_MESSAGE } from './index';

const { storeId, owner, cashier, rep } = TINY;
const till = withNewTill();

const change = (table: string, row: object) => till.server.store.change({}, (write) => write.put(table, { ...row }));
const enter = () => resolvePostStoreEntryRoute(storeId);

/**
 * Null both for a missing row and for an empty column, so null means only that this device has no
 * completion on record.
 */
const completedAt = async () => {
  const db = await getLocalDb();
  const row = await db.getFirstAsync<{ at: string | null }>(
    'SELECT owner_wizard_completed_at AS at FROM store_settings WHERE store_id = ?',
    [storeId],
  );
  return row?.at ?? null;
};

it.each([
  ['owner', owner, '/(tabs)/home'],
  ['cashier', cashier, '/(tabs)/store'],
  ['sales rep', rep, '/(tabs)/home'],
])('the %s of an outlet that is set up starts work', async (_job, person, landing) => {
  await signInAt(storeId, person);
  expect(await enter()).toBe(landing);
});

it('looks for a missing setup without leading anybody into the workspace of a new job', async () => {
  await signInAt(storeId, rep);
  const workspace = () => useWorkspaceModeStore.getState().mode;
  // A rep's entry ends in the field, so the mode is put to till first. Otherwise a switch made by
  // findSetupRoute alone would go unnoticed.
  await useWorkspaceModeStore.getState().leaveField(rep.id, storeId);
  expect(await findSetupRoute(storeId)).toBeNull();
  expect(workspace()).toBe('till');
  await enter();
  expect(workspace()).toBe('field');
});

describe('an outlet whose setup is incomplete', () => {
  it.each([
    ['the channel', 'stores', { id: storeId, platform_channel_id: null }],
    ['the phone', 'stores', { id: storeId, phone: ' ' }],
  ])('without %s goes to its owner, and the others wait', async (_what, table, row) => {
    // This device still has the full record: what the server says now counts.
    await signInAt(storeId, owner);
    change(table, row);
    expect(await enter()).toBe('/(auth)/owner-setup-wizard');
    expect(await completedAt()).toBeNull();
    await signInAt(storeId, cashier);
    expect(await enter()).toBe('/(auth)/store-migration-waiting');
  });

  it("asks for the owner's last name, and for nobody else's", async () => {
    // Both lack a last name at the server, but only the owner's counts: the cashier still reaches
    // the store tab at the end.
    for (const { id } of [owner, cashier]) change('users', { id, last_name: '' });
    await signInAt(storeId, owner);
    expect(await enter()).toBe('/(auth)/owner-setup-wizard');
    change('users', { id: owner.id, last_name: 'Owusu' });
    expect(await enter()).toBe('/(tabs)/home');
    const first = await completedAt();
    expect(first).not.toBeNull();
    // A further entry passes the complete status on again, and must keep the first time instead of
    // writing a new one.
    await enter();
    expect(await completedAt()).toBe(first);
    await signInAt(storeId, cashier);
    expect(await enter()).toBe('/(tabs)/store');
  });

  it('opens normally while the device is offline', async () => {
    await signInAt(storeId, cashier);
    // Online, this change would send the cashier to the waiting page. Offline, findSetupRoute
    // returns null before it asks the server.
    change('stores', { id: storeId, platform_channel_id: null });
    goOffline();
    expect(await enter()).toBe('/(tabs)/store');
  });
});

it('leads nobody anywhere for somebody who has left', async () => {
  await signInAt(storeId, owner);
  // Never aborted, but it has to be there: navigateAfterStoreEntry compares the session only when
  // it is given a signal.
  const { signal } = new AbortController();
  const entry = navigateAfterStoreEntry(storeId, till.router, { signal });
  // The entry has already noted its user and is waiting for the network check, so the outlet
  // closes in the middle of it.
  useAuthStore.setState({ selectedStore: null });
  await expect(entry).rejects.toThrow(SESSION_CHANGED_MESSAGE);

  const calledOff = new AbortController();
  const second = navigateAfterStoreEntry(storeId, till.router, { signal: calledOff.signal });
  // An abort is no failure for the caller: the promise resolves, and no route reaches the router.
  calledOff.abort();
  await second;
  expect(till.visited).toEqual([]);

  // Without a signal the session isn't compared, so this entry navigates although selectedStore
  // was cleared above.
  await navigateAfterStoreEntry(storeId, till.router);
  expect(till.visited).toHaveLength(1);
});
