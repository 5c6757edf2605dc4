/*
 * Runs the home's loading, the outlet list beneath it and the search for a missing channel against
 * a test till and its server. Most cases sign in first, then bend the auth store, the server's
 * records or its faults, and only then visit, because a visit reads all of these at the moment it
 * starts. The till and the list of progress texts are shared by the cases.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { createDbBusyError } from '@/db/db-turn';
import { keyValueStore } from '@/platform/storage/key-value';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { readPersistedActiveMerchantId } from '@/services/access/merchants/active-merchant';
import { refreshEffectivePermissions } from '@/services/access/permissions';
import { loadOverviewCounts } from '@/services/organisation/overview-counts';
import { hydrateHubOutlets, loadMembershipStores } from '@/services/session/outlet-entry';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { findOutletWithoutChannel } from './channel-prompt';
import { loadHome } from './load-home';

const { owner, cashier, merchantId, storeId } = TINY;
const till = withNewTill();
const said: string[] = [];
beforeEach(() => {
  // Emptied in place, since `visit` pushes into this very array.
  said.length = 0;
});

const signIn = ({ phone, passcode }: { phone: string; passcode: string }) =>
  useAuthStore.getState().login(phone, passcode, storeId);
/**
 * Leading elsewhere is allowed, so a null result means that the person was sent away. What a case
 * passes in `more` comes last and wins.
 */
const visit = (more: { merchantId?: string } = {}) =>
  loadHome({
    router: till.router,
    signal: new AbortController().signal,
    onProgress: (text) => said.push(text),
    mayLeadElsewhere: true,
    ...more,
  });

describe('the home', () => {
  it('shows the organisation that it makes active, and all outlets', async () => {
    till.addSecondOutlet(owner.id, 'owner');
    await signIn(owner);
    // With no outlet open, the organisation can't be taken from the selected one.
    useAuthStore.setState({ selectedStore: null });
    // The address names an organisation that isn't among the owner's outlets, so the pick has to
    // fall back to their own, which is then also the one kept on the device.
    const home = await visit({ merchantId: 'somebody else’s' });
    expect(home).toMatchObject({ merchantId, merchant: { id: merchantId, name: 'Tiny Trading' } });
    expect(home?.outlets.map(({ id }) => id).sort()).toEqual([storeId, SECOND_OUTLET_ID].sort());
    expect(await readPersistedActiveMerchantId()).toBe(merchantId);

    const left = { id: cashier.memberId, status: 'revoked', is_active: false } as const;
    till.server.store.change({}, (write) => write.put('store_members', left));
    // A function and not a value, so the same question can be put again once the server fails.
    const counted = () => loadOverviewCounts(home?.outlets ?? [], merchantId);
    expect(await counted()).toEqual({ products: 3, users: 2, devices: 0 });
    till.server.faults.always(`/merchants/${merchantId}/overview`, { kind: 'status', status: 503 });
    // Null and not zeros: the home's hook ignores a null and keeps the figures that it has.
    expect(await counted()).toBeNull();
  });

  it('outlasts a busy database, and gives up in words', async () => {
    await signIn(owner);
    // Each reading of the device's list now fails as busy. Three attempts are made, with pauses of
    // 350 × 1 = 350 ms and 350 × 4 = 1400 ms between them, and the third failure is thrown in
    // words without another pause.
    const read = vi.spyOn(storeService, 'listCachedStores').mockRejectedValue(createDbBusyError('test'));
    useAuthStore.setState({ authMode: 'offline' });
    await expect(visit()).rejects.toThrow('This device is still finishing a save.');
    expect(said.at(-1)).toBe('Still loading your stores… (retry 3/3)');
    read.mockRestore();
    // The same visit succeeds once the database is free, so the failed attempts leave nothing
    // behind that blocks a retry.
    expect(await visit()).not.toBeNull();
  });

  it('leads a cashier without an open outlet to theirs', async () => {
    await signIn(cashier);
    // An open outlet would count as coming here on purpose, and the cashier would be shown the
    // home instead of being led on.
    useAuthStore.setState({ selectedStore: null, currentStoreId: null });
    expect(await visit()).toBeNull();
    expect(till.visited.at(-1)).toMatch(/\(tabs\)/);
  });

  it('sends no administrator to a till because the server failed: this device knows them by their job there', async () => {
    await signIn(cashier);
    await loadMembershipStores();
    // The device's copy may be written after the first list has been returned, so this polls until
    // it can be read back.
    await vi.waitFor(async () => expect(await loadMembershipStores({ authMode: 'offline' })).toHaveLength(1));
    useAuthStore.setState({ selectedStore: null, currentStoreId: null });
    // Without this, the list still held in memory could answer, and the failing server would never
    // be asked.
    invalidateUserStoresCache();
    till.server.faults.always('/settings/stores', { kind: 'status', status: 503 });
    // `isFromDevice` is what holds the redirect back here, although the visit allows one.
    expect(await visit()).toMatchObject({ isFromDevice: true, outlets: [{ id: storeId }] });
  });

  it('opens without a line for an administrator, too', async () => {
    till.addSecondOutlet(cashier.id, 'cashier');
    till.server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, org_role: 'admin' }));
    // Both outlets are opened once with a line, the first one last, so it is the open one when the
    // line goes.
    await signInAt(SECOND_OUTLET_ID);
    await signInAt(storeId);
    // As every screen does.
    await refreshEffectivePermissions(storeId, cashier.id);
    goOffline();
    expect((await visit())?.outlets).toHaveLength(2);
    // An empty list proves that nobody was navigated away, which the result alone would not show.
    expect(till.visited).toEqual([]);
  });

  it('knows without a line whose an outlet is that was never opened here, and its money', async () => {
    till.addSecondOutlet(owner.id, 'owner');
    const abroad = { currency_code: 'NGN', country_code: 'NG', timezone: 'Africa/Lagos' };
    // The server's record of the second outlet alone gets these values, and nobody enters that
    // outlet, so finding them in the offline list proves that the membership list brought them.
    till.server.store.change({}, (write) => write.put('stores', { id: SECOND_OUTLET_ID, ...abroad }));
    await signIn(owner);
    await loadMembershipStores();
    const known = {
      id: SECOND_OUTLET_ID,
      role: 'owner',
      merchantId,
      currencyCode: 'NGN',
      countryCode: 'NG',
      timezone: 'Africa/Lagos',
    };
    await vi.waitFor(async () =>
      expect(await loadMembershipStores({ authMode: 'offline' })).toContainEqual(expect.objectContaining(known)),
    );
  });

  it('calls an outlet ready only when its data is here, and waits for no slow answer', async () => {
    await signIn(owner);
    const stores = await loadMembershipStores();
    // `isReady` never settles, so only the limit of 5 ms can end the wait; an outlet whose state
    // is unknown by then counts as not available offline.
    const { data } = await hydrateHubOutlets(stores, { timeoutMs: 5, isReady: () => new Promise(() => {}) });
    expect(data.outlets).toMatchObject([{ id: storeId, offlineAvailable: false }]);
  });
});

