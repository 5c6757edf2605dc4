import type { LocalDb } from '@/db/driver/types';
import { newId } from '@/lib/ids';
import type { ServerRow } from '@/lib/server-row';
import { nowIso } from '@/lib/time';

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

/**
 * Changes of the outlet's rows that still wait are older than a snapshot: taken in after it, they would undo it. One that
 * names no outlet may be another outlet's, and stays.
 */
export async function dropWaitingRows(db: LocalDb, storeId: string, tables: readonly string[]): Promise<void> {
  await db.runAsync(
    `DELETE FROM sync_dead_letters
     WHERE table_name IN (SELECT value FROM json_each(?))
       AND CASE WHEN json_valid(payload) THEN json_extract(payload, '$.data.store_id') END = ?`,
    [JSON.stringify(tables), storeId],
  );
}
