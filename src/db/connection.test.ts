/*
 * Checks how the shared database connection is opened, initialised, given up and wiped, and how
 * the start-up integrity pass is scheduled. The connection code runs over a test driver wrapped by
 * `interfere`, which looks up the hooks in `engine` at the time of the call, so a test can change
 * how an already open handle behaves. Both are set up anew before each test; to meet the same file
 * again, a test wraps the same `memory` a second time.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { STORAGE_KEYS } from '@/constants/printing';
import { keyValueStore } from '@/platform/storage/key-value';
import { createPhoneDriver } from '../../test/phone/driver';
import type { MemoryDriver } from './driver/node';
import type { LocalDb, SqliteDriver } from './driver/types';
import {
  cancelStartupIntegrityScan,
  clearLocalDatabaseStorage,
  getLocalDb,
  recoverWebSqliteConnection,
  reinitializeLocalDbAfterWipe,
  resetDatabaseConnection,
  scheduleStartupIntegrityScan,
  setSqliteDriverForTests,
  setStartupIntegrityPass,
} from './index';
import { LOCAL_SCHEMA_VERSION } from './migrations/revision';

/** Changes what the engine does, one call at a time. */
interface Interference {
  opened: number;
  /**
   * The callback that the connection code handed to `open`. A test calls it to play the other tab;
   * the wrapped driver doesn't get it.
   */
  onReplaced: (() => void) | null;
  /**
   * Runs before the real call, so throwing here keeps the SQL from the driver. Only `execAsync`
   * passes through it; `runAsync` and the reads are untouched.
   */
  exec: ((sql: string) => void) | null;
  close: (() => Promise<void>) | null;
}

let memory: MemoryDriver;
let engine: Interference;

beforeEach(async () => {
  memory = createPhoneDriver();
  engine = { opened: 0, onReplaced: null, exec: null, close: null };
  await setSqliteDriverForTests(interfere(memory));
});

afterEach(async () => {
  // Real timers come back first, so that nothing awaited below can hang on a clock that stands
  // still.
  vi.useRealTimers();
  setStartupIntegrityPass(null);
  await setSqliteDriverForTests(createPhoneDriver());
});

function interfere(driver: SqliteDriver): SqliteDriver {
  return {
    async open(fileName, onReplaced) {
      engine.opened += 1;
      engine.onReplaced = onReplaced ?? null;
      const db = await driver.open(fileName);
      return {
        ...db,
        async execAsync(sql) {
          engine.exec?.(sql);
          await db.execAsync(sql);
        },
        closeAsync: () => (engine.close ?? db.closeAsync)(),
      };
    },
    deleteFile: (fileName) => driver.deleteFile(fileName),
  };
}

const setMark = (db: LocalDb, key: string, value: string) =>
  db.runAsync('INSERT OR REPLACE INTO app_state (key, value) VALUES (?, ?)', [key, value]);

async function mark(key: string): Promise<string | null> {
  const db = await getLocalDb();
  const row = await db.getFirstAsync<{ value: string }>('SELECT value FROM app_state WHERE key = ?', [key]);
  return row?.value ?? null;
}

describe('getLocalDb', () => {
  it('opens and initialises the file once for all who ask', async () => {
    const handles = await Promise.all([getLocalDb(), getLocalDb(), getLocalDb()]);
    expect(new Set(handles).size).toBe(1);
    expect(engine.opened).toBe(1);
    const settings = ['journal_mode', 'synchronous', 'busy_timeout', 'foreign_keys', 'temp_store', 'cache_size'];
    // The values are taken without their column names, because SQLite names the column of
    // `busy_timeout` differently. Synchronous 2 is FULL, temp_store 2 is MEMORY, and a negative
    // cache_size counts KiB.
    const values: unknown[] = [];
    for (const name of settings)
      values.push(...Object.values((await handles[0].getFirstAsync(`PRAGMA ${name}`)) ?? {}));
    expect(values).toEqual(['wal', 2, 10000, 1, 2, -16000]);
  });

  it('tries again on the same handle after a failed initialisation', async () => {
    // Opening succeeds and only the creation of tables fails. The count of 1 at the end shows that
    // the second try didn't open the file again.
    engine.exec = (sql) => {
      if (sql.includes('CREATE TABLE')) throw new Error('disk I/O error');
    };
    await expect(getLocalDb()).rejects.toThrow('disk I/O error');
    engine.exec = null;
    const db = await getLocalDb();
    expect(await db.getAllAsync('SELECT * FROM sync_queue')).toEqual([]);
    expect(engine.opened).toBe(1);
  });

  it('opens the file anew after another tab replaced it', async () => {
    await getLocalDb();
    engine.onReplaced?.();
    await getLocalDb();
    expect(engine.opened).toBe(2);
  });

  // The old data goes only in the first case, where the stored version is the older one and the
  // outbox holds nothing unsynced. A failed change, the later version or a missing version keeps
  // it.
  it.each([
    { stored: '2026-07-12', outbox: 'synced', kept: false },
    { stored: '2026-07-12', outbox: 'failed', kept: true },
    { stored: '2026-07-13', outbox: 'synced', kept: true },
    { stored: null, outbox: 'synced', kept: true },
  ])('meets a file of version $stored with a $outbox change: kept $kept', async ({ stored, outbox, kept }) => {
    const old = await getLocalDb();
    await setMark(old, 'mine', 'yes');
    if (stored) await setMark(old, 'schema:version', stored);
    else await old.runAsync("DELETE FROM app_state WHERE key = 'schema:version'");
    await old.runAsync(
      "INSERT INTO sync_queue (id, entity_type, entity_id, operation, sync_status) VALUES ('q', 'sales', 's', 'create', ?)",
      [outbox],
    );
    // A new driver over the same `memory` makes the next `getLocalDb` meet the file as it was left
    // above.
    await setSqliteDriverForTests(interfere(memory));

    expect(await mark('mine')).toBe(kept ? 'yes' : null);
    expect(await mark('schema:version')).toBe(LOCAL_SCHEMA_VERSION);
  });
});

