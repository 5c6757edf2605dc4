import { expect, it } from 'vitest';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { sumCents } from '@/lib/sales/cents';
import { salesReconcileTickets } from '@/lib/sales/cover';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { orderReportsService } from '@/services/orders/report';
import { downloadSalesCsv } from '@/services/orders/sales-export';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { fetchMerchantReportCsv, fetchMerchantReportData } from '@/services/reports/merchant/data';
import { fetchReconciliation } from '@/services/reports/reconciliation';
import {
  getProductPerformance,
  listCategorySales,
  listSalesByHour,
  listTopCustomers,
  loadTaxRows,
  type ReportPeriod,
} from '@/services/reports/sales';
import { listStockOnHand } from '@/services/reports/stock';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { openSecondOutlet, TINY } from '../server/testing';
import { takeOneBack, WORKED_DAY, WORKED_EVENING, workTheDay, workTheEvening } from './worked-day';

const { merchantId, storeId, pieceId, cashier, customerId, owner, products } = TINY;
const server = withOpenTill();

const netsOf = (rows: readonly object[]) =>
  rows
    .map((row) => Number('netCents' in row ? row.netCents : Reflect.get(row, 'net_merchandise_cents')))
    .sort((a, b) => a - b);

it('says of an outlet what its own till says, to whoever may see it', { timeout: 60_000 }, async () => {
  openSecondOutlet(server().store);
  const { today } = await workTheDay(server());
  for (const _ of [1, 2]) await runSyncCycle('manual');
  const day = { from: today, to: today };
  const ask = (id: string) => fetchMerchantReportData(merchantId, id, day);

  const { rows } = await ask('outlet_compare');
  const figures = { net_merchandise_cents: WORKED_DAY.netCents, visit_count: WORKED_DAY.tickets };
  expect(rows).toEqual([
    expect.objectContaining({ store_id: storeId, ...figures, returns_cents: WORKED_DAY.returnCents }),
  ]);

  const glance = await fetchMerchantReportData(merchantId, 'command_dashboard', { ...day, compare: true });
  expect(glance).toMatchObject({
    kpis: {
      net_merchandise_cents: WORKED_DAY.netCents,
      visit_count: WORKED_DAY.tickets,
      basket_cents: WORKED_DAY.basketCents,
      returns_cents: WORKED_DAY.returnCents,
      outstanding: sumCents(await listCustomerOutstandingRows(storeId), ({ dueCents }) => dueCents),
    },
    comparison: { kpis: { net_merchandise_cents: 4800, visit_count: 1 } },
  });

  const period: ReportPeriod = { storeId, startBusinessDate: today, endBusinessDate: today };
  const sameAsTheTill = {
    category_sales: await listCategorySales(period),
    top_customers: await listTopCustomers(period),
    sales_by_hour: await listSalesByHour(period),
  };
  for (const [id, own] of Object.entries(sameAsTheTill))
    expect([id, netsOf((await ask(id)).rows ?? [])]).toEqual([id, netsOf(own)]);

  const sum = (rows: readonly object[], field: string) =>
    rows.reduce((total, row) => total + Number(Reflect.get(row, field) ?? 0), 0);
  const shared: [id: string, field: string, own: readonly object[], ownField: string][] = [
    ['tax_report', 'net_cents', await loadTaxRows(period), 'netCents'],
    ['debtors', 'outstanding_cents', await listCustomerOutstandingRows(storeId), 'dueCents'],
    ['stock_on_hand', 'on_hand', await listStockOnHand(storeId), 'onHand'],
    ['stock_valuation', 'estimated_cost_value_cents', await listStockOnHand(storeId), 'costValueCents'],
  ];
  for (const [id, field, own, ownField] of shared) {
    const answered = (await ask(id)).rows ?? [];
    expect([id, sum(answered, field)]).toEqual([id, sum(own, ownField)]);
  }
  expect(sum((await ask('payment_mix')).rows ?? [], 'amount_cents')).toBe(
    WORKED_DAY.tender.reduce((total, { cents }) => total + cents, 0),
  );
  expect(sum((await ask('tax_report')).rows ?? [], 'net_cents')).toBe(WORKED_DAY.tax.netCents);

  const file = await fetchMerchantReportCsv(merchantId, 'outlet_compare', day);
  expect(file.filename).toBe(`outlet_compare_${today}_${today}.csv`);
  expect(file.content.split('\n')).toHaveLength(2);

  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  await expect(ask('outlet_compare')).rejects.toMatchObject({ statusCode: 403 });
  await expect(fetchMerchantReportCsv(merchantId, 'outlet_compare', day)).rejects.toThrow('(403)');
});

