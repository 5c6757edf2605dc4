/*
 * Exercises the sync status functions through syncService against a test database, checking both
 * the returned values and the rows left behind. The first group logs cycles in sequence and looks
 * at the status values and the trimmed audit log. The second group follows version counting for
 * single records and the emptying of queue and metadata. Order matters within a test, as each step
 * builds on what the one before it stored.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb, type LocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { syncService } from './index';
import type { SyncAuditEntry } from './status';
import { queueRow } from './testing';

useTestDb();

let db: LocalDb;
beforeEach(async () => {
  db = await getLocalDb();
});

const cycle = (fields: Partial<SyncAuditEntry> = {}): SyncAuditEntry => ({
  trigger: 'manual',
  outcome: 'success',
  queueDepthBefore: 2,
  queueDepthAfter: 0,
  processed: 2,
  succeeded: 2,
  failed: 0,
  durationMs: 120,
  timestamp: '2026-03-01T10:00:00.000Z',
  ...fields,
});

describe('the memory of past cycles', () => {
  it('tells how the last one went, and when one last went through', async () => {
    const {
      LAST_PUSH_AT,
      LAST_PUSH_STATUS,
      LAST_QUEUE_DEPTH,
      LAST_FAILURE_REASON,
      LAST_FAILURE_AT,
      LAST_SERVER_TIMESTAMP,
    } = SYNC_STATUS_KEYS;
    // Read afresh at each call. A key whose stored value is null is missing from the result, which
    // is why cleared values are checked with not.toHaveProperty.
    const known = async () => Object.fromEntries(await syncService.getAppStateValues(Object.values(SYNC_STATUS_KEYS)));

    // Stores a server timestamp first, so that the failed cycle after it, which has none, can be
    // seen to clear it.
    await syncService.logSyncAudit(cycle({ serverTimestamp: 'then' }));
    await syncService.logSyncAudit(cycle({ outcome: 'failed', timestamp: 'later', queueDepthAfter: 3 }));
    const failed = {
      [LAST_FAILURE_REASON]: 'Sync failed',
      [LAST_FAILURE_AT]: 'later',
      [LAST_PUSH_AT]: cycle().timestamp,
    };
    expect(await known()).toMatchObject({ ...failed, [LAST_PUSH_STATUS]: 'failed', [LAST_QUEUE_DEPTH]: '3' });
    expect(await known()).not.toHaveProperty(LAST_SERVER_TIMESTAMP);

    // A skipped cycle replaces the status and the queue depth, but the earlier failure and the
    // time of the last push stay.
    await syncService.logSyncAudit(cycle({ outcome: 'skipped', queueDepthAfter: 4 }));
    expect(await known()).toMatchObject({ ...failed, [LAST_PUSH_STATUS]: 'skipped', [LAST_QUEUE_DEPTH]: '4' });

    await syncService.logSyncAudit(cycle({ timestamp: 'at last' }));
    expect(await known()).toMatchObject({ [LAST_PUSH_AT]: 'at last', [LAST_PUSH_STATUS]: 'success' });
    expect(await known()).not.toHaveProperty(LAST_FAILURE_REASON);
  });

  it('goes back so many cycles, and forgets the oldest first', async () => {
    // Seconds after the start of 2026, so a higher number is newer and all of these rows are older
    // than the cycles logged below.
    const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 0, 0, second)).toISOString();
    await db.runRowsAsync(
      "INSERT INTO audit_logs (id, entity_type, action, created_at) VALUES (?, 'sync', 'success', ?)",
      [['undated', null], ...Array.from({ length: 499 }, (_, n) => [`row-${n}`, at(n)])],
    );
    // The table starts with 500 rows. The first cycle pushes out the undated row, the second
    // pushes out row-0, and row-498 ends up third from the top.
    await syncService.logSyncAudit(cycle());
    await syncService.logSyncAudit(cycle());
    const rows = await db.getAllAsync<{ id: string }>('SELECT id FROM audit_logs');
    expect(rows).toHaveLength(500);
    // Checked one id at a time: a negated arrayContaining with both ids would already pass if just
    // one of them were gone.
    expect(rows.map(({ id }) => id)).not.toEqual(expect.arrayContaining(['undated']));
    expect(rows.map(({ id }) => id)).not.toEqual(expect.arrayContaining(['row-0']));

    // Both logged cycles have the same time, so their random ids decide which comes first. The
    // checks on the newest use only fields that the two share.
    const [newest, , before] = await syncService.listRecentSyncActivity(3);
    expect(newest).toMatchObject({ outcome: 'success', trigger: 'manual', processed: 2, errorMessage: null });
    expect(before).toMatchObject({ id: 'row-498', trigger: null, processed: null });
  });
});

describe('what is known of a record', () => {
  it('counts its versions and keeps the rest, under the id that the server gave it', async () => {
    await db.runAsync(
      "INSERT INTO sync_metadata (id, entity_type, entity_id, version, checksum) VALUES ('from-server', 'orders', 'o1', 4, 'abc')",
    );
    // Version 4 of o1 becomes 5, while o2 has no row yet and reaches 2 in two steps.
    for (const id of ['o1', 'o2', 'o2']) await syncService.incrementVersion('orders', id);
    expect(await syncService.getMetadata('orders', 'o1')).toMatchObject({ version: 5, checksum: 'abc' });
    expect(await syncService.getMetadata('orders', 'o2')).toMatchObject({ version: 2, checksum: null });
    expect(await syncService.upsertMetadata({ entityType: 'orders', entityId: 'o1', version: 9 })).toBe('from-server');
    expect((await syncService.listMetadata('orders')).map(({ version }) => version).sort()).toEqual([2, 9]);
  });

  it('goes with the whole outbox when both are emptied', async () => {
    await queueRow({ sync_status: 'failed' });
    await syncService.incrementVersion('orders', 'o1');
    expect(await syncService.clearAll()).toEqual({ queue: 1, metadata: 1 });
    // The second call finds nothing left, which shows that the first one really removed the rows
    // it counted.
    expect(await syncService.clearAll()).toEqual({ queue: 0, metadata: 0 });
  });
});
