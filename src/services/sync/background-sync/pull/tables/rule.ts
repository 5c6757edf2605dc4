import type { LocalDb } from '@/db';
import { applyMappedRows, getRowMappingTable, type MappingOptions, mapRows, type RowMapping } from '@/db/mapped-row';
import { writeRows } from '@/db/write-rows';
import type { ServerRow } from '@/lib/values/server-row';
import type { RowChange, Run, TableRule } from '../row-change';

// Most tables are stored as the server sends them. What differs from that is said where the table is listed.

/** Unless told otherwise, rows keep when they were first written. */
export function storedAsSent(table: string, options: MappingOptions = {}): TableRule {
  const mapping = mapRows(table, { skipOnUpdate: ['created_at'], ...options });
  return {
    write: (run, changes) => writeMapped(run, mapping, changes),
    remove: removeRows(table),
    isHeld: isUnsent,
  };
}

type RowWriter = (db: LocalDb, rows: readonly ServerRow[], options: { now: string }) => Promise<unknown>;

/** For a table whose writer is shared with the outlet's download. */
export function writtenBy(table: string, write: RowWriter): TableRule {
  return {
    async write({ db, now }, changes) {
      await write(db, changes.map(rowWithTimes), { now });
    },
    remove: removeRows(table),
    isHeld: isUnsent,
  };
}

/** A row changed here and not sent yet stays as it is until the server has the change. */
export const isUnsent: TableRule['isHeld'] = ({ unsent }, change) => unsent.has(change, change.table);
export const neverHeld: TableRule['isHeld'] = () => false;

export function writeMapped(run: Run, mapping: RowMapping, changes: readonly RowChange[]): Promise<void> {
  return applyMappedRows(run.db, mapping, changes, run.now, rowWithTimes);
}

/** A row that doesn't say when it was written gets the time of its change. */
export function rowWithTimes({ row, serverTime }: RowChange): ServerRow {
  if ((row.created_at && row.updated_at) || !serverTime) return row;
  return {
    ...row,
    created_at: row.created_at ?? serverTime,
    updated_at: row.updated_at ?? row.created_at ?? serverTime,
  };
}

export const deleteTime = ({ row, serverTime }: RowChange, now: string): string =>
  typeof row.deleted_at === 'string' && row.deleted_at ? row.deleted_at : (serverTime ?? now);

/**
 * Marks rows as deleted where the table can, and deletes them where it can't. They are switched off as well: whoever asks
 * only for active ones must not find somebody who has lost a right.
 */
function removeRows(table: string): TableRule['remove'] {
  const columns = getRowMappingTable(table).columns.map(({ name }) => name);
  const marks = [columns.includes('deleted_at') && 'deleted_at = ?1', columns.includes('is_active') && 'is_active = 0'];
  const set = marks.filter(Boolean);
  return set.length > 0 ? markRows(table, [...set, 'updated_at = ?1'].join(', ')) : deleteRows(table);
}

export function deleteRows(table: string): TableRule['remove'] {
  const sql = `DELETE FROM ${table} WHERE ${keySql(table)} = ?`;
  return ({ db }, changes) => writeRows(db, sql, changes, ({ id }) => [id]);
}

/** Sets columns of deleted rows; `?1` in the text is when they were deleted. */
export function markRows(table: string, columns: string): TableRule['remove'] {
  const sql = `UPDATE ${table} SET ${columns} WHERE ${keySql(table)} = ?2`;
  return ({ db, now }, changes) => writeRows(db, sql, changes, (change) => [deleteTime(change, now), change.id]);
}

const keySql = (table: string): string => getRowMappingTable(table).primaryKey.join(" || ':' || ");