it('names the same seller, quantity, worth and money as the till does', async () => {
  const soap = { store_id: storeId, product_id: products[2].id, uom_id: pieceId, is_active: true };
  server().store.change({}, (write) =>
    write.put('store_product_sell_options', { ...soap, sell_price_cents: 1500, deleted_at: null }),
  );
  const { today, ids } = await workTheDay(server());
  await workTheEvening(ids);
  const box = {
    product_id: products[1].id,
    product_name: 'Sugar',
    quantity: 1,
    base_quantity: 12,
    conversion_factor: 12,
  };
  await sell(cocoaFor(2000, 'cash', 2000, { cartItems: [{ ...box, unit_price_cents: 2000, subtotal_cents: 2000 }] }));
  for (const _ of [1, 2, 3]) await runSyncCycle('manual');
  const ask = async (id: string) =>
    ((await fetchMerchantReportData(merchantId, id, { from: today, to: today })).rows ?? []) as Record<
      string,
      unknown
    >[];
  const cells = async (id: string, ...keys: string[]) => (await ask(id)).map((row) => keys.map((key) => row[key]));

  // Ama took goods back that Kofi had sold.
  const ownNet = async (actorId: string) =>
    (await loadDashboardStats({ storeId, preset: 'today', scope: 'own', actorId })).netSales;
  const sellers = [
    [owner.id, await ownNet(owner.id)],
    [cashier.id, await ownNet(cashier.id)],
  ];
  expect(await cells('sales_by_cashier', 'person_id', 'net_merchandise_cents')).toEqual(sellers);
  expect((await cells('team_activity', 'person_id', 'net_merchandise_cents')).slice(0, 2)).toEqual(sellers);

  const period: ReportPeriod = { storeId, startBusinessDate: today, endBusinessDate: today };
  expect(await cells('category_sales', 'net_qty')).toEqual((await listCategorySales(period)).map(({ qty }) => [qty]));
  const sugarAtTill = (await getProductPerformance(period)).find((row) => row.product_id === products[1].id);
  const sugar = (await ask('product_sales')).find((row) => row.product_id === products[1].id);
  expect([sugarAtTill?.total_quantity_sold, sugar?.net_qty]).toEqual([14, 14]);

  const worth = (await listStockOnHand(storeId)).map((row) => [row.productId, row.retailValueCents]);
  expect((await cells('stock_on_hand', 'product_id', 'estimated_value_cents')).sort()).toEqual(worth.sort());
  expect(worth).toContainEqual([products[2].id, 7500]);

  expect(await cells('funds_status', 'status', 'amount_cents')).toContainEqual([
    'Not received',
    WORKED_EVENING.owedCents,
  ]);
  const { records } = await fetchReconciliation(storeId, { from: today, to: today });
  const [outlet] = await ask('outlet_compare');
  expect(records?.sales).toEqual({ count: outlet?.visit_count, totalCents: outlet?.net_merchandise_cents });
  const { content } = await downloadSalesCsv({ storeId, startDate: new Date(), endDate: new Date() });
  const totals = content
    .split('\n')
    .slice(1)
    .map((line) => Math.round(Number(line.split(',').at(-1)) * 100));
  expect(sumCents(totals, Number)).toBe(WORKED_EVENING.netCents + 2000);
});

it('counts what a paid order brought as received, also after an edit to less has set it against another debt', async () => {
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  await sell(cocoaFor(10_000, 'on_account'));
  const orderId = await sell(cocoaFor(10_000, 'cash', 10_000, later));
  await runSyncCycle('manual');
  const { items } = await loadRepBookingEditContext(storeId, orderId);
  const edited = items.map(({ id }) => ({ id, quantity: 1 }));
  await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  await runSyncCycle('manual');

  expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(5000);
  const { rows = [] } = await fetchMerchantReportData(merchantId, 'funds_status', {});
  const cents = (status: string) =>
    sumCents(
      rows.filter((row) => Reflect.get(row, 'status') === status),
      (row) => Number(Reflect.get(row, 'amount_cents')),
    );
  expect([cents('Received'), cents('Not received')]).toEqual([10_000, 5000]);

  const { orders } = await orderReportsService.getSnapshot({ storeId });
  const { ledgers, covers } = await loadSalesMoney(storeId, orders);
  expect(salesReconcileTickets(orders, ledgers, covers)).toMatchObject({
    receivedCents: 10_000,
    outstandingCents: 5000,
    accountAdjustedCents: 0,
    needsReviewTicketCount: 0,
  });
});

it('takes no tax back with goods that have none', async () => {
  const [rice, cocoa] = [products[1], products[0]].map(({ id }, at) => ({
    product_id: id,
    product_name: 'Goods',
    quantity: 1,
    unit_price_cents: 1200,
    tax_cents: 200 * at,
  }));
  const tax_breakdown = { components: [{ code: 'VAT', name: 'VAT', rate_percent: 20, cents: 200 }] };
  const taxed = { cartItems: [rice, cocoa], subtotal_cents: 2200, tax_cents: 200, tax_breakdown };
  await takeOneBack(await sell(cocoaFor(2400, 'cash', 2400, taxed)));
  const today = businessDateInTimezone(new Date());
  const ofTheTill = async () =>
    sumCents(
      await loadTaxRows({ storeId, startBusinessDate: today, endBusinessDate: today }),
      ({ netCents }) => netCents,
    );
  expect(await ofTheTill()).toBe(200);
  for (const _ of [1, 2]) await runSyncCycle('manual');
  expect(await ofTheTill()).toBe(200);
  expect((await fetchMerchantReportData(merchantId, 'tax_report', {})).rows).toMatchObject([{ net_cents: 200 }]);
});
