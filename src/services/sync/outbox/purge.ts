import { withDbTransaction } from '@/db/db-queue';
import { sqliteOrderableTimestampSql } from '@/db/timestamps';
import { nowIso } from '@/lib/dates/time';
import { retireOvertakenEditsIn } from './compaction';

/** Clears away rows that the server has, and tells how many. */
export function purgeSynced(cutoff: string = nowIso(), { maxSyncedRows = 5000 } = {}): Promise<number> {
  return withDbTransaction(async (db) => {
    // Only the saved rows tell which waiting ones they have overtaken.
    await retireOvertakenEditsIn(db);
    const old = await db.runAsync("DELETE FROM sync_queue WHERE sync_status = 'synced' AND synced_at <= ?", [cutoff]);
    const beyondCap = await db.runAsync(
      `DELETE FROM sync_queue WHERE id IN (
         SELECT id FROM sync_queue WHERE sync_status = 'synced'
         ORDER BY ${sqliteOrderableTimestampSql('COALESCE(synced_at, created_at)')} DESC LIMIT -1 OFFSET ?)`,
      [Math.max(0, maxSyncedRows)],
    );
    return old.changes + beyondCap.changes;
  }, 'outbox:purge-synced');
}
