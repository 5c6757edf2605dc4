/**
 * What the comparison with the server costs after a cycle, and what a live event costs as the history grows.
 * Run: npx tsx bench/drift.ts
 */

import { newId } from '@/lib/ids';
import { compareWithServer } from '@/services/sync/anomalies/compare';
import { onCreditUpdate } from '@/services/sync/realtime/direct-writes/customers';
import { onSaleUpdate, onTransactionCreated } from '@/services/sync/realtime/direct-writes/sales';
import { onInventoryUpdate } from '@/services/sync/realtime/direct-writes/stock';
import { detectServerCatalogDrift, readCatalogValues } from '@/services/sync/server-refresh/catalog-drift';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { RICE, sell } from './one-sale';
import { bestMs, judge, print } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

const MOST_CHECK_MS = 50;
const MOST_GROWTH = 2;
const SHORT_HISTORY = 1000;

console.log = console.info = () => {};
const { db, queriesOf } = await openLargeOutlet();

/**
 * Timed only once, since this is the reading from scratch; the checks below are expected to manage
 * without it.
 */
const start = performance.now();
const { localSellableCount, localDigest } = await detectServerCatalogDrift(db, OUTLET_ID);
const { catalogValueDigest } = await readCatalogValues(db, OUTLET_ID, {});
print(`both digests of ${localSellableCount} products, read anew: ${(performance.now() - start).toFixed(0)} ms`);
/**
 * Plays the part of the server's answer. It is made from the outlet's own values, so the catalogue
 * agrees and the check has no difference there to look into.
 */
const counts = {
  products: localSellableCount,
  products_id_digest: localDigest,
  catalog_value_digest: catalogValueDigest,
};

// Has to come before the sale, while nothing has changed since the digests were read.
await measureCheck('an idle cycle');
await sell();
// Marks the whole queue as sent, so that the second check meets the state after a finished cycle.
await db.execAsync("UPDATE sync_queue SET sync_status = 'synced'");
await measureCheck('a cycle with a sale');

await addPastSales(db, 0, SHORT_HISTORY);
const short = await bestMs(20, hearOfSale);
await addPastSales(db, SHORT_HISTORY, LONG_HISTORY);
const long = await bestMs(20, hearOfSale);
print(`the events of another till's sale: ${short.toFixed(1)} ms, with the long history ${long.toFixed(1)} ms`);
// From 4 ms to 7 ms is a ratio of 1.75 and within the limit; from 4 ms to 9 ms is 2.25 and over
// it.
judge('  ratio', long / short, MOST_GROWTH);

async function measureCheck(after: string): Promise<void> {
  const check = async () => {
    // A check that leaves out an area would look fast and ask little, so it counts as a failure
    // and not as a good result.
    if (!(await compareWithServer(db, OUTLET_ID, counts)).isWhole) throw new Error('An area was passed over.');
  };
  // Any statement that mentions one of these two tables counts. The limit of 0 means that a check
  // may not go back to the catalogue, either when idle or after a sale.
  const catalogReads = (await queriesOf(check)).filter(({ sql }) => /store_products|product_uom_stacks/.test(sql));
  judge(`reads of the catalogue after ${after}`, catalogReads.length, 0);
  judge('  the whole check with its queries, ms', await bestMs(5, check), MOST_CHECK_MS);
}

async function hearOfSale(): Promise<void> {
  // A new id in each run makes each one a sale that the database does not know yet. The sale, its
  // line and its ledger entry share it, which lets the last step find the line.
  const id = newId();
  const customer_id = snapshotId('00000004', 10);
  const sale = { id, store_id: OUTLET_ID, customer_id, total_cents: 2500, version: 1 };
  await onTransactionCreated({ id, changes: { ...sale, items: [{ ...RICE, id }] } });
  await onSaleUpdate({ id, changes: { ...sale, items: [{ ...RICE, id }] } });
  await onCreditUpdate({ changes: { id, store_id: OUTLET_ID, customer_id, type: 'debit', amount_cents: 2500 } });
  await onInventoryUpdate({ id: RICE.product_id, changes: { stock_quantity: 5 } });
  // If the handlers had passed the events over without an error, the time would stand for no work
  // at all. The line in the database proves that they wrote.
  if (!(await db.getFirstAsync('SELECT 1 FROM sale_items WHERE id = ?', [id]))) throw new Error('Nothing was written.');
}
