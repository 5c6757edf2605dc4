/*
 * Checks what the reports say on a till that holds the outlet's sales only from a certain day on.
 * The mark is set to three days ago, and the dashboard, money in, sales report, printed day close
 * and slow stock are then read against it. Periods that start before the mark must carry the
 * notice, and figures from before it must not be compared.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { writeSalesSince } from '@/db/marks/sales-since';
import { buildDayCloseReceiptText } from '@/lib/reports/day-close/print';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { TINY } from '../../../server/testing';
import { loadDashboardStats } from './dashboard';
import { loadDayClose } from './day-close';
import { loadMoneyIn } from './money-in';
import { loadCashierReport } from './sales';
import { loadSalesReport } from './sales/load';
import { listSlowStock } from './stock';

const { storeId, owner } = TINY;
withNewTill();

it('says on a till without the older sales from which day on it has them, and compares with no day before', async () => {
  await signInAt(storeId, owner);
  const db = await getLocalDb();
  const since = new Date(Date.now() - 3 * 86_400_000);
  await writeSalesSince(db, storeId, since.toISOString());
  // All products but one are made old, so that their age can't explain a short time without a
  // sale.
  await db.runAsync("UPDATE products SET created_at = '2020-01-01T00:00:00.000Z' WHERE id != ?", [TINY.products[0].id]);
  await db.runAsync('UPDATE products SET created_at = ? WHERE id = ?', [new Date().toISOString(), TINY.products[0].id]);

  const notice = expect.stringMatching(/^This till has the outlet's sales from .+ on\. Older ones are missing here\.$/);
  const read = async (preset: string) => {
    const query = { storeId, preset, scope: 'shop' as const };
    const { olderSales, isComparable } = await loadDashboardStats(query);
    return [olderSales, isComparable, (await loadMoneyIn(query)).olderSales];
  };
  // Today starts after the mark, so nothing is missing. The 30 days start before it, which brings
  // the notice and rules out the comparison.
  expect(await read('today')).toEqual([null, true, null]);
  expect(await read('last30Days')).toEqual([notice, false, notice]);
  expect(await read('all')).toEqual([notice, true, notice]);

  const { figures } = await loadSalesReport(storeId, 'last7Days', loadCashierReport);
  // The seven days before these lie before the mark, so their net is unknown and must be null, not
  // 0.
  expect(figures.previousNetCents).toBeNull();

  const day = await loadDayClose(storeId, { preset: 'last30Days' });
  const paper = buildDayCloseReceiptText({ ...day, storeName: 'Tiny', money: String, average: String });
  // The printed text may break the notice across lines, so each run of white space is made one
  // space first.
  expect(paper.replace(/\s+/g, ' ')).toContain('Older ones are missing here.');

  // Nobody knows how long the others lay there: for two whole days at least.
  const ages = (await listSlowStock({ storeId, minDaysSinceSale: 2 })).map((row) => row.daysSinceSale);
  expect(ages.sort()).toEqual([2, 2, null]);
  // An age of 2 is below the limit of 7, so those two rows drop out and the one without an age
  // stays.
  expect(await listSlowStock({ storeId, minDaysSinceSale: 7 })).toHaveLength(1);
});
