import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { formatCurrency } from '@/lib/money';
import { standingCentsOf } from '@/lib/orders/report/row';
import { buildCustomerStatement } from '@/lib/receivables/statement';
import { buildDayCloseCsv } from '@/lib/reports/day-close/csv';
import { buildDayCloseHtml, buildDayCloseReceiptText } from '@/lib/reports/day-close/print';
import { moneyInLineCents, moneyInTrendBars } from '@/lib/reports/money-in/lines';
import { sumCents } from '@/lib/sales/cents';
import { salesOutstandingSummary, salesReceivedHeaderCents } from '@/lib/sales/cover';
import { orderReportsService } from '@/services/orders/report';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { loadDayClose } from '@/services/reports/day-close';
import { loadMoneyIn } from '@/services/reports/money-in';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../server/testing';
import { goOffline } from './offline';
import { WORKED_DAY as DAY, WORKED_EVENING as EVENING, workTheDay, workTheEvening } from './worked-day';

const { storeId, customerId, cashier, owner } = TINY;
const server = withOpenTill();
const today = { storeId, preset: 'today', scope: 'shop' };

describe.each(['offline', 'synced'])('the day worked out by hand, %s', (state) => {
  async function work() {
    await workTheDay(server());
    if (state === 'offline') return goOffline();
    await runSyncCycle('manual');
    await runSyncCycle('manual');
  }

  it('stands on Home', async () => {
    await work();
    const stats = await loadDashboardStats(today);
    expect(stats).toMatchObject({
      netSales: DAY.netCents,
      visits: DAY.tickets,
      avgBasketSize: DAY.basketCents,
      previousNetSales: DAY.yesterdayNetCents,
      totalItemsSold: DAY.itemsSold,
      totalOutstandingDebt: DAY.owedCents,
      topProducts: [
        { quantity: 7, revenue: 51_600 },
        { quantity: 2, revenue: 9600 },
      ],
    });
    expect(sumCents(stats.salesTrend, (hour) => hour.amount)).toBe(DAY.netCents);

    const money = await loadMoneyIn(today);
    const lines = ['cash', 'momo', 'todays_sales', 'old_debts', 'refunds'] as const;
    const byLine = Object.fromEntries(lines.map((line) => [line, moneyInLineCents(money, line)]));
    expect({ totalCents: money.totalCents, ...byLine }).toEqual(DAY.moneyIn);
    expect(sumCents(moneyInTrendBars(money), (bar) => bar.cents)).toBe(money.totalCents);
    expect(money).toMatchObject({
      chequePipeline: { totalCents: DAY.openChequeCents, issuedCount: 1 },
      dayClose: { receivedCents: DAY.receivedCents, adjustmentCents: 0 },
      pendingSyncCount: state === 'offline' ? 4 : 0,
    });

    const amas = { ...today, scope: 'own', actorId: owner.id };
    expect((await loadMoneyIn(amas)).totalCents).toBe(DAY.moneyIn.momo);
    expect((await loadDashboardStats(amas)).netSales).toBe(DAY.cashiers.ama.netCents);
  });

  it('closes with the cash that the cash-up expects', async () => {
    await work();
    const day = await loadDayClose(storeId, today);
    const { grossCents, returnCents, netCents, basketCents, creditExtendedCents, receivedCents, tender } = DAY;
    expect(day.totals).toMatchObject({
      grossCents,
      returnCents,
      netCents,
      basketCents,
      creditExtendedCents,
      receivedCents,
      tender,
    });
    expect(day.drawer.expectedCents).toBe(DAY.drawerCents);
    expect(await loadCashUpSummary(storeId, cashier.id)).toMatchObject({
      cashExpectedCents: DAY.drawerCents,
      isFromDevice: state === 'offline',
    });

    const money = (cents: number) => formatCurrency(cents, 'GHS');
    const print = {
      ...day,
      storeName: '=Tiny\u001bp <Shop>',
      cashExpectedCents: day.drawer.expectedCents,
      money,
      average: String,
    };
    const receipt = buildDayCloseReceiptText(print);
    expect(receipt).toMatch(/^=Tinyp <Shop>\nDAY CLOSE\n/);
    expect(receipt).toContain('Net               GH₵612.00\nTax               GH₵102.00\nTickets           5\n');
    expect(receipt).toContain('Cash expected     GH₵198.00\n');
    expect(buildDayCloseHtml({ ...print, title: 'Day close' })).toMatch(
      /&lt;Shop&gt;.*₵612\.00.*₵198\.00.*Mobile Money/s,
    );
    const [head, figures, , sales] = buildDayCloseCsv({ ...print, generatedBy: 'kofi' }).split('\n\n');
    expect(head).toContain(`"store","'=Tiny`);
    expect(figures).toContain('"net_merchandise_cents","61200"');
    expect(sales?.split('\n')).toHaveLength(1 + DAY.tickets);
  });

  it('has one truth everywhere after a return, a cheque for two debts and an order on delivery', async () => {
    const { ids } = await workTheDay(server());
    await workTheEvening(ids);
    if (state === 'offline') goOffline();
    else for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');

    const own = (actorId: string) => loadDashboardStats({ ...today, scope: 'own', actorId });
    const [home, money, day] = [
      await loadDashboardStats(today),
      await loadMoneyIn(today),
      await loadDayClose(storeId, today),
    ];
    expect([home.netSales, day.totals.netCents]).toEqual([EVENING.netCents, EVENING.netCents]);
    expect([(await own(cashier.id)).netSales, (await own(owner.id)).netSales]).toEqual(Object.values(EVENING.cashiers));
    expect(money.totalCents).toBe(EVENING.moneyInCents);
    expect(money.byMethod).toContainEqual(EVENING.clearedCheques);
    expect(day.drawer.expectedCents).toBe(EVENING.drawerCents);
    expect((await loadCashUpSummary(storeId, null)).cashExpectedCents).toBe(EVENING.drawerCents);

    const { orders } = await orderReportsService.getSnapshot({ storeId });
    const { ledgers, covers, dueById, walkInIds } = await loadSalesMoney(storeId, orders);
    expect({
      totalCents: sumCents(orders, standingCentsOf),
      receivedCents: salesReceivedHeaderCents(orders, ledgers),
      outstandingCents: salesOutstandingSummary(orders, ledgers, covers, dueById, walkInIds).outstandingCents,
    }).toEqual(EVENING.listed);

    const { sources } = await loadCustomerHistory({ storeId, customerId });
    const statement = buildCustomerStatement(sources, { currency: 'GHS' });
    expect([home.totalOutstandingDebt, statement.closingCents]).toEqual([EVENING.owedCents, EVENING.owedCents]);
    expect(statement.warnings).toEqual([]);

    const format = (cents: number) => formatCurrency(cents, 'GHS');
    const print = {
      ...day,
      storeName: 'Tiny',
      cashExpectedCents: day.drawer.expectedCents,
      money: format,
      average: String,
    };
    for (const paper of [buildDayCloseReceiptText(print), buildDayCloseHtml({ ...print, title: 'Day close' })]) {
      expect(paper).toContain(format(EVENING.netCents));
      expect(paper).toContain(format(EVENING.drawerCents));
    }
    const csv = buildDayCloseCsv({ ...print, generatedBy: 'kofi' });
    expect(csv).toContain(`"net_merchandise_cents","${EVENING.netCents}"`);
    expect(csv).toContain(`"cash_expected_cents","${EVENING.drawerCents}"`);
  });
});

it.each([
  ['Africa/Lagos', 'America/Los_Angeles', '2026-03-10T23:00:00Z'],
  ['America/New_York', 'Asia/Tokyo', '2026-03-09T04:00:00Z'],
])('midnight in %s parts the days on a device in %s', async (timezone, deviceZone, midnight) => {
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, timezone }));
  await runSyncCycle('manual');
  vi.stubEnv('TZ', deviceZone);
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs());
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(midnight) - 1 });
  await sell(cocoaFor(1000, 'cash'));
  vi.setSystemTime(Date.parse(midnight));
  await sell(cocoaFor(200, 'cash'));

  for (const [preset, cents, hour] of [
    ['yesterday', 1000, '23:00'],
    ['today', 200, '00:00'],
  ] as const) {
    const period = { ...today, preset };
    const { netSales, salesTrend } = await loadDashboardStats(period);
    const { totals, drawer } = await loadDayClose(storeId, period);
    expect([netSales, (await loadMoneyIn(period)).totalCents, totals.netCents, drawer.expectedCents]).toEqual(
      Array(4).fill(cents),
    );
    expect(salesTrend.find(({ amount }) => amount > 0)?.label).toBe(hour);
  }
});
