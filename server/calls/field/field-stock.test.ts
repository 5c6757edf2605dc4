/*
 * Plays out van assignments, settlements and deletions over HTTP-style calls against a test server
 * that is started anew for each test. The owner is signed in beforehand as office, and other
 * people sign in where a test needs them. Roles and other starting conditions are often written
 * straight into server.store, past the calls and their checks. A refused post, patch or delete
 * rejects its promise, so a bare awaited call also asserts that the call went through.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { clearSamples } from '../../books/catalog/samples';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, rep, cashier, owner, products } = TINY;
const vans = `/stores/${storeId}/field-stock`;
/**
 * Matched with toMatchObject, so only the status and the code count and the wording of the message
 * is free to change.
 */
const IN_USE = { status: 409, body: { code: 'FIELD_STOCK_IN_USE' } };
const NOT_EMPTY = { status: 409, body: { code: 'FIELD_STOCK_NOT_EMPTY' } };

let server: TestServer;
let office: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  office = await signIn(server, owner);
});
// The server is stopped after each test, so vans made in one test can't turn up in the list of the
// next.
afterEach(() => server.stop());

const newVan = async (name: string): Promise<string> => (await office.post(vans, { name })).van.id;
/**
 * Writes the member's row directly and synchronously, so no staff call has a say in it. Further
 * columns, such as pack_rights, go in through more.
 */
const setJob = (person: { memberId: string }, role: string, more = {}) =>
  server.store.change({}, (write) => write.put('store_members', { id: person.memberId, role, ...more }));

it('gives each rep one van at most, asks before a van changes hands, and deletes none that is assigned or loaded', async () => {
  const [first, second] = [await newVan('First'), await newVan('Second')];
  const give = (van: string, person: { id: string }, more = {}) =>
    office.post(`${vans}/${van}/assign`, { user_id: person.id, ...more });
  // Keyed by name, so the checks below don't depend on the order in which vans are listed.
  const holders = async () =>
    Object.fromEntries((await office.get(vans)).vans.map((van: { name: string }) => [van.name, van]));

  await expect(give(first, cashier)).rejects.toMatchObject({ body: { code: 'NOT_A_SALES_REP' } });
  await give(first, rep);
  // Nothing has been loaded yet, so here it is the assignment alone that stops the deletion.
  await expect(office.delete(`${vans}/${first}`)).rejects.toMatchObject(NOT_EMPTY);
  const items = [{ product_id: products[0].id, quantity: 4 }];
  await (await signIn(server, rep)).post(`/stores/${storeId}/agent-bags/me/loadout`, { items });

  // The second van is free; the question arises because the rep still holds the first one.
  await expect(give(second, rep)).rejects.toMatchObject(IN_USE);
  await give(second, rep, { confirm_in_use: true });
  // The rep moved but the goods didn't: the first van lost its holder and still carries the 4
  // units of one product.
  expect(await holders()).toMatchObject({
    First: { assigned_user_id: null, unit_count: 4, sku_count: 1 },
    Second: { assigned_user_id: rep.id, assignee_name: 'Esi Quaye', in_use: true },
  });
  // Now the van has no holder, so this time its load is what blocks the deletion.
  await expect(office.delete(`${vans}/${first}`)).rejects.toMatchObject(NOT_EMPTY);

  // The cashier was refused above for not being a rep. With that out of the way, the next refusal
  // can only come from the van being held.
  setJob(cashier, 'agent');
  await expect(give(second, cashier)).rejects.toMatchObject(IN_USE);
  await office.post(`${vans}/${second}/unassign`);
  await office.delete(`${vans}/${second}`);
  // Deleting again has to succeed quietly, as a client would do that never got the first answer.
  await office.delete(`${vans}/${second}`);
  expect(Object.keys(await holders())).toEqual(['First']);
});

it('gives a rep who has a van the new one that was asked for, once', async () => {
  const old = await newVan('Old');
  await office.post(`${vans}/${old}/assign`, { user_id: rep.id });
  const job = { role: 'agent', field_stock: { action: 'create', id: 'new-van', name: 'New' } };
  // The same request goes out twice with the same van id, which must lead to one new van and not
  // two.
  for (const _again of [1, 2]) await office.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, job);
  const held = (await office.get(vans)).vans.map((van: Record<string, unknown>) => [van.name, van.assigned_user_id]);
  // An exact comparison, so a second New would fail it, as would an Old that kept its rep.
  expect(held).toEqual([
    ['Old', null],
    ['New', rep.id],
  ]);
});

