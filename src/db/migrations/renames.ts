/*
 * Moves tables and columns of an existing file to new names without losing their rows. Each step
 * asks the schema cache first and does nothing if the old name is gone or the new one is taken, so
 * a repeated run is harmless. After a change it tells the cache, which later steps of the same run
 * rely on.
 */
import type { LocalDb } from '../driver/types';
import { INSTITUTION_COLUMN_RENAMES, INSTITUTION_TABLE_RENAMES, type TableRename } from './repair-lists';
import { LocalMigrationSchemaCache } from './schema-cache';

export async function applyInstitutionIdentityRenames(
  db: LocalDb,
  cache = new LocalMigrationSchemaCache(db),
): Promise<void> {
  // Tables go first, so a column rename has to name its table by the new name.
  for (const rename of INSTITUTION_TABLE_RENAMES) await renameTable(db, rename, cache);
  for (const { table, from, to } of INSTITUTION_COLUMN_RENAMES) await renameColumnOrCopy(db, table, from, to, cache);
}

export async function renameTable(db: LocalDb, rename: TableRename, cache: LocalMigrationSchemaCache): Promise<void> {
  const { from, to } = rename;
  if (!(await cache.hasTable(from)) || (await cache.hasTable(to))) return;
  await db.execAsync(`ALTER TABLE ${from} RENAME TO ${to}`);
  cache.onTableRenamed(from, to);
  console.info(`[LocalDbMigration] Renamed ${from} → ${to}`);
}

/** Where SQLite refuses the rename (a view or trigger may stand in its way), the old column stays beside a filled new one. */
export async function renameColumnOrCopy(
  db: LocalDb,
  table: string,
  from: string,
  to: string,
  cache: LocalMigrationSchemaCache,
): Promise<void> {
  if (!(await cache.hasColumn(table, from)) || (await cache.hasColumn(table, to))) return;
  try {
    await db.execAsync(`ALTER TABLE ${table} RENAME COLUMN ${from} TO ${to}`);
    cache.onColumnRenamed(table, from, to);
    console.info(`[LocalDbMigration] Renamed ${table}.${from} → ${to}`);
  } catch (error) {
    // The new column is plain TEXT whatever the old one was: its type, default and constraints
    // aren't carried over. An error in the copy itself goes to the caller.
    await db.execAsync(`ALTER TABLE ${table} ADD COLUMN ${to} TEXT`);
    await db.execAsync(`UPDATE ${table} SET ${to} = ${from} WHERE ${to} IS NULL`);
    cache.onColumnAdded(table, to);
    console.warn(`[LocalDbMigration] Copied ${table}.${from} → ${to} after rename failed`, error);
  }
}
