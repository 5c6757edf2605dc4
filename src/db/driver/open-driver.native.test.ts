import { beforeEach, expect, test } from 'vitest';
import { createPhoneDriver } from '../../../test/phone/driver';
import { crossings } from '../../../test/phone/expo-sqlite';
import type { LocalDb } from './types';

let db: LocalDb;

beforeEach(async () => {
  db = await createPhoneDriver().open('device.db');
  await db.execAsync('CREATE TABLE items (id INTEGER PRIMARY KEY, value)');
});

test('values of every kind arrive as if they were bound', async () => {
  const values = ["it's; -- 'here'?", 'ﷺ ü 🙂', 'nul\0inside', -5, 0.1, 1e21, -1e-7, 1_700_000_000_000, null, '', '12'];
  const bytes = new Uint8Array([0, 127, 255]);
  // Pasting -1 right behind the minus would give 10--1, where -- starts a comment. The comment at
  // the end keeps this text off the shared INSERT, so each row runs as its own statement. Ids go
  // up from 10, which keeps the reading order.
  const sql = `INSERT INTO items (id, value) VALUES (10-?, /* why? */ ?) -- the end?`;
  await db.runRowsAsync(
    sql,
    [...values, bytes].map((value, index) => [-index, value]),
  );
  const rows = await db.getAllAsync<{ value: unknown }>('SELECT value FROM items ORDER BY id');
  expect(rows.map(({ value }) => value)).toEqual([...values, bytes]);
});

test.each([
  ['?2, ?1, ?2', ['one', 'two'], ['two', 'one', 'two']],
  ['?2, ?1, ?', ['one', 'two', 'three'], ['two', 'one', 'three']],
])('values with numbers count as SQLite does: %s', async (places, given, expected) => {
  await db.execAsync('CREATE TABLE three (a, b, c)');
  // A bare ? takes the number after the highest so far: behind ?2, ?1 it is the third value.
  await db.runManyAsync([{ sql: `INSERT INTO three VALUES (${places})`, params: given }]);
  expect(Object.values((await db.getFirstAsync('SELECT * FROM three')) ?? {})).toEqual(expected);
  await expect(db.runRowsAsync(`INSERT INTO three VALUES (${places})`, [given.slice(1)])).rejects.toThrow(/values/);
});

test('many rows and many statements cost a few crossings and tell what they changed', async () => {
  const rows = Array.from({ length: 1000 }, (_, index) => [index % 900, 'first']);
  const before = crossings;
  // Ids 0 to 99 come twice, and the 100 repeats are ignored.
  expect(await db.runRowsAsync('INSERT OR IGNORE INTO items VALUES (?, ?)', rows)).toBe(900);
  const changes = await db.runManyAsync([
    { sql: 'UPDATE items SET value = ? WHERE id < ?', params: ['second', 5] },
    { sql: 'CREATE INDEX by_value ON items (value)' },
    { sql: 'DELETE FROM items WHERE id = 1' },
  ]);
  // CREATE INDEX must give 0, though changes() would still say 5 from the UPDATE.
  expect(changes).toEqual([5, 0, 1]);
  expect(crossings - before).toBeLessThanOrEqual(12);
});

test('rows that share one statement still go in one after the other', async () => {
  const upsert = 'INSERT INTO items VALUES (?, ?) ON CONFLICT(id) DO UPDATE SET value = ';
  const rows = [1, 2, 1, 3, 1].map((id) => [id, `(${id})?`]);
  expect(await db.runRowsAsync(`${upsert}value || excluded.value`, rows)).toBe(5);
  expect(await db.getFirstAsync('SELECT value FROM items')).toEqual({ value: '(1)?(1)?(1)?' });
  // The count starts at 3 and is 4 once id 4 is in. Worked out once for a shared statement, it
  // would leave 3.
  await db.runRowsAsync(`${upsert}(SELECT count(*) FROM items)`, [
    [1, ''],
    [4, ''],
    [1, ''],
  ]);
  expect(await db.getFirstAsync('SELECT value FROM items')).toEqual({ value: 4 });
});

test('a failure keeps its code and text, and undoes the whole call where no transaction was open', async () => {
  const twice = [
    [1, 'kept?'],
    [1, 'no'],
  ];
  const failure = { code: 19, message: 'UNIQUE constraint failed: items.id' };
  await expect(db.runRowsAsync('INSERT INTO items VALUES (?, ?)', twice)).rejects.toMatchObject(failure);
  expect(await db.isInTransactionAsync()).toBe(false);
  await db.execAsync('BEGIN');
  await db.runAsync('INSERT INTO items VALUES (?, ?)', [2, 'mine']);
  await expect(db.runAsync('INSERT INTO items VALUES (?, ?)', [2, 'no'])).rejects.toMatchObject(failure);
  await expect(db.runRowsAsync('INSERT INTO items VALUES (?, ?)', twice)).rejects.toMatchObject(failure);
  // Inside the caller's transaction a failed call must not roll back: that stays the caller's
  // choice.
  expect(await db.isInTransactionAsync()).toBe(true);
  await db.execAsync('ROLLBACK');
  // A row left by the first failed call would make this 1.
  expect(await db.getFirstAsync('SELECT count(*) AS n FROM items')).toEqual({ n: 0 });
});
