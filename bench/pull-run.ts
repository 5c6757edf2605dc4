import { getLocalDb, setSqliteDriverForTests } from '@/db';
import type { SqliteDriver } from '@/db/driver/types';
import { chunkList } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { applyPullChangeBatch } from '@/services/sync/background-sync/pull/apply-page';
import { OUTLET_ID, pulledDay } from './pull-data';

/** One round of the pull benchmark, the same in Node and in the browser. */

export const PAGE_SIZE = 500;
export const CHANGES = pulledDay(10_000);

export interface PullTimes {
  totalMs: number;
  /** A sale that is saved meanwhile waits no longer than this. */
  longestTransactionMs: number;
}

/** Applies all changes, page by page as the server sends them, to the empty database of this driver. */
export async function timePull(driver: SqliteDriver, clock = () => performance.now()): Promise<PullTimes> {
  const transactions: number[] = [];
  await setSqliteDriverForTests(timeTransactions(driver, transactions));
  const db = await getLocalDb();
  await db.runAsync("INSERT INTO stores (id, name, currency_code) VALUES (?, 'Market Street', 'GHS')", [OUTLET_ID]);
  await secureStorage.setCurrentStoreId(OUTLET_ID);
  transactions.length = 0;

  const start = clock();
  for (const page of chunkList(CHANGES, PAGE_SIZE)) {
    const { processed } = await applyPullChangeBatch(page);
    if (processed !== page.length) throw new Error(`only ${processed} of ${page.length} changes were applied`);
  }
  return { totalMs: clock() - start, longestTransactionMs: Math.max(...transactions) };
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
