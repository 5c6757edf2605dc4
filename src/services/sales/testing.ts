import { beforeEach, expect, onTestFinished, vi } from 'vitest';
import type { PaymentRequest } from '@/lib/sales/tenders';
import { engineState } from '@/services/local-write/engine-state';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { type TestServer, TINY } from '../../../server/testing';
import { paymentService } from './tenders';

const { storeId, customerId, cashier, products } = TINY;

/** For each test a server, and the till of a cashier who may also void, with the outlet downloaded. */
export function withOpenTill(): () => TestServer {
  const server = withSignedInCashier();
  beforeEach(async () => {
    vi.spyOn(console, 'log').mockImplementation(() => {});
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
    await storeService.downloadAndBootstrapStore(storeId);
  });
  return server;
}

/** A sync that a screen asks for gets its answer once the returned function is called. */
export function onSlowLine(): () => void {
  let connect = () => {};
  const line = new Promise<void>((resolve) => {
    connect = resolve;
  });
  engineState.lastStartMs = 0;
  installSyncEngine((trigger) => line.then(() => runSyncCycle(trigger)));
  onTestFinished(() => installSyncEngine(null));
  return () => connect();
}

/** Two tins of cocoa of the 24 on the floor, at whatever the total says. */
export function cocoaFor(totalCents: number, method: string, amount = totalCents, metadata = {}): PaymentRequest {
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, unit_price_cents: totalCents / 2 };
  const sale = { store_id: storeId, cashier_id: cashier.id, customer_id: customerId, cartItems: [line] };
  return {
    amount,
    currency: 'GHS',
    method,
    metadata: { ...sale, subtotal_cents: totalCents, tax_cents: 0, total_cents: totalCents, ...metadata },
  };
}

export const CHEQUE = { chequeNumber: '000123', bankCode: 'gcb', chequeDate: '2026-03-01', dueDate: '2026-03-08' };

export async function sell(request: PaymentRequest): Promise<string> {
  const { transactionId, message } = await paymentService.processPayment(request);
  if (!transactionId) throw new Error(message);
  return transactionId;
}

export const readSale = (id: string) => readRow('sales', `id = '${id}'`);

export const readBalance = async () => (await readRow('customers', `id = '${customerId}'`))?.credit_balance_cents;

export const readCocoaStock = async () =>
  (await readRow('inventory_balances', `product_id = '${products[0].id}'`))?.quantity_base;

const BOOKS = {
  transactions: 'id, payment_status, total_cents',
  transaction_items: 'id, base_quantity',
  sales: 'id, total_cents, buyer_payment_status, store_funds_status, lifecycle_status, fulfillment_status',
  sale_items: 'id, base_quantity',
  credit_transactions: 'id, amount_cents, type, transaction_id',
  payment_allocations: 'id, sale_id, amount_cents, status',
  customers: 'id, credit_balance_cents',
  inventory_balances: 'product_id, location_id, quantity_base',
};

async function readBooks() {
  const books = [];
  for (const [table, columns] of Object.entries(BOOKS)) {
    books.push({ table, rows: await readRows(`SELECT ${columns} FROM ${table} ORDER BY 1, 2`) });
  }
  return books;
}

/** The server takes all that is queued, comes to the same books, and its copies change nothing here. */
export async function expectServerToAgree({ store }: TestServer): Promise<void> {
  const before = await readBooks();
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  expect(await readBooks()).toEqual(before);
  for (const { table, rows } of before) {
    const servers = store.ofOutlet(table, storeId);
    expect(servers, table).toHaveLength(rows.length);
    for (const row of rows) {
      const filled = Object.entries(row).filter(([, value]) => value !== null && value !== 0);
      expect(servers, table).toContainEqual(expect.objectContaining(Object.fromEntries(filled)));
    }
  }
  expect(store.get('customers', customerId)?.credit_balance_cents).toBe(await readBalance());
}