describe('a connection that is given up', () => {
  it('keeps the data through a reset', async () => {
    const old = await getLocalDb();
    await setMark(old, 'mine', 'yes');
    // `mine` was committed by itself before this BEGIN, so the reset loses just `half`, which is
    // still uncommitted.
    await old.execAsync('BEGIN');
    await setMark(old, 'half', 'yes');
    await resetDatabaseConnection();
    expect(await mark('mine')).toBe('yes');
    expect(await mark('half')).toBeNull();
    await expect(old.getAllAsync('SELECT 1')).rejects.toThrow('closed');
  });

  it('is replaced even if it never closes', async () => {
    const old = await getLocalDb();
    // Just these two functions are faked, so other asynchronous work goes on while the 2000 ms
    // pass at once.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    engine.close = () => new Promise(() => {});
    const recovery = recoverWebSqliteConnection();
    // Asked before the recovery is awaited: a new handle must not depend on the old one having
    // closed.
    expect(await getLocalDb()).not.toBe(old);
    await vi.advanceTimersByTimeAsync(2000);
    await recovery;
    engine.close = null;
  });
});

describe('a wipe', () => {
  it('takes the data and the sync state beside it, and nothing else', async () => {
    const gone = ['sync:health_state', 'pos:last', 'oplog-cursor-s1', 'pos-cart-storage'];
    const printing = Object.values(STORAGE_KEYS);
    const kept = ['app-settings-storage', 'pos-parked-tills-v1', 'pos:effective_permissions:s1:u1', ...printing];
    for (const key of [...gone, ...kept]) await keyValueStore.setItem(key, '1');
    await setMark(await getLocalDb(), 'mine', 'yes');

    const wipe = clearLocalDatabaseStorage();
    // Somebody who asks for the database meanwhile must not keep the old file alive.
    const during = mark('mine');
    await wipe;
    expect(await during).toBeNull();
    await reinitializeLocalDbAfterWipe();
    expect(await mark('mine')).toBeNull();
    const keys = await keyValueStore.getAllKeys();
    // Keys of the log file are left out of the comparison, and both lists are sorted because the
    // order of keys doesn't matter.
    expect(keys.filter((key) => !key.endsWith('app_logs.txt')).sort()).toEqual(kept.sort());
  });
});

describe('the start-up integrity pass', () => {
  beforeEach(async () => {
    // The database opens on the real clock; from then on the tests move time themselves.
    await getLocalDb();
    vi.useFakeTimers();
  });

  it('runs once, however often it was scheduled', async () => {
    const pass = vi.fn();
    setStartupIntegrityPass(async () => pass);
    const cancelFirst = scheduleStartupIntegrityScan();
    scheduleStartupIntegrityScan(1000);
    // Cancelling the first schedule after the second was made must not take the second down with
    // it.
    cancelFirst();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(pass).toHaveBeenCalledTimes(1);
  });

  it('does not run when it is cancelled while its code loads', async () => {
    const pass = vi.fn();
    setStartupIntegrityPass(async () => {
      // The cancel comes after the timer has fired but before the pass is handed over, so clearing
      // the timer alone would not stop it.
      cancelStartupIntegrityScan();
      return pass;
    });
    scheduleStartupIntegrityScan(0);
    await vi.advanceTimersByTimeAsync(1);
    expect(pass).not.toHaveBeenCalled();
  });
});
