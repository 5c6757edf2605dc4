/*
 * Checks the rules of an outlet's profile, payouts, closing and till payments through real
 * requests to a test server. Each test gets its own server and a signed-in owner, and writes to
 * `server.store` directly where it needs a state to start from. Most then try a refused request
 * and an accepted one side by side.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, merchantId, products, cashier } = TINY;
const at = `/stores/${storeId}`;
let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

/**
 * The spaces are meant: the route strips them before it checks the number.
 */
const PAYOUT = { mobile_network: 'mtn-gh', account_number: '024 000 0001', account_name: 'Ama' };
const CLOSE = { typed_store_name: 'Tiny Shop', reason: 'The lease ends', remove_by: '2099-01-01T00:00:00.000Z' };

it.each([
  ['put', '/payout-profile', PAYOUT],
  ['put', '/profile', { marketplace_visibility: 'hidden' }],
  ['post', '/close', CLOSE],
] as const)('leaves %s %s to the owner', async (method, path, body) => {
  // The cashier becomes a manager, who may change settings but isn't the owner.
  server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  const manager = await signIn(server, cashier, { storeId });
  // A manager may change the phone number on the same route, so the 403 for
  // `marketplace_visibility` comes from that field and not from the route.
  await manager.put(`${at}/profile`, { phone: '+233200000009' });
  await expect(manager[method](at + path, body)).rejects.toMatchObject({ status: 403 });
  // The same body works for the owner, which shows that it was the person who was refused.
  await owner[method](at + path, body);
});

it('keeps the phone number without which an outlet’s tills let nobody in', async () => {
  const profile = (body: object) => owner.put(`${at}/profile`, body);
  // While no number is stored, an empty one is accepted. Once there is one, null and a blank are
  // refused, but another number is fine.
  server.store.change({}, (write) => write.put('stores', { id: storeId, phone: null }));
  await profile({ phone: '', email: 'shop@example.com' });
  await profile({ phone: '+233200000009' });
  for (const phone of [null, ' ']) await expect(profile({ phone })).rejects.toMatchObject({ status: 400 });
  await profile({ phone: '+233200000010' });
});

it('shows no whole payout number, and has every change of it looked at', async () => {
  await owner.put(`${at}/payout-profile`, PAYOUT);
  // Marked as verified by hand, so that the test can see the next save take it back to pending.
  server.store.change({}, (write) =>
    write.put('payout_profiles', { store_id: storeId, verification_status: 'verified' }),
  );
  // Without a number the stored one stays, as its last four digits show. Even so the profile has
  // to be verified again.
  const { payout_profile } = await owner.put(`${at}/payout-profile`, { ...PAYOUT, account_number: undefined });
  expect(payout_profile).toMatchObject({ masked_account_number: '•••• 0001', verification_status: 'pending' });
  expect(payout_profile).not.toHaveProperty('account_number');
});

it('takes online stock from a warehouse only by name: the one from before, else the default that serves the outlet', async () => {
  const fulfil = (on: boolean, id?: string) =>
    owner
      .put(`${at}/profile`, { fulfill_from_warehouse: on, fulfillment_warehouse_location_id: id })
      .then(({ store }) => store.fulfillment_warehouse_location_id);
  // There is no warehouse yet to take stock from.
  await expect(fulfil(true)).rejects.toMatchObject({ status: 409 });
  const place = { merchant_id: merchantId, location_type: 'warehouse', is_active: true };
  server.store.change({}, (write) => {
    write.put('inventory_locations', { id: 'osu', name: 'Osu', code: 'o', ...place });
    write.put('inventory_locations', { id: 'tema', name: 'Tema', code: 't', is_default: true, ...place });
  });
  // The calls run in this order: without a name the default, Tema, is taken, and then Osu by name.
  expect([await fulfil(true), await fulfil(true, 'osu')]).toEqual(['tema', 'osu']);
  await fulfil(false);
  // Osu was the last choice and outlives the switching off. Falling back to the default would give
  // Tema.
  expect(await fulfil(true)).toBe('osu');
});

it('charges nobody for a new sale at a closing outlet', async () => {
  const charge = () =>
    owner.post('/payments/initiate', {
      method: 'card',
      amount_cents: 1000,
      email: 'a@b.gh',
      metadata: {
        store_id: storeId,
        total_cents: 1000,
        cartItems: [{ product_id: products[0].id, quantity: 1, unit_price_cents: 1000, subtotal_cents: 1000 }],
      },
    });
  // This charge succeeds, so the later refusal can only come from the closing.
  await charge();
  await owner.post(`${at}/close`, CLOSE);
  await expect(charge()).rejects.toMatchObject({ body: { code: 'OUTLET_CLOSING' } });
  // Cancelling asks for the name and the reason as well, hence the same body. The second call must
  // succeed too.
  for (const _time of ['first', 'after a lost answer']) await owner.delete(`${at}/close`, CLOSE);
  await charge();
});

it('leaves a till at least one way to take money', async () => {
  // Cash on delivery isn't named here, and what remains of it doesn't count as a way to pay at the
  // till.
  const off = { cash: false, card: false, mobile_money: false };
  await expect(owner.put(`${at}/till-payment-methods`, { methods: off })).rejects.toMatchObject({ status: 400 });
});
