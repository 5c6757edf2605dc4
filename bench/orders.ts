/**
 * What loading the Orders and Serve tabs costs as the history and the queue grow.
 * Run: npx tsx bench/orders.ts
 */
import type { LocalDb } from '@/db';
import { DEFAULT_QUEUE_FILTERS, queueQueryOf } from '@/lib/orders/queue/filters';
import { loadOrderQueue } from '@/services/orders/queue';
import { loadFulfilmentQueue } from '@/services/orders/tickets';
import { repairOrderQueue } from '@/services/sync/sync-apply/order-repairs';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

/**
 * The view that is timed and counted most, with settled orders hidden.
 */
const load = () => loadQueue(true);

async function loadQueue(hideSettled: boolean) {
  const query = queueQueryOf(
    { ...DEFAULT_QUEUE_FILTERS, hideSettled },
    { userId: 'manager', jobRole: 'manager', canViewAll: true },
  );
  // The repair runs before each load, so its time and its reads are part of every figure for this
  // queue.
  await repairOrderQueue(OUTLET_ID);
  return loadOrderQueue({ storeId: OUTLET_ID, ...query }, 'all', { timezone: 'Africa/Accra', currencyCode: 'GHS' });
}

function loadServe() {
  const rights = { canFulfil: true, canTakePayment: true, deviceWritable: true, online: true };
  return loadFulfilmentQueue({ storeId: OUTLET_ID, viewer: { userId: 'manager', jobRole: 'manager', ...rights } });
}

/** Makes orders of the newest sales, about half of them to be paid on delivery. */
function openOrders(db: LocalDb, count: number): Promise<void> {
  // Works for both tables because a sale and its transaction share an id. The subquery runs again
  // in each statement but finds the same rows, since none of the updates touches `created_at`.
  const newest = `id IN (SELECT id FROM sales ORDER BY created_at DESC LIMIT ${count})`;
  return db.execAsync(`
    UPDATE sales SET fulfillment_status = 'placed', lifecycle_status = 'open' WHERE ${newest};
    UPDATE sales SET payment_method = 'cod', buyer_payment_status = 'unpaid' WHERE ${newest} AND rowid % 2 = 0;
    UPDATE transactions SET metadata = '{"fulfillment_status":"placed","fulfillment_mode":"deliver_later"}' WHERE ${newest}`);
}

async function main() {
  const { db, queriesOf } = await openLargeOutlet();
  const addFinishedSales = async (from: number, to: number) => {
    await addPastSales(db, from, to);
    // `addPastSales` marks its transactions as synced but doesn't set the column on sales. This
    // does it for those still at 0.
    await db.execAsync('UPDATE sales SET synced = 1 WHERE synced = 0');
  };
  await addFinishedSales(0, 1000);
  // Has to come before the long history is added, so that both timings see the same 50 open
  // orders. The sales added later are older and don't displace them.
  await openOrders(db, 50);
  const short = await bestMs(8, load);
  const serveShort = await bestMs(8, loadServe);
  // Goes on at 1,000 because the first call ended at 999; starting lower would produce ids that
  // already exist.
  await addFinishedSales(1000, LONG_HISTORY);
  const long = await bestMs(8, load);
  print(
    `${(await load()).length} open orders: ${short.toFixed(0)} ms with 1,000 sales, ${long.toFixed(0)} ms with the long history`,
  );
  // The history has grown 200-fold here, while the time may only double.
  judge('long history against short', long / short, 2);

  const wholeMs = await bestMs(2, () => loadQueue(false));
  const slices = (await queriesOf(() => loadQueue(false))).length;
  print(`With the settled ones, of all time: ${wholeMs.toFixed(0)} ms in ${slices} reads`);

  const serveLong = await bestMs(8, loadServe);
  print(`Serve: ${serveShort.toFixed(0)} ms with 1,000 sales, ${serveLong.toFixed(0)} ms with the long history`);
  judge('Serve, long history against short', serveLong / serveShort, 2);

  // Both counts are taken while 50 orders are open, before the next step raises that to 500.
  const serveFew = (await queriesOf(loadServe)).length;
  const few = (await queriesOf(load)).length;
  await openOrders(db, 500);
  const many = (await queriesOf(load)).length;
  print(`${few} reads for 50 orders, ${many} for 500, which take ${(await bestMs(3, load)).toFixed(0)} ms`);
  // A limit of 0 means that the number of reads may not depend on the number of orders. One extra
  // read per order would show up as 450 more.
  judge('more reads for the longer queue', many - few, 0);
  const serveMany = (await queriesOf(loadServe)).length;
  print(`Serve: ${serveFew} reads for 50 tickets, ${serveMany} for ${(await loadServe()).length}`);
  judge('Serve, more reads for the longer queue', serveMany - serveFew, 0);
}

void main();
