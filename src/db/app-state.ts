import type { LocalDb, ReadDb } from './driver/types';

/**
 * `app_state` holds every mark, cursor and flag that must live and die with the data beside it. Keys read
 * `<area>:<name>`, with the outlet's or user's id after a further colon where the value is theirs.
 */

/** For code that may run on a file whose tables are not all there yet. */
export const CREATE_APP_STATE_SQL = 'CREATE TABLE IF NOT EXISTS app_state (key TEXT PRIMARY KEY, value TEXT)';

/** The value, or null when the key is not set. */
export async function readAppState(db: ReadDb, key: string): Promise<string | null> {
  const row = await db.getFirstAsync<{ value: string | null }>('SELECT value FROM app_state WHERE key = ? LIMIT 1', [
    key,
  ]);
  return row?.value ?? null;
}

export async function writeAppState(db: LocalDb, key: string, value: string | null): Promise<void> {
  await db.runAsync('INSERT OR REPLACE INTO app_state (key, value) VALUES (?, ?)', [key, value]);
}

export async function deleteAppState(db: LocalDb, key: string): Promise<void> {
  await db.runAsync('DELETE FROM app_state WHERE key = ?', [key]);
}
