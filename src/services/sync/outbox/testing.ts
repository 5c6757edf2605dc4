/*
 * Lets tests set up and inspect the outbox directly in the database, without going through the
 * code that normally queues changes. queueRow writes a row and returns its id, which readRow takes
 * to show what became of it. syncAs chooses the outlet, and secondsAgo gives creation times that
 * put rows in a known order.
 */
import { getLocalDb } from '@/db';
import type { SqlValue } from '@/db/driver/types';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';

type RowFields = Partial<Omit<OutboxEntry, 'payload'>> & { payload?: object | string | null };

/** Puts a row into the outbox as an earlier run of the application left it, and gives its id. */
export async function queueRow(fields: RowFields = {}): Promise<string> {
  // The given fields override the defaults. The payload comes after the spread, or the raw object
  // would replace its JSON text.
  const row = {
    id: newId(),
    entity_type: 'customers',
    entity_id: newId(),
    operation: 'update',
    sync_status: 'pending',
    created_at: nowIso(),
    ...fields,
    payload: typeof fields.payload === 'object' ? JSON.stringify(fields.payload) : (fields.payload ?? '{}'),
  };
  // Names and values are read from the same object, so each value lines up with its column.
  const columns = Object.keys(row);
  const values: SqlValue[] = Object.values(row);
  const db = await getLocalDb();
  await db.runAsync(
    `INSERT INTO sync_queue (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    values,
  );
  return row.id;
}

export async function readRow(id: string): Promise<OutboxEntry | null> {
  return (await getLocalDb()).getFirstAsync<OutboxEntry>('SELECT * FROM sync_queue WHERE id = ?', [id]);
}

/** Makes the outlet the one that this device syncs. */
export async function syncAs(storeId: string): Promise<void> {
  // Clearing has to come first, as it would otherwise wipe the outlet that was just set.
  await secureStorage.clear();
  await secureStorage.setCurrentStoreId(storeId);
}

export const secondsAgo = (seconds: number): string => new Date(Date.now() - seconds * 1000).toISOString();
