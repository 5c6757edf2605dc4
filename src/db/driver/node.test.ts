/*
 * Runs the Node drivers against real SQLite. The first group shares one in-memory database and
 * checks values, change counts and statements across calls. The second starts a separate process
 * that writes to disk, kills it at a chosen point in its output, then opens the same files here
 * and compares what was stored with what the process had reported.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createDiskDriver, createMemoryDriver } from './node';
import type { LocalDb, SqlValue } from './types';

describe('a statement', () => {
  let db: LocalDb;

  beforeAll(async () => {
    db = await createMemoryDriver().open('test.db');
    // `value` has no declared type, so SQLite converts nothing on the way in and `typeof` shows
    // how each value really arrived.
    await db.execAsync('CREATE TABLE kept (id INTEGER PRIMARY KEY, value, note TEXT)');
  });

  it.each<{ value: SqlValue; type: string }>([
    { value: 'Café 茶 \u{1F375}, with a \u0000 inside and more than a few letters', type: 'text' },
    { value: '', type: 'text' },
    { value: -1, type: 'integer' },
    { value: 1735000000000, type: 'integer' },
    { value: -9007199254740991, type: 'integer' },
    { value: 0.1, type: 'real' },
    { value: 1e300, type: 'real' },
    { value: new Uint8Array([0, 255, 7]), type: 'blob' },
    { value: new Uint8Array(0), type: 'blob' },
    { value: null, type: 'null' },
  ])('gives back $type $value as it was stored', async ({ value, type }) => {
    await db.runAsync('INSERT OR REPLACE INTO kept (id, value) VALUES (1, ?)', [value]);
    expect(await db.getFirstAsync('SELECT value, typeof(value) AS type FROM kept WHERE id = 1')).toEqual({
      value,
      type,
    });
  });

  it('counts the rows that it changed itself', async () => {
    await db.runAsync('DELETE FROM kept');
    expect(await db.runRowsAsync('INSERT INTO kept (id) VALUES (?)', [[1], [2], [3]])).toBe(3);
    const statements = [
      { sql: 'UPDATE kept SET value = 1 WHERE id > 1' },
      { sql: 'SELECT 1' },
      { sql: 'DELETE FROM kept' },
    ];
    // Rows 2 and 3 are updated, then all three deleted. The 0 in between matters: SQLite's own
    // change counter keeps its last number through a `SELECT`, so the 2 must not show up again.
    expect(await db.runManyAsync(statements)).toEqual([2, 0, 3]);
  });

  it('that ran before sees a column that came since', async () => {
    await db.runAsync('INSERT INTO kept (id) VALUES (9)');
    const read = () => db.getFirstAsync('SELECT * FROM kept WHERE id = 9');
    // Runs the same text once before the table changes, so the second read would show a stale
    // column list if one were kept.
    await read();
    await db.execAsync("ALTER TABLE kept ADD COLUMN later TEXT DEFAULT 'new'");
    expect(await read()).toEqual({ id: 9, value: null, note: null, later: 'new' });
  });

  it('refuses a list of values that does not fit', async () => {
    await expect(db.runAsync('INSERT INTO kept (id, value) VALUES (?, ?)', [7])).rejects.toThrow('takes 2 values');
  });
});

describe('a process that dies while it writes', () => {
  let folder: string;

  beforeAll(() => {
    folder = mkdtempSync(path.join(tmpdir(), 'pos-crash-'));
  });
  afterAll(() => rmSync(folder, { recursive: true }));

  it('leaves whole transactions, and all that it reported', { timeout: 60_000 }, async () => {
    // The first writer is killed halfway through batch 2, the others after `whole 5` and `whole
    // 10`. All use the same folder, so each starts from what a killed process left.
    const killed = [await writeAndKill(folder, 'half 2', 2)];
    for (let round = 0; round < 2; round += 1) killed.push(await writeAndKill(folder, `whole ${5 * (round + 1)}`));

    for (const { reported, stored } of killed) {
      expect(stored.integrity).toBe('ok');
      // Holds the distinct line counts over all batches, so a single 200 means that no batch is
      // partly there.
      expect(stored.linesInBatch).toEqual([200]);
      // A commit may have come through just before the process could say so.
      expect([reported, reported + 1]).toContain(stored.lastBatch);
    }
    // Batch 2 was only half written, so opening the file again must leave batch 1 as the last.
    expect(killed[0]?.stored.lastBatch).toBe(1);
  });
});

async function writeAndKill(folder: string, killAt: string, stopInBatch = 0) {
  const script = fileURLToPath(new URL('./write-until-killed.ts', import.meta.url));
  const writer = spawn(process.execPath, ['--import', 'tsx', script, folder, String(stopInBatch)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let said = '';
  writer.stdout.on('data', (text) => {
    // Output comes in pieces of any length, so the text is gathered before the search. The line
    // break keeps `whole 1` from matching `whole 10`.
    said += text;
    // SIGKILL can't be caught, so the writer gets no chance to roll back or close its files.
    if (said.includes(`${killAt}\n`)) writer.kill('SIGKILL');
  });
  // `close` comes after the process has ended and its output is read to the end. Opening earlier
  // would put two processes on files that nothing locks, and `said` could lack the last report.
  await new Promise((resolve) => writer.on('close', resolve));

  const driver = createDiskDriver(folder);
  const db = await driver.open('sales.db');
  const check = await db.getFirstAsync<{ integrity_check: string }>('PRAGMA integrity_check');
  const batches = await db.getAllAsync<{ batch: number; lines: number }>(
    'SELECT batch, COUNT(*) AS lines FROM sales GROUP BY batch ORDER BY batch',
  );
  await db.closeAsync();
  // The 0 stands for a writer that never reported a whole batch; without it `Math.max` of nothing
  // would be `-Infinity`.
  return {
    reported: Math.max(0, ...Array.from(said.matchAll(/whole (\d+)\n/g), ([, batch]) => Number(batch))),
    stored: {
      integrity: check?.integrity_check,
      linesInBatch: [...new Set(batches.map((row) => row.lines))],
      lastBatch: batches.at(-1)?.batch,
    },
  };
}
