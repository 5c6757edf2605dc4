/**
 * What the products tab costs on the large outlet. It asks no server.
 * Run: npx tsx bench/products.ts
 */
import { queryStoreProductsPage, queryStoreProductsStats } from '@/services/stock/store-products';
import { openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID as storeId } from './snapshot-data';

const MOST_FIRST_ROWS_MS = 1000;
const MOST_LETTER_MS = 100;
const MOST_HOLD_MS = 200;

console.log = console.info = console.warn = () => {};
await openLargeOutlet();

/**
 * Timed once and not as the best of several, because the first query is the one that counts here.
 */
const started = performance.now();
const first = await queryStoreProductsPage({ storeId });
judge(`the first rows of ${first.totalMatching} products, ms`, performance.now() - started, MOST_FIRST_ROWS_MS);

for (const search of ['1', '123', 'no such product']) {
  const find = () => queryStoreProductsPage({ storeId, search });
  // The search for the label runs before the timed ones, so its time isn't counted.
  judge(`"${search}" (${(await find()).totalMatching} found), ms`, await bestMs(5, find), MOST_LETTER_MS);
}
/**
 * Goes on from the cursor of the first page, which therefore has to be read before.
 */
const nextMs = await bestMs(3, () => queryStoreProductsPage({ storeId, cursor: first.nextCursor }));
print(`the next page takes ${nextMs.toFixed(0)} ms`);
judge(
  'low stock, ms',
  await bestMs(3, () => queryStoreProductsPage({ storeId, stockFilter: 'low_stock' })),
  MOST_HOLD_MS,
);
// Shares its limit with the low stock filter.
judge('the three counts, ms', await bestMs(3, () => queryStoreProductsStats(storeId)), MOST_HOLD_MS);
// Ends the process with the exit code that `judge` may have set.
process.exit();
