/*
 * Starts a server before each test and checks two reports that the owner reads about an outlet:
 * the state of its devices and the month's customer recruiting. The first test feeds the device
 * report by heartbeats, the second writes customer rows straight into the store. Both end by
 * checking that a lesser role gets 403.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, rep } = TINY;
const TILL = '5c1e90a7d2b4_android_TILL1';

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

it('shows what a phone still holds, and since when it has not got through', async () => {
  const cashier = await signIn(server, TINY.cashier, { storeId });
  const report = (pending: number, last_push_at: string | null) =>
    cashier.post('/sync/health/heartbeat', { device_id: TILL, last_push_at, queue_report: { pending, failed: 0 } });
  await report(0, '2025-03-01T10:00:00.000Z');
  // The null must not wipe the time from the first heartbeat, while the queue count does move from
  // 0 to 3.
  await report(3, null);
  const { data } = await owner.get(`/stores/${storeId}/devices/overview`);
  expect(data).toMatchObject([
    {
      deviceId: TILL,
      lastAccount: { name: 'Kofi Boateng', role: 'cashier' },
      queue: { pending: 3 },
      sync: { lastPushAt: '2025-03-01T10:00:00.000Z' },
    },
  ]);
  await expect(cashier.get(`/stores/${storeId}/devices/overview`)).rejects.toMatchObject({ status: 403 });
});

it('counts whom the reps brought in a month, and whose they are now', async () => {
  // Customer a, half an hour before April in UTC, still counts for March, and c, ten minutes into
  // April, doesn't. So created is 2 (a and b), owned is 1 (a), and b, without a primary owner,
  // makes the store pool 1.
  server.store.change({}, (write) => {
    const customer = { store_id: storeId, is_active: true, is_default: false, created_by: rep.id };
    write.put('customers', {
      ...customer,
      id: 'a',
      name: 'A',
      created_at: '2025-03-31T23:30:00Z',
      primary_owner_id: rep.id,
    });
    write.put('customers', { ...customer, id: 'b', name: 'B', created_at: '2025-03-02T08:00:00Z' });
    write.put('customers', { ...customer, id: 'c', name: 'C', created_at: '2025-04-01T00:10:00Z' });
  });
  expect((await owner.get(`/stores/${storeId}/customers/recruiting?month=2025-03`)).data).toEqual({
    store_pool_owned: 1,
    unattributed_created: 0,
    rows: [{ user_id: rep.id, display_name: 'Esi Quaye', created: 2, owned: 1 }],
  });
  const asRep = await signIn(server, rep, { storeId });
  await expect(asRep.get(`/stores/${storeId}/customers/recruiting`)).rejects.toMatchObject({ status: 403 });
});
