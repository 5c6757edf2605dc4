/*
 * Runs the convergence loop against a test database while a mock takes the place of the sync
 * engine, so that a test decides how its cycles end. The set-up makes the device look online,
 * which lets the loop get past its network check until a test takes the network away. Results are
 * checked by status, number of attempts and stored time, and then by the warning that follows from
 * them.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { goOffline } from '../../../../test/offline';
import { getCriticalConvergenceWarning } from './convergence';
import { storeService } from './index';

const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';
const sync = vi.fn<() => Promise<SyncCycleResult>>();
const done = { status: 'success', pullSuccess: true } as SyncCycleResult;

describe('critical convergence', () => {
  useTestDb();

  beforeEach(() => {
    for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
    vi.stubGlobal('navigator', { onLine: true });
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('{}'));
    installSyncEngine(sync);
    // Drops outcomes that the test before has queued or set; a test has to give its own before it
    // lets a cycle run.
    sync.mockReset();
  });

  const converge = (options?: object) => storeService.ensureCriticalConvergence(OUTLET, options);

  test('is reached when a cycle leaves nothing waiting', async () => {
    // The first attempt throws and the second succeeds, which the default limit of two allows. The
    // earlier error leaves no trace in the result.
    sync.mockRejectedValueOnce(new Error('no answer')).mockResolvedValue(done);
    const result = await converge();
    expect(result).toMatchObject({ status: 'converged', attempts: 2 });
    expect(await storeService.getLastCriticalConvergenceAt(OUTLET)).toBe(result.lastCriticalConvergenceAt);
  });

  test.each([
    ['fails', [new Error('no answer')], 'sync_failed', "Sync hasn't finished. Open Sync status for details."],
    ['meets unusable data', [new Error('x: No such table: sales')], 'local_schema_unavailable', 'Reload the page'],
    [
      'ends without its pull',
      [{ ...done, pullSuccess: false }],
      'deadline_or_attempts_exhausted',
      "Sync hasn't finished",
    ],
  ])('is not when the sync %s', async (_what, [outcome], reason, warning) => {
    sync.mockImplementation(async () => {
      // An error makes the attempt fail, while a returned cycle lets it finish. That is why the
      // row without its pull ends as exhausted and not as `sync_failed`.
      if (outcome instanceof Error) throw outcome;
      return outcome ?? done;
    });
    // A limit of 0 is raised to 1, so one cycle runs and no pause follows.
    const result = await converge({ maxAttempts: 0 });
    expect(result).toMatchObject({ reason, attempts: 1, lastCriticalConvergenceAt: null });
    expect(getCriticalConvergenceWarning(result, 'login')).toContain(warning);
  });

  test('waits for unsent changes of this outlet only', async () => {
    const db = await getLocalDb();
    // The outlet's id doubles as the row's id, which keeps the two rows apart. The `store_id` in
    // the payload ties the change to its outlet.
    const queue = (outlet: string) =>
      db.runAsync(
        `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload) VALUES (?, 'customers', 'c', 'create', ?)`,
        [outlet, JSON.stringify({ store_id: outlet })],
      );
    sync.mockResolvedValue(done);
    await queue('another-outlet');
    expect((await converge()).status).toBe('converged');
    await queue(OUTLET);
    // The mocked cycle succeeds but sends nothing, so the outlet's own row still waits when the
    // single attempt is over.
    expect((await converge({ maxAttempts: 1 })).status).toBe('timed_out');
  });

  test('is left for later without an outlet or a network', async () => {
    expect((await storeService.ensureCriticalConvergence(null)).status).toBe('skipped');
    vi.mocked(fetch).mockRejectedValue(new Error('no network'));
    goOffline();
    const offline = await converge();
    expect(offline).toMatchObject({ status: 'offline', attempts: 0 });
    expect(getCriticalConvergenceWarning(offline)).toBeNull();
    // The network is checked before the first attempt, so being offline costs no cycle.
    expect(sync).not.toHaveBeenCalled();
  });

  test('is the business of the tab that syncs for all', async () => {
    vi.stubGlobal('document', {});
    vi.spyOn(getSingleInstanceManager(), 'getStatus').mockReturnValue('secondary');
    sync.mockResolvedValue(resultWithoutWork('manual', {}));
    // Looks at the warning alone: a skipped run has nothing to tell the person in this tab.
    expect(getCriticalConvergenceWarning(await converge())).toBeNull();
  });
});
