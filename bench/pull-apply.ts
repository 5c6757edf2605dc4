import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqlParams, SqlRow } from '@/db/driver/types';
import { groupBy } from '@/lib/values/group-by';
import { BARE_PAGE, buildBarePage, startBareBrowser } from '../e2e/bare-page';
import { PAGES, type PullTimes, timePull } from './pull-run';
import { judge, print, threadMs } from './report';

/**
 * Applies a day of other tills' work. Against plain prepared upserts of the same rows in the same transactions, the
 * ratio says what the rules cost; the browser against Node, what the worker and the browser's files cost. Both hold on
 * any machine.
 * Run: npx tsx bench/pull-apply.ts
 */
const MOST_RULES_RATIO = 1.25;
const LONGEST_TRANSACTION_MS = 200;
const ROUNDS = 7;

interface PlainUpsert {
  sql: string;
  rows: readonly SqlRow[];
}

async function main(folder: string) {
  await buildBarePage('bench/pull-page.ts', folder);
  const browser = await startBareBrowser(folder);
  const page = await browser.newPage();
  page.on('pageerror', (error) => console.error(error));
  await page.goto(BARE_PAGE);

  const plain: number[] = [];
  const inMemory: PullTimes[] = [];
  const inBrowser: PullTimes[] = [];
  await timePull(createMemoryDriver());
  const upserts = await readPlainUpserts();
  for (let round = 0; round < ROUNDS; round += 1) {
    const db = await openSecondDatabase();
    let plainMs = 0;
    // Page by page in turns, so that other work on the machine slows both alike.
    const pulled = await timePull(createMemoryDriver(), threadMs, async (index) => {
      const start = threadMs();
      await writePlain(db, upserts[index] ?? []);
      plainMs += threadMs() - start;
      // What the plain side leaves to be tidied up mustn't count for the next page of the pull.
      await new Promise(setImmediate);
    });
    await db.closeAsync();
    inMemory.push(pulled);
    plain.push(plainMs);
    inBrowser.push(await page.evaluate(() => timePullInBrowser()));
  }
  await browser.close();

  const totals = (rounds: PullTimes[]) => rounds.map(({ totalMs }) => totalMs);
  const best = (rounds: PullTimes[]) => Math.min(...totals(rounds));
  const sum = (times: number[]) => times.reduce((total, ms) => total + ms, 0);
  print(`${PAGES.flat().length} changes, ms of each round`);
  print(`  plain upserts    ${plain.map(Math.round).join(' ')}`);
  print(`  Node, in memory  ${totals(inMemory).map(Math.round).join(' ')}`);
  print(`  browser          ${totals(inBrowser).map(Math.round).join(' ')}`);
  judge('against plain upserts', sum(totals(inMemory)) / sum(plain), MOST_RULES_RATIO);
  // Without a limit: it compares a file on disk with memory.
  print(`  browser against Node: ${(best(inBrowser) / best(inMemory)).toFixed(2)}`);
  const longest = Math.min(...inBrowser.map(({ longestTransactionMs }) => longestTransactionMs));
  judge('longest transaction in the browser, ms', longest, LONGEST_TRANSACTION_MS);
}

/** What each page has written, as upserts of whole rows. */
async function readPlainUpserts(): Promise<PlainUpsert[][]> {
  const db = await getLocalDb();
  const read = async (table: string, idSql: string, ids: unknown[]): Promise<PlainUpsert> => {
    const rows = await db.getAllAsync(`SELECT * FROM ${table} WHERE ${idSql} IN (SELECT value FROM json_each(?))`, [
      JSON.stringify(ids),
    ]);
    const columns = Object.keys(rows[0] ?? {});
    const key = await db.getAllAsync<{ name: string }>(`SELECT name FROM pragma_table_info('${table}') WHERE pk > 0`);
    const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})
      ON CONFLICT(${key.map(({ name }) => name).join(', ')})
      DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`;
    return { sql, rows };
  };
  const upserts: PlainUpsert[][] = [];
  for (const page of PAGES) {
    const ofPage: PlainUpsert[] = [];
    for (const [table, changes] of groupBy(page, (change) => change.table)) {
      const ids = changes.map((change) => change.entity_id);
      ofPage.push(await read(table, table === 'inventory' ? "store_id || ':' || product_id" : 'id', ids));
      if (table === 'transactions') ofPage.push(await read('transaction_items', 'transaction_id', ids));
    }
    upserts.push(ofPage);
  }
  return upserts;
}

/** Made as the application makes its own, and still open when that one is another. */
async function openSecondDatabase(): Promise<LocalDb> {
  const driver = createMemoryDriver();
  let second: Promise<LocalDb> | undefined;
  await setSqliteDriverForTests({
    deleteFile: driver.deleteFile,
    open(fileName) {
      second = driver.open(fileName);
      return driver.open(fileName);
    },
  });
  await getLocalDb();
  if (!second) throw new Error('no database was opened');
  return second;
}

async function writePlain(db: LocalDb, upserts: readonly PlainUpsert[]): Promise<void> {
  await db.execAsync('BEGIN IMMEDIATE');
  for (const { sql, rows } of upserts) {
    await db.runRowsAsync(
      sql,
      rows.map((row): SqlParams => Object.values(row)),
    );
  }
  await db.execAsync('COMMIT');
}

console.log = () => undefined; // the engine tells what it does
const folder = mkdtempSync(join(tmpdir(), 'pos-bench-'));
try {
  await main(folder);
} finally {
  rmSync(folder, { recursive: true, force: true });
}
