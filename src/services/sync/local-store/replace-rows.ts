import type { LocalDb, SqlParams } from '@/db/driver/types';
import type { ServerRow } from '@/lib/values/server-row';
import { readUnsentRows } from '@/services/local-write/unsent-work';
import { keepHeldRows } from '@/services/sync/sync-apply/held-rows';

interface ReplacedRows {
  table: string;
  /** SQL condition of the rows that the snapshot speaks for. */
  where: string;
  params?: SqlParams;
  /** What names a row in the outbox; several columns are joined by colons. */
  key?: readonly string[];
  /** Rows whose stored copy holds against the server's, where not all that are unsent do. */
  ahead?: ReadonlySet<string>;
}

/** Ids as one bound value. A missing one stays out of it: with a NULL in its list, NOT IN is true for no row. */
export function idList(ids: readonly unknown[]): string {
  return JSON.stringify(ids.filter((id) => typeof id === 'string'));
}

/**
 * The highest row number of a table. What is written after it and new there gets a higher one, so that what an old row
 * must be asked needs no look at the new ones: a first download has nothing to remove.
 */
export async function lastRowNumber(db: LocalDb, table: string): Promise<number> {
  const last = await db.getFirstAsync<{ number: number | null }>(`SELECT MAX(rowid) AS number FROM ${table}`);
  return last?.number ?? 0;
}

/**
 * Puts the server's rows in the place of the stored ones. A row changed here and not sent yet stays as it is, one deleted
 * here stays away: the server can't know of either. Nor does a row go that only this device has, whatever keeps its
 * upload.
 *
 * The old rows go last. Screens read through the same connection and see the transaction under way: a till must find its
 * products in the middle of it.
 */
export async function replaceRows(
  db: LocalDb,
  { table, where, params = [], key = ['id'], ahead }: ReplacedRows,
  serverRows: readonly ServerRow[],
  write: (rows: readonly ServerRow[]) => Promise<unknown>,
): Promise<void> {
  const unsent = await readUnsentRows(db, table);
  const held = ahead ?? unsent.ids;
  const keySql = key.join(" || ':' || ");
  const keyOf = (row: ServerRow) => key.map((column) => row[column]).join(':');
  const stored = await storedKeys(db, table, keySql, held);
  const isHeld = (id: string) => held.has(id) && (stored.has(id) || unsent.deletedIds.has(id));
  const named = serverRows.filter((row) => key.every((column) => row[column]));
  const rows = named.filter((row) => !isHeld(keyOf(row)));
  const lastOld = await lastRowNumber(db, table);
  await write(rows);
  const waiting = named.filter((row) => stored.has(keyOf(row)) && !unsent.deletedIds.has(keyOf(row)));
  await keepHeldRows(db, table, waiting, keyOf);
  if (lastOld === 0) return;
  await db.runAsync(
    `DELETE FROM ${table} WHERE (${where}) AND +rowid <= ? AND ${keySql} NOT IN (SELECT value FROM json_each(?))`,
    [...params, lastOld, JSON.stringify([...rows.map(keyOf), ...unsent.ids, ...held])],
  );
}

async function storedKeys(
  db: LocalDb,
  table: string,
  keySql: string,
  keys: ReadonlySet<string>,
): Promise<ReadonlySet<string>> {
  if (keys.size === 0) return keys;
  const rows = await db.getAllAsync<{ key: string }>(
    `SELECT ${keySql} AS key FROM ${table} WHERE ${keySql} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...keys])],
  );
  return new Set(rows.map(({ key }) => key));
}
