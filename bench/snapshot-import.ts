/*
 * Times the import of a made-up snapshot against plain inserts of the rows that it produced, each
 * into a fresh database in memory. The first import also supplies the rows for the plain side, so
 * it has to come first. A second series of imports, under a driver that watches the main thread,
 * finds the longest hold. The best of three rounds counts for each figure.
 */
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqliteDriver, SqlRow, SqlValue } from '@/db/driver/types';
import type { ServerRow } from '@/lib/values/server-row';
import { localStoreService } from '@/services/sync/local-store';
import { normalizeBootstrapPayload } from '@/services/sync/store/normalize-payload';
import { watchMainThread } from './main-thread';
import { judge, print, threadMs } from './report';
import { OUTLET_ID, snapshotOf } from './snapshot-data';

/**
 * Imports an outlet's snapshot and writes the same rows with plain prepared inserts, on the same engine. The ratio says
 * what the snapshot's rules cost, on any machine.
 * Run: npx tsx bench/snapshot-import.ts
 */
const MOST_RATIO = 1.5;
const LONGEST_HOLD_MS = 50;
const ROUNDS = 3;

/**
 * The tables copied for the plain side. Each must hold at least one row after the import, as
 * writePlain takes the column names from the first.
 */
const TABLES = [
  'products',
  'product_uom_stacks',
  'product_price_tiers',
  'store_products',
  'inventory',
  'customers',
  'transactions',
  'transaction_items',
  'sales',
  'sale_items',
];

/**
 * Replaces the driver before asking for the database, so that getLocalDb works on the new, empty
 * one.
 */
async function freshDb(driver: SqliteDriver = createMemoryDriver()): Promise<LocalDb> {
  await setSqliteDriverForTests(driver);
  return getLocalDb();
}

/**
 * The outlet's id is set after the spread, so it wins over whatever the payload's store carries.
 */
async function importSnapshot(answer: ServerRow): Promise<void> {
  const payload = normalizeBootstrapPayload(answer);
  await localStoreService.importBootstrapPayload({ ...payload.store, id: OUTLET_ID }, payload);
}

async function timed(work: () => Promise<void>): Promise<number> {
  const start = threadMs();
  await work();
  return threadMs() - start;
}

/**
 * Writes the whole set in one transaction, as a commit for each row would make the plain side slow
 * and the ratio flattering. The values go in by position, which works because the rows of a table
 * come from one SELECT * and share their column order.
 */
async function writePlain(db: LocalDb, rows: ReadonlyMap<string, SqlRow[]>): Promise<void> {
  await db.execAsync('BEGIN');
  for (const [table, tableRows] of rows) {
    const columns = Object.keys(tableRows[0] ?? {});
    const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
    const values = tableRows.map((row): SqlValue[] => Object.values(row));
    await db.runRowsAsync(sql, values);
  }
  await db.execAsync('COMMIT');
}

async function main() {
  console.info = () => undefined;
  // For the tables above this makes 152,000 rows, 120,000 of them transactions, sales and their
  // lines.
  const text = JSON.stringify(snapshotOf({ products: 5000, customers: 2000, sales: 20_000 }));
  const imports: number[] = [];
  const inserts: number[] = [];
  const rows = new Map<string, SqlRow[]>();
  for (let round = 0; round < ROUNDS; round += 1) {
    const db = await freshDb();
    // Parsed anew in each round and outside the timing, so that an import can't meet objects that
    // an earlier one has changed.
    const answer = JSON.parse(text);
    imports.push(await timed(() => importSnapshot(answer)));
    // Read once, after the first import; later rounds insert the same rows again.
    if (rows.size === 0) for (const table of TABLES) rows.set(table, await db.getAllAsync(`SELECT * FROM ${table}`));
    const plain = await freshDb();
    inserts.push(await timed(() => writePlain(plain, rows)));
  }

  // Other work on the machine only adds to a hold; a slow step of the import shows in every round.
  const holds: number[] = [];
  // Kept apart from the timed rounds, so that watching adds nothing to the import's time.
  for (let round = 0; round < ROUNDS; round += 1) {
    const answer = JSON.parse(text);
    const watch = watchMainThread(createMemoryDriver());
    await freshDb(watch.driver);
    await importSnapshot(answer);
    holds.push(watch.stop());
  }
  const longest = Math.min(...holds);

  // The best import over the best plain run: 900 ms against 600 gives 1.5, the most allowed.
  const ratio = Math.min(...imports) / Math.min(...inserts);
  const count = [...rows.values()].reduce((sum, list) => sum + list.length, 0);
  print(`rows ${count}, import ${imports.map(Math.round)} ms, plain inserts ${inserts.map(Math.round)} ms`);
  judge('main thread held at the longest, ms', longest, LONGEST_HOLD_MS);
  judge('import against plain inserts', ratio, MOST_RATIO);
}

await main();
