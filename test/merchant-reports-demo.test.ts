import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { authService } from '@/services/access/auth';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { loadDayClose } from '@/services/reports/day-close';
import { fetchMerchantReportData } from '@/services/reports/merchant/data';
import { listCategorySales, listTopCustomers } from '@/services/reports/sales';
import { listStockOnHand } from '@/services/reports/stock';
import { storeService } from '@/services/sync/store';
import { OWNER } from '../server/demo/people';
import { startTestServer } from '../server/testing';
import { goOnline } from './offline';

useTestDb();

const sum = (rows: readonly object[], field: string): number =>
  rows.reduce((total, row) => total + Number(Reflect.get(row, field) ?? 0), 0);

it('adds up what the tills of all outlets say for themselves', { timeout: 180_000 }, async ({ onTestFinished }) => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const server = await startTestServer({ merchant: 'demo' });
  onTestFinished(() => server.stop());
  goOnline(server.url);

  const today = businessDateInTimezone(new Date(), 'Africa/Accra');
  const [from, to] = [addCalendarDay(today, -40), today];
  const outlets = server.store.all('stores');
  const own = new Map<string, number[]>();
  const note = (report: string, figure: number) => own.set(report, [...(own.get(report) ?? []), figure]);
  for (const { id: storeId } of outlets) {
    await authService.login({ phone: OWNER.phone, passcode: OWNER.passcode, storeId });
    await storeService.downloadAndBootstrapStore(storeId);
    const days = { storeId, startBusinessDate: from, endBusinessDate: to };
    const { totals } = await loadDayClose(storeId, { preset: 'custom', customStart: from, customEnd: to });
    for (const report of ['outlet_compare', 'daily_summary', 'channel_mix', 'sales_by_cashier'])
      note(report, totals.netCents);
    note('payment_mix', sum(totals.tender, 'cents'));
    note('category_sales', sum(await listCategorySales(days), 'netCents'));
    note('product_sales', sum(await listCategorySales(days), 'netCents'));
    note('top_customers', sum(await listTopCustomers(days), 'netCents'));
    note('debtors', sum(await listCustomerOutstandingRows(storeId), 'dueCents'));
    note('credit_aging', sum(await listCustomerOutstandingRows(storeId), 'dueCents'));
    note('stock_valuation', sum(await listStockOnHand(storeId), 'costValueCents'));
  }

  const merchantId = String(outlets[0]?.merchant_id);
  const FIELDS: Record<string, string> = {
    debtors: 'outstanding_cents',
    credit_aging: 'outstanding_cents',
    stock_valuation: 'estimated_cost_value_cents',
  };
  for (const [report, figures] of own) {
    const field = FIELDS[report] ?? 'net_merchandise_cents';
    const ask = async (store_id?: string) =>
      Reflect.get((await fetchMerchantReportData(merchantId, report, { from, to, store_id })).totals ?? {}, field);
    expect([report, await Promise.all(outlets.map(({ id }) => ask(id)))]).toEqual([report, figures]);
    expect([report, await ask()]).toEqual([report, figures.reduce((total, cents) => total + cents, 0)]);
  }
});