it('names a van that nobody named after whoever has it', async () => {
  // No name is sent, so the van gets one made from its holder's.
  const job = { role: 'agent', field_stock: { action: 'create' } };
  await office.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, job);
  const name = async () => (await office.get(vans)).vans[0].name;
  const first = await name();
  expect(first).toMatch(/.’s Van Inventory$/);
  const { id } = (await office.get(vans)).vans[0];
  await office.post(`${vans}/${id}/unassign`);
  setJob(cashier, 'agent');
  // The name must follow the van to its next holder, even after a spell with none.
  await office.post(`${vans}/${id}/assign`, { user_id: cashier.id });
  expect(await name()).not.toBe(first);
});

it('lets nobody check their own van, and a manager release none by force', async () => {
  const van = await newVan('Van');
  await office.post(`${vans}/${van}/assign`, { user_id: rep.id });
  const settlement = { rep_user_id: rep.id, cash_counted_cents: 0, counted_by_product: {} };
  // The rep is given the right to settle, so that the refusal comes from the van being their own
  // and not from a missing right.
  setJob(rep, 'agent', { pack_rights: ['agents:settle'] });
  const self = await signIn(server, rep);
  await expect(self.post(`${vans}/${van}/settle`, settlement)).rejects.toMatchObject({ body: { code: 'OWN_VAN' } });

  setJob(cashier, 'manager');
  const manager = await signIn(server, cashier);
  const release = { ...settlement, reason: 'In hospital' };
  await expect(manager.post(`${vans}/${van}/release`, release)).rejects.toMatchObject({ status: 403 });
  // A manager may settle though the release was refused. The release by the owner after this only
  // works while the rep still has the van, so it also shows that settling leaves the assignment
  // alone.
  await manager.post(`${vans}/${van}/settle`, settlement);
  await office.post(`${vans}/${van}/release`, release);
  expect((await office.get(vans)).vans).toMatchObject([{ assigned_user_id: null }]);
});

it('takes in a newcomer whose van went to somebody else since they were invited', async () => {
  const van = await newVan('Van');
  // Turns the cashier's membership over to the owner, which leaves the cashier outside the outlet
  // and free to be invited.
  server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, user_id: owner.id }));
  const field_stock = { action: 'assign', location_id: van };
  const invited = { userId: cashier.id, role: 'agent', field_stock };
  const { invitation } = await office.post(`/stores/${storeId}/invitations`, invited);
  await office.post(`${vans}/${van}/assign`, { user_id: rep.id });
  const newcomer = await signIn(server, cashier);
  // Accepting must go through although the promised van is taken; the check after it shows that
  // the rep keeps the van.
  await newcomer.post(`/stores/invitations/${invitation.id}/accept`, { useDefaultPasscode: true });
  expect((await office.get(vans)).vans).toMatchObject([{ assigned_user_id: rep.id }]);
});

it('settles a van whose products were deleted, or were samples that are gone', async () => {
  const van = await newVan('Van');
  await office.post(`${vans}/${van}/assign`, { user_id: rep.id });
  const [cocoa, sample] = products;
  const items = [cocoa, sample].map(({ id }) => ({ product_id: id, quantity: 4 }));
  await (await signIn(server, rep)).post(`/stores/${storeId}/agent-bags/me/loadout`, { items });

  const { store } = server;
  // Read before the deletion, which wants the product's name as confirmation.
  const name = store.get('products', cocoa.id)?.name;
  await office.delete(`/merchants/${TINY.merchantId}/products/${cocoa.id}`, { confirm_name: name });
  // The second product is turned into a sample in the same change that clears the samples.
  store.change({}, (write) => {
    write.put('products', { id: sample.id, is_demo: true });
    clearSamples(write, store, storeId);
  });
  // Packed from the van by somebody who hadn't heard of it yet.
  const movement = { adjustment_id: crypto.randomUUID(), product_id: cocoa.id, location_id: van, quantity_change: -1 };
  const payload = { ...movement, store_id: storeId, adjustment_type: 'sale' };
  const late = {
    id: 'late',
    entity_type: 'inventory',
    entity_id: `${storeId}:${cocoa.id}`,
    operation: 'update',
    payload,
  };
  expect(await office.push(late)).toMatchObject({ success: true });

  // Nothing is reported as counted, although both products were loaded.
  const settlement = { rep_user_id: rep.id, cash_counted_cents: 0, counted_by_product: {} };
  await office.post(`${vans}/${van}/settle`, settlement);
  await office.post(`${vans}/${van}/unassign`);
  // The strictest check comes last: a loaded van can't be deleted, so getting through shows that
  // settling emptied it of both vanished products.
  await office.delete(`${vans}/${van}`);
});
