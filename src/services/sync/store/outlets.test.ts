/*
 * Runs the outlet functions of storeService against a test database and a server started anew for
 * each test. Every test begins online and logged in as the owner, and afterwards the server, the
 * stored keys, the repair marks and the mocks are cleared. Most tests put rows or stamps in place
 * by hand and then check what the service reads from them or sends.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { getLocalDb, type LocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { storeService } from './index';
import { forgetMerchantRepairsForTests } from './merchant-repair';

const { storeId, merchantId, owner } = TINY;

let db: LocalDb;
let server: TestServer;

describe('outlets', () => {
  useTestDb();

  beforeEach(async () => {
    // Some tests provoke failures that the code logs; restoreAllMocks gives the console back.
    for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
    db = await getLocalDb();
    server = await startTestServer();
    // The login below goes to this server, so it must be running and reachable first.
    goOnline(server.url);
    await authService.login({ phone: owner.phone, passcode: owner.passcode });
  });

  afterEach(async () => {
    await server.stop();
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    // The marks live in the module and outlast a test; a later one with the same outlet would find
    // its try used up.
    forgetMerchantRepairsForTests();
    vi.restoreAllMocks();
  });

  test('a new outlet is the open one, is remembered, and belongs to who made it', async () => {
    const outlet = { name: 'Second Shop', store_code: '222-333-GH', currency_code: 'GHS', country_code: 'GH' };
    // This is refused before anything is sent, so still no outlet is open when the next call
    // creates one. That is why the new outlet becomes the open one.
    await expect(storeService.createStore({ ...outlet, store_code: '' })).rejects.toThrow('Store code is required');
    const created = await storeService.createStore(outlet);
    expect(created).toMatchObject({ name: 'Second Shop', owner_id: owner.id });
    expect(await secureStorage.getCurrentStoreId()).toBe(created.id);
    expect(await secureStorage.getStoreIdsForUser(owner.id)).toContain(created.id);
    expect(await storeService.getStore(created.id)).toMatchObject({ id: created.id, target: expect.any(Array) });
  });

  // The store code is checked before the passcode. '123456gh' is a good code without its dashes,
  // so the last two rows get as far as the passcode: ' 135790' fails for its leading space, and
  // '111111' has six digits but only repeats one.
  test.each([
    [' ', '135790', 'Store code is required'],
    ['123-456-GHA', '135790', 'Store code must look like 123-456-GH'],
    ['123-456-G1', '135790', 'Store code must look like 123-456-GH'],
    ['123456gh', ' 135790', 'Passcode must be a 6-digit code'],
    ['123456gh', '111111', 'digit'],
  ])('joining with %j and %j is refused', async (storeCode, passcode, message) => {
    // The spy starts after the login in beforeEach, whose requests would otherwise count.
    const requests = vi.spyOn(globalThis, 'fetch');
    await expect(storeService.joinStoreByCode({ storeCode, passcode })).rejects.toThrow(message);
    expect(requests).not.toHaveBeenCalled();
  });

  test('a code is sent as it is written on paper, however it was typed', async () => {
    const store = { id: 's9', name: 'Nine', store_code: '123-456-GH' };
    // The answer is set by hand, so outlet 's9' needn't exist at the server.
    server.faults.next('/stores/join', { kind: 'status', status: 200, body: { store, membership: { id: 'm9' } } });
    const requests = vi.spyOn(globalThis, 'fetch');
    expect(await storeService.joinStoreByCode({ storeCode: ' 123 456 gh ', passcode: '135790' })).toEqual({
      store: { id: 's9', name: 'Nine', storeCode: '123-456-GH' },
      membership: { id: 'm9', passcode: null },
    });
    // The whole text is compared, which also shows that no role is sent when none is given.
    expect(requests.mock.lastCall?.[1]?.body).toBe('{"storeCode":"123-456-GH","passcode":"135790"}');
    expect(await secureStorage.getStoreIdsForUser(owner.id)).toContain('s9');
  });

  test('the outlets on this device are those of the signed-in user, by name', async () => {
    // The owner belongs to 'b' and 'a', and somebody else to 'c'. Beta comes first here so that
    // sorting by name shows. The blank logo, the missing role and the target 'junk' are expected
    // back as null, 'member' and an empty list.
    await db.execAsync(`
      INSERT INTO stores (id, name, logo_url, target) VALUES ('b', 'Beta', ' ', '{b2b,b2c}'), ('a', 'Alpha', NULL, 'junk'), ('c', 'Gamma', NULL, NULL);
      INSERT INTO store_members (id, store_id, user_id, role) VALUES ('1', 'b', '${owner.id}', 'owner'), ('2', 'a', '${owner.id}', NULL), ('3', 'c', 'other', 'owner')`);
    await storeService.saveBootstrapMetadata('b', { version: 'v1', generatedAt: null });
    // Counts without a version make no metadata, so 'a' is expected to have null.
    await secureStorage.setItem('store_bootstrap_meta_a', '{"counts":{}}');
    const list = await storeService.listCachedStores();
    expect(list).toMatchObject([
      { id: 'a', role: 'member', target: [], metadata: null },
      { id: 'b', role: 'owner', logoUrl: null, target: ['b2b', 'b2c'], metadata: { version: 'v1' } },
    ]);
    // With no user id stored the list isn't narrowed, and 'c' appears too.
    await secureStorage.removeItem('user_id');
    expect((await storeService.listCachedStores()).map(({ id }) => id)).toEqual(['a', 'b', 'c']);
    expect(await storeService.getStoreOwner('b')).toMatchObject({ id: owner.id, username: 'ama' });
    // The only member of 'a' has no role, so nobody counts as its owner.
    expect(await storeService.getStoreOwner('a')).toBeNull();
  });

  // The interval itself is already too old: 59 of 60 minutes is fresh, 60 of 60 is not. Without an
  // interval a default applies, which 14 minutes don't exceed.
  test.each([
    [59, 60, true],
    [60, 60, false],
    [14, null, true],
  ])('data %i minutes old with an interval of %j is fresh: %s', async (age, interval, isFresh) => {
    const time = new Date(Date.now() - age * 60_000).toISOString();
    await db.runAsync('INSERT INTO app_state (key, value) VALUES (?, ?)', [`bootstrap:last_time:${storeId}`, time]);
    await db.runAsync('INSERT INTO store_settings (store_id, bootstrap_interval_minutes) VALUES (?, ?)', [
      storeId,
      interval,
    ]);
    expect(await storeService.isBootstrapFresh(storeId)).toBe(isFresh);
    // True as the second argument makes even recent data count as stale.
    expect(await storeService.isBootstrapFresh(storeId, true)).toBe(false);
  });

  test("a merchant without a name gets the server's, once there is a network", async () => {
    await db.runAsync('INSERT INTO stores (id, merchant_id) VALUES (?, ?)', [storeId, merchantId]);
    // The spaces around the name are deliberate: it must be recognised as a placeholder all the
    // same.
    await db.runAsync("INSERT INTO merchants (id, name) VALUES (?, ' My Business ')", [merchantId]);
    goOffline();
    // Being offline doesn't use up the one try, so the next call can still repair the name.
    expect(await storeService.repairPlaceholderMerchantIfNeeded(storeId)).toBe(false);
    goOnline(server.url);
    expect(await storeService.repairPlaceholderMerchantIfNeeded(storeId)).toBe(true);
    expect(await db.getFirstAsync('SELECT name FROM merchants')).toEqual({ name: 'Tiny Trading' });
    // False although the name is right by now: true is only for the call that repaired it.
    expect(await storeService.repairPlaceholderMerchantIfNeeded(storeId)).toBe(false);
  });
});
