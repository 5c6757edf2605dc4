/*
 * Writes server rows of institutions and departments to their local tables, each through a mapping
 * built once at load. Both leave created_at out of updates, so a row already stored keeps its
 * first value.
 */
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';

const INSTITUTIONS = mapRows('institutions', { skipOnUpdate: ['created_at'] });

export async function upsertInstitutions(db: LocalDb, rows: readonly ServerRow[]): Promise<void> {
  await applyMappedRows(db, INSTITUTIONS, rows, nowIso());
}

const DEPARTMENTS = mapRows('departments', {
  defaults: { created_at: () => null, updated_at: () => null, version: 1 },
  skipOnUpdate: ['created_at'],
});

export async function upsertDepartments(db: LocalDb, rows: readonly ServerRow[]): Promise<void> {
  // Anything but an array, such as null or JSON text, becomes an empty list.
  const withDates = rows.map((row) => ({
    ...row,
    assigned_dates: Array.isArray(row.assigned_dates) ? row.assigned_dates : [],
  }));
  await applyMappedRows(db, DEPARTMENTS, withDates, nowIso());
}
