import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { listCustomerDebtLines } from '@/services/receivables';
import { loadSalesReport } from '@/services/reports/sales';
import '@/services/session';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { DEMO_SIGN_INS } from '../server/demo';
import { startTestServer, type TestServer } from '../server/testing';
import { findDriftAfterSync } from './drift';
import { openTill } from './tills';

useTestDb();

let server: TestServer;
beforeEach(async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  server = await startTestServer({ merchant: 'demo' });
});
afterEach(() => server.stop());

it('a new till gets the newest sales and all that is open, and owes and stocks what every other does', async () => {
  const owner = DEMO_SIGN_INS[0];
  const storeId = String(server.store.all('stores')[0]?.id);
  if (!owner) throw new Error('The demo has no owner.');
  const open = async (name: string) => {
    const till = await openTill(server, name, owner, storeId);
    return till(async () => {
      const { errorMessage, status } = await runSyncCycle('manual');
      const customers = await readRows('SELECT id FROM customers ORDER BY id');
      const lines = await Promise.all(customers.map(({ id }) => listCustomerDebtLines(storeId, String(id))));
      const notice = async (period: string) => (await loadSalesReport(storeId, period, async () => null)).olderSales;
      return {
        sync: [status, errorMessage],
        drift: await findDriftAfterSync(storeId),
        debts: lines,
        ledger: await readRows('SELECT id, transaction_id FROM credit_transactions ORDER BY id'),
        shares: await readRows('SELECT id, sale_id, status FROM payment_allocations ORDER BY id'),
        open: await readRows("SELECT id FROM sales WHERE lifecycle_status = 'open' ORDER BY id"),
        stock: await readRows('SELECT product_id, location_id, quantity_base FROM inventory_balances ORDER BY 1, 2'),
        sales: (await readRows('SELECT id FROM sales')).length,
        notices: [await notice('today'), await notice('all')],
      };
    });
  };
  const whole = await open('whole');
  server.services.limits.salesInSnapshot = 300;
  const recent = await open('recent');
  expect(recent.sales).toBeLessThan(400);
  expect(recent.sales).toBeGreaterThanOrEqual(300);
  expect(recent.notices).toEqual([null, expect.stringContaining("This till has the outlet's sales from")]);
  expect(recent).toEqual({ ...whole, sales: recent.sales, notices: recent.notices });
}, 60_000);
