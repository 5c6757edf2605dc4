/*
 * Tests the field plan over HTTP: monthly goals for the team and its reps, routes with their
 * stops, and sales goals for products. Each test starts a new server with the customers a, b and
 * c, whose short ids let a route be written as a string such as 'abc'. Results are checked partly
 * through the calls and partly in the store's tables, where a removed row may remain with
 * deleted_at set.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, rep } = TINY;
const plan = `/stores/${storeId}/field-plan`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
  server.store.change({}, (write) => {
    for (const id of ['a', 'b', 'c']) write.put('customers', { id, store_id: storeId, name: id, is_active: true });
  });
});
afterEach(() => server.stop());

/**
 * Leaves out rows marked as deleted, so the counts below speak of what still holds.
 */
const live = (table: string) => server.store.all(table).filter((row) => !row.deleted_at);

it('keeps the month’s goals; an emptied override is gone, and the team’s hold again', async () => {
  const team = { sales_cents: 50_000, visits: 10 };
  // The rep gets a goal for visits only; sales_cents reads back as null instead of taking over the
  // team's figure.
  await owner.put(`${plan}/targets`, { month: '2025-03', team, agents: [{ agent_user_id: rep.id, visits: 20 }] });
  const read = await owner.get(`${plan}/targets?month=2025-03`);
  expect(read.data).toMatchObject({ team, agents: [{ user_id: rep.id, goals: { visits: 20, sales_cents: null } }] });
  const nulls = { sales_cents: null, visits: null, new_customers: null, attendance_pct: null };
  // Nulls in all six goals empty the override, so the rep's goals become null as a whole. The team
  // isn't sent this time and keeps its figures.
  const saved = await owner.put(`${plan}/targets`, {
    month: '2025-03',
    agents: [{ agent_user_id: rep.id, ...nulls, visits_pct: null, productive_pct: null }],
  });
  expect(saved.data).toMatchObject({ team, agents: [{ goals: null }] });
  // The row left is the team's; the rep's was removed and not kept with empty fields.
  expect(live('agent_targets')).toHaveLength(1);
  // A percentage may not pass 100.
  await expect(owner.put(`${plan}/targets`, { month: '2025-03', team: { visits_pct: 101 } })).rejects.toMatchObject({
    status: 400,
  });
});

it('keeps a weekday’s route and one date’s apart, and drops one that has no stops', async () => {
  // Each letter becomes one stop, in the order of the string.
  const stops = (ids: string) => [...ids].map((customer_id) => ({ customer_id, planned_time: '09:30' }));
  const save = (said: object) => owner.put(`${plan}/routes`, { agent_user_id: rep.id, ...said });
  await save({ weekday: 1, zone_name: 'North', stops: stops('abc') });
  await save({ date: '2025-03-10', stops: stops('a') });
  // Saving again replaces Monday's stops: a is gone, and c now comes before b.
  await save({ weekday: 1, zone_name: 'North', stops: stops('cb') });
  const monday = await owner.get(`${plan}/routes?agent_user_id=${rep.id}&weekday=1`);
  expect(monday.data).toMatchObject({
    route: { zone_name: 'North' },
    stops: [{ customer_id: 'c' }, { customer_id: 'b' }],
  });
  // An empty list removes the route for that date, and Monday's stays as it was.
  await save({ date: '2025-03-10', stops: [] });
  expect((await owner.get(`${plan}/routes?agent_user_id=${rep.id}&date=2025-03-10`)).data).toEqual({ stops: [] });
  // One route with two stops is left, so the dropped route and the replaced lists leave no live
  // stops behind.
  expect([live('agent_routes').length, live('agent_route_stops').length]).toEqual([1, 2]);
  // A customer may stand only once on a route.
  await expect(save({ weekday: 1, stops: stops('aa') })).rejects.toMatchObject({ status: 400 });
});

// Runs the same test for both ways of deleting a customer, since each has to clear the stops.
it.each<[string, (id: string) => Promise<unknown>]>([
  [
    'at a till',
    (entity_id) =>
      owner.push({ id: randomUUID(), entity_type: 'customers', operation: 'delete', entity_id, payload: {} }),
  ],
  [
    'on a rep’s word',
    async (customer_id) => {
      const wishes = `/stores/${storeId}/customer-delete-recommendations`;
      // The wish alone deletes nobody here; the customer goes with the approval that follows.
      const { data } = await owner.post(wishes, { customer_id, reason: 'The shop has closed' });
      await owner.post(`${wishes}/${data.id}/approve`);
    },
  ],
])('sends nobody to a customer who was deleted %s', async (_, remove) => {
  const id = randomUUID();
  server.store.change({}, (write) => write.put('customers', { id, store_id: storeId, name: 'Gone', is_active: true }));
  const stops = ['a', id, 'b'].map((customer_id) => ({ customer_id, planned_time: null }));
  await owner.put(`${plan}/routes`, { agent_user_id: rep.id, weekday: 1, stops });
  await remove(id);
  // Only the deleted customer's stop is gone, and the others keep their order.
  expect(live('agent_route_stops').map(({ customer_id }) => customer_id)).toEqual(['a', 'b']);
});

it('saves a product’s goal as it stands, also in a pack that the product has lost', async () => {
  const goal = { product_id: TINY.products[0].id, metric_type: 'units', target_value: 24 };
  const save = (target_uom_id: string | null) =>
    owner.put(`${plan}/product-targets`, { products: [{ ...goal, target_uom_id }] });
  await save(null);
  const [row] = live('outlet_product_sales_targets');
  const pack = { target_uom_id: 'crate', target_uom_name: 'Crate', conversion_factor: 12 };
  // Puts a crate on the saved goal directly in the store, which leaves a goal in a pack that the
  // product itself doesn't have.
  server.store.change({}, (write) => write.put('outlet_product_sales_targets', { id: String(row?.id), ...pack }));
  // The goal is accepted because it already stands in that pack. The target stays 24, but the
  // factor falls from 12 to 1.
  expect((await save('crate')).data.products).toMatchObject([{ target_value: 24, conversion_factor: 1 }]);
  // The same request a second time is refused, so the allowance holds for the goal as it stood
  // before.
  await expect(save('crate')).rejects.toMatchObject({ status: 400 });
});

it('is closed to whoever doesn’t manage the sales reps', async () => {
  // A rep is turned away from reading the goals and from writing them, even with an empty list of
  // products.
  const asRep = await signIn(server, rep, { storeId });
  for (const part of ['targets?month=2025-03', 'product-targets?month=2025-03'])
    await expect(asRep.get(`${plan}/${part}`)).rejects.toMatchObject({ status: 403 });
  await expect(asRep.put(`${plan}/product-targets`, { products: [] })).rejects.toMatchObject({ status: 403 });
});
