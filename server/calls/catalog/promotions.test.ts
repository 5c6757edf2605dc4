/*
 * Tests the campaign calls and the reconciliation calls against a fresh server whose clock can be
 * pushed ahead. Each test writes its campaign or payments straight into the store and then works
 * through the owner's client. The first follows one opt-in from refusals through pending and
 * approved to its removal; the second takes a flagged payment from open to resolved.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { PAYMENTS } from '../../payments/settle';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';
import { CAMPAIGNS } from './promotions';

const { storeId, owner, cashier, products } = TINY;
const [COCOA] = products;
const ID = '7b1f3a52-0d5e-4a8e-9d3e-1f2a3b4c5d6e';

let server: TestServer;
let till: TestClient;
/**
 * Milliseconds added to the real time. The server's clock reads it at each call, so raising it
 * moves a server that is already running.
 */
let ahead = 0;
beforeEach(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + ahead) });
  till = await signIn(server, owner);
});
afterEach(() => server.stop());

it('takes a product into a campaign at its own price and within the bounds, and changes its discount', async () => {
  const at = `/marketplace-promotions/stores/${storeId}/campaigns`;
  const bounds = { min_discount_percentage: 5, max_discount_percentage: 50 };
  const dates = { start_date: '2020-01-01T00:00:00Z', end_date: '2099-01-01T00:00:00Z', is_active: true };
  server.store.change({}, (write) =>
    write.put(CAMPAIGNS, { id: ID, title: 'Flash', type: 'flash', ...bounds, ...dates }),
  );
  const optIn = (more: object) =>
    till.post(`${at}/${ID}/opt-ins`, {
      product_id: COCOA.id,
      price_cents: COCOA.price,
      discount_percentage: 10,
      ...more,
    });
  // One above the bound of 50 is bad input, 400. A price one cent off the list price is a
  // conflict, 409.
  await expect(optIn({ discount_percentage: 51 })).rejects.toMatchObject({ status: 400 });
  await expect(optIn({ price_cents: COCOA.price + 1 })).rejects.toMatchObject({ status: 409 });
  await optIn({});
  expect((await optIn({ discount_percentage: 20 })).opt_in).toMatchObject({
    status: 'pending',
    discount_percentage: 20,
  });
  // Steps past the 3000 ms that an opt-in stays pending, without waiting for them.
  ahead += 5000;
  const listed = () => till.get(`${at}/${ID}/opt-ins`).then(({ opt_ins }) => opt_ins);
  // Reading the list is what turns pending into approved.
  expect(await listed()).toEqual([{ product_id: COCOA.id, status: 'approved', discount_percentage: 20 }]);
  await till.delete(`${at}/${ID}/opt-ins/${COCOA.id}`);
  expect(await listed()).toEqual([]);
  await expect((await signIn(server, cashier)).get(at)).rejects.toMatchObject({ status: 403 });
});

it('resolves a payment that came twice once, and knows the same request again', async () => {
  server.store.change({}, (write) =>
    write.put(PAYMENTS, { id: ID, store_id: storeId, amount_cents: 900, status: 'double_payment_flagged' }),
  );
  server.store.change({}, (write) => {
    const card = { store_id: storeId, method: 'card', status: 'paid', created_at: '2026-01-01T10:00:00.000Z' };
    // Both are paid by card, but the sale names just the first, so "unsold" is the one that must
    // turn up as an issue.
    for (const id of ['sold', 'unsold']) write.put(PAYMENTS, { ...card, id, amount_cents: 100 });
    write.put('sales', { id: 'sale', store_id: storeId, payment_ref: 'sold' });
  });
  const at = `/stores/${storeId}/commerce/reconciliation-issues`;
  expect((await till.get(`${at}?state=open`)).issues).toMatchObject([
    { id: ID, amount_cents: 900 },
    { id: 'unsold', type: 'card_without_sale' },
  ]);
  const resolve = (idempotencyKey: string) => till.post(`${at}/${ID}/resolve`, { reason: 'Sent back', idempotencyKey });
  expect([await resolve('a'), await resolve('a')]).toEqual([{ ok: true }, { ok: true, idempotent: true }]);
  // Another key makes it a new request for a payment that is already resolved. The refusal comes
  // in the body, not as an error status.
  expect(await resolve('b')).toMatchObject({ ok: false });
  expect((await till.get(at)).issues).toHaveLength(1);
});
