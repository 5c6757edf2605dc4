/**
 * What the frame's badges ask of the database for one sale, with all of them counting in two places.
 * Run: npx tsx bench/badges.ts
 */

import { delay } from '@/lib/dates/time';
import * as badges from '@/services/device/badges';
import { syncEvents } from '@/stores/sync-events';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { sell } from './one-sale';
import { bestMs, judge, print } from './report';
import { OUTLET_ID as storeId } from './snapshot-data';

// Silenced before the outlet opens, so that log lines of the services neither mix with the report
// nor cost time in what is measured.
console.log = console.info = () => {};
const { db, queriesOf } = await openLargeOutlet();
await addPastSales(db, 0, LONG_HISTORY);

const SETTLED_MS = 2000;

/**
 * The wait is part of the recorded stretch, so that statements which a sale sets off a little
 * later are caught as well.
 */
const queriesOfSale = () =>
  queriesOf(async () => {
    await sell();
    await delay(SETTLED_MS);
  });

const followAll = () => [
  badges.stockBadge.follow(storeId, () => {}),
  badges.ordersBadge.follow({ storeId }, () => {}),
  badges.chequesBadge.follow(storeId, () => {}),
  badges.debtorsBadge.follow({ storeId }, () => {}),
  badges.outboxBadge.follow(storeId, () => {}),
  badges.brandingBadge.follow(storeId, () => {}),
];

// The first sale asks more than later ones.
await queriesOfSale();
/**
 * The yardstick: what a later sale asks while nobody follows a badge. It has to be taken before
 * the followers start.
 */
const ofSaleAlone = await queriesOfSale();
const followers: (() => void)[] = [];
const firstCounts = await queriesOf(async () => {
  // Two rounds make twelve followers, two for each of the six badges. The limit of 6 below
  // therefore holds only if both places share one count.
  followers.push(...followAll(), ...followAll());
  await delay(SETTLED_MS);
});
const withBadges = await queriesOfSale();
const ofCycleEnd = await queriesOf(async () => {
  syncEvents.emit(false);
  await delay(SETTLED_MS);
});
// Stopped before the timings below, so that no follower puts queries of its own between them.
for (const stop of followers) stop();
const ofBadges = [...withBadges];
// Takes the sale's own statements out, one for one: if a text ran twice without badges and three
// times with them, one is left. Only the text is compared, as the parameters differ from sale to
// sale.
for (const { sql } of ofSaleAlone) {
  const own = ofBadges.findIndex((query) => query.sql === sql);
  if (own >= 0) ofBadges.splice(own, 1);
}
judge('statements for badges after a sale', ofBadges.length, 6);
judge(
  '  together, ms',
  await bestMs(5, () => Promise.all(ofBadges.map(({ sql, params }) => db.getAllAsync(sql, params)))),
  10,
);
judge('statements for badges after a sync', ofCycleEnd.length, 6);
print('The first count of each:');

let scans = 0;
for (const { sql, params } of firstCounts) {
  const plan = await db.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params);
  // The word boundary keeps longer names out: `FROM sales` matches, `FROM sales_x` does not. Such
  // a count passes only if its plan names one of the two indexes above.
  const readsHistory = /FROM (sales|transactions|credit_transactions)\b/.test(sql);
  const isOnOpenRowsOnly = plan.some(({ detail }) => /idx_sales_pipeline|idx_credit_transactions_cheques/.test(detail));
  if (readsHistory && !isOnOpenRowsOnly) scans += 1;
  const ms = await bestMs(5, () => db.getAllAsync(sql, params));
  print(`  ${ms.toFixed(1)} ms from ${/FROM (\w+)/.exec(sql)?.[1]}`);
}
judge('counts that go over all sales or the whole ledger', scans, 0);
