/**
 * What Home costs as the history grows, and what a year of it costs a sale.
 * Run: npx tsx bench/home.ts
 */

import { breathe } from '@/lib/async/breathe';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { loadMoneyIn } from '@/services/reports/money-in';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { sell } from './one-sale';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

console.log = console.info = () => {};
const { db } = await openLargeOutlet();

/** Whatever the date is, a year has 365 days of sales here. */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);
const YEAR = { preset: 'custom', customStart: daysAgo(364), customEnd: daysAgo(0) };

function openHome(period: { preset: string }) {
  const query = { storeId: OUTLET_ID, scope: 'shop', ...period };
  return Promise.all([loadDashboardStats(query, breathe), loadMoneyIn(query, breathe)]);
}

/** From the tap, which comes 20 ms after the sale before it, until the sale is recorded. */
async function timeSalesWhile(isGoingOn: () => boolean): Promise<number[]> {
  const waits = [];
  while (isGoingOn()) {
    const tappedAt = performance.now() + 20;
    await new Promise((resolve) => setTimeout(resolve, 20));
    await sell();
    waits.push(performance.now() - tappedAt);
  }
  return waits;
}

await addPastSales(db, 0, 1000);
const short = await bestMs(80, () => openHome({ preset: 'today' }));
await addPastSales(db, 1000, LONG_HISTORY);
const long = await bestMs(40, () => openHome({ preset: 'today' }));
print(`Home for today: ${short.toFixed(0)} ms with 1,000 sales, ${long.toFixed(0)} ms with the long history`);
judge('long history against short', long / short, 1.5);
print(`Home for 30 days: ${(await bestMs(3, () => openHome({ preset: 'last30Days' }))).toFixed(0)} ms`);
print(`Home for a year: ${(await bestMs(1, () => openHome(YEAR))).toFixed(0)} ms`);

// Behind the register the read stands still at the end of its slice. Here it goes on, which asks more.
const alone = await bestMs(10, sell);
let isReading = true;
void openHome(YEAR).then(() => {
  isReading = false;
});
const waits = (await timeSalesWhile(() => isReading)).sort((a, b) => a - b);
const nearlyAll = waits[Math.floor(waits.length * 0.95)] ?? Number.NaN;
judge(`of ${waits.length} sales while Home reads a year, 19 in 20 wait longer by at most, ms`, nearlyAll - alone, 100);
print(`  the slowest of all: ${waits.at(-1)?.toFixed(0)} ms`);
