/*
 * Checks what becomes of the server's sales, orders, lines and payment allocations in the local
 * tables. Two tables of cases call the rules for fulfilment and skipping directly; the suites
 * after them write through the sync functions and read the stored row back with rowOf. Ids such as
 * 'o' and 's' recur, so each test needs a database without the rows of the test before it.
 */
import { describe, expect, test } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { upsertOrderFromSync, upsertOrderItemFromSync } from './orders';
import { importPaymentAllocationSnapshot } from './payment-allocations';
import { resolveIncomingSaleFulfillmentStatus, shouldSkipSaleApply } from './sale-fulfillment';
import { upsertSaleFromSync, upsertSaleItemFromSync, upsertSalesFromSync } from './sales';

const AT = '2026-03-05T10:00:00.000Z';
const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';

/**
 * The table's name is put into the SQL text because a name can't be bound as a parameter; the id
 * is bound. Gives null when there is no such row.
 */
async function rowOf(table: string, id: string) {
  const db = await getLocalDb();
  return db.getFirstAsync(`SELECT * FROM ${table} WHERE id = ?`, [id]);
}

// Each case holds the incoming row, the stored status and the result. A missing or not_required
// incoming status doesn't displace a real stored one, which keeps its own casing, while a real
// incoming one wins after trimming. With nothing stored, an online or marketplace sale becomes
// placed. The last two cases show that payment-only and account-collect sales end as not_required
// even over 'packed'.
test.each([
  [{}, 'packing', 'packing'],
  [{ channel: 'online_b2c' }, null, 'placed'],
  [{ channel: 'in_store' }, null, 'not_required'],
  [{ origin_platform: 'marketplace', fulfillment_status: 'NOT_REQUIRED' }, '', 'placed'],
  [{ fulfillment_status: 'not_required' }, 'Packed', 'Packed'],
  [{ fulfillment_status: ' shipped ' }, 'packed', 'shipped'],
  [{ fulfillment_status: 'shipped', source: { payment_only: '1' } }, 'packed', 'not_required'],
  [{ source: '{"source":{"type":"Account_Collect"}}' }, 'packed', 'not_required'],
])('fulfilment of %j over %j is %s', (incoming, stored, expected) => {
  expect(resolveIncomingSaleFulfillmentStatus(incoming, stored)).toBe(expected);
});

// An older version is skipped and a newer one is not. At equal versions the step from not_required
// to placed still gets through, but an empty stored status doesn't open that way. Without versions
// nothing is skipped.
test.each([
  [{ existingVersion: 3, incomingVersion: 2 }, true],
  [{ existingVersion: 2, incomingVersion: 3 }, false],
  [
    { existingVersion: 2, incomingVersion: 2, existingFulfillment: 'not_required', incomingFulfillment: 'placed' },
    false,
  ],
  [{ existingVersion: 2, incomingVersion: 2, existingFulfillment: '', incomingFulfillment: 'placed' }, true],
  [{}, false],
])('whether %j is skipped: %s', (sale, skipped) => {
  expect(shouldSkipSaleApply(sale)).toBe(skipped);
});

