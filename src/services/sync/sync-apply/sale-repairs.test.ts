/*
 * Runs the repairs between `sales` and `transactions`, and the making of sales from the till's
 * record, on small hand-made rows. `insert` seeds the tables, a repair is called without a handle
 * and so opens its own transaction, and `column` reads one column back in id order. Expected
 * arrays are therefore positional: the first entry belongs to `a`, the second to `b`. Several
 * cases run the repair twice, since a second run must find nothing to change.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb, type SqlValue } from '@/db';
import { useTestDb } from '@/db/testing';
import {
  healUnconfirmedTransactionOrphans,
  reconcileOnlineSaleFulfillment,
  reconcilePosFulfillmentFromMetadata,
  reconcileSalesSyncedFlag,
} from './sale-repairs';
import { legacyLocalToSales } from './sales-from-transactions';

useTestDb();
// A repair logs whenever it changed rows; the stub keeps that out of the test output.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

/**
 * Columns are taken from each row separately, so rows of one call may have different keys, and
 * what a row omits falls to the table's default. Table and column names go into the SQL as they
 * are; only values are bound.
 */
async function insert(table: string, rows: readonly Record<string, SqlValue>[]): Promise<void> {
  const db = await getLocalDb();
  for (const row of rows) {
    const columns = Object.keys(row);
    const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
    await db.runAsync(sql, Object.values(row));
  }
}

const column = async (table: string, name: string) =>
  (await (await getLocalDb()).getAllAsync(`SELECT ${name} FROM ${table} ORDER BY id`)).map((row) => row[name]);
/**
 * Transaction metadata as text, in the shape from which the fulfilment status is read.
 */
const status = (fulfillmentStatus: string) => JSON.stringify({ fulfillmentStatus });

it('clears the unsent mark of sales that nothing is owed for', async () => {
  const ids = ['a', 'b', 'c', 'd'];
  await insert(
    'sales',
    ids.map((id) => ({ id, synced: 0 })),
  );
  await insert(
    'transactions',
    ids.map((id) => ({ id, synced: id === 'd' ? 0 : 1 })),
  );
  // Only `a` is cleared: its queue row is already synced. A failed cancellation holds `b` back, a
  // pending update holds `c`, and the transaction of `d` is itself unsent. Queue ids may carry a
  // store prefix, so the match is on the end: the last two characters of `:shop:a` are `:a`.
  await insert('sync_queue', [
    { id: '1', entity_type: 'transactions', entity_id: 'shop:a', operation: 'create', sync_status: 'synced' },
    { id: '2', entity_type: 'order_cancellations', entity_id: 'b', operation: 'create', sync_status: 'failed' },
    { id: '3', entity_type: 'transactions', entity_id: 'shop:c', operation: 'update', sync_status: 'pending' },
  ]);
  expect(await reconcileSalesSyncedFlag()).toBe(1);
  expect(await column('sales', 'synced')).toEqual([1, 0, 0, 0]);
  expect(await reconcileSalesSyncedFlag()).toBe(0);
});

it('takes a till sale’s fulfilment from its transaction, past text that isn’t JSON', async () => {
  // Two rows change. `a` goes from not required to packed, which also reopens its completed
  // lifecycle, and `e` goes from placed to delivered. `b` differs only in case and spaces, `c`
  // yields no status from its broken text, and `d` is an online sale, which this repair leaves
  // alone.
  await insert('sales', [
    { id: 'a', fulfillment_status: 'not_required', lifecycle_status: 'completed' },
    { id: 'b', fulfillment_status: 'packed', lifecycle_status: 'open' },
    { id: 'c', fulfillment_status: 'placed', lifecycle_status: 'open' },
    { id: 'd', fulfillment_status: 'placed', channel: 'online_b2c' },
    { id: 'e', fulfillment_status: 'placed', lifecycle_status: 'open' },
  ]);
  await insert('transactions', [
    { id: 'a', metadata: status('packed') },
    { id: 'b', metadata: status(' Packed ') },
    { id: 'c', metadata: '{broken' },
    { id: 'd', metadata: status('packed') },
    { id: 'e', metadata: status('Delivered') },
  ]);
  expect(await reconcilePosFulfillmentFromMetadata()).toBe(2);
  // Comparison ignores case, but the status is written with the capitals that the metadata had.
  expect(await column('sales', 'fulfillment_status')).toEqual(['packed', 'packed', 'placed', 'placed', 'Delivered']);
  expect(await column('sales', 'lifecycle_status')).toEqual(['open', 'open', 'open', null, 'open']);
  expect(await reconcilePosFulfillmentFromMetadata()).toBe(0);
});

