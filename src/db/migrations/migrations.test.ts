/*
 * Runs the migrations and their helpers on database files opened through the phone test driver and
 * checks what the files hold afterwards. A hook opens the shared handle before each test, and the
 * tests put an older shape in place with plain SQL. Whole runs are tried on a new file, on an old
 * one with rows, and on one whose rebuild fails. The rest take smaller parts by themselves: the
 * revision hash, the renames, the record of one-off repairs and the memory of schema probes. Where
 * a test makes a new schema cache, it plays a later start, which knows only what the file says.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createPhoneDriver } from '../../../test/phone/driver';
import { readAppState } from '../app-state';
import type { LocalDb } from '../driver/types';
import { SCHEMA_LAST_HEAL_AT_KEY } from '../faults/schema-fault';
import { SCHEMA_TABLES } from '../schema/columns';
import {
  computeLocalSchemaRevision,
  isLocalSchemaRevisionCurrent,
  LocalMigrationSchemaCache,
  MIRRORED_COLUMN_ENSURES,
  memoSchemaProbe,
  readLocalSchemaGeneration,
  renameColumnOrCopy,
  runLocalMigrations,
} from './index';
import { renameTable } from './renames';
import { createRepairRunner, runOneOffRepairs } from './repairs';

let db: LocalDb;

beforeEach(async () => {
  db = await createPhoneDriver().open('old.db');
});

/** What the release of some months ago left on a device, with a sale that never reached the server. */
const OLD_FILE = `
  CREATE TABLE app_state (key TEXT PRIMARY KEY, value TEXT);
  CREATE TABLE sync_queue (id TEXT PRIMARY KEY, entity_type TEXT, entity_id TEXT, operation TEXT NOT NULL,
    payload TEXT, legacy_channel TEXT NOT NULL, sync_status TEXT);
  INSERT INTO sync_queue VALUES ('q1', 'sales', 's1', 'create', '{"total":5}', 'pos', 'pending');
  CREATE TABLE inventory (id INTEGER PRIMARY KEY AUTOINCREMENT, product_id TEXT, store_id TEXT, quantity REAL);
  CREATE TABLE counts (product TEXT REFERENCES inventory(id) ON DELETE CASCADE);
  INSERT INTO inventory (product_id, store_id, quantity) VALUES ('p1', 'st', 4), ('p2', 'st', 7), ('p1', 'st', 5);
  INSERT INTO counts VALUES ('1');
  CREATE TABLE global_units (id TEXT PRIMARY KEY, name TEXT, created_at TEXT);
  INSERT INTO global_units VALUES ('u1', 'Box', '2026-01-02T03:04:05Z');
  CREATE TABLE products (id TEXT PRIMARY KEY, store_id TEXT, name TEXT);
  INSERT INTO products VALUES ('p1', 'st', 'Tea');
`;

async function columnsOf(table: string): Promise<string[]> {
  const info = await db.getAllAsync<{ name: string }>(`PRAGMA table_info(${table})`);
  return info.map((column) => column.name);
}

describe('runLocalMigrations', () => {
  it('makes a new file once; the next start finds it current', async () => {
    await runLocalMigrations(db);
    expect(await isLocalSchemaRevisionCurrent(db)).toBe(true);
    // In an empty file the heals find no table to add columns to. The count stays 0 and no heal
    // time is written, although the schema text then creates every table.
    expect(await readAppState(db, SCHEMA_LAST_HEAL_AT_KEY)).toBeNull();

    // A table made outside the migrations raises SQLite's schema_version. The number stamped by
    // the first run no longer matches, which is enough to make the file count as out of date.
    await db.execAsync('CREATE TABLE made_by_a_feature (id TEXT)');
    expect(await isLocalSchemaRevisionCurrent(db)).toBe(false);
    await runLocalMigrations(db);
    expect(await isLocalSchemaRevisionCurrent(db)).toBe(true);
  });

  it('brings an old file to the current shape and keeps its rows', async () => {
    await db.execAsync(OLD_FILE);
    // Puts the cascade from inventory to counts in force. The run has to switch it off itself
    // before it replaces inventory, or the row in counts would go with the dropped table.
    await db.execAsync('PRAGMA foreign_keys = ON');
    await runLocalMigrations(db);

    for (const table of SCHEMA_TABLES.values()) {
      const columns = await columnsOf(table.name);
      // The schema's columns must all be there, but further ones may be too: arrayContaining
      // ignores extras and order.
      expect(columns, table.name).toEqual(expect.arrayContaining(table.columns.map((column) => column.name)));
    }
    expect(await db.getFirstAsync('SELECT payload, sync_status, push_attempts FROM sync_queue')).toEqual({
      payload: '{"total":5}',
      sync_status: 'pending',
      push_attempts: 0,
    });
    // Its key is another one now: of two rows for one product the later stands.
    expect(await db.getAllAsync('SELECT product_id, quantity FROM inventory ORDER BY product_id')).toEqual([
      { product_id: 'p1', quantity: 5 },
      { product_id: 'p2', quantity: 7 },
    ]);
    expect(await db.getAllAsync('SELECT * FROM counts')).toHaveLength(1);
    // The old row had no updated_at. The column's repair fills it with COALESCE(updated_at,
    // created_at, CURRENT_TIMESTAMP), so the row's own creation time wins over the time of the
    // migration.
    expect(await db.getFirstAsync('SELECT updated_at FROM global_units')).toEqual({
      updated_at: '2026-01-02T03:04:05Z',
    });
    // Unlike the new file, this one was given columns, so the count was above 0 and the time of
    // the heal was written.
    expect(await readAppState(db, SCHEMA_LAST_HEAL_AT_KEY)).not.toBeNull();
    expect(await isLocalSchemaRevisionCurrent(db)).toBe(true);
  });

  it('leaves a file that it could not bring up as it was', async () => {
    await db.execAsync(OLD_FILE);
    // A view on a column that the rebuild drops stands in the way of the table's new name.
    await db.execAsync('CREATE VIEW channels AS SELECT legacy_channel FROM sync_queue');
    // The counter belongs to the module and not to the file, so other tests may have raised it.
    // Only the difference means something.
    const generation = readLocalSchemaGeneration();
    await expect(runLocalMigrations(db)).rejects.toThrow('channels');
    // The failed rebuild raises the counter once before the error travels on to the rollback.
    expect(readLocalSchemaGeneration()).toBe(generation + 1);
    expect(await columnsOf('products')).toEqual(['id', 'store_id', 'name']);
    expect(await db.getFirstAsync('SELECT id, legacy_channel FROM sync_queue')).toEqual({
      id: 'q1',
      legacy_channel: 'pos',
    });
    // An open transaction here would mean that the error had skipped the ROLLBACK, and the next
    // BEGIN on this connection would fail.
    expect(await db.isInTransactionAsync()).toBe(false);
  });
});

