import type { LocalDb } from '@/db';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import type { SyncDeadLetterRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { filledText, readRecord } from '@/lib/values/server-row';
import { HELD_PREFIX } from '@/services/sync/sync-apply/held-rows';
import type { RowChange } from './row-change';

/**
 * Changes of the server that this device could not take in, or not yet: they failed, or unsent work here comes first.
 * They are tried again after every pull. The message of one that waits for unsent work is its key, a line break and the
 * last error.
 */

const HELD_SEPARATOR = '\n';

/** The message after another failure. A key that it begins with stays. */
export function messageAfterFailure(
  { error_message }: Pick<SyncDeadLetterRow, 'error_message'>,
  failure: string,
): string {
  if (!error_message?.startsWith(HELD_PREFIX)) return failure;
  const [key] = error_message.split(HELD_SEPARATOR, 1);
  return key + HELD_SEPARATOR + failure;
}

export async function recordDeferredPullChange(
  db: LocalDb,
  letters: readonly { change: RowChange; message: string }[],
): Promise<void> {
  if (letters.length === 0) return;
  const now = nowIso();
  await db.runRowsAsync(
    `INSERT INTO sync_dead_letters (id, table_name, operation, payload, error_message, created_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
    letters.map(({ change, message }) => {
      const { data, version, server_timestamp } = change.pulled;
      const payload = JSON.stringify({ entity_id: change.id, data, version, server_timestamp });
      return [newId(), change.table || 'unknown', change.operation || 'unknown', payload, message, now];
    }),
  );
}

/** A newer change of a row makes the older ones needless that still wait. */
export async function clearDeadLetters(db: LocalDb, table: string, ids: readonly (string | null)[]): Promise<void> {
  await db.runAsync(
    `DELETE FROM sync_dead_letters
     WHERE table_name = ? AND CASE WHEN json_valid(payload) THEN json_extract(payload, '$.entity_id') END
       IN (SELECT value FROM json_each(?))`,
    [table, JSON.stringify(ids)],
  );
}

/** The change that a letter keeps. An unreadable payload reads as a change that says nothing. */
export function changeOfDeadLetter(
  letter: Pick<SyncDeadLetterRow, 'table_name' | 'operation' | 'payload'>,
): PulledChange {
  const payload = readRecord(letter.payload);
  const data = readRecord(payload?.data) ?? {};
  const entity_id = filledText(payload?.entity_id) ?? filledText(data.id);
  const { version, server_timestamp } = payload ?? {};
  return { table: letter.table_name, operation: letter.operation, entity_id, data, version, server_timestamp };
}