describe('sales of the server', () => {
  useTestDb();

  test('a change that carries some columns keeps the others, and a stale one changes nothing', async () => {
    const db = await getLocalDb();
    await upsertSaleFromSync(
      db,
      { id: 's', total_cents: 500, notes: 'gift', source: { platform: 'pos' }, fulfillment_status: 'packed' },
      2,
      AT,
    );
    // Version 3 beats the stored 2, so the row is laid over the stored one: total and notes
    // survive because the change doesn't name them, and 'packed' outlives the incoming
    // not_required.
    await upsertSaleFromSync(db, { id: 's', buyer_payment_status: 'paid', fulfillment_status: 'not_required' }, 3, AT);
    // Version 2 against the stored 3 makes planSaleUpsert return null, so 'old' never reaches the
    // table.
    await upsertSaleFromSync(db, { id: 's', notes: 'old' }, 2, AT);
    expect(await rowOf('sales', 's')).toMatchObject({
      total_cents: 500,
      notes: 'gift',
      source: '{"platform":"pos"}',
      buyer_payment_status: 'paid',
      fulfillment_status: 'packed',
      version: 3,
      synced: 1,
    });
    // The camel-case spelling is read when fulfillment_status is absent; without that the sale
    // would stay 'packed'.
    await upsertSaleFromSync(db, { id: 's', fulfillmentStatus: 'shipped' }, 4, AT);
    expect(await rowOf('sales', 's')).toMatchObject({ fulfillment_status: 'shipped' });
  });

  test('two changes of one sale in a page apply in their order, and text that is no JSON costs only itself', async () => {
    const db = await getLocalDb();
    // Both copies of 's' fall into one page, so the second is planned against the first in memory,
    // not against the database, and one merged row is written. The broken source has become '{}'
    // in the first plan and is carried into the second; left as it was, it would fail the write
    // for 't' as well.
    await upsertSalesFromSync(db, [
      { row: { id: 's', notes: 'first', source: '{broken' }, version: 1, timestamp: AT },
      { row: { id: 't', notes: 'other' }, version: 1, timestamp: AT },
      { row: { id: 's', notes: 'second' }, version: 2, timestamp: AT },
    ]);
    expect(await rowOf('sales', 's')).toMatchObject({ notes: 'second', version: 2, source: '{}' });
    expect(await rowOf('sales', 't')).toMatchObject({ notes: 'other' });
  });

  test('a line without a price source keeps the stored one; other missing values are cleared', async () => {
    const db = await getLocalDb();
    const line = { id: 'l', sale_id: 's', quantity: 2, metadata: { note: 1 }, price_source: 'agreed' };
    await upsertSaleItemFromSync(db, line, AT);
    // This copy has no metadata, so the stored value is cleared, while the null price_source
    // leaves 'agreed' in place. selected_quantity isn't sent and follows the new quantity, 3. The
    // arrival time wins over the row's own updated_at.
    await upsertSaleItemFromSync(db, { id: 'l', sale_id: 's', quantity: 3, price_source: null, updated_at: 'own' }, AT);
    expect(await rowOf('sale_items', 'l')).toMatchObject({
      quantity: 3,
      selected_quantity: 3,
      metadata: null,
      price_source: 'agreed',
      updated_at: AT,
    });
  });
});

describe('orders of the server', () => {
  useTestDb();

  // A missing total is the sum of its parts, 1000 + 150 + 200 = 1350, and a missing subtotal takes
  // the total, 900. As a flag the text '1' counts as set and 'true' doesn't. An empty customer
  // name is kept, but an empty email becomes null. A blank institution name gives way to the
  // trimmed org_name in the metadata.
  test.each([
    [
      { storeId: OUTLET, subtotal_cents: 1000, tax_cents: 150, shipping_cents: 200 },
      { store_id: OUTLET, total_cents: 1350 },
    ],
    [
      { store_id: OUTLET, total_cents: 900 },
      { subtotal_cents: 900, total_cents: 900 },
    ],
    [
      { store_id: OUTLET, total_cents: null },
      { total_cents: 0, status: 'pending', version: 1 },
    ],
    [
      { store_id: OUTLET, revenue_recognized: 'true', buyer_confirmation_required: '1' },
      { revenue_recognized: 0, buyer_confirmation_required: 1 },
    ],
    [
      { store_id: OUTLET, customer_name: '', customer_email: '' },
      { customer_name: '', customer_email: null },
    ],
    [
      { store_id: OUTLET, institution_name: ' ', metadata: '{"source":{"org_name":" Hill School "}}' },
      { institution_name: 'Hill School' },
    ],
  ])('%j is stored as %j', async (order, expected) => {
    expect(await upsertOrderFromSync(await getLocalDb(), { id: 'o', ...order })).toBe(true);
    expect(await rowOf('orders', 'o')).toMatchObject(expected);
  });

  // The refusal shows in the return value; nothing is thrown, so a caller that ignores the result
  // won't notice it.
  test('an order without an outlet is not written', async () => {
    expect(await upsertOrderFromSync(await getLocalDb(), { id: 'o' })).toBe(false);
    expect(await rowOf('orders', 'o')).toBeNull();
  });

  test("names come from the institutions here, then from the till's record", async () => {
    const db = await getLocalDb();
    // 'i2' carries a deleted_at, so its name must not be used. The till's record is found by the
    // order's own id, which is why the transaction is called 'o2'. The blanks around 'Clinic'
    // check the trimming.
    await db.execAsync(`
      INSERT INTO institutions (id, name, deleted_at) VALUES ('i1', ' Clinic ', NULL), ('i2', 'Gone', 'x');
      INSERT INTO transactions (id, metadata) VALUES ('o2', '{"institutionName":"From the till"}')`);
    await upsertOrderFromSync(db, { id: 'o1', store_id: OUTLET, institution_id: 'i1' });
    await upsertOrderFromSync(db, { id: 'o2', store_id: OUTLET, institution_id: 'i2' });
    expect(await rowOf('orders', 'o1')).toMatchObject({ institution_name: 'Clinic' });
    expect(await rowOf('orders', 'o2')).toMatchObject({ institution_name: 'From the till' });
  });

  test("an order's line becomes a line of the sale; one without an order is refused", async () => {
    const db = await getLocalDb();
    // The line names no order itself, so the third argument supplies the sale_id. The text '2'
    // reads back as the number 2, and base_quantity, which isn't sent, follows it.
    expect(await upsertOrderItemFromSync(db, { id: 'l1', quantity: '2' }, 'o')).toBe(true);
    expect(await upsertOrderItemFromSync(db, { id: 'l2' })).toBe(false);
    expect(await rowOf('sale_items', 'l1')).toMatchObject({ sale_id: 'o', quantity: 2, base_quantity: 2 });
  });
});

