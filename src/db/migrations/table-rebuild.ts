import type { LocalDb } from '../driver/types';
import { LOCAL_DB_SCHEMA } from '../schema';
import { SCHEMA_TABLES, type SchemaColumn, type SchemaTable } from '../schema/columns';
import type { LocalMigrationSchemaCache, TableColumn } from './schema-cache';

/**
 * ALTER TABLE can neither change a primary key, nor relax NOT NULL, nor drop a foreign key. A table that differs there
 * is written anew from the schema text and takes its rows along; its indexes come back with the schema text.
 */
export async function runLegacyTableRebuildIfNeeded(db: LocalDb, cache: LocalMigrationSchemaCache): Promise<void> {
  const referring = await readTablesWithForeignKeys(db);
  for (const table of SCHEMA_TABLES.values()) {
    const stored = await cache.getTableInfo(table.name);
    if (stored.length === 0 || !(referring.has(table.name) || needsRebuild(stored, table))) continue;
    await rebuild(db, stored, table);
    cache.onTableRebuilt(table.name);
    console.info(`[LocalDbMigration] Rebuilt ${table.name}`);
  }
}

/** With a foreign key, replacing a parent row from the server could delete children that are not sent yet. */
async function readTablesWithForeignKeys(db: LocalDb): Promise<Set<string>> {
  const tables = await db.getAllAsync<{ name: string }>(
    `SELECT DISTINCT master.name FROM sqlite_master master JOIN pragma_foreign_key_list(master.name)
     WHERE master.type = 'table'`,
  );
  return new Set(tables.map(({ name }) => name));
}

function needsRebuild(stored: readonly TableColumn[], table: SchemaTable): boolean {
  const key = stored.filter((column) => column.pk > 0).sort((a, b) => a.pk - b.pk);
  if (key.map((column) => column.name).join() !== table.primaryKey.join()) return true;
  // Today's writers give no value for such a column, so every insert would fail.
  const required = stored.filter((column) => column.notnull && column.dflt_value === null && column.pk === 0);
  return required.some((column) => !table.columns.find(({ name }) => name === column.name)?.notNull);
}

async function rebuild(db: LocalDb, stored: readonly TableColumn[], table: SchemaTable): Promise<void> {
  const { name } = table;
  const rebuilt = `rebuilt_${name}`;
  const createSql = new RegExp(`CREATE TABLE IF NOT EXISTS ${name} \\(\\n.*?\\n\\);`, 's').exec(LOCAL_DB_SCHEMA)?.[0];
  if (!createSql) throw new Error(`The schema has no table ${name}`);
  const kept = table.columns.filter((column) => stored.some((old) => old.name === column.name));
  const columns = kept.map((column) => column.name).join(', ');

  await db.execAsync(`DROP TABLE IF EXISTS ${rebuilt}`);
  await db.execAsync(createSql.replace(`EXISTS ${name} `, `EXISTS ${rebuilt} `));
  // Of rows that share the new key the last one written stays.
  await db.execAsync(
    `INSERT OR REPLACE INTO ${rebuilt} (${columns}) SELECT ${kept.map(copiedValue).join(', ')} FROM ${name}`,
  );
  await db.execAsync(`DROP TABLE ${name}`);
  await db.execAsync(`ALTER TABLE ${rebuilt} RENAME TO ${name}`);
}

/** An empty value where today's table wants one and has no default for it. */
function copiedValue({ name, type, notNull, defaultSql }: SchemaColumn): string {
  if (!notNull) return name;
  return `COALESCE(${name}, ${defaultSql ?? (type === 'TEXT' ? "''" : '0')})`;
}
