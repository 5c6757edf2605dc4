/*
 * Writes the change into sync_dead_letters under an id built from its table and row, then raises a
 * counter in the app state, both through the db handle that the caller passes in.
 */
import type { LocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';

const CATCHUP_QUARANTINE_MESSAGE = 'CATCHUP_QUARANTINE_UNKNOWN_TABLE';
export const CATCHUP_QUARANTINE_COUNT_KEY = 'sync:catchup_quarantine_count';

export interface QuarantinedChange {
  readonly table?: string | null;
  readonly operation?: string | null;
  readonly entity_id?: string | null;
  readonly data?: object | null;
}

/** Keeps a change of a table that this version doesn't know, once for each row, and gives how often that has happened. */
export async function quarantineUnknownSyncChange(db: LocalDb, change: QuarantinedChange): Promise<number> {
  const table = change.table || 'unknown';
  // A repeat meets the same id, such as quarantine:loans:7, and is updated in place, so the letter
  // keeps its rowid and with it its turn in the replay.
  await db.runAsync(
    `INSERT INTO sync_dead_letters (id, table_name, operation, payload, error_message) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(id) DO UPDATE SET payload = excluded.payload, error_message = excluded.error_message`,
    [
      `quarantine:${table}:${change.entity_id || 'row'}`,
      table,
      change.operation || 'update',
      JSON.stringify({ entity_id: change.entity_id ?? null, data: change.data ?? {} }),
      CATCHUP_QUARANTINE_MESSAGE,
    ],
  );
  // A missing or unreadable count starts from 0. Repeats count too, so the figure can exceed the
  // number of letters.
  const count = (Number(await readAppState(db, CATCHUP_QUARANTINE_COUNT_KEY)) || 0) + 1;
  await writeAppState(db, CATCHUP_QUARANTINE_COUNT_KEY, String(count));
  return count;
}
