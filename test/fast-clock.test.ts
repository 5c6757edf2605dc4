import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import '@/services/session';
import { forgetServerClock } from '@/lib/api/server-clock';
import { buildCustomerStatement } from '@/lib/receivables/statement';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { beginVisit, inferForgottenDutyForStore, startDutySession } from '@/services/field';
import { recordCustomerSettlement } from '@/services/receivables';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { cocoaFor, sell } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { openSecondOutlet, startTestServer, TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';
import { openDevice } from './tills';
import { undo } from './undo';

const { storeId, customerId, owner, rep } = TINY;
const HOURS_FAST = 8;
useTestDb();

const trueTime = () => new Date(performance.timeOrigin + performance.now());
const setClock = (hoursFast: number) =>
  vi.useFakeTimers({ toFake: ['Date'], now: trueTime().getTime() + hoursFast * 3_600_000 });
const hoursAgo = (time: unknown) => Math.round((trueTime().getTime() - Date.parse(String(time))) / 3_600_000);

it('ends no running day or visit for a look at the roster where the rep’s phone has yesterday’s date', async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await startTestServer({ now: trueTime });
  const me = { storeId, agentUserId: rep.id, coords: { latitude: 5.6, longitude: -0.2 } };
  setClock(-24);
  const phone = await openDevice(server, 'phone', rep, [storeId]);
  await phone(storeId, async () => {
    await startDutySession(me);
    await beginVisit({ ...me, customerId });
    // Whoever manages the reps may be one, and look on this phone: before the day has been sent, and after.
    for (let looks = 0; looks < 2; looks += 1) {
      await inferForgottenDutyForStore(storeId);
      await runSyncCycle('manual');
    }
  });
  vi.useRealTimers();
  const office = await openDevice(server, 'office', owner, [storeId]);
  await office(storeId, async () => {
    await inferForgottenDutyForStore(storeId);
    await runSyncCycle('manual');
  });
  const rows = [...server.store.all('agent_duty_sessions'), ...server.store.all('agent_visits')];
  await server.stop();
  expect(rows).toMatchObject([{ status: 'open' }, { status: 'active' }]);
});

it('a device whose clock is fast sends the work of both its outlets, dated when it was done', async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await startTestServer({ now: trueTime });
  const kiosk = openSecondOutlet(server.store);
  setClock(HOURS_FAST);
  const device = await openDevice(server, 'own', owner, [storeId, kiosk.id]);
  await device(storeId, async () => {
    const money = { amountCents: 500, type: 'payment' } as const;
    await recordCustomerSettlement({ storeId, customerId, recordedBy: owner.id, money, idempotencyKey: 'paid' });
    await runSyncCycle('manual');
    // The same session goes on at the other outlet.
    await rememberOpenStore(kiosk.id);
    await sell(cocoaFor(2000, 'cash', 2000, { store_id: kiosk.id, customer_id: undefined }));
    await runSyncCycle('manual');
  });
  vi.useRealTimers();
  const rows = [...server.store.all('sales'), ...server.store.all('credit_transactions')];
  const until = trueTime().toISOString();
  await server.stop();
  expect(rows).toMatchObject([{ store_id: kiosk.id }, { store_id: storeId }]);
  expect(rows.filter(({ created_at }) => String(created_at) > until)).toEqual([]);
});

it('a till that lost the time in a power cut sends yesterday’s sales as yesterday’s, and this morning’s as today’s', async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await startTestServer({ now: trueTime });
  const till = await openDevice(server, 'till', owner, [storeId]);
  await till(storeId, async () => {
    goOffline();
    setClock(-14);
    await sell(cocoaFor(2000, 'cash'));
    setClock(-50_000);
    await sell(cocoaFor(3000, 'cash'));
    goOnline(server.url);
    await runSyncCycle('manual');
  });
  vi.useRealTimers();
  const sales = server.store.all('sales').map((sale) => [String(sale.total_cents), hoursAgo(sale.placed_at)]);
  await server.stop();
  expect(Object.fromEntries(sales)).toEqual({ 2000: 14, 3000: 0 });
});

it('a till whose clock is slow dates by the server’s what it sells after a sleep, as its counts before', async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await startTestServer({ now: trueTime });
  setClock(-3);
  const till = await openDevice(server, 'till', owner, [storeId]);
  await till(storeId, async () => {
    await runSyncCycle('manual');
    // Asleep, the clock that can't be set has stood still.
    forgetServerClock();
    await sell(cocoaFor(2000, 'cash'));
    await runSyncCycle('manual');
  });
  vi.useRealTimers();
  const ages = server.store.all('sales').map((sale) => hoursAgo(sale.placed_at));
  await server.stop();
  expect(ages).toEqual([0]);
});

it.each([
  ['ten seconds', 10 / 3600],
  ['eight hours', HOURS_FAST],
])('a statement tells what happened in its order, where the till’s clock is %s fast', async (_, hoursFast) => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await startTestServer({ now: trueTime });
  const till = await openDevice(server, 'till', owner, [storeId]);
  const statement = await till(storeId, async () => {
    const thenSync = async (work: Promise<unknown>) => {
      await work;
      await runSyncCycle('manual');
      setClock(hoursFast);
    };
    setClock(hoursFast);
    await thenSync(sell(cocoaFor(5000, 'on_account', 0)));
    const [sale] = await readRows('SELECT id FROM sales');
    const money = { amountCents: 500, type: 'payment' } as const;
    await thenSync(
      recordCustomerSettlement({ storeId, customerId, recordedBy: owner.id, money, idempotencyKey: 'paid' }),
    );
    await thenSync(undo('return_some', String(sale?.id), null, 1));
    await thenSync(undo('return_some', String(sale?.id), 'store_credit', 1));
    return buildCustomerStatement((await loadCustomerHistory({ storeId, customerId })).sources, { currency: 'GHS' });
  });
  vi.useRealTimers();
  await server.stop();
  expect(statement.rows.map(({ effectCents }) => effectCents)).toEqual([5000, -500, -2500, -2500]);
});
