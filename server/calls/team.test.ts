/*
 * Plays out the life of a team over HTTP: founding an outlet, joining it, changing roles, removal
 * and return, blocking a device, and a sales rep's van. Each test signs in several people at once
 * and lets the act of one change what another may do. The steps within a test build on each other,
 * so their order matters.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, signUp, TestClient } from '../test-client';
import { startTestServer, type TestServer, TINY } from '../testing';

/**
 * Replaced before each test, so that roles, blocks and stock changed by one test do not reach the
 * next.
 */
let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.stop());

it('takes a newcomer from a phone number to an outlet that sells, and a colleague into its team', async () => {
  const owner = await signUp(server, '+233551234501', 'Naa');
  await owner.post('/auth/set-password', { email: 'naa@shop.example', password: 'kente cloth' });
  await owner.post('/auth/complete-onboarding', { firstName: 'Naa', passcode: '482915', countryCode: 'GH' });
  // The code comes before the outlet: it is handed in when the outlet is founded, and the
  // colleague later joins with it.
  const { store_code } = await owner.post('/settings/store-codes', { country_code: 'GH' });
  const outlet = await owner.post('/settings/stores', { name: 'Naa Fabrics', store_code, country_code: 'GH' });
  await owner.post(`/stores/${outlet.id}/sample-data`);
  const snapshot = await owner.get(`/stores/${outlet.id}/bootstrap`);
  expect(snapshot).toMatchObject({
    store: { name: 'Naa Fabrics' },
    members: [{ role: 'owner' }],
    products: [{ price_cents: 1000 }],
  });
  expect(snapshot.inventory).toMatchObject([{ quantity: 10 }]);

  const byPassword = { email: 'naa@shop.example', password: 'kente cloth' };
  // A fresh client has no session or device from before, and a login by password alone opens no
  // outlet.
  expect(await new TestClient(server.url).post('/auth/login-password', byPassword)).toMatchObject({ store: null });

  const colleague = await signUp(server, '+233551234502', 'Dela');
  // The newcomer asks to be a manager but comes in as a plain team member: the role in the request
  // is not granted by joining.
  const joined = await colleague.post('/stores/join', { storeCode: store_code, passcode: '739164', role: 'manager' });
  expect(joined.membership.role).toBe('team_member');
  // The local form 0551234502 finds the account that signed up as +233551234502.
  expect(await signIn(server, { phone: '0551234502', passcode: '739164' })).toMatchObject({
    session: { store: { id: outlet.id } },
  });
  // One number has one account, so signing up a second time is a conflict.
  await expect(signUp(server, '+233551234502', 'Dela')).rejects.toMatchObject({ status: 409 });
});

it('keeps a team member from what only the owner may do, and lets a removed one back only by restoring', async () => {
  const owner = await signIn(server, TINY.owner);
  const cashier = await signIn(server, TINY.cashier);
  const staff = `/stores/${TINY.storeId}/staff`;
  const toManager = { role: 'manager', pack_ids: [] };
  // A cashier cannot raise their own role; the owner makes the very same request below and
  // succeeds.
  await expect(cashier.patch(`${staff}/${TINY.cashier.memberId}/role`, toManager)).rejects.toMatchObject({
    status: 403,
  });
  await owner.patch(`${staff}/${TINY.cashier.memberId}/role`, toManager);
  // By now the cashier is a manager, and is still refused on the owner's passcode, a colleague's
  // role and the owner's removal. The attempts are functions so that each request is sent only
  // once the one before it was checked.
  for (const attempt of [
    () => cashier.patch(`${staff}/${TINY.owner.memberId}/passcode`, { passcode: '111112' }),
    () => cashier.patch(`${staff}/${TINY.rep.memberId}/role`, toManager),
    () => cashier.delete(`${staff}/${TINY.owner.memberId}`),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ status: 403 });
  }

  await owner.delete(`${staff}/${TINY.cashier.memberId}`);
  // The session from before the removal is still in use here, so access ends at once and not at
  // the next sign-in.
  await expect(cashier.get(`/stores/${TINY.storeId}`)).rejects.toMatchObject({
    status: 403,
    body: { reason: 'revoked' },
  });
  // The phone is that of the removed member, which is how the server recognises them under another
  // name.
  const person = {
    firstName: 'Kofi',
    lastName: 'Boateng',
    phone: TINY.cashier.phone,
    passcode: '112233',
    role: 'cashier',
  };
  // The refusal carries the id of the earlier membership, and that is what the restore call below
  // needs.
  await expect(owner.post(`${staff}/create-member`, person)).rejects.toMatchObject({
    status: 409,
    body: { code: 'MEMBERSHIP_RESTORE_REQUIRED', memberId: TINY.cashier.memberId },
  });
  await owner.post(`${staff}/${TINY.cashier.memberId}/restore`, { role: 'cashier' });
  // The cashier's old client is answered again without a new sign-in, and with the role given at
  // the restoring.
  expect(await cashier.get(`${staff}/me/permissions`)).toMatchObject({ role: 'cashier', full_access: false });
});

