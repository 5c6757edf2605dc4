/*
 * Test set-up that gives each test a running server, a clean device and a cashier with an open
 * outlet. The returned function registers its hooks when called, so it belongs at the top of a
 * test file. Signing in goes through the real login, but the session state is then put straight
 * into the store.
 */
import { afterEach, beforeEach, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { useAuthStore } from '@/stores/auth-store';
import { useNoticeStore } from '@/stores/notices';
import { INITIAL_SESSION, signedInOnline } from '@/stores/session-state';
import { startTestServer, type TestServer, TINY } from '../../../server/testing';
import { goOnline } from '../../../test/offline';
import { invalidateSession, logout } from './sign-out';

/** For each test a server, a fresh database, and the cashier signed in at the outlet. */
export function withSignedInCashier(): () => TestServer {
  let server: TestServer;
  useTestDb();
  useAuthStore.setState({ logout, invalidateSession });

  beforeEach(async () => {
    // The code under test logs failures that tests provoke on purpose; restoreAllMocks gives the
    // console back afterwards.
    for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
    server = await startTestServer();
    // Has to come before the login, which needs this server's address.
    goOnline(server.url);
    const { phone, passcode } = TINY.cashier;
    const { user } = await authService.login({ phone, passcode });
    await rememberOpenStore(TINY.storeId);
    const outlet = { currentStoreId: TINY.storeId, selectedStore: null, cachedStoreIds: [TINY.storeId] };
    useAuthStore.setState(signedInOnline(user, false, outlet));
  });
  afterEach(async () => {
    await server.stop();
    await secureStorage.clear();
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    useAuthStore.setState(INITIAL_SESSION);
    useNoticeStore.setState({ notices: [] });
    vi.restoreAllMocks();
  });
  // A function, because the server exists only once beforeEach has run and is another one in each
  // test.
  return () => server;
}
