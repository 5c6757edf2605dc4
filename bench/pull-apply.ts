import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqliteDriver, SqlRow, SqlValue } from '@/db/driver/types';
import type { PulledChange } from '@/db/oplog-cursor';
import { chunkList } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/secure-storage';
import { applyPullChangeBatch } from '@/services/background-sync/pull/apply-page';
import { OUTLET_ID, pulledDay } from './pull-data';

/**
 * Applies a day of other tills' work, page by page as the server sends it, and writes the same rows with plain prepared
 * upserts, on the same engine. The ratio says what the rules cost, on any machine.
 */
const MOST_RATIO = 4;
const LONGEST_TRANSACTION_MS = 200;
const PAGE_SIZE = 500;
const ROUNDS = 5;

async function freshDb(driver: SqliteDriver): Promise<LocalDb> {
  await setSqliteDriverForTests(driver);
  const db = await getLocalDb();
  await db.runAsync("INSERT INTO stores (id, name, currency_code) VALUES (?, 'Market Street', 'GHS')", [OUTLET_ID]);
  return db;
}

/** Notes how long each transaction keeps everybody else waiting. */
function timeTransactions(driver: SqliteDriver, times: number[]): SqliteDriver {
  return {
    deleteFile: driver.deleteFile,
    async open(fileName) {
      const db = await driver.open(fileName);
      let start = 0;
      const execAsync = async (sql: string) => {
        if (sql.startsWith('BEGIN')) start = performance.now();
        await db.execAsync(sql);
        if (sql === 'COMMIT') times.push(performance.now() - start);
      };
      return { ...db, execAsync };
    },
  };
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function applyPages(changes: readonly PulledChange[]): Promise<void> {
  for (const page of chunkList(changes, PAGE_SIZE)) {
    const { processed } = await applyPullChangeBatch(page);
    if (processed !== page.length) throw new Error(`only ${processed} of ${page.length} changes were applied`);
  }
}

async function upsertPlain(db: LocalDb, rows: ReadonlyMap<string, SqlRow[]>): Promise<void> {
  for (const [table, tableRows] of rows) {
    const columns = Object.keys(tableRows[0] ?? {});
    const key = await db.getAllAsync<{ name: string }>(`SELECT name FROM pragma_table_info('${table}') WHERE pk > 0`);
    const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})
      ON CONFLICT(${key.map(({ name }) => name).join(', ')})
      DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`;
    const values = tableRows.map((row): SqlValue[] => Object.values(row));
    for (const page of chunkList(values, PAGE_SIZE)) await db.runRowsAsync(sql, page);
  }
}

async function main() {
  console.log = () => undefined;
  await secureStorage.setCurrentStoreId(OUTLET_ID);
  const changes = pulledDay(10_000);
  const applied: number[] = [];
  const plain: number[] = [];
  const longest: number[] = [];
  const rows = new Map<string, SqlRow[]>();
  for (let round = 0; round < ROUNDS; round += 1) {
    const transactions: number[] = [];
    const db = await freshDb(timeTransactions(createMemoryDriver(), transactions));
    applied.push(await timed(() => applyPages(changes)));
    longest.push(Math.max(...transactions));
    if (rows.size === 0) {
      for (const table of new Set([...changes.map((change) => change.table), 'transaction_items'])) {
        rows.set(table, await db.getAllAsync(`SELECT * FROM ${table}`));
      }
    }
    const other = await freshDb(createMemoryDriver());
    plain.push(await timed(() => upsertPlain(other, rows)));
  }

  const print = (line: string) => process.stdout.write(`${line}\n`);
  const ratio = Math.min(...applied) / Math.min(...plain);
  const count = [...rows.values()].reduce((sum, list) => sum + list.length, 0);
  print(
    `${changes.length} changes, ${applied.map(Math.round)} ms; ${count} plain upserts, ${plain.map(Math.round)} ms`,
  );
  print(`longest transaction ${Math.min(...longest).toFixed(0)} ms (at most ${LONGEST_TRANSACTION_MS})`);
  print(`ratio ${ratio.toFixed(2)} (at most ${MOST_RATIO})`);
  if (ratio > MOST_RATIO || Math.min(...longest) > LONGEST_TRANSACTION_MS) process.exitCode = 1;
}

await main();
