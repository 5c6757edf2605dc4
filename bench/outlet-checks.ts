/**
 * How long a till's push waits while five people have Home open, in an outlet that has sold for a year.
 * Run: npx tsx bench/outlet-checks.ts
 */
import type { Store } from '../server/data/store';
import { signIn } from '../server/test-client';
import { startTestServer, TINY } from '../server/testing';
import { judge } from './report';
import { startTill } from './till';

const SALES = 100_000;
const PRODUCTS = 2000;
/**
 * Closed cash periods that together cover the whole year.
 */
const COUNTS = 700;
const MOST_WAIT_MS = 100;
const YEAR_MS = 365 * 86_400_000;

console.log = console.info = () => {};
const server = await startTestServer();
fillYear(server.store);
const owner = await signIn(server, TINY.owner, { deviceId: 'office', storeId: TINY.storeId });
const till = startTill(server.url, { ...owner.headers, 'X-Device-Id': 'till', 'Content-Type': 'application/json' });
const path = `/stores/${TINY.storeId}`;

await till.longestPushDuring(() => new Promise((resolve) => setTimeout(resolve, 2000)));
/**
 * The same two seconds as above, but this time the result is kept as the base that each figure
 * below is compared with.
 */
const quiet = await till.longestPushDuring(() => new Promise((resolve) => setTimeout(resolve, 2000)));
for (const [name, call] of [
  ['the checks on Home', `${path}/reconciliation`],
  ['the team’s cash', `${path}/cash-ups/summary`],
  ['own cash', `${path}/cash-ups/mine`],
  ['the stock movements', `${path}/stock-history`],
] as const) {
  const start = performance.now();
  // All five requests start together and the pushes are watched until the last has been answered,
  // so `took` covers the five as a group.
  const longest = await till.longestPushDuring(() => Promise.all(Array.from({ length: 5 }, () => owner.get(call))));
  const took = Math.round(performance.now() - start);
  judge(`a push waits longer while five people read ${name} (${took} ms), ms`, longest - quiet, MOST_WAIT_MS);
}
await server.stop();
process.exit();

function fillYear(store: Store): void {
  const { storeId: store_id, merchantId, catalogId, pieceId, cashier } = TINY;
  // The digit tells the tables apart: 1 is for products, 2 for sales, 3 and 4 for their lines, 5
  // and 6 for stock movements and 7 for cash-ups.
  const idOf = (kind: number, index: number) => `9000000${kind}-0000-4000-8000-${String(index).padStart(12, '0')}`;
  // Takes the distance from now in years: 1 is a year ago, 0.5 is 182.5 days ago and 0 is now.
  const timeOf = (share: number) => new Date(Date.now() - share * YEAR_MS).toISOString();
  // Looked up once, before the filling starts. Without a location coded 'floor' the movements
  // would get an undefined one.
  const place = store.all('inventory_locations').find(({ code }) => code === 'floor')?.id;
  store.fill((write) => {
    for (let index = 0; index < PRODUCTS; index++) {
      const about = { name: `Product ${index}`, merchant_id: merchantId, catalog_id: catalogId, is_active: true };
      write.put('products', { ...about, id: idOf(1, index), base_uom_id: pieceId, price_cents: 500, cost_cents: 300 });
      write.put('store_products', { store_id, product_id: idOf(1, index), is_active: true });
    }
    for (let index = 0; index < SALES; index++) {
      const id = idOf(2, index);
      // Runs from old to new: sale 0 is a year old, and sale 99,999 about five minutes.
      const placed_at = timeOf(1 - index / SALES);
      const at = { store_id, created_at: placed_at };
      const states = { lifecycle_status: 'completed', buyer_payment_status: 'paid', store_funds_status: 'received' };
      const money = { total_cents: 500, amount_paid_cents: 500, cashier_id: cashier.id, payment_method: 'cash' };
      write.put('sales', { id, ...at, ...states, ...money, placed_at, channel: 'in_store' });
      // Shares the sale's id, so both tables tell of the same sale.
      write.put('transactions', { id, ...at, total_cents: 500, metadata: { amountReceivedCents: 500 } });
      for (const line of [0, 1]) {
        // Neighbouring products: sale 300 gets 100 and 101, as 2,100 % 2,000 = 100.
        const of = { product_id: idOf(1, (index * 7 + line) % PRODUCTS), ...at };
        write.put('sale_items', {
          id: idOf(3 + line, index),
          sale_id: id,
          ...of,
          base_quantity: 1,
          subtotal_cents: 250,
        });
        // Takes out the one piece that the line sells and points back to the sale, so stock and
        // sales agree.
        const moved = { location_id: place, quantity_change: -1, adjustment_type: 'sale', reference_id: id };
        write.put('inventory_adjustments', { id: idOf(5 + line, index), ...of, ...moved });
      }
    }
    for (let index = 0; index < COUNTS; index++) {
      // Each period starts where the one before ends and lasts about twelve and a half hours
      // (8,760 / 700); the last one ends now.
      const [period_start, period_end] = [timeOf(1 - index / COUNTS), timeOf(1 - (index + 1) / COUNTS)];
      const cash = { cash_expected_cents: 0, cash_counted_cents: 0, cash_variance_cents: 0 };
      write.put('cash_ups', {
        ...{ id: idOf(7, index), store_id, seller_user_id: cashier.id, period_start, period_end, ...cash },
      });
    }
  });
}
