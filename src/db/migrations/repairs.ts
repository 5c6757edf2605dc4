/*
 * Runs repairs and keeps their ids in applied_repairs. The runner wraps a single step, and both
 * list functions go through it but decide differently what to skip: column specs look at the
 * table's columns, one-off repairs at the recorded ids. All of them share one cache, which must
 * hear of each change that a later check depends on.
 */
import type { LocalDb } from '../driver/types';
import type { RepairRunner } from './column-heals';
import type { ColumnSpec, OneOffRepair } from './repair-lists';
import type { LocalMigrationSchemaCache } from './schema-cache';

export function createRepairRunner(db: LocalDb, cache: LocalMigrationSchemaCache): RepairRunner {
  return async (id, description, step) => {
    // Repairs of an old file run before the schema text, so the table that records them may not
    // exist yet.
    if (!(await cache.hasTable('applied_repairs'))) {
      await db.execAsync('CREATE TABLE IF NOT EXISTS applied_repairs (id TEXT PRIMARY KEY)');
      cache.onTableCreated('applied_repairs');
    }
    // Marking counts the whole set as loaded, so it must be loaded before.
    await cache.hasAppliedRepair(id);
    // A step that throws is neither recorded nor marked, so it stays due.
    await step();
    // The id may be there already, since a column that is missing again gets its repair again.
    await db.runAsync('INSERT OR IGNORE INTO applied_repairs (id) VALUES (?)', [id]);
    cache.markRepairApplied(id);
    console.info(`[LocalDbMigration] ${description}`);
  };
}

/** Whether the column is there decides, not whether the repair ever ran. Gives the number of columns added. */
export async function runColumnSpecs(
  db: LocalDb,
  specs: readonly ColumnSpec[],
  repair: RepairRunner,
  cache: LocalMigrationSchemaCache,
): Promise<number> {
  let added = 0;
  for (const spec of specs) {
    const { table, column, skipIfColumn } = spec;
    if (!(await cache.hasTable(table)) || (await cache.hasColumn(table, column))) continue;
    if (skipIfColumn && (await cache.hasColumn(table, skipIfColumn))) continue;
    const id = spec.id ?? `repair.${table}.${column}`;
    await repair(id, spec.description ?? `Added ${table}.${column}`, async () => {
      await db.execAsync(spec.sql);
      cache.onColumnAdded(table, column);
      for (const sql of spec.afterSql ?? []) {
        await db.execAsync(sql);
        noteIndexChange(cache, sql);
      }
    });
    added += 1;
  }
  return added;
}

export async function runOneOffRepairs(
  db: LocalDb,
  repairs: readonly OneOffRepair[],
  repair: RepairRunner,
  cache: LocalMigrationSchemaCache,
): Promise<void> {
  for (const { id, description, sql } of repairs) {
    if (await cache.hasAppliedRepair(id)) continue;
    await repair(id, description, () => db.execAsync(sql.join(';\n')));
  }
}

/**
 * Knows just these two spellings at the very start of a statement. An index made by CREATE UNIQUE
 * INDEX, for example, would go unnoticed by the cache.
 */
function noteIndexChange(cache: LocalMigrationSchemaCache, sql: string): void {
  const created = /^CREATE INDEX IF NOT EXISTS (\w+)/.exec(sql)?.[1];
  if (created) cache.onIndexCreated(created, sql);
  const dropped = /^DROP INDEX IF EXISTS (\w+)/.exec(sql)?.[1];
  if (dropped) cache.onIndexDropped(dropped);
}
