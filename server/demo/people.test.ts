/*
 * Checks the demo data through a running server: who can sign in and where they land, how the
 * reps' customers are shared out, and what a rep sees of the debts compared with a manager. The
 * tests read from server.store directly as well as over HTTP, so the answers can be held against
 * the rows behind them.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Row } from '../data/rows';
import { signIn } from '../test-client';
import { startTestServer, type TestServer } from '../testing';
import { DEMO_SIGN_INS } from '.';
import { MANAGER, SALES_REP } from './people';

let server: TestServer;
// One server with the demo merchant serves all tests, so a test that changed data would change it
// for the others too.
beforeAll(async () => {
  server = await startTestServer({ merchant: 'demo' });
});
afterAll(() => server.stop());

it('lets everybody in whom the terminal names, each to where they belong', async () => {
  const places = await Promise.all(
    DEMO_SIGN_INS.map(async (person) => {
      // The owner has two outlets and chooses one.
      const client = await signIn(server, person).catch((error) => error.body.code);
      // A refused sign-in was turned into its error code above, and that string stands in for the
      // place.
      if (typeof client === 'string') return [person.who, client];
      const { merchants } = await client.get('/merchants/mine');
      // The outlet's name if the session has one, else the role in the first merchant, else null
      // for somebody who belongs nowhere yet.
      return [person.who, client.session.store?.name ?? merchants[0]?.member_role_key ?? null];
    }),
  );
  const shop = 'Adom Wholesale, Makola';
  expect(Object.fromEntries(places)).toEqual({
    Owner: 'STORE_SELECTION_REQUIRED',
    Manager: shop,
    Cashier: shop,
    'Sales rep': shop,
    Storekeeper: shop,
    Invited: null,
    Administrator: 'admin',
    'New, no outlet': 'team_member',
  });
});

it('puts about fifteen shops near the market into the books of three reps', () => {
  const reps = new Map(server.store.all('store_members').map((row) => [row.user_id, row.role]));
  const owned = server.store.all('customers').filter((row) => row.primary_owner_id);
  expect(owned).toHaveLength(15);
  expect(new Set(owned.map((row) => row.primary_owner_id)).size).toBe(3);
  // Collects the rows that break the rule instead of counting them, so a failure shows which
  // customers have a wrong owner or no position.
  expect(owned.filter((row) => reps.get(String(row.primary_owner_id)) !== 'agent' || !row.latitude)).toEqual([]);
  const covers = server.store.all('customer_service_covers');
  expect(covers.length).toBeGreaterThan(0);
  expect(covers.filter((row) => row.ends_at)).toEqual([]);
});

it('tells a sales rep what their own book owes, and a manager what everybody does', async () => {
  const owedTo = async (person: typeof SALES_REP) => {
    const client = await signIn(server, person);
    const { data } = await client.get(`/stores/${client.session.store?.id}/customers/outstanding`);
    return data.customers.map(({ id }: { id: string }) => server.store.get('customers', id));
  };
  const rep = server.store.all('users').find(({ phone }) => phone === SALES_REP.phone)?.id;
  const covers = server.store.all('customer_service_covers').filter((cover) => cover.rep_user_id === rep);
  const own = await owedTo(SALES_REP);
  expect(own.length).toBeGreaterThan(0);
  // A rep may also see customers they cover for somebody else, so a foreign owner is fine if a
  // cover names that customer.
  expect(
    own.filter((row: Row) => row.primary_owner_id !== rep && !covers.some((cover) => cover.customer_id === row.id)),
  ).toEqual([]);
  expect((await owedTo(MANAGER)).length).toBeGreaterThan(own.length);
});