it('asks an owner for the channel that nobody chose, until told not to', async () => {
  // Builds an owner's outlet with no channel and no source; `more` is spread last and so replaces
  // any of it.
  const outlet = (id: string, more: object) => ({
    ...{ id, name: id, orgRole: null, merchantId: null, storeCode: null, logoUrl: null, target: null },
    ...{ role: ' Owner', platformChannelId: null, platformChannelSource: null },
    ...{ currencyCode: null, countryCode: null, timezone: null },
    ...more,
  });
  // Gives "here" a channel in this device's table only, to show that the local row is asked when
  // the outlet's own record has none.
  await withDbTransaction(
    (db) => db.runAsync("INSERT INTO stores (id, name, platform_channel_id) VALUES ('here', 'Here', 'food')"),
    'test',
  );
  // "elsewhere" drops out by its role, "chosen" by its own id and "here" by the local row.
  // "default" stays in despite its id, because its source says that nobody picked it.
  const outlets = [
    outlet('elsewhere', { role: 'manager' }),
    outlet('chosen', { platformChannelId: 'food' }),
    outlet('here', {}),
    outlet('default', { platformChannelId: 'food', platformChannelSource: 'default' }),
    outlet('none', { platformChannelId: '' }),
  ];
  expect(await findOutletWithoutChannel(outlets)).toMatchObject({ storeId: 'default' });
  // The key is spelled out instead of built with `dismissalKey`, so a change of its format, which
  // would forget earlier dismissals, fails here.
  await keyValueStore.setItem('merchant:channel_prompt_dismissed:default', '1');
  expect(await findOutletWithoutChannel(outlets)).toMatchObject({ storeId: 'none' });
});
