/**
 * Turns all 20,000 products of an outlet off and on again, as its owner does, and lets a till take that over. A sale
 * there waits no longer than the longest transaction.
 * Run: npx tsx bench/outlet-listings.ts
 */

import { setApiBaseUrlForTests } from '@/constants/api';
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { runOutletProductReset } from '@/services/catalog/business-api-service';
import { changeAllListings } from '@/services/organisation/outlets';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { storeService } from '@/services/sync/store';
import { startTestServer, TINY } from '../server/testing';
import { timeTransactions } from './pull-run';
import { judge, print } from './report';

const { merchantId, storeId, owner } = TINY;
const MOST_CHANGE_MS = 10_000;
const MOST_WAIT_MS = 100;

// Keeps the application's log lines out of the results.
console.log = console.info = console.warn = () => {};
const server = await startTestServer({ merchant: 'large' });
setApiBaseUrlForTests(server.url);
/**
 * Filled by the wrapper around the driver, with one duration for each COMMIT on the till's
 * database.
 */
const transactions: number[] = [];
// Set before the login and the download, so that the database the till works on is the timed one.
await setSqliteDriverForTests(timeTransactions(createMemoryDriver(), transactions));
await secureStorage.setDeviceId('bench_TILL');
await authService.login({ phone: owner.phone, passcode: owner.passcode, storeId });
await rememberOpenStore(storeId);
await storeService.downloadAndBootstrapStore(storeId);

/**
 * Counts in the till's own database, not on the server, so it shows how far the till has taken a
 * change over.
 */
const countListed = async () => {
  const row = await (await getLocalDb()).getFirstAsync('SELECT COUNT(*) AS n FROM store_products WHERE is_active = 1');
  return Number(row?.n);
};
const all = await countListed();

/**
 * Times the owner's change first, then lets the till pull until it lists the expected number of
 * products.
 */
async function measure(what: string, expected: number, change: () => Promise<unknown>): Promise<void> {
  const start = performance.now();
  await change();
  judge(`${what}, ms`, performance.now() - start, MOST_CHANGE_MS);
  // Drops what the download or the measurement before has left. The array is emptied and not
  // replaced, as the wrapper goes on writing to this one.
  transactions.length = 0;
  const pulled = performance.now();
  // The minute is looked at between cycles, so a cycle that has begun still runs to its end.
  while ((await countListed()) !== expected && performance.now() - pulled < 60_000) await runSyncCycle('manual');
  print(`  taken over by a till in ${((performance.now() - pulled) / 1000).toFixed(1)} s`);
  // A till that hasn't caught up gives NaN, which is within no limit: `judge` then reports it as
  // missed by much and the run fails.
  judge(
    '  longest transaction there, ms',
    (await countListed()) === expected ? Math.max(...transactions) : Number.NaN,
    MOST_WAIT_MS,
  );
}

/**
 * Gives back a function, so that the change starts within the timing of `measure`.
 */
const turn = (isListed: boolean) => () => changeAllListings({ merchantId, storeId, filter: {}, isListed });
await measure(`${all} products off`, 0, turn(false));
await measure('on again', all, turn(true));
const name = server.store.get('stores', storeId)?.name ?? '';
// Has to follow "on again": with all products listed before it, a count of 0 can come from the
// reset alone.
await measure('a reset', 0, () =>
  runOutletProductReset(merchantId, storeId, { mode: 'unlist_all', confirm_name: name }),
);
await server.stop();
// Without an argument it keeps the exit code that `judge` may have set.
process.exit();