describe('the schema revision', () => {
  it('changes with everything that defines the shape', async () => {
    // One ensure is set apart so that the list can be hashed once without it and once with a
    // single space added to its SQL.
    const [first, ...others] = MIRRORED_COLUMN_ENSURES;
    const revisions = await Promise.all(
      [
        {},
        { mirroredShapeVersion: 'next' },
        { localSchemaSql: 'CREATE TABLE t (id TEXT);' },
        { mirroredEnsures: others },
        { mirroredEnsures: first ? [{ ...first, sql: `${first.sql} ` }, ...others] : [] },
        { extraRepairs: ['once'] },
      ].map(computeLocalSchemaRevision),
    );
    // A Set drops equal hashes, so its size matches the list only if no two of the inputs share a
    // revision.
    expect(new Set(revisions).size).toBe(revisions.length);
    expect(revisions[0]).toMatch(/^sha256:[0-9a-f]{64}$/);
    // The same inputs must give the same hash again, or no stamped file would ever be found
    // current.
    expect(await computeLocalSchemaRevision()).toBe(revisions[0]);
  });
});

describe('renames', () => {
  // Runs after the outer hook, so the handle is already open.
  beforeEach(() =>
    db.execAsync("CREATE TABLE businesses (id TEXT, title TEXT); INSERT INTO businesses VALUES ('b', 'Shop')"),
  );

  it('take a table over unless its new name exists', async () => {
    const cache = new LocalMigrationSchemaCache(db);
    await renameTable(db, { from: 'businesses', to: 'merchants' }, cache);
    expect(await cache.hasColumn('merchants', 'title')).toBe(true);
    // Now both names exist, and the rename must leave both tables alone. A new cache is needed:
    // the first one read the tables before this one was made, and would stop the rename because it
    // knows of no businesses table.
    await db.execAsync('CREATE TABLE businesses (id TEXT)');
    await renameTable(db, { from: 'businesses', to: 'merchants' }, new LocalMigrationSchemaCache(db));
    expect(await db.getAllAsync('SELECT * FROM merchants')).toHaveLength(1);
  });

  it.each([
    { refused: false, columns: ['id', 'name'] },
    { refused: true, columns: ['id', 'title', 'name'] },
  ])('give a column its new name, or a copy when SQLite refuses: $refused', async ({ refused, columns }) => {
    // SQLite goes through the views again when a column is renamed and refuses because this one
    // can't be resolved. Adding a column still works, so the copy gets its chance.
    if (refused) await db.execAsync('CREATE VIEW broken AS SELECT no_such_column FROM businesses');
    const cache = new LocalMigrationSchemaCache(db);
    await renameColumnOrCopy(db, 'businesses', 'title', 'name', cache);
    // The order tells the two ways apart: a rename keeps the column's place, while a copy leaves
    // title where it was and puts name at the end.
    expect(await columnsOf('businesses')).toEqual(columns);
    expect(await db.getFirstAsync('SELECT name FROM businesses')).toEqual({ name: 'Shop' });
    expect(await cache.hasColumn('businesses', 'name')).toBe(true);
  });
});

it('runs a one-off repair once for each file', async () => {
  // The statement adds to a number, so a second run would show as 2.
  await db.execAsync('CREATE TABLE counter (n INTEGER); INSERT INTO counter VALUES (0)');
  const repairs = [{ id: 'count', description: 'Counted', sql: ['UPDATE counter SET n = n + 1'] }];
  for (let start = 0; start < 2; start += 1) {
    const cache = new LocalMigrationSchemaCache(db);
    // Another repair of the same run must not hide what was applied before.
    await createRepairRunner(db, cache)(`other ${start}`, 'Other', async () => {});
    // On the second pass the new cache has loaded 'other 0' and 'count' from the file before it
    // marks 'other 1', so 'count' is found and skipped.
    await runOneOffRepairs(db, repairs, createRepairRunner(db, cache), cache);
  }
  expect(await db.getFirstAsync('SELECT n FROM counter')).toEqual({ n: 1 });
});

it('remembers a schema probe only once it has found something', async () => {
  const probe = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const answers = [];
  for (let time = 0; time < 4; time += 1) answers.push(await memoSchemaProbe(db, 'tbl:orders', probe));
  expect(answers).toEqual([false, true, true, true]);
  // The first call gets false and keeps nothing, the second gets true and is kept, and the last
  // two are answered without the probe.
  expect(probe).toHaveBeenCalledTimes(2);
});
