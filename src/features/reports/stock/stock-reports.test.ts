/*
 * Runs the stock report services on a till's local database and checks both the rows they return
 * and the files built from them. Each test starts signed in as the outlet's owner and uses SQL to
 * add the sales or changes it needs.
 */
import { beforeEach, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { listInventoryValuation, listSlowStock, listStockOnHand } from '@/services/reports/stock';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { TINY } from '../../../../server/testing';
import { lowStockFiles, slowStockFiles, stockOnHandFiles, valuationFiles } from './exports';

const { storeId, owner } = TINY;
const [cocoa, sugar, soap] = TINY.products;
/**
 * With String as money, amounts appear in the files as bare cents.
 */
const reader = { storeName: 'Tiny', generatedBy: 'ama', timezone: 'UTC', query: '', money: String, showsCosts: true };
withNewTill();
beforeEach(() => signInAt(storeId, owner));

/**
 * Takes a number or an SQL expression. The extra hour keeps ages clear of the day boundary: 40
 * days and one hour still count as 40.
 */
const ago = (days: number | string) => `strftime('%Y-%m-%dT%H:%M:%fZ', 'now', -(${days}) || ' days', '-1 hour')`;
const sale = (id: string, productId: string, days: number, cents = 100) => `
  INSERT INTO sales (id, store_id, total_cents, placed_at) VALUES ('${id}', '${storeId}', ${cents}, ${ago(days)});
  INSERT INTO sale_items (id, sale_id, product_id) VALUES ('${id}', '${id}', '${productId}');`;

it.each([0, 9000])('finds the last sale of each product behind %i newer sales', async (newer) => {
  // Cocoa's return, two days old with a negative total, must not count as a sale, so 40 days
  // stands. Sugar was sold 70 days ago, but a till transaction 20 days ago is newer and wins. The
  // numbered sales carry no items; 9000 of them reach back nine days.
  await (await getLocalDb()).execAsync(`
    ${sale('old', cocoa.id, 90)} ${sale('last', cocoa.id, 40)} ${sale('return', cocoa.id, 2, -100)} ${sale('s', sugar.id, 70)}
    INSERT INTO transactions (id, store_id, total_cents, created_at) VALUES ('till', '${storeId}', 100, ${ago(20)});
    INSERT INTO transaction_items (id, transaction_id, product_id) VALUES ('till', 'till', '${sugar.id}');
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${newer})
    INSERT INTO sales (id, store_id, placed_at) SELECT n, '${storeId}', ${ago('n / 1000.0')} FROM numbers`);
  const ages = async (minDaysSinceSale?: number) =>
    (await listSlowStock({ storeId, minDaysSinceSale })).map((row) => [row.name, row.daysSinceSale]);
  // Products never sold come first, then those whose last sale is oldest.
  expect(await ages()).toEqual([
    [soap.name, null],
    [cocoa.name, 40],
    [sugar.name, 20],
  ]);
  // A minimum of 21 drops sugar at 20 days and keeps soap, which has no sale at all.
  expect(await ages(21)).toHaveLength(2);
});

it('values the Floor, and leaves the cost of a product that has none empty', async () => {
  await (await getLocalDb()).runAsync('UPDATE products SET cost_cents = NULL WHERE id = ?', [soap.id]);
  const { categories, products } = valuationFiles(await listInventoryValuation(storeId), reader);
  // Index 1 is the first line after the header.
  expect(categories.csv?.().split('\n')[1]).toBe('"Uncategorized","3","89","181200","222000","100"');
  // Soap's missing cost is an empty cell, while its value counts as 0.
  expect(products.csv?.().split('\n').at(-1)).toBe('"Bar soap","Uncategorized","5","","0","6000"');
});

it('writes costs only into the files of those who may see them', async () => {
  const low = await listStockOnHand(storeId, { lowOnly: true });
  const slow = await listSlowStock({ storeId });
  expect(low.map(({ name }) => name)).toEqual([soap.name]);
  // The same rows are written twice: 4750 must be in each CSV and HTML with costs shown, and in
  // neither without.
  for (const showsCosts of [true, false]) {
    const who = { ...reader, showsCosts };
    for (const { csv, html } of [lowStockFiles(low, who), stockOnHandFiles(low, who), slowStockFiles(slow, '14', who)])
      expect([csv?.().includes('4750'), html?.().includes('4750')]).toEqual([showsCosts, showsCosts]);
  }
});
