import { expect, it } from 'vitest';
import { fetchMerchantReportCsv, fetchMerchantReportData } from '@/services/reports/merchant/data';
import { listCategorySales, listSalesByHour, listTopCustomers, type ReportPeriod } from '@/services/reports/sales';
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

  const period: ReportPeriod = { storeId, startBusinessDate: today, endBusinessDate: today };
  const sameAsTheTill = {
    category_sales: await listCategorySales(period),
    top_customers: await listTopCustomers(period),
    sales_by_hour: await listSalesByHour(period),
  };
  for (const [id, own] of Object.entries(sameAsTheTill))
    expect([id, netsOf((await ask(id)).rows ?? [])]).toEqual([id, netsOf(own)]);

  const file = await fetchMerchantReportCsv(merchantId, 'outlet_compare', day);
  expect(file.filename).toBe(`outlet_compare_${today}_${today}.csv`);
  expect(file.content.split('\n')).toHaveLength(2);

  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  await expect(ask('outlet_compare')).rejects.toMatchObject({ statusCode: 403 });
  await expect(fetchMerchantReportCsv(merchantId, 'outlet_compare', day)).rejects.toThrow('(403)');
});
