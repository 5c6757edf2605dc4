/**
 * Run by the crash test in a process of its own. Writes batches of rows, each in one transaction, and says so: "half 3"
 * while the third is being written, "whole 3" once it is committed.
 */
import { createDiskDriver } from './node';

const [folder = '', stopInBatch = '0'] = process.argv.slice(2);
const db = await createDiskDriver(folder).open('sales.db');
await db.execAsync('PRAGMA journal_mode = WAL');
await db.execAsync('PRAGMA synchronous = FULL');
// So small that pages reach the disk long before the commit.
await db.execAsync('PRAGMA cache_size = 4');
await db.execAsync('CREATE TABLE IF NOT EXISTS sales (batch INTEGER, line INTEGER, note TEXT)');
await db.execAsync('CREATE INDEX IF NOT EXISTS sales_by_note ON sales(note, batch)');

const last = await db.getFirstAsync<{ batch: number | null }>('SELECT MAX(batch) AS batch FROM sales');
for (let batch = (last?.batch ?? 0) + 1; ; batch += 1) {
  const lines = (from: number) =>
    Array.from({ length: 100 }, (_, line) => [batch, from + line, `${(line * 7919) % 100} ${'x'.repeat(200)}`]);
  await db.execAsync('BEGIN IMMEDIATE');
  await db.runRowsAsync('INSERT INTO sales VALUES (?, ?, ?)', lines(0));
  process.stdout.write(`half ${batch}\n`);
  if (batch === Number(stopInBatch)) await new Promise((resolve) => setTimeout(resolve, 60_000));
  await db.runRowsAsync('INSERT INTO sales VALUES (?, ?, ?)', lines(100));
  await db.execAsync('COMMIT');
  process.stdout.write(`whole ${batch}\n`);
}
