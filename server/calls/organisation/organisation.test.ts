/*
 * Calls the organisation's routes for catalogs, warehouses, suppliers, team and outlet assets
 * through signed-in test clients, against a server that is started anew before each test.
 * `server`, `owner` and `kiosk` are shared by the tests and filled in beforeEach. Where a test
 * needs a role or a stock level, it writes straight to `server.store`, and clients that are
 * already signed in meet the new state on their next call. Refusals are told apart by HTTP status
 * or by the `code` in the body.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { moveStock } from '../../books/stock/stock';
import type { StoreRow } from '../../data/rows';
import { signIn, type TestClient } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, catalogId, storeId, products } = TINY;
const at = `/merchants/${merchantId}`;

/**
 * Replaced before each test, so nothing written by one test reaches the next. `server` has to come
 * first, since the outlet and the client are both made from it.
 */
let server: TestServer;
let owner: TestClient;
let kiosk: StoreRow;
beforeEach(async () => {
  server = await startTestServer();
  kiosk = openSecondOutlet(server.store);
  owner = await signIn(server, TINY.owner, { storeId });
});
// The result is returned, not dropped, so that Vitest waits for a promise before it goes on to the
// next test.
afterEach(() => server.stop());

/**
 * Reads the rows themselves and not a call's answer. A listing that was switched off keeps its
 * row, so it has to be filtered out by `is_active`.
 */
const listedAt = (outletId: string) =>
  server.store
    .ofOutlet('store_products', outletId)
    .filter((row) => row.is_active)
    .map((row) => row.product_id);

// Every entry runs three checks: a cashier is refused, the owner is refused at another
// organisation, and the owner gets through at their own. The bodies must therefore be valid, if
// often empty, or the last check would fail.
it.each([
  ['post', '/catalogs', { name: 'Bar' }],
  ['patch', `/catalogs/${catalogId}`, { name: 'Bar' }],
  ['put', `/outlets/${storeId}/assets`, {}],
  ['post', '/warehouses', { name: 'Tema' }],
  ['patch', `/outlets/${storeId}/catalog-listings`, {}],
  ['put', '/catalog/price-update', { rows: [] }],
  ['patch', `/catalogs/${catalogId}/unit-rules`, { changes: [] }],
  ['get', '/suppliers', {}],
  ['get', '/team', {}],
  ['post', '/team', { firstName: 'Yaw', lastName: 'Asante', phone: '+233240000044', passcode: '864209' }],
] as const)('lets the owner %s %s, no cashier, and nobody at another organisation', async (method, path, body) => {
  const cashier = await signIn(server, TINY.cashier, { storeId });
  await expect(cashier[method](at + path, body)).rejects.toMatchObject({ status: 403 });
  // The outlet in such a path is real but is not one of the organisation `other`, so it counts as
  // not found. Paths without an outlet fail on the missing right instead.
  await expect(owner[method](`/merchants/other${path}`, body)).rejects.toMatchObject({
    status: path.includes('outlets') ? 404 : 403,
  });
  // Needs no expectation: a refused call rejects, as the two checks above rely on, and that would
  // fail the test.
  await owner[method](at + path, body);
});

it('shows costs only to who sets prices, and leaves units, resets and new outlets to their owners', async () => {
  const product = `${at}/products/${products[0].id}`;
  const cashier = await signIn(server, TINY.cashier, { storeId });
  expect((await cashier.get(product)).product.cost_cents).toBeNull();
  // Changes the membership in the store without a new sign-in. The same `cashier` client then gets
  // other answers, which shows that the role is looked up at each call and not fixed at sign-in.
  const become = (changes: object) =>
    server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, ...changes }));
  become({ role: 'manager' });
  expect((await cashier.get(product)).product.cost_cents).toBe(products[0].cost);
  // Seeing costs as a manager does not bring the right to change an outlet's units, so this is
  // refused although the line before passes.
  await expect(cashier.put(`${product}/stores/${storeId}/sell-options`, { units: [] })).rejects.toMatchObject({
    status: 403,
  });
  const outlet = { merchant_id: merchantId, name: 'Third Shop' };
  await expect(cashier.post('/stores/add-for-current-user', outlet)).rejects.toMatchObject({ status: 403 });
  // Called twice under different roles: the manager gets an answer, while the supervisor, whose
  // pack holds only `products:update`, gets 403.
  const reset = () => cashier.get(`${at}/outlets/${storeId}/product-resets`);
  await reset();
  // Their role pack lets them edit products, one by one.
  become({ role: 'supervisor', pack_rights: ['products:update'] });
  await expect(reset()).rejects.toMatchObject({ status: 403 });
});

