import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { listCustomerDebtLines } from '@/services/receivables';
import { loadMoneyIn } from '@/services/reports/money-in';
import { loadSalesReport } from '@/services/reports/sales';
import '@/services/session';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { putShare } from '../server/books/money/allocations';
import { postCredit } from '../server/books/money/credit';
import { recordSale } from '../server/books/money/sales';
import { markPaid } from '../server/books/orders/collect';
import { settleOrder } from '../server/books/orders/settle-order';
import { floorOf } from '../server/books/stock/stock';
import { recentSalesOf } from '../server/calls/sync/recent-sales';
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

/** On account, and half of it came back soon after. */
function sellLongAgo(store_id: string): string {
  const { store } = server;
  const id = randomUUID();
  const created_at = new Date(Date.now() - 700 * 86_400_000).toISOString();
  const [product] = store.ofOutlet('store_products', store_id);
  const of = { store_id, created_at, payment_method: 'on_account' };
  const sold = { ...of, id, total_cents: 1000, payment_status: 'pending' };
  const returned = { ...of, id: randomUUID(), total_cents: -500, payment_status: 'completed', payment_ref: id };
  for (const header of [sold, { ...returned, metadata: { type: 'return' } }]) {
    const quantity = header.total_cents / 500;
    const lines = [{ id: randomUUID(), product_id: product?.product_id, quantity, base_quantity: quantity }];
    store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
  }
  return id;
}

/** One old sale is paid at the door yesterday, and one paid back. Two were paid, then undone, and their customers owe for another each. */
function moveOldMoney(store_id: string): void {
  const { store } = server;
  const at = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString();
  store.change({}, (write) => {
    const sell = (created_at: string, payment_method: string, customer_id?: string) => {
      const header = { id: randomUUID(), store_id, customer_id, created_at, payment_method, total_cents: 700 };
      return String(recordSale(write, store, { header, lines: [], movements: [], idempotencyKey: null }).id);
    };
    markPaid(write, store, sell(at(700), 'cod'), at(1));
    const undo = { undoLegs: { money: [{ kind: 'refund', method: 'cash', amountCents: 700 }] } };
    const paidBack = { id: sell(at(700), 'cash'), lifecycle_status: 'cancelled', cancelled_at: at(1) };
    write.put('sales', { ...paidBack, source: { undo } });
    for (const lifecycle_status of ['voided', 'returned']) {
      const customer_id = String(write.put('customers', { id: randomUUID(), store_id, name: 'Adwoa' }).id);
      const post = (created_at: string, type: string, amount_cents: number, transaction_id: string | null) => {
        const row = { id: randomUUID(), store_id, customer_id, created_at, type, amount_cents, transaction_id };
        return postCredit(write, store, row);
      };
      const owe = (created_at: string) => {
        const saleId = sell(created_at, 'on_account', customer_id);
        post(created_at, 'debit', 700, saleId);
        return saleId;
      };
      const saleId = owe(at(700));
      putShare(write, post(at(699), 'payment', -700, null), { saleId, amountCents: 700 });
      settleOrder(write, store, saleId);
      write.put('sales', { id: saleId, lifecycle_status });
      post(at(698), 'adjustment', -700, saleId);
      owe(at(1));
    }
  });
}

it('a new till gets the newest sales and all that is open, and owes and stocks what every other does', async () => {
  const owner = DEMO_SIGN_INS[0];
  const storeId = String(server.store.all('stores')[0]?.id);
  if (!owner) throw new Error('The demo has no owner.');
  const saleId = sellLongAgo(storeId);
  moveOldMoney(storeId);
  const open = async (name: string) => {
    const till = await openTill(server, name, owner, storeId);
    return till(async () => {
      const { errorMessage, status } = await runSyncCycle('manual');
      const customers = await readRows('SELECT id FROM customers ORDER BY id');
      const lines = await Promise.all(customers.map(({ id }) => listCustomerDebtLines(storeId, String(id))));
      const notice = async (period: string) => (await loadSalesReport(storeId, period, async () => null)).olderSales;
      const moneyIn = await loadMoneyIn({ storeId, preset: 'yesterday', scope: 'shop' });
      return {
        sync: [status, errorMessage],
        drift: await findDriftAfterSync(storeId),
        debts: lines,
        money: [moneyIn.events, moneyIn.refunds].map((lines) => lines.map(({ amountCents }) => amountCents)),
        ledger: await readRows('SELECT id, transaction_id FROM credit_transactions ORDER BY id'),
        shares: await readRows('SELECT id, sale_id, status FROM payment_allocations ORDER BY id'),
        open: await readRows("SELECT id FROM sales WHERE lifecycle_status = 'open' ORDER BY id"),
        stock: await readRows('SELECT product_id, location_id, quantity_base FROM inventory_balances ORDER BY 1, 2'),
        returned: await readRows(`SELECT id FROM transactions WHERE payment_ref = '${saleId}'`),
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

it('a sale that comes in while a new till downloads the outlet is there after its first sync', async () => {
  const { store } = server;
  const owner = DEMO_SIGN_INS[0];
  const store_id = String(store.all('stores')[0]?.id);
  const [product] = store.ofOutlet('store_products', store_id);
  if (!owner || !product) throw new Error('The demo has no owner or no products.');
  server.services.limits.salesInSnapshot = 300;
  const id = randomUUID();
  const sell = () => {
    const header = { id, store_id, total_cents: 500, payment_method: 'cash', payment_status: 'completed' };
    const of = { product_id: product.product_id, product_name: 'Rice' };
    const line = { id: randomUUID(), ...of, quantity: 1, base_quantity: 1, unit_price_cents: 500, subtotal_cents: 500 };
    const movement = { adjustment_id: randomUUID(), store_id, ...of, quantity_change: -1 };
    store.change({}, (write) =>
      recordSale(write, store, { header, lines: [line], movements: [movement], idempotencyKey: null }),
    );
  };
  const ofOutlet = store.ofOutlet.bind(store);
  vi.spyOn(store, 'ofOutlet').mockImplementation((table, storeId) => {
    // The snapshot has its sales by then, and none of what they moved.
    if (table === 'inventory_adjustments' && !store.get('sales', id)) sell();
    return ofOutlet(table, storeId);
  });

  const till = await openTill(server, 'new', owner, store_id);
  expect(store.get('sales', id)).toBeDefined();
  await till(async () => {
    expect(await findDriftAfterSync(store_id)).toEqual({ kinds: [], differences: [], isWhole: true });
    expect(await readRows(`SELECT id FROM sale_items WHERE sale_id = '${id}'`)).toHaveLength(1);
    const [floor] = store
      .ofProduct('inventory_balances', String(product.product_id))
      .filter((row) => row.store_id === store_id && row.location_id === floorOf(store, store_id));
    const held = `SELECT quantity_base FROM inventory_balances WHERE product_id = '${product.product_id}' AND location_id = '${floor?.location_id}'`;
    expect(await readRows(held)).toEqual([{ quantity_base: floor?.quantity_base }]);
  });
}, 60_000);

it('a new till gets fewer sales where receipts are long, which fill its memory as much', async () => {
  const { store } = server;
  const [outlet] = store.all('stores');
  if (!outlet) throw new Error('The demo has no outlet.');
  const countSales = async () => (await recentSalesOf(store, outlet, 300, async () => {})).sales.length;
  const before = await countSales();
  store.change({}, (write) => {
    for (const line of store.ofOutlet('sale_items', outlet.id))
      for (let more = 0; more < 9; more += 1) write.put('sale_items', { ...line, id: randomUUID() });
  });
  expect(await countSales()).toBeLessThan(before / 2);
});
