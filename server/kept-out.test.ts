/*
 * Tries the calls that `allCalls()` lists, as each of five callers who must be kept out of an
 * outlet, and collects those that let something through. The functions in `PEOPLE` bring a caller
 * as far in as real calls allow; the test then repeats the calls with that client and searches the
 * answers. At the end it reads the store's changes to see that nothing was written for the outlet.
 * Each caller gets a new server, so no case sees what another left behind.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, signUp, type TestClient } from './test-client';
import { allCalls, startTestServer, type TestServer, TINY } from './testing';

const { storeId, storeCode, merchantId } = TINY;
const [COCOA] = TINY.products;
const CUSTOMER = 'Adwoa Iddrisu';

let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
  // Gives the customer a known name, so that answers can be searched for it.
  server.store.change({}, (write) => write.put('customers', { id: TINY.customerId, name: CUSTOMER }));
});
afterEach(() => server.stop());

/**
 * Gets a token for the given outlet and puts it into the client's headers. The client passed in is
 * itself changed, and its later calls use that token.
 */
async function join(client: TestClient, outletId: string): Promise<TestClient> {
  const { token } = await client.post('/auth/context', { store_id: outletId });
  client.headers.Authorization = `Bearer ${token}`;
  return client;
}

/** Whoever must not see the outlet, each as far in as they can get. */
const PEOPLE: Record<string, () => Promise<TestClient>> = {
  async 'somebody who only knows the code'() {
    const joiner = await signUp(server, '+233551234502', 'Dela');
    await joiner.post('/stores/join', { storeCode, passcode: '739164' });
    return join(joiner, storeId);
  },
  async 'the owner of another shop'() {
    const other = await signUp(server, '+233551234503', 'Yaa');
    const { id } = await other.post('/settings/stores', { name: 'Elsewhere', store_code: '222-222-GH' });
    return join(other, id);
  },
  async 'the owner, after signing out'() {
    const owner = await signIn(server, TINY.owner);
    await owner.post('/auth/logout');
    return owner;
  },
  async 'a manager who was suspended'() {
    // Signing in comes before the suspension, so the session was good when it was handed out and
    // has to lose its power afterwards.
    const manager = await signIn(server, TINY.cashier);
    const { memberId: id } = TINY.cashier;
    const suspended_at = new Date().toISOString();
    server.store.change({}, (write) =>
      write.put('store_members', { id, role: 'manager', status: 'suspended', suspended_at }),
    );
    return manager;
  },
  async 'whoever found the owner’s phone, which was blocked'() {
    // The device `lost` opens the outlet once while it still may. The block then comes from the
    // same owner on another device, `office`.
    const finder = await signIn(server, TINY.owner, { deviceId: 'lost' });
    await finder.get(`/stores/${storeId}/bootstrap`);
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    await owner.patch(`/stores/${storeId}/devices/lost`, { status: 'blocked' });
    return finder;
  },
};

/** What a device asks before it knows that it is kept out, and to hand in what it still holds. */
const ABOUT_ONESELF =
  /^.stores.:storeId(|.bootstrap|.bootstrap.status|.staff.me.(permissions|status)|.audit-events|.devices.(register|policy|:deviceId.(status|(pending-upload|server-reset)-backup)))$/;

it.each(Object.keys(PEOPLE))(
  'answers %s nothing of the outlet, by any call, and changes nothing there',
  async (who) => {
    const client = await PEOPLE[who]?.();
    // Taken once the caller is set up, so that the writes of the setup don't count as changes.
    const { head } = server.store;
    const ids = { storeId, merchantId, outletId: storeId, productId: COCOA.id, customerId: TINY.customerId };
    // These placeholders get ids from the test data, so a refusal doesn't just mean that the row
    // is missing. Other placeholders get a random id.
    const named = new Map(Object.entries({ ...ids, memberId: TINY.rep.memberId, reportId: 'debtors' }));
    const about = { store_id: storeId, name: 'Mine', phone: '+233200000000', product_id: COCOA.id, amount_cents: 100 };
    const sale = { id: randomUUID(), entity_type: 'products', entity_id: COCOA.id, operation: 'update' };
    const operations = [{ ...sale, payload: { id: COCOA.id, price_cents: 1 } }];
    const open: string[] = [];
    // `/auth/logout` is among the calls left out; it could end the client's session before the
    // rest are tried.
    for (const { method, pattern } of allCalls().filter((call) => !call.pattern.startsWith('/auth/'))) {
      const path = pattern.replace(/:(\w+)/g, (_, name) => named.get(name) ?? randomUUID());
      // The outlet is named in the query, the header and the body as well as in paths that have a
      // place for it, so a call aims at it whichever of them it reads.
      const answer = await fetch(`${server.url}${path}?store_id=${storeId}&preset=all`, {
        method,
        headers: { ...client?.headers, 'X-Store-Id': storeId, 'Content-Type': 'application/json' },
        body: method === 'GET' ? undefined : JSON.stringify({ ...about, operations }),
      });
      const text = await answer.text();
      const isOfOutlet = /:(storeId|merchantId)/.test(pattern) && !ABOUT_ONESELF.test(pattern);
      // Two things count as a leak: success on a call of the outlet that isn't in `ABOUT_ONESELF`,
      // and the product's or customer's name in any answer. So `bootstrap` may succeed, but must
      // not contain either name.
      if ((answer.ok && isOfOutlet) || [COCOA.name, CUSTOMER].some((secret) => text.includes(secret)))
        open.push(`${method} ${pattern}`);
    }
    expect(open).toEqual([]);
    const changed = server.store.changesAfter(head, storeId, 100).map(({ table }) => table);
    // Rows in `devices` may change, as a device that is kept out may still register and report its
    // own state.
    expect(changed.filter((table) => table !== 'devices')).toEqual([]);
  },
);
