/*
 * Runs the integrity pass on a test database and looks at three results: the returned report, the
 * events sent to the screens and the stored report. The nested group adds a started server and a
 * signed-in session, for the case where the counts must be fetched because the pull failed.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { getLocalDb, type LocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { signIn } from '../../../server/test-client';
import { startTestServer, type TestServer, TINY } from '../../../server/testing';
import { getLastLocalIntegrityReport, runIntegrityAfterSyncCycle, runLocalDataIntegrity } from './local-data-integrity';
import { clearLastPullServerCounts, setLastPullServerCounts } from './server-counts';

describe('the local data integrity pass', () => {
  useTestDb();
  let db: LocalDb;
  let events: LocalDataEvent[];
  let unsubscribe: () => void;

  beforeEach(async () => {
    db = await getLocalDb();
    events = [];
    unsubscribe = localDataEvents.subscribe((event) => events.push(event));
    // The counts of the last pull live outside the database, so a new test database alone wouldn't
    // remove what an earlier test set.
    clearLastPullServerCounts();
  });
  afterEach(() => unsubscribe());

  // The inventory row says 4 while the latest adjustment left 7, so the floor stock has exactly
  // one row to heal.
  const driftFloor = () =>
    db.execAsync(`
      INSERT INTO inventory (product_id, store_id, quantity) VALUES ('rice', 'st', 4);
      INSERT INTO inventory_adjustments (id, product_id, store_id, quantity_after, created_at)
      VALUES ('a', 'rice', 'st', 7, '2026-03-01T10:00:00.000Z');
    `);

  it('heals, tells the screens and keeps its report, though a reconciler fails', async () => {
    await driftFloor();
    // Without its table the second reconciler throws. The first has already healed by then, and
    // its result must survive.
    await db.execAsync('DROP TABLE inventory_balances');
    const report = await runLocalDataIntegrity({ trigger: 'startup', storeId: 'st' });
    expect(report.results).toMatchObject([
      { id: 'floor-stock-ledger', healed: 1, skipped: false },
      { id: 'location-balances-ledger', healed: 0, error: expect.stringContaining('inventory_balances') },
    ]);
    // Both tables that the floor reconciler declares are named, and inventory_balances is not,
    // because its reconciler healed nothing.
    expect(events).toEqual([
      { source: 'background-sync', reason: 'local-integrity:startup', tables: ['inventory', 'products'] },
    ]);
    expect(await getLastLocalIntegrityReport()).toEqual(report);
  });

  it('says nothing when nothing was wrong', async () => {
    const report = await runLocalDataIntegrity({ trigger: 'startup', storeId: null });
    expect(report.totalHealed).toBe(0);
    expect(events).toEqual([]);
    expect(await getLastLocalIntegrityReport()).toEqual(report);
    // A lone brace is not valid JSON, so the parse throws and the reader must answer null instead
    // of failing.
    await db.runAsync("UPDATE app_state SET value = '{' WHERE key LIKE 'local_integrity:%'");
    expect(await getLastLocalIntegrityReport()).toBeNull();
  });

  it('after a sync cycle takes the counts that the pull brought', async () => {
    // No counts are passed to the call below, so the 12 can only come from what was kept for this
    // store.
    setLastPullServerCounts({ products: 12 }, 'st');
    const report = await runIntegrityAfterSyncCycle({ storeId: 'st', pullSuccess: true });
    expect(report?.serverCounts).toEqual({ products: 12 });
    // Without a store the function returns before any pass runs.
    expect(await runIntegrityAfterSyncCycle({ storeId: null, pullSuccess: true })).toBeNull();
  });

  describe('after a failed pull', () => {
    let server: TestServer;

    beforeEach(async () => {
      server = await startTestServer();
      setApiBaseUrlForTests(server.url);
      const { session } = await signIn(server, TINY.owner, { storeId: TINY.storeId });
      // The request for the counts goes out with the stored token, so the session has to be in
      // place before the test.
      await secureStorage.setAuthToken(session.token);
    });
    afterEach(() => server.stop());

    it('asks the server for the counts', async () => {
      // The outer setup cleared the kept counts and none are passed, so these must have come from
      // the server.
      const report = await runIntegrityAfterSyncCycle({ storeId: TINY.storeId, pullSuccess: false });
      expect(report?.serverCounts).toMatchObject({ products: TINY.products.length });
    });

    it('does nothing when the server refuses', async () => {
      // The refusal leaves no counts, and the function returns before the pass. That is why no
      // report is stored either.
      server.faults.next('/sync/counts', { kind: 'status', status: 403 });
      expect(await runIntegrityAfterSyncCycle({ storeId: TINY.storeId, pullSuccess: false })).toBeNull();
      expect(await getLastLocalIntegrityReport()).toBeNull();
    });
  });
});