describe('a catalog', () => {
  it('is made once however often the call comes, and its name and code belong to it alone', async () => {
    // The spaces and the capital matter: ' Drinks ' and 'drinks' have to count as one name, so the
    // second call answers with the id of the first.
    const made = await owner.post(`${at}/catalogs`, { name: ' Drinks ', code: 'DR' });
    expect(await owner.post(`${at}/catalogs`, { name: 'drinks' })).toMatchObject({ id: made.id });
    // The first entry clashes by name; the second has a new name but the code 'dr', which equals
    // 'DR' once case is ignored. Both must end in 409.
    for (const fields of [{ name: 'Main catalogue' }, { name: 'Spirits', code: 'dr' }]) {
      await expect(owner.post(`${at}/catalogs`, fields)).rejects.toMatchObject({ status: 409 });
    }
    await owner.patch(`${at}/catalogs/${made.id}`, { is_default: true });
    // An array given to toMatchObject must also match in length, so this proves that the refused
    // calls left no third catalog. It also shows that making one catalog the default takes the
    // mark off the other.
    expect(await owner.get(`${at}/catalogs`)).toMatchObject([
      { id: catalogId, is_default: false, product_count: 3, assigned_stores: [{ id: storeId }, { id: kiosk.id }] },
      { id: made.id, is_default: true, product_count: 0, code: 'DR', assigned_stores: [] },
    ]);
  });

  it('is archived only when no outlet needs it', async () => {
    const drinks = await owner.post(`${at}/catalogs`, { name: 'Drinks' });
    const archive = (id: string) => owner.patch(`${at}/catalogs/${id}`, { is_active: false, archive: true });
    // Both outlets use this catalog, so it cannot go. The one made above has no outlet and can.
    await expect(archive(catalogId)).rejects.toMatchObject({ body: { code: 'CATALOG_IN_USE' } });
    expect(await archive(drinks.id)).toMatchObject({ is_active: false });
    // The kiosk is on another catalog, so this would be a real change to an archived one, which
    // the assets call refuses.
    const assign = owner.put(`${at}/outlets/${kiosk.id}/assets`, { catalog_id: drinks.id });
    await expect(assign).rejects.toMatchObject({ body: { code: 'CATALOG_ARCHIVED' } });
  });
});

it('gives an outlet another catalog with what the preview said, and once', async () => {
  const { id: drinksId } = await owner.post(`${at}/catalogs`, { name: 'Drinks' });
  // Moves one of the three products straight into the new catalog, so that the change of catalog
  // has both something to keep and something to lose.
  server.store.change({}, (write) => write.put('products', { id: products[2].id, catalog_id: drinksId }));
  const preview = await owner.get(`${at}/outlets/${storeId}/catalog-preview?catalog_id=${drinksId}`);
  // The third product is in the new catalog and already listed, so it neither leaves nor joins.
  // The other two leave, and each has a balance on the shop floor, which gives 2 and 2.
  expect(preview).toEqual({
    catalog_currency: 'GHS',
    outlet_currency: 'GHS',
    products_leaving: 2,
    products_joining: 0,
    stranded_floor_stock: 2,
    stranded_van_stock: 0,
    booked_orders_with_old_lines: 0,
  });
  const assign = () => owner.put(`${at}/outlets/${storeId}/assets`, { catalog_id: drinksId });
  await assign();
  expect(listedAt(storeId)).toEqual([products[2].id]);
  // Switches the remaining product off, as an outlet might. Giving the same catalog a second time
  // must not list it again, so the list is empty at the end.
  server.store.change({}, (write) =>
    write.put('store_products', { store_id: storeId, product_id: products[2].id, is_active: false }),
  );
  await assign();
  expect(listedAt(storeId)).toEqual([]);
});

