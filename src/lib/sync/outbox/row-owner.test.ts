/*
 * Runs each outlet case through both forms of the owner rule, the function and the SQL expression,
 * and expects the same answer from them. The two are separate code paths, so a change to the order
 * of precedence in one has to be made in the other, and a case added to the table guards both. The
 * author rule has no SQL form here and is tested on the function alone.
 */
import { describe, expect, it } from 'vitest';
import { createPhoneDriver } from '../../../../test/phone/driver';
import { QUEUE_OWNER_STORE_SQL, queuedRowOwnerStoreId, queuedRowOwnerUserId } from './row-owner';

/**
 * Upper case shows that owners come out in lower case. The text is 36 characters long, so in
 * `OUTLET:s` the colon is character 37, the position that the SQL looks for.
 */
const OUTLET = 'AAAAAAAA-0000-4000-8000-000000000001';
const outlet = OUTLET.toLowerCase();

describe('the outlet of a queued row', () => {
  const cases: [what: string, type: string, id: string, payload: unknown, owner: string | null][] = [
    ['named in the payload', 'customers', 'c', { store_id: ' Shop-A ' }, 'shop-a'],
    ['the first name that isn’t blank', 'customers', 'c', { store_id: ' ', tenant_id: 'b' }, 'b'],
    ['named in the sale', 'transactions', 'other:t', { transaction: { store_id: 'a' } }, 'a'],
    ['named by a number', 'customers', 'c', { storeId: 7 }, '7'],
    ['before the colon of a sale’s id', 'transactions', 'Shop-A:t', { items: [] }, 'shop-a'],
    ['before the colon when the payload is no JSON', 'inventory', 'shop-a:p', 'broken', 'shop-a'],
    ['an outlet’s UUID before any colon', 'sales', `${OUTLET}:s`, {}, outlet],
    ['no outlet before the colon of other ids', 'customers', 'shop-a:c', {}, null],
    ['no outlet in half an id', 'transactions', ':t', {}, null],
    ['noted by the outbox', 'customers', 'c', { local_outbox_store_id: 'a' }, 'a'],
    ['the payload’s own before the noted one', 'customers', 'c', { store_id: 'a', local_outbox_store_id: 'b' }, 'a'],
    ['the noted one for parts of a product', 'product_images', 'i', { store_id: 'a', local_outbox_store_id: 'b' }, 'b'],
    ['a price tier’s own', 'product_price_tiers', 't', { store_id: 'a', local_outbox_store_id: 'b' }, 'a'],
    ['nowhere', 'customers', 'c', [], null],
  ];

  it.each(cases)('%s', async (_what, entity_type, entity_id, payload, owner) => {
    // Text goes in as it stands, so that 'broken' reaches both forms as invalid JSON.
    const text = typeof payload === 'string' ? payload : JSON.stringify(payload);
    expect(queuedRowOwnerStoreId({ entity_type, entity_id, payload: text })).toBe(owner);

    const db = await createPhoneDriver().open('owner.db');
    // The subquery supplies the three columns that the expression reads, so the case needs no row
    // in a queue table.
    const row = await db.getFirstAsync(
      `SELECT ${QUEUE_OWNER_STORE_SQL} AS owner FROM (SELECT ? AS entity_type, ? AS entity_id, ? AS payload)`,
      [entity_type, entity_id, text],
    );
    expect(row?.owner).toBe(owner);
  });
});

it('finds the author in the payload before the row', () => {
  // The spaces and the capital show that the row's own id is normalized too, once the payload
  // names nobody.
  const row = { entity_type: 'transactions', entity_id: 't', created_by_user_id: ' U1 ' };
  expect(queuedRowOwnerUserId({ ...row, payload: { transaction: { cashier_id: 'U2' } } })).toBe('u2');
  expect(queuedRowOwnerUserId({ ...row, payload: null })).toBe('u1');
});
