/**
 * Posting a count of 500 products on the large outlet, and the stock reports with the long history.
 * Run: npx tsx bench/stock-count.ts
 */
import { listInventoryValuation, listSlowStock } from '@/services/reports/stock';
import { postCount } from '@/services/stock/count';
import { loadSnapshot } from '@/services/stock/workspace';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

console.log = () => {};

async function main() {
  const { db } = await openLargeOutlet();
  await addPastSales(db, 0, LONG_HISTORY);
  // The count needs a place to be posted to. An existing row is left alone, so this adds the floor
  // only where it is missing.
  await db.runAsync("INSERT OR IGNORE INTO inventory_locations (id, store_id, code) VALUES ('floor', ?, 'floor')", [
    OUTLET_ID,
  ]);

  const slow = () => listSlowStock({ storeId: OUTLET_ID });
  // The first call supplies the number for the label and isn't timed; the best of three more is
  // judged.
  judge(`${(await slow()).length} slow-moving products, ms`, await bestMs(3, slow), 1000);
  print(`the valuation: ${(await bestMs(3, () => listInventoryValuation(OUTLET_ID))).toFixed(0)} ms`);

  // Permits everything, so that no check of rights turns the count away.
  const context = { storeId: OUTLET_ID, actorUserId: null, actorName: '', can: () => true };
  const snapshot = await loadSnapshot(context);
  // Each round counts 5000 plus its number, so the figures differ from one round to the next and
  // there is a difference to post each time. All rounds start from the one snapshot loaded above,
  // whose loading isn't timed. A refused count throws instead of passing as a fast one.
  const count = async (round: number) => {
    const counted = new Map(snapshot.products.slice(0, 500).map(({ id }) => [id, 5000 + round]));
    const draft = { placeId: snapshot.floor?.id ?? '', counted, countedBy: '', postedBy: '' };
    const result = await postCount(context, snapshot, draft);
    if (!result.ok) throw new Error(result.reason);
  };
  judge('a count of 500 products, ms', await bestMs(3, count), 2000);
  process.exit();
}

void main();
