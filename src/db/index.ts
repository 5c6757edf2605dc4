import { reportFailure } from '@/lib/diagnostics/report-failure';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { keyValueStore } from '@/platform/storage/key-value';
import { sqliteDriver } from './driver/open-driver';
import type { LocalDb, ReadDb, SqliteDriver } from './driver/types';
import { acquireExclusiveWriter, waitForExclusiveWriterIdle } from './exclusive-writer';
import { cancelStartupIntegrityScan, scheduleStartupIntegrityScan } from './faults/startup-integrity';
import {
  canAutoHealBaselineBreach,
  evaluateLocalSchemaBaseline,
  resetLocalSchemaBaselineState,
} from './migrations/baseline';
import { isWriteInFlight, waitForWritesToEnd } from './turn-queue';
import { withTimeoutOr } from './with-timeout';

export type { LocalDb, ReadDb, SqlParams, SqlRow, SqlStatement, SqlValue } from './driver/types';
export {
  exclusiveHeldMs,
  forceEndExclusiveDbAccess,
  forceReleaseExclusiveWriter,
  isExclusiveDbAccessActive,
  waitForExclusiveWriterIdle,
} from './exclusive-writer';
export {
  cancelStartupIntegrityScan,
  STARTUP_INTEGRITY_DELAY_MS,
  scheduleStartupIntegrityScan,
  setStartupIntegrityPass,
} from './faults/startup-integrity';

const DB_FILE = 'qivo_pos.db';
const RECOVER_CLOSE_WAIT_MS = 2000;

/** One connection to the file. What everybody needs done with it once is shared by all who ask meanwhile. */
interface Connection {
  opening: Promise<LocalDb>;
  baseline: Promise<void> | null;
  initialization: Promise<void> | null;
}

let driver: SqliteDriver = sqliteDriver;
let connection: Connection | null = null;
let hasOpened = false;
/** Before this run opened any. */
let hadFiles: Promise<boolean> | null = null;
/** Nobody opens the file while it is being closed for good or deleted. */
let busyWithFile: Promise<void> = Promise.resolve();

/**
 * The one shared connection, opened and brought to the current schema on first use. It does not wait for an exclusive
 * writer: work that must not run during schema work or a recovery uses `withLocalDb`.
 */
export async function getLocalDb(): Promise<LocalDb> {
  await checkBaselineOnce(connect());
  // The check may have replaced the file.
  const current = connect();
  const db = await current.opening;
  await initializeOnce(current, db);
  hasOpened = true;
  return db;
}

/** True on a new device until its first database is made, which takes a slow phone seconds. Nothing is in it. */
export async function isFirstDatabaseUnderWay(): Promise<boolean> {
  hadFiles ??= driver.hasFiles?.().catch(() => true) ?? Promise.resolve(true);
  return !(await hadFiles) && !hasOpened;
}

/**
 * For reading. Waits while schema work, a restore or a recovery has the database to itself, or is about to. A write on
 * this handle could land in somebody else's transaction and vanish with its rollback, so its type has none.
 */
export async function withLocalDb<T>(work: (db: ReadDb) => Promise<T>): Promise<T> {
  // A write under way is let through to its end, and with it what it reads on the way.
  if (!isWriteInFlight()) await waitForExclusiveWriterIdle();
  return work(await getLocalDb());
}

/** Runs the work while nobody else gets at the database. It writes on the handle it is given, not through the queue. */
export async function withExclusiveDbAccess<T>(work: (db: LocalDb) => Promise<T>): Promise<T> {
  const release = await acquireExclusiveWriter();
  try {
    await waitForWritesToEnd();
    const db = await getLocalDb();
    await checkpoint(db, 'PASSIVE', '[DB] WAL checkpoint failed, continuing:');
    return await work(db);
  } finally {
    release();
  }
}

/** Closes the connection without deleting anything. The next access opens a new one, at once. */
export async function recoverWebSqliteConnection(): Promise<void> {
  console.warn('[DB] Recovering SQLite connection (no wipe)...');
  cancelStartupIntegrityScan();
  const old = connection;
  connection = null;
  // What hangs in there must not keep the new connection waiting.
  busyWithFile = Promise.resolve();
  if (!old) return;
  const closing = rollBackAndClose(old).catch((error) =>
    console.warn('[DB] Error closing database during recover', error),
  );
  await withTimeoutOr(closing, RECOVER_CLOSE_WAIT_MS, undefined);
}

async function rollBackAndClose({ opening }: Connection): Promise<void> {
  const db = await opening;
  await db.execAsync('ROLLBACK').catch(() => {});
  await db.closeAsync();
}

export async function resetDatabaseConnection(): Promise<void> {
  console.info('[DB] Resetting database connection...');
  cancelStartupIntegrityScan();
  await detachFile(async (old) => {
    try {
      const db = await old?.opening;
      if (!db) return;
      await db.execAsync('ROLLBACK').catch(() => {});
      await checkpoint(db, 'TRUNCATE', '[DB] WAL checkpoint during reset failed:');
      await db.closeAsync();
    } catch (error) {
      console.warn('[DB] Error closing database during reset:', error);
    }
  });
  await getLocalDb();
  console.info('[DB] Database connection reset complete');
}

