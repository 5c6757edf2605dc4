/**
 * How long a till's push waits while the server works out a year's reports of fifty outlets with the long history.
 * Run: npx tsx bench/merchant-reports.ts
 */
import { openOutlet } from '../server/books/outlets';
import type { Store } from '../server/data/store';
import { signIn } from '../server/test-client';
import { startTestServer, TINY } from '../server/testing';
import { LONG_HISTORY } from './local-outlet';
import { judge } from './report';
import { startTill } from './till';

/**
 * Includes the outlet the test server starts with, so `fillYear` opens one fewer.
 */
const OUTLETS = 50;
const PRODUCTS = 2000;
const MOST_WAIT_MS = 100;
const YEAR_MS = 365 * 86_400_000;

const REPORTS = ['outlet_compare', 'product_sales', 'top_customers', 'tax_report', 'stock_on_hand', 'cover_reorder'];

console.log = console.info = () => {};
const server = await startTestServer();
fillYear(server.store);
const owner = await signIn(server, TINY.owner, { deviceId: 'office', storeId: TINY.storeId });
/**
 * The till borrows the owner's sign-in. Its own device id comes after the spread and so replaces
 * 'office'.
 */
const till = startTill(server.url, { ...owner.headers, 'X-Device-Id': 'till', 'Content-Type': 'application/json' });

const today = new Date().toISOString().slice(0, 10);
const lastYear = new Date(Date.now() - YEAR_MS).toISOString().slice(0, 10);
const ask = (report: string) =>
  owner.get(`/merchants/${TINY.merchantId}/reports/${report}/data?from=${lastYear}&to=${today}`);

// The first of its kind makes what the others find ready.
await till.longestPushDuring(() => new Promise((resolve) => setTimeout(resolve, 2000)));
/**
 * The longest push with nothing else going on. It is subtracted below, so that only the added wait
 * is judged: 70 ms during a report against 12 ms in quiet counts as 58.
 */
const quiet = await till.longestPushDuring(() => new Promise((resolve) => setTimeout(resolve, 2000)));
// One report at a time, so that each wait can be put down to a single report. The report's own
// duration appears in the label but isn't held to a limit.
for (const report of REPORTS) {
  const start = performance.now();
  const longest = await till.longestPushDuring(() => ask(report));
  const took = Math.round(performance.now() - start);
  judge(`a push waits longer during ${report} of a year (${took} ms), ms`, longest - quiet, MOST_WAIT_MS);
}
await server.stop();
// Ends the process even if something still keeps the event loop busy.
process.exit();

function fillYear(store: Store): void {
  const user = store.get('users', TINY.owner.id);
  if (!user) throw new Error('the tiny merchant has no owner');
  const { merchantId, catalogId, pieceId } = TINY;
  // `kind` must be a single digit to keep the first group at eight characters. Products use 1,
  // sales 2, and the two lines of a sale 3 and 4, so ids with the same index never meet.
  const idOf = (kind: number, index: number) => `9000000${kind}-0000-4000-8000-${String(index).padStart(12, '0')}`;
  store.fill((write) => {
    const outlets = Array.from({ length: OUTLETS - 1 }, (_, at) => {
      const columns = { name: `Outlet ${at}`, store_code: `${at}` };
      return openOutlet(write, { columns, merchantId, catalogId, owner: user }).store.id;
    });
    // 1 + 49 outlets, so `index % OUTLETS` below finds an entry each time.
    const open = [TINY.storeId, ...outlets];
    for (let index = 0; index < PRODUCTS; index++) {
      const about = { name: `Product ${index}`, merchant_id: merchantId, catalog_id: catalogId, is_active: true };
      write.put('products', { ...about, id: idOf(1, index), base_uom_id: pieceId, price_cents: 500, cost_cents: 300 });
      // The catalog holds a product once, but every outlet needs its own row: 2,000 × 50 makes
      // 100,000.
      for (const store_id of open)
        write.put('store_products', { store_id, product_id: idOf(1, index), is_active: true });
    }
    for (let index = 0; index < LONG_HISTORY; index++) {
      // Sales go round the outlets in turn, which gives each of them 200,000 / 50 = 4,000.
      const store_id = open[index % OUTLETS] ?? TINY.storeId;
      // Sale 0 is placed now and later numbers lie further back: number 100,000 is half a year
      // old. The share stays below 1, so no sale is older than a year.
      const placed_at = new Date(Date.now() - (index / LONG_HISTORY) * YEAR_MS).toISOString();
      const states = { lifecycle_status: 'completed', buyer_payment_status: 'paid', channel: 'in_store' };
      const money = { total_cents: 500, tax_cents: 83, cashier_id: user.id, payment_method: 'cash' };
      write.put('sales', { id: idOf(2, index), store_id, ...states, ...money, placed_at, created_at: placed_at });
      for (const line of [0, 1]) {
        // Sale 300 has products 100 and 101, as 2,100 % 2,000 = 100. Because outlets also go by
        // the index, one outlet meets just 80 different products over the year.
        const of = { sale_id: idOf(2, index), store_id, product_id: idOf(1, (index * 7 + line) % PRODUCTS) };
        // Two lines of 250 make up the sale's total of 500.
        write.put('sale_items', { id: idOf(3 + line, index), ...of, base_quantity: 1, subtotal_cents: 250 });
      }
    }
  });
}