it('lets each outlet choose its warehouses and suppliers without touching the others’', async () => {
  const [tema, kumasi] = [
    await owner.post(`${at}/warehouses`, { name: 'Tema' }),
    await owner.post(`${at}/warehouses`, { name: 'Kumasi' }),
  ];
  // New suppliers and warehouses start out serving both outlets, as the kiosk's answer below
  // shows. Posting a known name gives back the same supplier and not a second one.
  const mills = await owner.post(`${at}/suppliers`, { name: 'Mills' });
  expect((await owner.post(`${at}/suppliers`, { name: 'Mills' })).id).toBe(mills.id);
  // One list is shortened and the other emptied. An empty list means none at all, which differs
  // from leaving the field out.
  await owner.put(`${at}/outlets/${storeId}/assets`, { warehouse_ids: [tema.id], supplier_ids: [] });
  expect(await owner.get(`${at}/outlets/${storeId}/assets`)).toMatchObject({
    catalog_id: catalogId,
    warehouse_ids: [tema.id],
    supplier_ids: [],
  });
  expect(await owner.get(`${at}/outlets/${kiosk.id}/assets`)).toMatchObject({
    warehouse_ids: [tema.id, kumasi.id],
    supplier_ids: [mills.id],
  });
});

it('takes a supplier who was switched off or served others, and no warehouse of another address, for the new one', async () => {
  const mills = await owner.post(`${at}/suppliers`, { name: 'Mills' });
  await owner.patch(`${at}/suppliers/${mills.id}`, { is_active: false });
  // Takes the supplier off one outlet after it was switched off. The next post of its name has to
  // undo both: it is active again and serves both outlets.
  await owner.put(`${at}/outlets/${storeId}/assets`, { supplier_ids: [] });
  const again = await owner.post(`${at}/suppliers`, { name: 'Mills' });
  expect(again).toMatchObject({ id: mills.id, is_active: true, assigned_stores: [{ id: storeId }, { id: kiosk.id }] });

  const tema = { name: 'Tema', address_line1: 'Harbour Road' };
  const { id } = await owner.post(`${at}/warehouses`, tema);
  // The same name with the same address is taken as a repeated call and gives the same id. The
  // same name at 'Market' would be a different place, so it is a conflict.
  expect((await owner.post(`${at}/warehouses`, tema)).id).toBe(id);
  const second = owner.post(`${at}/warehouses`, { ...tema, address_line1: 'Market' });
  await expect(second).rejects.toMatchObject({ body: { code: 'NAME_EXISTS' } });
});

it('lets nobody sell from a warehouse that was taken off their outlet', async () => {
  const tema = await owner.post(`${at}/warehouses`, { name: 'Tema' });
  const member = TINY.cashier.memberId;
  // Lets the member sell from the warehouse directly, as a starting point for the two removals
  // below.
  server.store.change({}, (write) =>
    write.put('store_members', { id: member, role: 'manager', sells_from_location_id: tema.id }),
  );
  // The member belongs to the other outlet, so taking the warehouse off the kiosk must leave their
  // choice alone. Only the removal at their own outlet clears it to null.
  await owner.put(`${at}/outlets/${kiosk.id}/assets`, { warehouse_ids: [] });
  expect(server.store.get('store_members', member)).toMatchObject({ sells_from_location_id: tema.id });
  await owner.put(`${at}/outlets/${storeId}/assets`, { warehouse_ids: [] });
  expect(server.store.get('store_members', member)).toMatchObject({ sells_from_location_id: null });
});

