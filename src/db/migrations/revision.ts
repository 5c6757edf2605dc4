import { bytesToHex } from '@noble/hashes/utils.js';
import { sha256 } from '@/platform/digest';
import { readAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';
import { LOCAL_DB_SCHEMA } from '../schema';
import { type ColumnEnsure, MIRRORED_COLUMN_ENSURES, MIRRORED_ENSURES_SHAPE_VERSION } from './column-ensures';
import { REPAIR_LISTS } from './repair-lists';

/** Raise it with the schema. Compared as text, so it begins with the date. */
export const LOCAL_SCHEMA_VERSION = '2027-01-02.1';
/** Raise it when the migration code itself must run once more on files that are otherwise current. */
const MIGRATION_LOGIC_VERSION = '1';

const VERSION_KEY = 'schema:version';
const REVISION_KEY = 'schema:revision';
const SQLITE_VERSION_KEY = 'schema:sqlite_version';

export interface RevisionInputs {
  mirroredShapeVersion?: string;
  localSchemaSql?: string;
  mirroredEnsures?: readonly ColumnEnsure[];
  extraRepairs?: unknown;
}

/** One hash over everything that decides the shape of a migrated file: if it is unchanged, nothing needs to run. */
export async function computeLocalSchemaRevision(overrides: RevisionInputs = {}): Promise<string> {
  const definition = JSON.stringify({
    logicVersion: MIGRATION_LOGIC_VERSION,
    localSchemaVersion: LOCAL_SCHEMA_VERSION,
    mirroredShapeVersion: overrides.mirroredShapeVersion ?? MIRRORED_ENSURES_SHAPE_VERSION,
    localSchemaSql: overrides.localSchemaSql ?? LOCAL_DB_SCHEMA,
    mirroredEnsures: overrides.mirroredEnsures ?? MIRRORED_COLUMN_ENSURES,
    repairs: REPAIR_LISTS,
    extraRepairs: overrides.extraRepairs ?? null,
  });
  return `sha256:${bytesToHex(await sha256(new TextEncoder().encode(definition)))}`;
}

let builtInRevision: Promise<string> | null = null;

function currentRevision(): Promise<string> {
  builtInRevision ??= computeLocalSchemaRevision();
  return builtInRevision;
}

/**
 * True when this release, or one that defines the same shape, migrated the file and nothing changed its schema since.
 * Any doubt answers false: the migrations are safe to repeat.
 */
export async function isLocalSchemaRevisionCurrent(db: LocalDb): Promise<boolean> {
  try {
    const rows = await db.getAllAsync<{ key: string; value: string | null }>(
      'SELECT key, value FROM app_state WHERE key IN (?, ?, ?)',
      [VERSION_KEY, REVISION_KEY, SQLITE_VERSION_KEY],
    );
    const marks = new Map(rows.map((row) => [row.key, row.value]));
    if (marks.get(VERSION_KEY) !== LOCAL_SCHEMA_VERSION) return false;
    if (marks.get(REVISION_KEY) !== (await currentRevision())) return false;
    const sqliteVersion = await readSqliteSchemaVersion(db);
    return sqliteVersion !== null && marks.get(SQLITE_VERSION_KEY) === String(sqliteVersion);
  } catch {
    return false;
  }
}

/** Call it after the last change of the schema is committed. */
export async function stampLocalSchemaRevision(db: LocalDb): Promise<void> {
  const revision = await currentRevision();
  const sqliteVersion = await readSqliteSchemaVersion(db);
  await db.runRowsAsync('INSERT OR REPLACE INTO app_state (key, value) VALUES (?, ?)', [
    [VERSION_KEY, LOCAL_SCHEMA_VERSION],
    [REVISION_KEY, revision],
    [SQLITE_VERSION_KEY, sqliteVersion === null ? null : String(sqliteVersion)],
  ]);
}

export type StoredSchemaVersion = { ok: true; version: string | null } | { ok: false; status: 'unknown' };

export async function getStoredLocalSchemaVersion(db: ReadDb): Promise<StoredSchemaVersion> {
  try {
    return { ok: true, version: await readAppState(db, VERSION_KEY).catch(() => readAppState(db, VERSION_KEY)) };
  } catch (error) {
    console.warn('[LocalDb] Could not read local schema version', error);
    return { ok: false, status: 'unknown' };
  }
}

/** SQLite's own counter of schema changes; null when it can't be read. */
export async function readSqliteSchemaVersion(db: ReadDb): Promise<number | null> {
  try {
    const row = await db.getFirstAsync<{ schema_version: number }>('PRAGMA schema_version');
    return Number.isFinite(row?.schema_version) ? (row?.schema_version ?? null) : null;
  } catch {
    return null;
  }
}
