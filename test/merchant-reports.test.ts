import { expect, it } from 'vitest';
import { sumCents } from '@/lib/sales/cents';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { fetchMerchantReportCsv, fetchMerchantReportData } from '@/services/reports/merchant/data';
import {
  listCategorySales,
  listSalesByHour,
  listTopCustomers,
  loadTaxRows,
  type ReportPeriod,
} from '@/services/reports/sales';
import { listStockOnHand } from '@/services/reports/stock';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { openSecondOutlet, TINY } from '../server/testing';
import { WORKED_DAY, workTheDay } from './worked-day';

const { merchantId, storeId, cashier } = TINY;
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