it('shuts a blocked device out until a code lets it back in', async () => {
  const owner = await signIn(server, TINY.owner, { deviceId: 'a1_web_OFFICE' });
  const till = await signIn(server, TINY.cashier, { deviceId: 'k7_android_TILL1' });
  const devices = `/stores/${TINY.storeId}/devices`;
  const pull = () => till.post('/sync/pull', { protocol: 'oplog', cursor: '0' });
  // This pull has to succeed first, or the refusal after the block would prove nothing about the
  // block.
  await pull();
  await owner.patch(`${devices}/k7_android_TILL1`, { status: 'blocked', currentDeviceId: 'a1_web_OFFICE' });
  await expect(pull()).rejects.toMatchObject({ status: 403, body: { reason: 'device_blocked' } });
  // A blocked device can still ask for its own status, and so learn why its other calls fail.
  expect(await till.get(`${devices}/k7_android_TILL1/status`)).toMatchObject({ status: 'blocked' });

  const { code } = await owner.post(`${devices}/k7_android_TILL1/generate-code`);
  const identity = { deviceId: 'k7_android_TILL1', fingerprint: 'k7_android', label: 'TILL1', platformId: 'android' };
  expect(await till.post(`${devices}/reclaim`, { code, ...identity })).toMatchObject({ identity: { label: 'TILL1' } });
  await expect(pull()).resolves.toBeDefined();
  // A code works once: the same request that just succeeded is now refused.
  await expect(till.post(`${devices}/reclaim`, { code, ...identity })).rejects.toMatchObject({ status: 400 });
});

it('holds a sales rep to the van until it is empty', async () => {
  const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
  const rep = `/stores/${TINY.storeId}/staff/${TINY.rep.memberId}`;
  // Making the member an agent creates the van in the same request, and the lookup below finds it
  // by its location type.
  const { member } = await owner.patch(`${rep}/role`, {
    role: 'agent',
    pack_ids: [],
    field_stock: { action: 'create' },
  });
  expect(member.role).toBe('agent');
  const van = server.store
    .ofOutlet('inventory_locations', TINY.storeId)
    .find((row) => row.location_type === 'agent_bag');
  // Each move gets a new id, so that the pushes count as separate changes. A positive quantity
  // loads the van, a negative one unloads it.
  const move = (quantity: number) => ({
    id: randomUUID(),
    entity_type: 'inventory',
    entity_id: `${TINY.storeId}:${TINY.products[0].id}`,
    operation: 'update',
    payload: {
      product_id: TINY.products[0].id,
      location_id: van?.id,
      quantity_change: quantity,
      adjustment_type: 'transfer',
    },
  });
  await owner.push(move(3));
  await expect(owner.delete(rep)).rejects.toMatchObject({ status: 409, body: { code: 'FIELD_STOCK_UNSETTLED' } });
  // The van holds 3, so taking 4 would leave -1. A refused push is reported in its answer and does
  // not reject the promise, unlike the other calls here.
  expect(await owner.push(move(-4))).toMatchObject({ success: false, error: 'Insufficient stock at location' });
  // The refused move took nothing, so 3 less 3 leaves the van empty and the rep can be removed.
  await owner.push(move(-3));
  await expect(owner.delete(rep)).resolves.toBeDefined();
});
