/**
 * What Home costs as the history grows, and what a year of it costs a sale.
 * Run: npx tsx bench/home.ts
 */
import { breathe } from '@/lib/async/breathe';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { loadMoneyIn } from '@/services/reports/money-in';
import type { Pace } from '@/services/reports/pace';
import { paymentService } from '@/services/sales/tenders';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

console.log = console.info = () => {};
const { db } = await openLargeOutlet();

/** Whatever the date is, a year has 365 days of sales here. */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);
const YEAR = { preset: 'custom', customStart: daysAgo(364), customEnd: daysAgo(0) };

function openHome(period: { preset: string }, pace: Pace = breathe) {
  const query = { storeId: OUTLET_ID, scope: 'shop', ...period };
  return Promise.all([loadDashboardStats(query, pace), loadMoneyIn(query, pace)]);
}

async function sell(): Promise<void> {
  const cartItems = [
    { product_id: snapshotId('00000001', 7), product_name: 'Rice', quantity: 2, unit_price_cents: 1250 },
  ];
  const metadata = { store_id: OUTLET_ID, total_cents: 2500, cartItems };
  const { success, message } = await paymentService.processPayment({
    method: 'cash',
    amount: 2500,
    currency: 'GHS',
    metadata,
  });
  if (!success) throw new Error(message);
}

/** From the tap, which comes 20 ms after the sale before it, until the sale is recorded. */
async function slowestSaleWhile(isGoingOn: () => boolean): Promise<number> {
  let slowest = 0;
  while (isGoingOn()) {
    const tappedAt = performance.now() + 20;
    await new Promise((resolve) => setTimeout(resolve, 20));
    await sell();
    slowest = Math.max(slowest, performance.now() - tappedAt);
  }
  return slowest;
}

await addPastSales(db, 0, 1000);
const short = await bestMs(12, () => openHome({ preset: 'today' }));
await addPastSales(db, 1000, LONG_HISTORY);
const long = await bestMs(12, () => openHome({ preset: 'today' }));
print(`Home for today: ${short.toFixed(0)} ms with 1,000 sales, ${long.toFixed(0)} ms with the long history`);
judge('long history against short', long / short, 1.5);
print(`Home for 30 days: ${(await bestMs(3, () => openHome({ preset: 'last30Days' }))).toFixed(0)} ms`);
print(`Home for a year: ${(await bestMs(1, () => openHome(YEAR))).toFixed(0)} ms`);

// The person turns to the register while the year is being read: as on the screen, the read stands still from then on.
const alone = await bestMs(10, sell);
const waits = [];
for (const slices of [4, 30, 60]) {
  let passed = 0;
  void openHome(YEAR, () => (++passed > slices ? new Promise(() => {}) : breathe()));
  waits.push(await slowestSaleWhile(() => passed <= slices + 1));
}
judge('a sale while Home reads a year behind the register waits longer by, ms', Math.min(...waits) - alone, 100);
print(`  the slowest of all: ${Math.max(...waits).toFixed(0)} ms`);
