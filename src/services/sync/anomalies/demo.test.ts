/*
 * Signs in to a test server's demo merchant as people in different roles, downloads the outlets
 * they belong to, and expects no drift between device and server. The cases share one server,
 * while secure storage is cleared after each. Within a visit the order matters: sign in, note the
 * open outlet, set the session, download, and only then compare.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { signedInOnline } from '@/stores/session-state';
import { CASHIER, CORNER_CASHIER, OWNER, SALES_REP, STOREKEEPER } from '../../../../server/demo/people';
import { startTestServer, type TestServer } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { goOnline } from '../../../../test/offline';

let server: TestServer;
useTestDb();
beforeAll(async () => {
  server = await startTestServer({ merchant: 'demo' });
  goOnline(server.url);
});
afterEach(() => secureStorage.clear());
afterAll(() => server.stop());

// What a job is sent must be what its counts speak of.
it.each([
  ['the owner, at one outlet after the other', OWNER, 2],
  ['a cashier', CASHIER, 1],
  ['the other outlet’s cashier', CORNER_CASHIER, 1],
  ['a storekeeper', STOREKEEPER, 1],
  ['a sales rep', SALES_REP, 1],
])('finds no drift on the demo merchant for %s', { timeout: 180_000 }, async (_who, { phone, passcode }, outlets) => {
  const userId = server.store.all('users').find((user) => user.phone === phone)?.id;
  const storeIds = server.store
    .all('store_members')
    .flatMap((member) => (member.user_id === userId ? [String(member.store_id)] : []));
  // Guards the loop below: without memberships it would run zero times, and the case would pass
  // with nothing compared.
  expect(storeIds).toHaveLength(outlets);

  // Back at the first, the device also holds what the second brought.
  for (const [visit, storeId] of [...storeIds, ...storeIds.slice(0, -1)].entries()) {
    const { user } = await authService.login({ phone, passcode, storeId });
    await rememberOpenStore(storeId);
    const outlet = { currentStoreId: storeId, selectedStore: null, cachedStoreIds: storeIds };
    useAuthStore.setState(signedInOnline(user, false, outlet));
    // For the owner the visits are first, second, first. The third has index 2, which isn't below
    // 2, so it compares what is already there without a new download.
    if (visit < outlets) await storeService.downloadAndBootstrapStore(storeId);
    await expectNoDrift(storeId);
  }
});
