/*
 * Checks the sales and stock reports against figures worked out beforehand. Rows come either from
 * sales made through the services, or from SQL where exact times, amounts or damaged tables
 * matter. Both end in the till's local database, which the reports read for one outlet and a span
 * of business dates. netsOf puts one period to three separate reports, so a difference between
 * their rules shows up as unequal numbers. The tax tally and the comparison texts are pure
 * calculations and are tested on plain values.
 */
import { describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { newId } from '@/lib/ids';
import { buildCashierPerformance, formatNetDelta, sparklineDatesForRange } from '@/lib/reports/sales/cashiers';
import { visibleTopCustomerRows } from '@/lib/reports/sales/customers';
import { createTaxTally, taxesInMoneyThereIs } from '@/lib/reports/sales/tax';
import { tenderMix } from '@/lib/reports/sales/tenders';
import { sumCents } from '@/lib/sales/cents';
import { recordCustomerSettlement } from '@/services/receivables';
import {
  getCategoryPerformance,
  getDailySalesSummary,
  getProductPerformance,
  listCategorySales,
  listDayTotals,
  listReductions,
  listSalesByHour,
  listTopCustomers,
  loadTaxRows,
  type ReportPeriod,
} from '@/services/reports/sales';
import {
  getInventoryMovements,
  getLowStockProducts,
  getOutOfStockProducts,
  getStockMovementSummary,
} from '@/services/reports/stock-analytics';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../server/testing';
import { WORKED_DAY, workTheDay } from './worked-day';

const { storeId, customerId, cashier } = TINY;
const server = withOpenTill();
/**
 * With one date the period is that single day. Both ends belong to it, so six days ago until today
 * makes seven days.
 */
const periodOf = (start: string, end = start) => ({ storeId, startBusinessDate: start, endBusinessDate: end });
const netOf = (rows: readonly { netCents: number }[]) => sumCents(rows, (row) => row.netCents);
/**
 * Takes several statements in one string, which tests below rely on. It binds no values, so they
 * are written into the text.
 */
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

/** What each of the reports says that the period brought. */
const netsOf = (period: ReportPeriod) =>
  Promise.all([listDayTotals, listSalesByHour, listTopCustomers].map(async (list) => netOf(await list(period))));

// The same figures are expected whether the day's work is still waiting on the till or has been
// through the server, so a report must neither miss nor double a sale because of its sync state.
describe.each(['unsent', 'synced'])('the day worked out by hand, %s', (state) => {
  it('has its figures in every sales report', async () => {
    const { today } = await workTheDay(server());
    if (state === 'synced') for (const _ of [1, 2]) await runSyncCycle('manual');
    const day = periodOf(today);

    const tax = await loadTaxRows(day);
    expect({
      collectedCents: sumCents(tax, (row) => row.collectedCents),
      creditedCents: sumCents(tax, (row) => row.creditedCents),
      netCents: netOf(tax),
      netByCode: Object.fromEntries(tax.map((row) => [row.code, row.netCents])),
    }).toEqual(WORKED_DAY.tax);

    const sparklineDates = sparklineDatesForRange([today]);
    // The totals reach six days back for the small chart, while the table counts only the days in
    // dates. Loading today alone would leave the chart without yesterday's figure.
    const totals = await listDayTotals(periodOf(addCalendarDay(today, -6), today));
    const cashiers = buildCashierPerformance({ totals, dates: [today], sparklineDates });
    const cashier = (id: string) => cashiers.find((row) => row.cashierId === id);
    expect({ kofi: cashier(TINY.cashier.id), ama: cashier(TINY.owner.id) }).toMatchObject(WORKED_DAY.cashiers);
    // Seven days, oldest first: five without sales, then yesterday and today.
    expect(cashier(TINY.cashier.id)?.series).toEqual([0, 0, 0, 0, 0, WORKED_DAY.yesterdayNetCents, 33_600]);
    expect(cashiers[0]?.sharePct).toBeCloseTo((100 * 33_600) / WORKED_DAY.netCents);

    const tenders = tenderMix(await listDayTotals(day));
    expect(tenders.map((row) => [row.netCents, row.txCount])).toEqual(
      WORKED_DAY.tender.map((row) => [row.cents, row.count]),
    );
    expect(await listReductions(day)).toMatchObject([{ isReturn: true, cents: WORKED_DAY.returnCents }]);

    // Without the sale on account and the open cheque: 120 + 96 + 144 - 60.
    expect(await netsOf(day)).toEqual([WORKED_DAY.netCents, 30_000, 30_000]);
    // Categories follow the hours and the customers in leaving out the sale on account and the
    // open cheque, so they come to the same 30,000.
    const categories = await listCategorySales(day);
    expect([netOf(categories), sumCents(categories, (row) => row.qty)]).toEqual([30_000, 5]);
    // Three sales make three tickets. The return takes 6000 off the money but is no ticket of its
    // own.
    expect(sumCents(await listSalesByHour(day), (row) => row.tickets)).toBe(3);
    // One customer's row is visible, with 14,400. The other 15,600 of the 30,000 belongs to no row
    // that is shown here.
    expect(visibleTopCustomerRows(await listTopCustomers(day), false)).toMatchObject([{ visits: 1, netCents: 14_400 }]);

    // Every checkout that went through, the cheque too.
    expect(await getDailySalesSummary(day)).toMatchObject([
      { date: today, total_revenue_cents: 54_000, transaction_count: 4, items_sold: 7 },
    ]);
    // The two products add up to the day's revenue above: 44,400 + 9600 = 54,000.
    expect((await getProductPerformance(day)).map((row) => row.total_revenue_cents)).toEqual([44_400, 9600]);
    // With every product under one label the category report has a single row, which must equal
    // the whole day. The four sales then have to be counted as sales, not once for each product in
    // them.
    await run(
      `INSERT INTO product_categories (id, name) VALUES ('all', 'All'); UPDATE products SET shelf_label_id = 'all'`,
    );
    expect(await getCategoryPerformance(day)).toMatchObject([
      { total_revenue_cents: 54_000, total_transactions: 4, product_count: 3 },
    ]);
  });
});

it('Insights leaves out a sale on account also when some of it comes back, and not one that store credit paid', async () => {
  const isCounted = async () => {
    const today = new Date().toISOString().slice(0, 10);
    return (await getDailySalesSummary(periodOf(today))).map((day) => [day.total_revenue_cents, day.transaction_count]);
  };
  // Two tins go on account for 10,000 and one comes back as store credit, so each call leaves 5000
  // of the sale standing.
  const sellAndTakeBack = async () => {
    const saleId = await sell(cocoaFor(10_000, 'on_account'));
    const actor = { role: 'manager', userId: cashier.id, name: null };
    const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
    if (!sale) throw new Error('no sale');
    const picks = [
      { lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null } as const,
    ];
    const answers = { option: 'return_some', picks, refundMethod: 'store_credit', reasonCode: 'wrong_item' } as const;
    const approval = { userId: cashier.id, role: 'manager', label: 'Kofi' } as const;
    await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
  };
  await sellAndTakeBack();
  expect(await isCounted()).toEqual([]);
  // The first call leaves 5000 owed, so paying 15,000 puts 10,000 of credit on the account. That
  // covers the whole of the next sale, which is rung up on account in the same way.
  await recordCustomerSettlement({
    storeId,
    customerId,
    recordedBy: cashier.id,
    money: { amountCents: 15_000, type: 'payment' },
    idempotencyKey: newId(),
  });
  await sellAndTakeBack();
  // Only the second sale counts, less what came back: 10,000 - 5000 = 5000, in one transaction.
  expect(await isCounted()).toEqual([[5000, 1]]);
});

/**
 * The id is made from the amount, so amounts must differ within a test. Tax is set equal to the
 * total, which lets the tax report be held against the same sum as the others.
 */
const addSales = (...sales: [at: string, cents: number][]) =>
  run(`INSERT INTO sales (id, store_id, placed_at, total_cents, tax_cents, buyer_payment_status)
    VALUES ${sales.map(([at, cents]) => `('s${cents}', '${storeId}', '${at}', ${cents}, ${cents}, 'paid')`).join()}`);

describe('a period', () => {
  // Each row gives the last moment before the day, its first, its last, and the first after it.
  // Lagos is an hour ahead of UTC, so its 10 March begins at 23:00 on the 9th. The Accra row also
  // mixes ways of writing a time, with a space, without a zone and with an offset.
  it.each([
    [
      'Africa/Lagos',
      '2025-03-10',
      '2025-03-09T22:59:59.999Z',
      '2025-03-09T23:00:00.000Z',
      '2025-03-10T22:59:59.999Z',
      '2025-03-10T23:00:00.000Z',
    ],
    [
      'Africa/Accra',
      '2025-03-10',
      '2025-03-09 23:59:59',
      '2025-03-10 00:00:00',
      '2025-03-10 23:59:59+00',
      '2025-03-11T00:00:00+00:00',
    ],
    // Summer time begins: the day has 23 hours.
    [
      'America/New_York',
      '2025-03-09',
      '2025-03-09T04:59:59.000Z',
      '2025-03-09T05:00:00.000Z',
      '2025-03-10T03:59:59.000Z',
      '2025-03-10T04:00:00.000Z',
    ],
  ])("runs from midnight to midnight of the outlet's clock in %s", async (zone, date, before, first, last, after) => {
    await run(`UPDATE store_settings SET timezone = '${zone}'`);
    // Each amount uses another decimal place, so a wrong sum shows which sale slipped in or out.
    // The two inside give 20 + 300 = 320.
    await addSales([before, 1], [first, 20], [last, 300], [after, 4000]);
    expect(await netsOf(periodOf(date))).toEqual([320, 320, 320]);
    expect(netOf(await loadTaxRows(periodOf(date)))).toBe(320);
    const hours = (await listSalesByHour(periodOf(date))).filter((hour) => hour.tickets > 0);
    // Hours are those of the outlet too: in New York 03:59 UTC on the 10th is still the 11p hour
    // of the 9th.
    expect(hours.map((hour) => `${hour.label} ${hour.netCents}`)).toEqual(['12a 20', '11p 300']);
  });

  it('loses and repeats nothing between its slices', async () => {
    // Makes 7000 sales of one cent, so the sum is also the count. Division in whole numbers puts
    // the first 2800 on second 0 and 700 on each of the seconds 1 to 6. Slices cut by time alone
    // would lose or repeat rows that share a moment.
    await run(`WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 6999)
      INSERT INTO sales (id, store_id, placed_at, total_cents, buyer_payment_status)
      SELECT i, '${storeId}', printf('2025-03-10T10:00:%02d.000Z', MAX(0, i / 700 - 3)), 1, 'paid' FROM n`);
    expect(await netsOf(periodOf('2025-03-10'))).toEqual([7000, 7000, 7000]);
  });

  it("counts the till's record of a sale only where there is no other, and nothing of another outlet", async () => {
    const at = '2025-03-10T10:00:00.000Z';
    await addSales([at, 1], [at, 20], [at, 50_000]);
    // Sale s1 has a till record as well and counts once, as 1. The deleted s20 must not return
    // through its record, 'old' has only a record and counts 300, and 'paid' is a payment, not a
    // sale. With the other outlet left out, that makes 301.
    await run(`UPDATE sales SET deleted_at = '${at}' WHERE id = 's20'; UPDATE sales SET store_id = 'other' WHERE id = 's50000';
      INSERT INTO transactions (id, store_id, created_at, total_cents, metadata) VALUES ('s1', '${storeId}', '${at}', 1, NULL),
        ('s20', '${storeId}', '${at}', 20, NULL), ('old', '${storeId}', '${at}', 300, NULL), ('paid', '${storeId}', '${at}', 4000, '{"payment_only":true}')`);
    expect(await netsOf(periodOf('2025-03-10'))).toEqual([301, 301, 301]);
  });

  it('has no rows of a missing table, and fails whole on any other fault', async () => {
    await addSales(['2025-03-10T10:00:00.000Z', 1]);
    // The table is there but a column isn't. The report has to reject, since a sum without these
    // rows would look like a real figure.
    await run('ALTER TABLE transaction_items RENAME COLUMN quantity TO other');
    await expect(listCategorySales(periodOf('2025-03-10'))).rejects.toThrow('no such column');
    // A table that is missing altogether counts as empty, so the one sale in the other table is
    // still reported.
    await run('DROP TABLE transactions');
    expect(await netsOf(periodOf('2025-03-10'))).toEqual([1, 1, 1]);
  });
});

it('adds up tax by component, plain tax too, and credits a share of it', () => {
  const tally = createTaxTally();
  // The codes come in different spellings and have to end in the right rows, and the bare 7 is no
  // component and must be passed over.
  const tax_breakdown = JSON.stringify({
    components: [{ code: 'vat', cents: 151 }, { code: 'GET_FUND', cents: 250 }, 7],
  });
  tally.collect({ tax_cents: 401, tax_breakdown });
  // This breakdown can't be parsed, so its 300 isn't lost but goes whole to the plain 'Tax' row.
  tally.collect({ tax_cents: 300, tax_breakdown: '{' });
  // The refund doesn't say how much of it was tax, so the share is worked out: 500 of 1000 is
  // half, which credits 125 of 250 and 76 of 151, as 75.5 is rounded up.
  tally.credit({ refund_cents: -500, refund_tax_cents: null, total_cents: 1000, tax_breakdown });
  expect(tally.rows().map((row) => `${row.name} ${row.collectedCents} ${row.creditedCents}`)).toEqual([
    'GETFund 250 125',
    'NHIL 0 0',
    'Tax 300 0',
    'VAT 151 76',
  ]);
  // This currency has no coins below one franc, so amounts go to whole hundreds. Net is the
  // difference of the rounded figures, so that a printed row adds up: 250 and 125 become 300 and
  // 100, which leaves 200.
  const francs = taxesInMoneyThereIs(tally.rows(), 'XOF').map((row) => [row.collectedCents, row.netCents]);
  expect(francs).toEqual([
    [300, 200],
    [0, 0],
    [300, 300],
    [200, 100],
  ]);
});

// A rise from 1000 to 1050 is 5.0%. One cent less on 10,000 is too small to show and reads as
// flat, a rise from 0 has no percentage and reads as new, and 'all' has no earlier period to
// compare with.
it.each([
  [0, 5000, 'today', '↓ 100% vs yesterday'],
  [1050, 1000, 'thisWeek', '↑ 5.0% vs last week'],
  [9999, 10_000, 'custom:x', 'Flat vs prior period'],
  [700, 0, 'lastMonth', 'New vs month before'],
  [700, 500, 'all', undefined],
])('%i after %i, %s, reads %s', (current, previous, preset, text) => {
  expect(formatNetDelta(current, previous, preset)?.text).toBe(text);
});

it('sums stock movements by kind, and finds low and empty shelves', async () => {
  const productId = TINY.products[0].id;
  // The huge threshold makes one product low whatever its stock, and NULL leaves the others
  // without one. The letters also serve as created_at, so 'd' sorts as the newest movement.
  await run(`DELETE FROM inventory_adjustments; UPDATE products SET low_stock_threshold = IIF(id = '${productId}', 1e9, NULL);
    INSERT INTO inventory_adjustments (id, store_id, product_id, adjustment_type, quantity_change, created_at)
    SELECT column1, '${storeId}', '${productId}', column2, column3, column1 FROM (VALUES ('a', 'received', 50), ('b', 'sale', -7), ('c', 'transfer', -3), ('d', NULL, -1))`);
  // The movement without a kind shows only in the net change: 50 - 7 - 3 - 1 = 39. The removals of
  // 3 are the transfer's, and the sale is counted apart from them.
  expect(await getStockMovementSummary({ storeId, productId })).toMatchObject({
    total_additions: 50,
    total_removals: 3,
    total_sales: 7,
    total_transfers: -3,
    net_change: 39,
  });
  expect(await getInventoryMovements({ storeId, limit: 1 })).toMatchObject([{ id: 'd', adjusted_by_name: 'Unknown' }]);
  expect(await getLowStockProducts(storeId)).toMatchObject([{ id: productId }]);
  // Stock is kept in two tables, so both are emptied before all three products are expected to be
  // out.
  await run('UPDATE inventory SET quantity = 0; DELETE FROM inventory_balances');
  expect(await getOutOfStockProducts(storeId)).toHaveLength(3);
});
