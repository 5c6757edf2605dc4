/*
 * Checks the read side of an outlet's sales against a small set of rows that is set up anew before
 * each test. The sales go in through the same recording call that the app exports, the returns as
 * plain rows, and the results come back through the service object. Further tests add a long
 * history of their own, or hand in a database wrapper that notes query plans. The expected figures
 * depend on the amounts, cashiers and dates of the setup, so a change there shifts several tests
 * at once.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb, type ReadDb, type SqlParams } from '@/db';
import { useTestDb } from '@/db/testing';
import { readSaleLedgers } from '@/services/receivables/sale-ledger';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { type LocalSaleInput, recordLocalSale } from '../recording/record-sale';
import { getLocalReturnedQuantities, getLocalReturnMoneyHistory } from '../returns-history';
import { type SalesFilter, salesService } from '.';

const storeId = 'outlet';
const MARCH = { storeId, startDate: new Date('2026-03-01'), endDate: new Date('2026-03-31') };
useTestDb();

/**
 * Two units at half the total, and a total that splits into 90% goods and 10% tax: 1000 gives a
 * unit price of 500, a subtotal of 900 and a tax of 100. The overrides are spread last, so they
 * win over these defaults.
 */
function sale(transactionId: string, totalCents: number, fields: Partial<LocalSaleInput> = {}) {
  const line = {
    id: `${transactionId}-line`,
    productId: 'rice',
    productName: 'Rice',
    quantity: 2,
    unitPriceCents: totalCents / 2,
    subtotalCents: totalCents,
  };
  const money = { totalCents, subtotalCents: totalCents * 0.9, taxCents: totalCents * 0.1, paymentMethod: 'cash' };
  return recordLocalSale({
    transactionId,
    storeId,
    cashierId: 'kofi',
    createdAt: '2026-03-05T10:00:00.000Z',
    items: [line],
    ...money,
    ...fields,
  });
}

/**
 * A return is stored with negative amounts and a negative quantity: 500 back, 50 of it tax, for
 * one unit. The link to its sale comes in through either the metadata or the payment_ref column,
 * so both ways get covered.
 */
async function giveBack(id: string, metadata: object, fields = {}) {
  const of = { id, store_id: storeId, total_cents: -500, tax_cents: -50, created_at: '2026-03-06T10:00:00.000Z' };
  await insertRow('transactions', { ...of, metadata: JSON.stringify({ type: 'return', ...metadata }), ...fields });
  await insertRow('transaction_items', { id, transaction_id: id, product_id: 'rice', quantity: -1 });
}

// Totals double from sale to sale, so a wrong sum tells which sales slipped in or fell out: 3000
// can only be 1000 and 2000.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const order = {
    paymentMethod: 'cod',
    paymentStatus: 'pending',
    lifecycleStatus: 'open',
    customerId: 'adwoa',
  } as const;
  await sale('paid', 1000);
  await sale('part', 2000, { customerId: 'adwoa', amountReceivedCents: 500 });
  await sale('new', 4000, { ...order, fulfillmentStatus: 'placed', cashierId: null });
  await sale('shipped', 8000, {
    ...order,
    fulfillmentStatus: 'shipped',
    metadata: { expectedDeliveryAt: '2026-04-02' },
  });
  await sale('collect', 16_000, { customerId: 'adwoa', metadata: { payment_only: true } });
  await sale('february', 32_000, { createdAt: '2026-02-05T10:00:00.000Z' });
  await sale('elsewhere', 64_000, { storeId: 'other' });
  // Text that is no JSON in the till's metadata must not make a query fail, as the lists below
  // still have to show this sale.
  await (await getLocalDb()).runAsync("UPDATE transactions SET metadata = '{broken' WHERE id = 'paid'");
  // The return's 500 splits into 400 taken off the debt and 100 handed out, and just the 100 may
  // later count as refunded money.
  const undoLegs = [
    { kind: 'sale_debt', amountCents: 400 },
    { kind: 'refund', amountCents: 100 },
  ];
  await giveBack('back', { originalTransactionId: 'part', source: { undoLegs: { money: undoLegs } } });
  // Neither of these two returns stands, one by the mark in its notes and the other by its status.
  // If both counted, March's revenue would be 1500 and not 2500.
  await giveBack('refused', {}, { payment_ref: 'part', notes: 'x [rejected: no]' });
  await giveBack('failed', {}, { payment_ref: 'part', payment_status: 'failed' });
});

