import type { LocalDb } from '@/db/driver/types';
import type { SyncQueueRow } from '@/db/schema/rows';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { readRecord } from '@/lib/values/server-row';

const OUTLET_PREFIX = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}:(.+)$/is;

/** A change made on this device that the server doesn't have yet, whatever keeps it. */
export type UnsentChange = Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'operation' | 'payload' | 'sync_status'>;

/** Oldest first. */
export function readUnsentChanges(db: LocalDb, entityTypes: readonly string[]): Promise<UnsentChange[]> {
  return db.getAllAsync<UnsentChange>(
    `SELECT entity_type, entity_id, operation, payload, sync_status FROM sync_queue
     WHERE sync_status IN ('pending', 'failed', 'processing') AND entity_type IN (${sqliteInPlaceholders(entityTypes.length)})
     ORDER BY client_timestamp, created_at`,
    entityTypes,
  );
}

/** Outbox ids of outlet-scoped rows stand behind the outlet's id. This is the row's own. */
export function bareId(id: unknown): string | null {
  if (typeof id !== 'string') return null;
  const text = id.trim();
  return (OUTLET_PREFIX.exec(text)?.[1] ?? text) || null;
}

/** What this device has changed in some tables and the server's copy must not undo. */
export interface UnsentRows {
  /** Ids in both forms, with and without the outlet before them. */
  readonly ids: ReadonlySet<string>;
  /** Rows deleted here: the server still has them, and they must not come back. */
  readonly deletedIds: ReadonlySet<string>;
}

export async function readUnsentRows(db: LocalDb, ...tables: string[]): Promise<UnsentRows> {
  const ids = new Set<string>();
  const deletedIds = new Set<string>();
  for (const change of await readUnsentChanges(db, tables)) {
    const isDelete = change.operation === 'delete';
    // A delete may travel under another id than the row's; its payload then names the row.
    const named = isDelete ? bareId(readRecord(change.payload)?.id) : null;
    const forms = [named, ...(named ? [] : [change.entity_id, bareId(change.entity_id)])];
    for (const id of forms) {
      if (!id) continue;
      ids.add(id);
      if (isDelete) deletedIds.add(id);
    }
  }
  return { ids, deletedIds };
}

/** Which of the ids a table holds. The list goes in as one value, so it may be of any length. */
export async function existingIds(db: LocalDb, table: string, ids: Iterable<string>): Promise<Set<string>> {
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT id FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...ids])],
  );
  return new Set(rows.map(({ id }) => id));
}
