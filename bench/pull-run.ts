import { getLocalDb, setSqliteDriverForTests } from '@/db';
import type { SqliteDriver } from '@/db/driver/types';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { chunkList } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { applyPullChangeBatch } from '@/services/sync/background-sync/pull/apply-page';
import { OUTLET_ID, pulledDay } from './pull-data';

/** One round of the pull benchmark, the same in Node and in the browser. */

const PAGE_SIZE = 500;
const DAY: PulledChange[] = JSON.parse(JSON.stringify(pulledDay(10_000)));
/** As they come from the server: text that was put together here would be slower to hand to the engine. */
export const PAGES = chunkList(DAY, PAGE_SIZE);

export interface PullTimes {
  totalMs: number;
  /** A sale that is saved meanwhile waits no longer than this. */
  longestTransactionMs: number;
}

/** Applies all pages to the empty database of this driver. What is done after a page isn't counted. */
export async function timePull(
  driver: SqliteDriver,
  clock = () => performance.now(),
  afterPage?: (index: number) => Promise<void>,
): Promise<PullTimes> {
  const transactions: number[] = [];
  await setSqliteDriverForTests(timeTransactions(driver, transactions));
  const db = await getLocalDb();
  await db.runAsync("INSERT INTO stores (id, name, currency_code) VALUES (?, 'Market Street', 'GHS')", [OUTLET_ID]);
  await secureStorage.setCurrentStoreId(OUTLET_ID);
  transactions.length = 0;

  let totalMs = 0;
  for (const [index, page] of PAGES.entries()) {
    const start = clock();
    const { processed } = await applyPullChangeBatch(page);
    totalMs += clock() - start;
    if (processed !== page.length) throw new Error(`only ${processed} of ${page.length} changes were applied`);
    await afterPage?.(index);
  }
  return { totalMs, longestTransactionMs: Math.max(...transactions) };
}

/** Notes how long each transaction held up all others. */
export function timeTransactions(driver: SqliteDriver, times: number[]): SqliteDriver {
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