it('sums a period’s sales net of the returns that stand, without payments on account or undelivered orders', async () => {
  // Revenue is 1000 + 2000 - 500. Order value also takes in the two open orders: 15,000 - 500. Tax
  // is 100 + 200 - 50, and items are 2 + 2 - 1.
  expect(await salesService.getSalesSummary(MARCH)).toEqual({
    totalRevenueCents: 2500,
    totalOrderValueCents: 14_500,
    totalTaxCents: 250,
    transactionCount: 2,
    itemsSold: 3,
    averageTransactionCents: 1250,
  });
  // Payment methods and items sold stay gross, hence 3000 and 4 where the summary has 2500 and 3.
  expect(await salesService.getPaymentBreakdown(MARCH)).toEqual([
    { method: 'cash', transactionCount: 2, totalCents: 3000 },
  ]);
  expect(await salesService.getAggregatedItemsSold(MARCH)).toEqual([
    { productName: 'Rice', quantity: 4, totalRevenueCents: 3000 },
  ]);
  expect(await salesService.countFulfilmentPipeline({ storeId })).toEqual({ newCount: 1, processingCount: 1 });
  // The one new order has no cashier, so it doesn't count as Kofi's.
  expect(await salesService.countNewFulfilmentQueueOrders({ storeId, cashierId: 'kofi' })).toBe(0);
});

it.each<[Partial<SalesFilter>, string[]]>([
  [{ fulfilmentQueueOnly: true, excludeSettledClean: true, excludeCancelled: true }, ['shipped', 'new']],
  [{ cashierId: 'unassigned', includeUnassigned: true }, ['new']],
  [{ customerId: 'adwoa', purchasesOnly: true, limit: 2 }, ['shipped', 'new']],
  [{ fulfillmentStatus: 'delivered' }, ['paid']],
  [{ fulfillmentStatus: 'shipped' }, []],
  [{ fulfillmentStatus: 'shipped', endDate: new Date(Number.NaN) }, ['shipped']],
])('lists %j', async (filter, ids) => {
  // The order of the ids is checked too. These sales share one moment, so the one stored later
  // comes first. The shipped order was made in March but is expected on 2 April: March doesn't
  // find it, while an end date that is no valid date leaves it in.
  expect((await salesService.getSalesRecords({ ...MARCH, ...filter })).map(({ id }) => id)).toEqual(ids);
});

it('lists each order of a long history once, also where many sales share a moment', async () => {
  // Whole-number division puts up to 700 sales on one day, and every hundredth sale is an order,
  // which makes 90. With 9000 rows the reading needs several slices, whose edges fall inside such
  // a day.
  await (await getLocalDb()).runAsync(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 9000)
     INSERT INTO sales (id, store_id, fulfillment_status, created_at)
     SELECT 'old' || i, 'busy', IIF(i % 100 = 0, 'packed', 'not_required'), datetime('2025-01-01', (i / 700) || ' days') FROM n`,
  );
  const ids = (await salesService.getSalesRecords({ storeId: 'busy', fulfilmentQueueOnly: true })).map(({ id }) => id);
  expect(ids).toEqual(Array.from({ length: 90 }, (_, index) => `old${9000 - index * 100}`));
});

it('tells of one sale what is paid and what came back, at its own outlet only', async () => {
  expect(await salesService.getSaleDetail(storeId, 'part')).toMatchObject({
    moneyStatusLabel: 'Partial',
    amountPaidCents: 500,
    saleChannel: 'pos',
    items: [{ productName: 'Rice', quantity: 2, returnedQuantity: 1 }],
  });
  expect(await getLocalReturnMoneyHistory('part')).toMatchObject({ alreadyRefundedCents: 100 });
  expect(await salesService.getSaleDetail(storeId, 'elsewhere')).toBeNull();
  // Blanks around the customer's id are cut off. The order without a cashier and the payment on
  // account stay out.
  expect(
    await salesService.listCustomerOutletSales({ storeId, customerId: ' adwoa ', cashierId: 'kofi' }),
  ).toMatchObject([{ id: 'shipped', firstItemName: 'Rice', moneyStatusLabel: 'Unpaid' }, { id: 'part' }]);
});

it('finds a sale’s returns and what it owes without scanning a table', async () => {
  const db = await getLocalDb();
  const steps: string[] = [];
  // Runs each getAllAsync query as usual, but first asks SQLite for its plan and keeps the steps.
  // Queries through getFirstAsync pass without being noted.
  const explaining: ReadDb = {
    getFirstAsync: (sql, params) => db.getFirstAsync(sql, params),
    isInTransactionAsync: () => db.isInTransactionAsync(),
    async getAllAsync<Row>(sql: string, params?: SqlParams) {
      const plan = await db.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params);
      steps.push(...plan.map(({ detail }) => detail));
      return db.getAllAsync<Row>(sql, params);
    },
  };
  expect((await readSaleLedgers(explaining, ['part', 'paid'])).get('part')?.returnedCents).toBe(500);
  await getLocalReturnMoneyHistory('part', explaining);
  await getLocalReturnedQuantities('part', { db: explaining });
  // Walking the list of ids in json_each also reads as a scan, of a virtual table, and that one is
  // fine.
  expect(steps.filter((step) => step.startsWith('SCAN') && !step.includes('VIRTUAL TABLE'))).toEqual([]);
});