it('keeps a warehouse from which an outlet sells online, until it sells from elsewhere', async () => {
  const tema = await owner.post(`${at}/warehouses`, { name: 'Tema' });
  // A second warehouse is needed, or the rule that keeps the last one would answer in place of the
  // one tested here.
  await owner.post(`${at}/warehouses`, { name: 'Kumasi' });
  const sellOnlineFrom = (said: object) => owner.put(`/stores/${storeId}/profile`, said);
  const disable = () => owner.patch(`${at}/warehouses/${tema.id}`, { is_active: false });
  await sellOnlineFrom({ fulfill_from_warehouse: true, fulfillment_warehouse_location_id: tema.id });
  // The functions are listed, not their promises, so that each call starts only when its turn
  // comes and its rejection is awaited at once.
  for (const close of [disable, () => owner.delete(`${at}/warehouses/${tema.id}`)])
    await expect(close()).rejects.toMatchObject({ body: { code: 'ONLINE_STOCK_SOURCE' } });
  // Turning the flag off is enough to free the warehouse; no other warehouse has to be named.
  await sellOnlineFrom({ fulfill_from_warehouse: false });
  await disable();
});

it('keeps the last warehouse, and one with goods in it, whichever outlet booked them', async () => {
  const tema = await owner.post(`${at}/warehouses`, { name: 'Tema' });
  const remove = () => owner.delete(`${at}/warehouses/${tema.id}`);
  const disable = () => owner.patch(`${at}/warehouses/${tema.id}`, { is_active: false });
  // Tema is the organisation's only warehouse at this point, so it can be neither switched off nor
  // deleted. Adding Kumasi lifts this rule and leaves the goods as the only obstacle.
  await expect(disable()).rejects.toMatchObject({ body: { code: 'LAST_WAREHOUSE' } });
  await expect(remove()).rejects.toMatchObject({ body: { code: 'LAST_WAREHOUSE' } });
  await owner.post(`${at}/warehouses`, { name: 'Kumasi' });
  const { store } = server;
  // Books goods in or out at Tema in the name of the outlet given. Each movement gets an id of its
  // own, so that none is taken for a repeat of another.
  const move = (outletId: string, change: number) =>
    store.change({}, (write) =>
      moveStock(write, store, {
        id: crypto.randomUUID(),
        storeId: outletId,
        productId: products[0].id,
        locationId: tema.id,
        change,
        type: 'received',
      }),
    );
  move(storeId, 12);
  // The kiosk takes out 2 that it never brought in. Counted together, 12 - 2 leaves 10 units of
  // one product, and that is what both calls below must show.
  move(kiosk.id, -2);
  expect((await owner.get(`${at}/warehouses`))[0]).toMatchObject({ name: 'Tema', sku_count: 1, unit_count: 10 });
  expect(await owner.get(`${at}/warehouses/${tema.id}/on-hand`)).toEqual([
    { product_id: products[0].id, quantity_base: 10, catalog_id: TINY.catalogId },
  ]);
  await expect(remove()).rejects.toMatchObject({ body: { code: 'WAREHOUSE_NOT_EMPTY' } });
  // Brings the kiosk to -12 against the other outlet's 12. The warehouse counts as empty because
  // the sum is 0, though neither outlet's own share is.
  move(kiosk.id, -10);
  await remove();
  // Deleting what is already deleted has to succeed too, so that a repeated call does no harm.
  await remove();
});

it('lets a storekeeper neither switch a warehouse off nor delete it', async () => {
  const { id } = await owner.post(`${at}/warehouses`, { name: 'Tema' });
  await owner.post(`${at}/warehouses`, { name: 'Kumasi' });
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'storekeeper' }));
  const storekeeper = await signIn(server, TINY.cashier, { storeId });
  const path = `${at}/warehouses/${id}`;
  // The same PATCH passes with an address and is refused with `is_active`, so the right depends on
  // the field that is sent and not just on the call.
  await storekeeper.patch(path, { address_line1: 'Harbour Road' });
  await expect(storekeeper.patch(path, { is_active: false })).rejects.toMatchObject({ status: 403 });
  await expect(storekeeper.delete(path)).rejects.toMatchObject({ status: 403 });
});

