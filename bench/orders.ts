/**
 * What loading the Orders tab costs as the history and the queue grow.
 * Run: npx tsx bench/orders.ts
 */
import type { LocalDb } from '@/db';
import { DEFAULT_QUEUE_FILTERS, queueQueryOf } from '@/lib/orders/queue/filters';
import { loadOrderQueue } from '@/services/orders/queue';
import { repairOrderQueue } from '@/services/sync/sync-apply/order-repairs';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

async function load() {
  const query = queueQueryOf(DEFAULT_QUEUE_FILTERS, { userId: 'manager', jobRole: 'manager', canViewAll: true });
  await repairOrderQueue(OUTLET_ID);
  return loadOrderQueue({ storeId: OUTLET_ID, ...query }, 'all', { timezone: 'Africa/Accra', currencyCode: 'GHS' });
}

/** Makes orders of the newest sales. */
function openOrders(db: LocalDb, count: number): Promise<void> {
  const newest = `id IN (SELECT id FROM sales ORDER BY created_at DESC LIMIT ${count})`;
  return db.execAsync(`
    UPDATE sales SET fulfillment_status = 'placed', lifecycle_status = 'open' WHERE ${newest};
    UPDATE transactions SET metadata = '{"fulfillment_status":"placed","fulfillment_mode":"deliver_later"}' WHERE ${newest}`);
}

async function main() {
  const { db, queriesOf } = await openLargeOutlet();
  const addFinishedSales = async (from: number, to: number) => {
    await addPastSales(db, from, to);
    await db.execAsync('UPDATE sales SET synced = 1 WHERE synced = 0');
  };
  await addFinishedSales(0, 1000);
  await openOrders(db, 50);
  const short = await bestMs(8, load);
  await addFinishedSales(1000, LONG_HISTORY);
  const long = await bestMs(8, load);
  print(
    `${(await load()).length} open orders: ${short.toFixed(0)} ms with 1,000 sales, ${long.toFixed(0)} ms with the long history`,
  );
  judge('long history against short', long / short, 2);

  const few = (await queriesOf(load)).length;
  await openOrders(db, 500);
  const many = (await queriesOf(load)).length;
  print(`${few} reads for 50 orders, ${many} for 500, which take ${(await bestMs(3, load)).toFixed(0)} ms`);
  judge('more reads for the longer queue', many - few, 0);
}

void main();
