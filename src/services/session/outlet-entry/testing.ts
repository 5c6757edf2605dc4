/*
 * Gives a test file a till that talks to a server started afresh for each test. Calling
 * withNewTill registers the hooks, so it belongs at the top of a file or in a describe block, not
 * inside a test. The object it returns is shared by all tests in that scope, while its server is
 * replaced before each one. signInAt goes through the real auth store and outlet opening, so it
 * needs the server and session that beforeEach prepares.
 */
import { afterEach, beforeEach, type Mock, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { keyValueStore } from '@/platform/storage/key-value';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { clearEffectivePermissionsMemory } from '@/services/access/permissions';
import { resetCooldownsForTests } from '@/services/api/rate-limits';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import '@/services/session';
import { useAuthStore } from '@/stores/auth-store';
import { dismissOutletLaunch } from '@/stores/outlet-launch-store';
import { INITIAL_SESSION } from '@/stores/session-state';
import { resetWorkspaceMode } from '@/stores/workspace-mode-store';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOnline } from '../../../../test/offline';
import { openOutlet } from './open-outlet';

export interface NewTill {
  server: TestServer;
  /** Where the router was sent. */
  visited: string[];
  /**
   * Both methods append to the same list, so a test can't tell a replace from a push by looking at
   * visited.
   */
  router: { replace(route: string): void; push(route: string): void };
  /** The sync engine: each cycle finds nothing to do. */
  sync: Mock<() => Promise<SyncCycleResult>>;
  /** Gives somebody a job at a second outlet, which has nothing but a name. */
  addSecondOutlet(userId: string, role: string): void;
}

export const SECOND_OUTLET_ID = '20000000-0000-4000-8000-000000000002';

/** For each test a server and a till that nobody has signed in to yet. */
export function withNewTill(): NewTill {
  useTestDb();
  const visited: string[] = [];
  const go = (route: string) => void visited.push(route);
  const sync = vi.fn(async () => ({ status: 'success', pullSuccess: true }) as SyncCycleResult);
  // The cast hides that server is still missing: it is undefined until the first beforeEach has
  // run. Read it from the till inside a test instead of destructuring it earlier.
  const till = { visited, router: { replace: go, push: go }, sync, addSecondOutlet } as unknown as NewTill;

  function addSecondOutlet(userId: string, role: string): void {
    const { storeId, merchantId } = TINY;
    till.server.store.change({}, (write) => {
      // Whatever isn't overridden is copied from the first outlet.
      const first = till.server.store.get('stores', storeId);
      write.put('stores', { ...first, id: SECOND_OUTLET_ID, name: 'Second Shop', store_code: '222-222-GH' });
      write.put('store_settings', { store_id: SECOND_OUTLET_ID, store_protocol_version: 2 });
      // The id comes from the user alone, so a second call for the same person uses the same
      // membership id, even with another role.
      write.put('store_members', {
        id: `member-${userId}`,
        store_id: SECOND_OUTLET_ID,
        merchant_id: merchantId,
        user_id: userId,
        role,
        status: 'active',
        is_active: true,
        permissions: {},
      });
    });
  }

  beforeEach(async () => {
    for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
    installSyncEngine(sync);
    // The server has to be up first, because goOnline needs its address.
    till.server = await startTestServer();
    goOnline(till.server.url);
    useAuthStore.setState({ ...INITIAL_SESSION, isLoading: false });
  });
  afterEach(async () => {
    await till.server.stop();
    dismissOutletLaunch();
    resetWorkspaceMode();
    resetCooldownsForTests();
    invalidateUserStoresCache();
    clearEffectivePermissionsMemory();
    await secureStorage.clear();
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    // Emptied in place, because the router and the till hold this very array; a new one would
    // leave them with the old routes.
    visited.length = 0;
    sync.mockClear();
    vi.restoreAllMocks();
  });
  return till;
}

/** Signs somebody in and opens the outlet, without leading them there. */
export async function signInAt(
  storeId: string,
  person: { phone: string; passcode: string } = TINY.cashier,
): Promise<void> {
  // A refused login rejects here, so the outlet is then not opened.
  await useAuthStore.getState().login(person.phone, person.passcode, storeId);
  await openOutlet(storeId);
}