it('hires somebody once, who then waits in the organisation and may later administer it without an outlet', async () => {
  const person = { firstName: 'Yaw', lastName: 'Asante', phone: '+233240000044', passcode: '864209' };
  const { member } = await owner.post(`${at}/team`, person);
  // Hiring the same person again answers with the member already made, not with a second one.
  expect((await owner.post(`${at}/team`, person)).member).toEqual(member);
  const hired = await signIn(server, person);
  // The new member can sign in and sees the organisation, yet has no right to its catalogs, as the
  // next check shows.
  expect(await hired.get('/merchants/mine')).toMatchObject({
    merchants: [{ id: merchantId, is_owner: false, member_role_key: 'team_member' }],
  });
  await expect(hired.get(`${at}/catalogs`)).rejects.toMatchObject({ status: 403 });
  expect(await owner.get(`${at}/team`)).toMatchObject({
    outlets: [{ id: storeId, members: [{ role: 'owner' }, { role: 'cashier' }, { role: 'agent' }] }, { id: kiosk.id }],
    unassigned: [{ displayName: 'Yaw Asante', roleKey: 'team_member' }],
  });
  // After the role changes, the client that was signed in before reaches the kiosk's assets,
  // although this person was never put in any outlet's team.
  server.store.change({}, (write) => write.put('merchant_members', { id: member.merchantMemberId, role_key: 'admin' }));
  expect(await hired.get(`${at}/outlets/${kiosk.id}/assets`)).toMatchObject({ catalog_id: catalogId });
});

describe('suppliers of a file', () => {
  const send = (path: string, body: object) => owner.post(`${at}/suppliers/import${path}`, body);

  it('come in once, 2,000 in one call, and doubtful ones only when somebody says so', async () => {
    // This name comes up again in the file below, where it is the only doubtful row.
    await owner.post(`${at}/suppliers`, { name: 'Supplier 7' });
    const rows = Array.from({ length: 2000 }, (_, index) => ({ line: index + 2, name: `Supplier ${index}` }));
    const { entries } = await send('/plan', { rows });
    expect(entries.filter(({ status }: { status: string }) => status !== 'ready')).toMatchObject([
      { line: 9, status: 'review', match: { kind: 'name', source: 'existing' } },
    ]);
    const file = { import_id: 'one', rows };
    const { results } = await send('', file);
    // The plan's doubt becomes a refusal when nobody has confirmed the line. The other 1,999 rows
    // go in, which makes 2,000 with the supplier that was there before.
    expect(results[7]).toMatchObject({
      status: 'not_imported',
      reason: 'Same name as existing supplier "Supplier 7".',
    });
    // The same `import_id` again must give the same results and add nobody; the count on the next
    // line confirms it.
    expect((await send('', file)).results).toEqual(results);
    expect(await owner.get(`${at}/suppliers`)).toHaveLength(2000);
    await send('', { import_id: 'two', rows: rows.slice(7, 8), include_lines: [9] });
    expect(await owner.get(`${at}/suppliers`)).toHaveLength(2001);
  });
});

it('adds and removes only the assignments that are named, at outlets that the person may set up', async () => {
  const [mills, bay] = [
    await owner.post(`${at}/suppliers`, { name: 'Mills' }),
    await owner.post(`${at}/suppliers`, { name: 'Bay' }),
  ];
  const assign = (mode: string, supplier_ids: string[], store_ids: string[], who = owner as TestClient) =>
    who.post(`${at}/suppliers/assignments`, { mode, supplier_ids, store_ids });
  // Both suppliers serve both outlets at first, so taking two of them off one outlet changes two
  // assignments.
  expect(await assign('remove', [mills.id, bay.id], [kiosk.id])).toEqual({ changed_count: 2 });
  // Two assignments are named, but Mills already serves `storeId`, so only the one at the kiosk is
  // new and counted.
  expect(await assign('add', [mills.id], [kiosk.id, storeId])).toEqual({ changed_count: 1 });
  const namesAt = async () =>
    (await owner.get(`${at}/suppliers`)).map((row: { assigned_stores: object[] }) => row.assigned_stores.length);
  // Bay comes first in the list although it was made second. It is left with one outlet, while
  // Mills has two.
  expect(await namesAt()).toEqual([1, 2]);
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  const manager = await signIn(server, TINY.cashier, { storeId });
  // This manager's membership is at the other outlet, so their role gives them no say over the
  // kiosk.
  await expect(assign('remove', [mills.id], [kiosk.id], manager)).rejects.toMatchObject({ status: 403 });
});
