/**
 * What the stock screens read of the large outlet: their first snapshot, and the one after a line was saved.
 * Run: npx tsx bench/stock-workspace.ts
 */
import { recordInventoryAdjustment } from '@/services/stock/movements';
import { createLiveSnapshot } from '@/services/stock/workspace/live-snapshot';
import { readProducts } from '@/services/stock/workspace/read-products';
import { addPastSales, LARGE_OUTLET, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

/**
 * The second limit is a share of the first snapshot's measured time, not of MOST_FIRST_MS: after a
 * first snapshot of 600 ms, a saved line may take 60 ms.
 */
const MOST_FIRST_MS = 1000;
const MOST_SHARE_FOR_A_LINE = 0.1;
const SALES = 20_000;

// Silences log and info before the outlet is opened; warnings and errors still come through.
console.log = console.info = () => {};
const { db } = await openLargeOutlet();
/**
 * Every call makes a new live snapshot, so each timed round loads from nothing instead of catching
 * up on an earlier one.
 */
const open = async () => {
  const live = createLiveSnapshot(() => ({ storeId: OUTLET_ID, actorUserId: null, actorName: '', can: () => true }));
  await live.catchUp();
  return live;
};

await addPastSales(db, 0, SALES);
const first = await bestMs(5, open);
judge('first snapshot, ms', first, MOST_FIRST_MS);

judge(
  '  its first rows, as a share of that',
  (await bestMs(5, () => readProducts(OUTLET_ID, 40))) / first,
  MOST_SHARE_FOR_A_LINE,
);

const live = await open();
live.follow();
/**
 * This very array is kept, because the check after the saves compares it by identity.
 */
const { products } = live.state.getState().snapshot;
judge('  products left out', LARGE_OUTLET.products - products.length, 0);
/**
 * The round picks the product, so the saves fall on different lines.
 */
const line = await bestMs(10, async (round) => {
  const productId = products[round]?.id ?? '';
  await recordInventoryAdjustment({ storeId: OUTLET_ID, productId, delta: 1, adjustmentType: 'restock' });
  await live.catchUp();
});
judge(`a line saved and shown in ${line.toFixed(0)} ms, as a share of that`, line / first, MOST_SHARE_FOR_A_LINE);
// Gives 0 while the snapshot still holds the same array as before the saves, and 1 once it was
// replaced.
judge('  loads of the catalogue', Number(live.state.getState().snapshot.products !== products), 0);

await addPastSales(db, SALES, LONG_HISTORY);
print(`first snapshot with the long history: ${(await bestMs(3, open)).toFixed(0)} ms`);
process.exit();
