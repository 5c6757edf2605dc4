import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import {
  isCustomerRemovalPayload,
  isDuplicateDefaultMergePayload,
  repointCartSnapshot,
  repointParkedSession,
} from '@/lib/sync/review/customer-merge';
import { adoptMergedCustomerInDb } from './customer-merge';

useTestDb();

it('moves everything to the surviving customer, on a device that lacks a table too', async () => {
  const db = await getLocalDb();
  await db.execAsync(`
    INSERT INTO customers (id, store_id, name, credit_balance_cents) VALUES ('old', 's', 'Ama', 900);
    INSERT INTO sales (id, customer_id) VALUES ('sale-1', 'old'), ('sale-2', 'other');
    INSERT INTO use_credit_allocations (id, customer_id) VALUES ('u1', 'old');
    DROP TABLE customer_service_covers`);
  const winner = { id: 'new', tenant_id: 's', name: '', email: '', credit_balance_cents: 100, is_default: 'f' };
  await adoptMergedCustomerInDb(db, { loserId: 'old', winner });
  expect(
    await db.getAllAsync(
      'SELECT id, store_id, name, email, credit_balance_cents, is_default, is_active FROM customers',
    ),
  ).toEqual([
    {
      id: 'new',
      store_id: 's',
      name: 'Unknown Customer',
      email: null,
      credit_balance_cents: 100,
      is_default: 0,
      is_active: 1,
    },
  ]);
  expect(await db.getAllAsync('SELECT customer_id FROM sales ORDER BY id')).toEqual([
    { customer_id: 'new' },
    { customer_id: 'other' },
  ]);
  expect(await db.getFirstAsync('SELECT customer_id FROM use_credit_allocations')).toEqual({ customer_id: 'new' });

  await adoptMergedCustomerInDb(db, { loserId: 'new', winner: { id: 'newest' } });
  expect(await db.getAllAsync('SELECT id FROM customers')).toEqual([]);
  expect(await db.getFirstAsync('SELECT customer_id FROM sales')).toEqual({ customer_id: 'newest' });
});

it('moves the open sale and the parked ones along', () => {
  const named = { customerId: 'old', customerName: 'Ama' };
  const moved = { customerId: 'new', customerName: 'Ama' };
  const cart = { pendingOrder: named, activeVisit: null, checkout: { customerId: 'other' }, items: [1] };
  expect(repointCartSnapshot(cart, 'old', 'new')).toEqual({ ...cart, pendingOrder: moved });
  const parked = { id: 't', cart: { activeVisit: named }, checkout: { customerId: 'old' } };
  expect(repointParkedSession(parked, 'old', 'new')).toEqual({
    id: 't',
    cart: { activeVisit: moved },
    checkout: { customerId: 'new' },
  });
});

it.each([
  ['delete', null, true],
  ['create', { is_active: 0 }, false],
  ['update', { is_active: '0' }, true],
  ['update', { is_active: 'false', deleted_at: '' }, false],
  ['upsert', '{"deleted_at":"2026-01-01"}', true],
  ['update', '{half', false],
])('%s with %j removes a customer: %s', (operation, payload, removes) => {
  expect(isCustomerRemovalPayload(operation, payload)).toBe(removes);
});

it('knows the deletes that only fold walk-in customers', () => {
  const merge = { consolidation_reason: 'duplicate_default_customer', merge_into_customer_id: 'c' };
  expect(isDuplicateDefaultMergePayload(JSON.stringify(merge))).toBe(true);
  expect(isDuplicateDefaultMergePayload({ ...merge, merge_into_customer_id: ' ' })).toBe(false);
});
