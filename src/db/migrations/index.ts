import type { LocalDb } from '../driver/types';
import { LOCAL_DB_SCHEMA } from '../schema';
import {
  applyGeneratedMirroredEnsures,
  healMissingColumnsBeforeUse,
  recordMirroredEnsuresApplied,
} from './column-heals';
import { CRITICAL_COLUMN_REPAIRS, ONE_OFF_REPAIRS } from './repair-lists';
import { createRepairRunner, runColumnSpecs, runOneOffRepairs } from './repairs';
import { isLocalSchemaRevisionCurrent, stampLocalSchemaRevision } from './revision';
import { bumpLocalSchemaGeneration } from './runtime-schema';
import { LocalMigrationSchemaCache } from './schema-cache';
import { runLegacyTableRebuildIfNeeded } from './table-rebuild';

export * from './baseline';
export { MIRRORED_COLUMN_ENSURES, MIRRORED_ENSURES_SHAPE_VERSION } from './column-ensures';
export {
  applyGeneratedMirroredEnsures,
  ensureLocalSchemaGapColumns,
  healMissingColumnsBeforeUse,
  recordMirroredEnsuresApplied,
} from './column-heals';
export { applyInstitutionIdentityRenames, renameColumnOrCopy } from './renames';
export {
  computeLocalSchemaRevision,
  getStoredLocalSchemaVersion,
  isLocalSchemaRevisionCurrent,
  LOCAL_SCHEMA_VERSION,
  readSqliteSchemaVersion,
} from './revision';
export * from './runtime-schema';
export { LocalMigrationSchemaCache } from './schema-cache';

/**
 * Brings a file of any age to the current shape, or makes it from nothing, and stamps it. It all happens in one
 * transaction: a device that dies half-way starts again from the file it had, and creating all tables costs one write
 * to the disk instead of hundreds.
 */
export async function runLocalMigrations(db: LocalDb, options: { force?: boolean } = {}): Promise<void> {
  if (!options.force && (await isLocalSchemaRevisionCurrent(db))) return;
  await inSchemaTransaction(db, async () => {
    await upgradeExistingTables(db);
    // Only now: its indexes name columns that older tables have just been given.
    await db.execAsync(LOCAL_DB_SCHEMA);
    const cache = new LocalMigrationSchemaCache(db);
    await runOneOffRepairs(db, ONE_OFF_REPAIRS, createRepairRunner(db, cache), cache);
  });
  await stampLocalSchemaRevision(db);
}

async function upgradeExistingTables(db: LocalDb): Promise<void> {
  const cache = new LocalMigrationSchemaCache(db);
  try {
    await runLegacyTableRebuildIfNeeded(db, cache);
  } catch (error) {
    bumpLocalSchemaGeneration();
    throw error;
  }
  const repair = createRepairRunner(db, cache);
  // These fill what they add, so they come before the heals, which would add the bare column.
  let added = await runColumnSpecs(db, CRITICAL_COLUMN_REPAIRS, repair, cache);
  added += await healMissingColumnsBeforeUse(db, { cache, deferEnsureRecord: true, skipGeneratedEnsures: true });
  added += await applyGeneratedMirroredEnsures(db, repair, cache, true);
  await recordMirroredEnsuresApplied(db, added);
}

async function inSchemaTransaction(db: LocalDb, work: () => Promise<void>): Promise<void> {
  // With foreign keys on, dropping a rebuilt table would delete its rows' children in files that declare any.
  await db.execAsync('PRAGMA foreign_keys = OFF');
  try {
    await db.execAsync('BEGIN IMMEDIATE TRANSACTION');
    try {
      await work();
      await db.execAsync('COMMIT');
    } catch (error) {
      await db.execAsync('ROLLBACK').catch(() => {});
      throw error;
    }
  } finally {
    await db.execAsync('PRAGMA foreign_keys = ON');
  }
}