it('gives online sales their way back, but not money received on an account', async () => {
  const online = { origin_platform: 'marketplace', fulfillment_status: 'not_required' };
  // The order is asked first, then the transaction, then `placed` is the fallback. `a` takes
  // packed from its order; the order of `b` says only `not_required`, which counts as no answer,
  // so shipped comes from the transaction; `c` has no order and unreadable metadata. `d` and `e`
  // are payments only, and `f` is not an online sale.
  await insert('sales', [
    { id: 'a', ...online, lifecycle_status: '' },
    { id: 'b', ...online, lifecycle_status: 'completed' },
    { id: 'c', ...online, fulfillment_status: null },
    { id: 'd', ...online, source: '{"payment_only":true}' },
    { id: 'e', ...online, source: '{"source":{"type":"Account_Collect"}}' },
    { id: 'f', fulfillment_status: 'not_required', channel: 'in_store' },
  ]);
  await insert('orders', [
    { id: 'a', fulfillment_status: 'packed' },
    { id: 'b', fulfillment_status: 'not_required' },
  ]);
  await insert('transactions', [
    { id: 'b', metadata: status('shipped') },
    { id: 'c', metadata: 'broken' },
  ]);
  expect(await reconcileOnlineSaleFulfillment()).toBe(3);
  const none = 'not_required';
  expect(await column('sales', 'fulfillment_status')).toEqual(['packed', 'shipped', 'placed', none, none, none]);
  // An empty lifecycle becomes open, while the completed one of `b` is kept.
  expect(await column('sales', 'lifecycle_status')).toEqual(['open', 'completed', 'open', null, null, null]);
});

it('takes the server’s transactions off the list of what is to be sent', async () => {
  // Only `a` qualifies. `b` is marked for upload, `c` has an outbox row, which counts in whatever
  // state it is, and `d` is deleted.
  await insert('transactions', [
    { id: 'a', store_id: 'shop', synced: 0, upload_intent: 0 },
    { id: 'b', store_id: 'shop', synced: 0, upload_intent: 1 },
    { id: 'c', store_id: 'shop', synced: 0, upload_intent: 0 },
    { id: 'd', store_id: 'shop', synced: 0, upload_intent: 0, deleted_at: '2026-03-05' },
  ]);
  await insert('sync_queue', [{ id: '1', entity_type: 'transactions', entity_id: 'shop:c', operation: 'create' }]);
  expect(await healUnconfirmedTransactionOrphans()).toBe(1);
  expect(await column('transactions', 'synced')).toEqual([1, 0, 0, 0]);
});

describe('sales made from the till’s record', () => {
  const db = getLocalDb;
  beforeEach(async () => {
    await insert('stores', [{ id: 'shop', merchant_id: 'm', currency_code: 'GHS' }]);
    // `a` is paid in cash, `b` is owed on account, `c` has a status that its sale will lack, and
    // `d` belongs to another store, so a run for `shop` must not pick it up.
    await insert('transactions', [
      { id: 'a', store_id: 'shop', total_cents: 500, payment_method: 'cash', synced: 1, created_at: '2026-03-05' },
      { id: 'b', store_id: 'shop', total_cents: 900, payment_method: 'on_account', metadata: status('placed') },
      { id: 'c', store_id: 'shop', total_cents: 100, metadata: status('packing') },
      { id: 'd', store_id: 'other' },
    ]);
    await insert('transaction_items', [
      { id: 'a1', transaction_id: 'a', product_name: 'Rice' },
      { id: 'a2', transaction_id: 'a', product_name: 'Soap' },
    ]);
  });

  it('say what the till knew, and are made once', async () => {
    await insert('sales', [{ id: 'c', fulfillment_status: 'not_required', cashier_id: 'kofi' }]);
    // `a` and `b` are made; `c` already has a sale.
    expect(await legacyLocalToSales(await db(), 'shop')).toBe(2);
    // Nothing is made this time. The 1 counts the existing sale moving from `not_required` to
    // packing.
    expect(await legacyLocalToSales(await db(), 'shop', 'c')).toBe(1);
    expect(await column('sales', 'id')).toEqual(['a', 'b', 'c']);
    // Without a payment status the till's sale counts as completed, but a method such as
    // `on_account` still makes it unpaid. `c` stays null because an existing sale gets only its
    // fulfilment and lifecycle written.
    expect(await column('sales', 'buyer_payment_status')).toEqual(['paid', 'unpaid', null]);
    expect(await column('sales', 'lifecycle_status')).toEqual(['completed', 'open', 'open']);
    expect(await column('sales', 'cashier_id')).toEqual([null, null, 'kofi']);
    // The currency comes from the store's row, and only when a sale is made.
    expect(await column('sales', 'currency')).toEqual(['GHS', 'GHS', null]);
    expect(await column('sale_items', 'id')).toEqual(['a1', 'a2']);
    expect(await legacyLocalToSales(await db(), 'shop')).toBe(0);
  });

  it('get lost lines back, unless their lines are the server’s', async () => {
    await legacyLocalToSales(await db(), 'shop');
    await (await db()).runAsync("UPDATE sale_items SET deleted_at = '2026-03-06' WHERE id = 'a2'");
    // The sale exists already, so without `repairProjection` its lines wouldn't be looked at. In a
    // repair, copies of till lines don't count as present; otherwise the surviving `a1` would keep
    // `a2` from coming back.
    await legacyLocalToSales(await db(), 'shop', 'a', { repairProjection: true });
    expect(await column('sale_items', 'deleted_at')).toEqual([null, null]);

    await (await db()).runAsync('DELETE FROM sale_items');
    // This id has no match in `transaction_items`, so it counts as the server's line and blocks
    // the till's lines even in a repair.
    await insert('sale_items', [{ id: 'server-line', sale_id: 'a' }]);
    await legacyLocalToSales(await db(), 'shop', 'a', { repairProjection: true });
    expect(await column('sale_items', 'id')).toEqual(['server-line']);
  });
});
