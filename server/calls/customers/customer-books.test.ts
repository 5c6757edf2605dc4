/*
 * Checks the calls for owners and covers of a customer against a real test server, with a fresh
 * one for each test. The first test follows one customer through a cover and two transfers; the
 * table after it lists requests that must be refused.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, customerId, rep } = TINY;
const path = `/stores/${storeId}/customers/${customerId}`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

it('covers a customer once, and a transfer ends the cover and is remembered', async () => {
  const cover = { id: crypto.randomUUID(), rep_user_id: rep.id, reason: 'Leave' };
  await owner.post(`${path}/covers`, cover);
  // The same id makes this a repeat, which returns the open cover. The next post has no id, so it
  // counts as a second cover and conflicts.
  expect((await owner.post(`${path}/covers`, cover)).data).toMatchObject({ ...cover, ends_at: null });
  await expect(owner.post(`${path}/covers`, { rep_user_id: rep.id })).rejects.toMatchObject({ status: 409 });

  expect((await owner.post(`${path}/transfer`, { to_owner_id: rep.id })).data.primary_owner_id).toBe(rep.id);
  expect(server.store.get('customer_service_covers', cover.id)?.ends_at).toBeTruthy();
  // The transfer has ended this cover already, and ending it again must not fail.
  await owner.post(`${path}/covers/${cover.id}/end`, {});
  await owner.post(`${path}/transfer`, { to_owner_id: null });
  // Two transfers were made, so a limit of 1 also shows that the newest comes first.
  expect((await owner.get(`${path}/owner-history?limit=1`)).data).toMatchObject([
    { from_owner: rep.id, to_owner: null },
  ]);
});

// The owner gets 403 for a claim too, because only a Sales Rep can claim.
it.each([
  [403, rep, `${path}/transfer`, { to_owner_id: rep.id }],
  [403, rep, `${path}/covers`, { rep_user_id: rep.id }],
  [403, TINY.cashier, `${path}/claim`, {}],
  [403, TINY.owner, `${path}/claim`, {}],
  [400, TINY.owner, `${path}/transfer`, { to_owner_id: TINY.cashier.id }],
  [400, rep, `/stores/${storeId}/customers/${TINY.walkInId}/claim`, {}],
  [404, rep, `/stores/${storeId}/customers/nobody/claim`, {}],
])('refuses with %i (%#)', async (status, who, url, body) => {
  await expect((await signIn(server, who, { storeId })).post(url, body)).rejects.toMatchObject({ status });
});