/** Deletes the file and what the sync engine keeps beside it. Whoever goes on calls `reinitializeLocalDbAfterWipe`. */
export async function clearLocalDatabaseStorage(): Promise<void> {
  console.info('[DB] Clearing local database storage…', getRuntimeTarget());
  cancelStartupIntegrityScan();
  resetLocalSchemaBaselineState();
  await detachFile(async (old) => {
    await closeQuietly(old);
    try {
      await driver.deleteFile(DB_FILE);
      console.info(`[DB] Deleted ${DB_FILE}`);
    } catch (error) {
      console.warn(`[DB] Could not delete ${DB_FILE}`, error);
    }
  });
  await removeSyncKeys();
  console.info('[DB] Local database storage cleared');
}

/** Takes the connection away from everybody. Who asks for one meanwhile gets a new one when the work is done. */
async function detachFile(work: (old: Connection | null) => Promise<void>): Promise<void> {
  const old = connection;
  connection = null;
  const done = busyWithFile.then(() => work(old));
  busyWithFile = done;
  await done;
}

async function closeQuietly(old: Connection | null): Promise<void> {
  await old?.opening.then((db) => db.closeAsync()).catch(() => {});
}

export const clearWebDatabaseStorage = clearLocalDatabaseStorage;

/**
 * No download brings these back: the printers with the receipts that wait for them, and each person's rights, without
 * which a till that starts offline would go by what their job usually may do.
 */
const OUTLIVES_WIPE = /^pos:(?:print|default-printer|effective_permissions:)/;

async function removeSyncKeys(): Promise<void> {
  const goesWithTheData = (key: string) =>
    (/^(?:sync:|pos:|pos-cart-storage)/.test(key) || key.includes('cursor')) && !OUTLIVES_WIPE.test(key);
  try {
    const keys = await keyValueStore.getAllKeys();
    await keyValueStore.multiRemove(keys.filter(goesWithTheData));
  } catch (error) {
    console.warn('[DB] Could not remove sync keys from device storage', error);
  }
}

export async function reinitializeLocalDbAfterWipe(): Promise<void> {
  cancelStartupIntegrityScan();
  resetLocalSchemaBaselineState();
  await detachFile(closeQuietly);
  await getLocalDb();
}

/** Tests bring their own engine. Ends the connection to the one before. */
export async function setSqliteDriverForTests(next: SqliteDriver): Promise<void> {
  cancelStartupIntegrityScan();
  resetLocalSchemaBaselineState();
  await detachFile(async (old) => {
    await closeQuietly(old);
    driver = next;
  });
}

function connect(): Connection {
  if (connection) return connection;
  const opened: Connection = {
    opening: busyWithFile.then(() => driver.open(DB_FILE, () => forget(opened))),
    baseline: null,
    initialization: null,
  };
  connection = opened;
  opened.opening.catch((error) => {
    forget(opened);
    reportFailure(error, 'Database');
  });
  return opened;
}

/** The next access opens the file anew, unless somebody has done so already. */
function forget(old: Connection): void {
  if (connection === old) connection = null;
}

function checkBaselineOnce(current: Connection): Promise<void> {
  current.baseline ??= current.opening.then(checkBaseline);
  return current.baseline;
}

async function checkBaseline(db: LocalDb): Promise<void> {
  try {
    const evaluation = await evaluateLocalSchemaBaseline(db);
    if (!evaluation.breach) return;
    const healable = canAutoHealBaselineBreach(evaluation);
    console.warn('[DB] Local schema baseline breach', { ...evaluation, healable });
    if (!healable) return;
    await clearLocalDatabaseStorage();
    connect().baseline = Promise.resolve();
  } catch (error) {
    console.warn('[DB] Baseline check failed; continuing normal init', error);
  }
}

function initializeOnce(current: Connection, db: LocalDb): Promise<void> {
  current.initialization ??= initialize(db).catch((error) => {
    current.initialization = null;
    console.error('[DB] Initialization failed; local schema upgrade will retry on next access', error);
    reportFailure(error, 'Database');
    throw error;
  });
  return current.initialization;
}

async function initialize(db: LocalDb): Promise<void> {
  await db.execAsync('PRAGMA journal_mode = WAL');
  await db.execAsync('PRAGMA synchronous = FULL');
  await db.execAsync('PRAGMA busy_timeout = 10000');
  await tryPragma(db, 'temp_store', 'MEMORY');
  await tryPragma(db, 'cache_size', '-16000');
  await db.execAsync('PRAGMA foreign_keys = ON');

  // On demand: the whole schema as text is much for a first screen to wait for.
  const migrations = await import('./migrations');
  const isCurrent = await migrations.isLocalSchemaRevisionCurrent(db);
  if (!isCurrent) {
    await migrations.applyInstitutionIdentityRenames(db);
    await migrations.runLocalMigrations(db, { force: true });
  }
  scheduleStartupIntegrityScan();
  if (!isCurrent) await checkpoint(db, 'PASSIVE', '[DB] Startup WAL checkpoint failed (non-fatal)');
}

async function tryPragma(db: LocalDb, name: string, value: string): Promise<void> {
  try {
    await db.execAsync(`PRAGMA ${name} = ${value}`);
  } catch (error) {
    console.warn(`[DB] PRAGMA ${name} failed (non-fatal)`, error);
  }
}

async function checkpoint(db: LocalDb, mode: 'PASSIVE' | 'TRUNCATE', failureText: string): Promise<void> {
  try {
    await db.execAsync(`PRAGMA wal_checkpoint(${mode})`);
  } catch (error) {
    console.warn(failureText, error);
  }
}
