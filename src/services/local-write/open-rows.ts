import { type LocalDb, withLocalDb } from '@/db';
import { onTurn } from '@/db/on-turn';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { nowIso } from '@/lib/dates/time';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';

export const OPEN_ROW_SQL = `sync_status IN ('pending', 'processing', 'failed')`;

/** Every change that the server hasn't accepted yet, of all outlets, oldest first. */
export function listOpenQueueItems(): Promise<OutboxEntry[]> {
  return withLocalDb((db) =>
    db.getAllAsync<OutboxEntry>(`SELECT * FROM sync_queue WHERE ${OPEN_ROW_SQL} ORDER BY created_at, rowid`),
  );
}

/** True while one of these records has a change that the server hasn't accepted yet. */
export async function hasOpenOutbox(entityTypes: readonly string[], entityIds: readonly string[]): Promise<boolean> {
  const types = [...new Set(entityTypes.filter(Boolean))];
  const ids = [...new Set(entityIds.filter(Boolean))];
  if (types.length === 0 || ids.length === 0) return false;
  const row = await withLocalDb((db) =>
    db.getFirstAsync(
      `SELECT 1 FROM sync_queue WHERE entity_type IN (${sqliteInPlaceholders(types.length)})
         AND entity_id IN (${sqliteInPlaceholders(ids.length)}) AND ${OPEN_ROW_SQL} LIMIT 1`,
      [...types, ...ids],
    ),
  );
  return row !== null;
}

/** The same for one record: what the server sends of it must not overwrite it yet. */
export function hasPending(entityType: string, entityId: string): Promise<boolean> {
  return hasOpenOutbox([entityType], [entityId]);
}

/** Takes back a record's changes that aren't on their way right now, and tells how many. */
export async function cancelPending(entityType: string, entityId: string): Promise<number> {
  const { changes } = await onTurn(`cancelPending:${entityType}:${entityId}`, (db) =>
    db.runAsync(
      "DELETE FROM sync_queue WHERE entity_type = ? AND entity_id = ? AND sync_status IN ('pending', 'failed')",
      [entityType, entityId],
    ),
  );
  return changes;
}

/** Closes outbox rows without sending them: the server got the change another way, or it was given up. */
export async function settleOutboxRows(db: LocalDb, ids: readonly string[]): Promise<void> {
  await db.runAsync(
    `UPDATE sync_queue SET sync_status = 'synced', server_timestamp = ?1, synced_at = ?1, retry_count = 0,
       last_error = NULL, retry_policy_reason = NULL, processing_started_at = NULL
     WHERE id IN (SELECT value FROM json_each(?2))`,
    [nowIso(), JSON.stringify(ids)],
  );
}
