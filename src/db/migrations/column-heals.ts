import { CREATE_APP_STATE_SQL, writeAppState } from '../app-state';
import type { LocalDb } from '../driver/types';
import { SCHEMA_LAST_HEAL_AT_KEY } from '../faults/schema-fault';
import {
  type ColumnEnsure,
  INSTITUTION_COLUMN_ENSURES,
  LOCAL_SCHEMA_GAP_COLUMN_ENSURES,
  MIRRORED_COLUMN_ENSURES,
  ORDER_COMMERCE_COLUMN_ENSURES,
} from './column-ensures';
import { LocalMigrationSchemaCache } from './schema-cache';

/** Runs one named step of a migration and records it in the file. */
export type RepairRunner = (id: string, description: string, step: () => Promise<void>) => Promise<void>;

export interface HealOptions {
  cache?: LocalMigrationSchemaCache;
  /** The caller records the heal itself. */
  deferEnsureRecord?: boolean;
  skipGeneratedEnsures?: boolean;
}

/** Adds the columns an older file lacks. Gives the number added. */
export async function healMissingColumnsBeforeUse(db: LocalDb, options: HealOptions = {}): Promise<number> {
  const cache = options.cache ?? new LocalMigrationSchemaCache(db);
  const logHeal = ({ table, column }: ColumnEnsure) =>
    console.info(`[LocalDbMigration] Healed ${table}.${column} before use`);

  let added = await ensureColumns(db, INSTITUTION_COLUMN_ENSURES, cache, logHeal);
  added += await ensureColumns(db, ORDER_COMMERCE_COLUMN_ENSURES, cache, logHeal);
  added += await ensureLocalSchemaGapColumns(db, cache);
  if (!options.deferEnsureRecord) await recordMirroredEnsuresApplied(db, added);
  if (!options.skipGeneratedEnsures) {
    added += await applyGeneratedMirroredEnsures(db, null, cache, options.deferEnsureRecord);
  }
  return added;
}

export function ensureLocalSchemaGapColumns(db: LocalDb, cache: LocalMigrationSchemaCache): Promise<number> {
  return ensureColumns(db, LOCAL_SCHEMA_GAP_COLUMN_ENSURES, cache, ({ table, column }) =>
    console.info(`[LocalDbMigration] Healed ${table}.${column} before use`),
  );
}

/** Adds the missing columns of the tables that mirror the server's, as named repairs when a runner is given. */
export async function applyGeneratedMirroredEnsures(
  db: LocalDb,
  repair: RepairRunner | null,
  cache: LocalMigrationSchemaCache,
  defer = false,
): Promise<number> {
  let added = 0;
  for (const ensure of MIRRORED_COLUMN_ENSURES) {
    const { id, table, column } = ensure;
    if (!(await isColumnMissing(cache, ensure))) continue;
    if (repair) {
      await repair(id, `Generated ensure ${table}.${column}`, () => addColumn(db, cache, ensure));
    } else {
      await addColumn(db, cache, ensure);
      console.info(`[LocalDbMigration] Healed ${table}.${column} (bundled ensure)`);
    }
    added += 1;
  }
  if (!defer) await recordMirroredEnsuresApplied(db, added);
  return added;
}

/** Outbox rows that failed for a missing column are tried again once this time lies after their failure. */
export async function recordMirroredEnsuresApplied(db: LocalDb, count: number): Promise<void> {
  if (count <= 0) return;
  try {
    await db.execAsync(CREATE_APP_STATE_SQL);
    await writeAppState(db, SCHEMA_LAST_HEAL_AT_KEY, new Date().toISOString());
  } catch {
    // Only a hint: without it the rows wait for the next heal.
  }
}

async function ensureColumns(
  db: LocalDb,
  ensures: readonly ColumnEnsure[],
  cache: LocalMigrationSchemaCache,
  log: (ensure: ColumnEnsure) => void,
): Promise<number> {
  let added = 0;
  for (const ensure of ensures) {
    if (!(await isColumnMissing(cache, ensure))) continue;
    await addColumn(db, cache, ensure);
    log(ensure);
    added += 1;
  }
  return added;
}

async function isColumnMissing(
  cache: LocalMigrationSchemaCache,
  { table, column, skipIf }: ColumnEnsure,
): Promise<boolean> {
  if (!(await cache.hasTable(table)) || (await cache.hasColumn(table, column))) return false;
  return !skipIf || !(await cache.hasColumn(table, skipIf));
}

async function addColumn(db: LocalDb, cache: LocalMigrationSchemaCache, ensure: ColumnEnsure): Promise<void> {
  await db.execAsync(ensure.sql);
  cache.onColumnAdded(ensure.table, ensure.column);
}
