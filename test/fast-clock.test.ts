import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import '@/services/session';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { recordCustomerSettlement } from '@/services/receivables';
import { cocoaFor, sell } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { openSecondOutlet, startTestServer, TINY } from '../server/testing';
import { openDevice } from './tills';

const { storeId, customerId, owner } = TINY;
const HOURS_FAST = 8;
useTestDb();

it('a device whose clock is fast sends the work of both its outlets, dated when it was done', async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const trueTime = () => new Date(performance.timeOrigin + performance.now());
  const server = await startTestServer({ now: trueTime });
  const kiosk = openSecondOutlet(server.store);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + HOURS_FAST * 3_600_000 });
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
