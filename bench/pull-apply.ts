import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import type { SqlRow, SqlValue } from '@/db/driver/types';
import { chunkList } from '@/db/sql-helpers';
import { BARE_PAGE, buildBarePage, startBareBrowser } from '../e2e/bare-page';
import { CHANGES, PAGE_SIZE, type PullTimes, timePull } from './pull-run';
import { judge, print, threadMs } from './report';

/**
 * Applies a day of other tills' work. Against plain prepared upserts of the same rows, the ratio says what the rules
 * cost; the browser against Node, what the worker and the browser's files cost. Both hold on any machine.
 * Run: npx tsx bench/pull-apply.ts
 */
const MOST_RULES_RATIO = 1.25;
const LONGEST_TRANSACTION_MS = 200;
const ROUNDS = 7;

type Rows = ReadonlyMap<string, SqlRow[]>;

async function main(folder: string) {
  await buildBarePage('bench/pull-page.ts', folder);
  const browser = await startBareBrowser(folder);
  const page = await browser.newPage();
  page.on('pageerror', (error) => console.error(error));
  await page.goto(BARE_PAGE);

  const plain: number[] = [];
  const inMemory: PullTimes[] = [];
  const inBrowser: PullTimes[] = [];
  // In turns, so that other work on the machine slows all of them alike.
  for (let round = 0; round < ROUNDS; round += 1) {
    inMemory.push(await timePull(createMemoryDriver(), threadMs));
    plain.push(await timePlainUpserts(await readPulledRows()));
    inBrowser.push(await page.evaluate(() => timePullInBrowser()));
  }
  await browser.close();

  const totals = (rounds: PullTimes[]) => rounds.map(({ totalMs }) => totalMs);
  const best = (rounds: PullTimes[]) => Math.min(...totals(rounds));
  print(`${CHANGES.length} changes, ms of each round`);
  print(`  plain upserts    ${plain.map(Math.round).join(' ')}`);
  print(`  Node, in memory  ${totals(inMemory).map(Math.round).join(' ')}`);
  print(`  browser          ${totals(inBrowser).map(Math.round).join(' ')}`);
  judge('against plain upserts', best(inMemory) / Math.min(...plain), MOST_RULES_RATIO);
  // Without a limit: it compares a file on disk with memory.
  print(`  browser against Node: ${(best(inBrowser) / best(inMemory)).toFixed(2)}`);
  const longest = Math.min(...inBrowser.map(({ longestTransactionMs }) => longestTransactionMs));
  judge('longest transaction in the browser, ms', longest, LONGEST_TRANSACTION_MS);
}

async function readPulledRows(): Promise<Rows> {
  const db = await getLocalDb();
  const rows = new Map<string, SqlRow[]>();
  for (const table of new Set([...CHANGES.map((change) => change.table), 'transaction_items'])) {
    rows.set(table, await db.getAllAsync(`SELECT * FROM ${table}`));
  }
  return rows;
}

async function timePlainUpserts(rows: Rows): Promise<number> {
  await setSqliteDriverForTests(createMemoryDriver());
  const db = await getLocalDb();
  const start = threadMs();
  for (const [table, tableRows] of rows) {
    const columns = Object.keys(tableRows[0] ?? {});
    const key = await db.getAllAsync<{ name: string }>(`SELECT name FROM pragma_table_info('${table}') WHERE pk > 0`);
    const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})
      ON CONFLICT(${key.map(({ name }) => name).join(', ')})
      DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`;
    const values = tableRows.map((row): SqlValue[] => Object.values(row));
    for (const page of chunkList(values, PAGE_SIZE)) await db.runRowsAsync(sql, page);
  }
  return threadMs() - start;
}

console.log = () => undefined; // the engine tells what it does
const folder = mkdtempSync(join(tmpdir(), 'pos-bench-'));
try {
  await main(folder);
} finally {
  rmSync(folder, { recursive: true, force: true });
}
