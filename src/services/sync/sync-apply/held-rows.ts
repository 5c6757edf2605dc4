import type { LocalDb } from '@/db/driver/types';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { ServerRow } from '@/lib/values/server-row';

/** Begins the message of a dead letter that nothing is wrong with: it waits for this device's own work on the row. */
export const HELD_PREFIX = 'DEFERRED_PENDING_LOCAL:';

export const heldKey = ({ table, id }: { table: string; id: string | null }): string => `${HELD_PREFIX}${table}:${id}`;

/**
 * Keeps rows of a snapshot that unsent work here holds back. The change feed goes on behind the snapshot and never brings
 * them again, so the pull takes them in once that work is sent.
 */
export async function keepHeldRows(
  db: LocalDb,
  table: string,
  rows: readonly ServerRow[],
  idOf: (row: ServerRow) => string = ({ id }) => String(id),
): Promise<void> {
  if (rows.length === 0) return;
  const now = nowIso();
  await db.runRowsAsync(
    `INSERT INTO sync_dead_letters (id, table_name, operation, payload, error_message, created_at)
     VALUES (?, ?, 'update', ?, ?, ?)`,
    rows.map((row) => {
      const id = idOf(row);
      return [newId(), table, JSON.stringify({ entity_id: id, data: row }), heldKey({ table, id }), now];
    }),
  );
}

/** The rows that a snapshot has of a table; nothing where it doesn't speak of it. */
export type SnapshotRows = (table: string) => readonly ServerRow[] | undefined;

/**
 * Changes that still wait are older than a snapshot: taken in after it, they would undo it. Those of the rows that it
 * lists go, and so do those that would bring back a row of the outlet that it no longer has. A delete of such a row
 * stays, since unsent work may keep the row here and nothing else would tell that it is gone.
 */
export async function dropWaitingRows(db: LocalDb, storeId: string, rowsOf: SnapshotRows): Promise<void> {
  for (const table of await readWaitingTables(db)) {
    const listed = rowsOf(table)?.map(({ id }) => id);
    if (!listed) continue;
    await db.runAsync(
      `DELETE FROM sync_dead_letters WHERE table_name = ? AND CASE WHEN json_valid(payload) THEN
         COALESCE(json_extract(payload, '$.data.id'), json_extract(payload, '$.entity_id')) IN (SELECT value FROM json_each(?))
         OR json_extract(payload, '$.data.store_id') = ? AND operation <> 'delete' END`,
      [table, JSON.stringify(listed), storeId],
    );
  }
}

export async function readWaitingTables(db: LocalDb): Promise<Set<string>> {
  const rows = await db.getAllAsync<{ name: string }>('SELECT DISTINCT table_name AS name FROM sync_dead_letters');
  return new Set(rows.map(({ name }) => name));
}