describe('payment allocations', () => {
  useTestDb();

  test('only those of this outlet that are not being sent and whose rows are here are written', async () => {
    const db = await getLocalDb();
    // Each row here serves one case: 'sending' has an outbox row in progress and must be left
    // alone, 'only-commerce' exists in sales but not in transactions, and 'known' has a note that
    // a null from the server must not erase.
    await db.execAsync(`
      INSERT INTO customers (id) VALUES ('c');
      INSERT INTO credit_transactions (id) VALUES ('p');
      INSERT INTO transactions (id) VALUES ('s');
      INSERT INTO sales (id) VALUES ('only-commerce');
      INSERT INTO payment_allocations (id, amount_cents, server_note) VALUES ('known', 1, 'kept');
      INSERT INTO sync_queue (id, entity_type, entity_id, operation, sync_status)
      VALUES ('q', 'payment_allocations', 'sending', 'create', 'processing')`);
    const row = { tenant_id: OUTLET, customer_id: 'c', credit_transaction_id: 'p', sale_id: 's', amount_cents: 5 };
    const written = await importPaymentAllocationSnapshot(db, OUTLET, {
      paymentAllocations: [
        { ...row, id: 'new' },
        { ...row, id: 'known', server_note: null },
        { ...row, id: 'sending' },
        { ...row, id: 'no-till-sale', sale_id: 'only-commerce' },
      ],
      paymentBalanceAllocations: [
        { ...row, id: 'b', version: '2.6' },
        { ...row, id: 'foreign', tenant_id: 'other' },
      ],
      useCreditAllocations: [{ ...row, id: 'u', credit_transaction_id: undefined, version: -4 }],
    });
    // Of the four payment allocations 'new' and 'known' are written; 'sending' is still on its way
    // out and 'no-till-sale' has no transaction here. 'foreign' belongs to another outlet, which
    // leaves one balance share. The use-credit row counts although it has no credit transaction.
    expect(written).toEqual({ allocations: 2, balanceShares: 1, useCredit: 1 });
    expect(await rowOf('payment_allocations', 'new')).toMatchObject({ store_id: OUTLET, status: 'applied' });
    expect(await rowOf('payment_allocations', 'known')).toMatchObject({ amount_cents: 5, server_note: 'kept' });
    // Versions are made whole numbers of at least 1: '2.6' is rounded to 3, and -4 below becomes
    // 1.
    expect(await rowOf('payment_balance_allocations', 'b')).toMatchObject({ version: 3 });
    expect(await rowOf('use_credit_allocations', 'u')).toMatchObject({ version: 1 });
  });
});
