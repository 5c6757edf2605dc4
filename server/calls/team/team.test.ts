/*
 * Drives the calls for joining, roles, devices, packs and administrators through signed-in
 * clients, against a server started before each test. Results are read from the answers or from
 * the rows in the server's store. Several tests write a state straight into the store and go on
 * with clients that signed in earlier, so rights have to follow the stored rows and not what held
 * at sign-in. Refusals show as rejected promises with a status and sometimes a code. Steps within
 * a test build on one another, so moving one changes what the later expectations mean.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { setAdmin } from '../../auth/organisation-members';
import { renewEarlierHolders } from '../../books/role-packs';
import type { Row } from '../../data/rows';
import { signIn, signUp, TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.stop());

it('takes a newcomer from a phone number to an outlet that sells, and a colleague into its team', async () => {
  const owner = await signUp(server, '+233551234501', 'Naa');
  const byPassword = { email: 'naa@shop.example', password: 'kente cloth' };
  // The second round repeats the same request, as a client does that never saw the first answer.
  // It has to succeed too, since a rejection would end the test here.
  for (const _time of ['first', 'after a lost answer']) await owner.post('/auth/set-password', byPassword);
  await owner.post('/auth/complete-onboarding', { firstName: 'Naa', passcode: '482915', countryCode: 'GH' });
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

  // A new client carries no outlet from the steps above, so the login answers with a null store
  // although this person owns one by now.
  expect(await new TestClient(server.url).post('/auth/login-password', byPassword)).toMatchObject({ store: null });

  const colleague = await signUp(server, '+233551234502', 'Dela');
  // The newcomer asks for the manager role and must get team_member: whoever holds the store code
  // can't pick their own rank.
  const joined = await colleague.post('/stores/join', { storeCode: store_code, passcode: '739164', role: 'manager' });
  expect(joined.membership.role).toBe('team_member');
  // The number is typed in its local form here, 0551234502, and has to find the account made as
  // +233551234502.
  expect(await signIn(server, { phone: '0551234502', passcode: '739164' })).toMatchObject({
    session: { store: { id: outlet.id } },
  });
  // The number has its account already, so signing up with it once more is a conflict and makes no
  // second person.
  await expect(signUp(server, '+233551234502', 'Dela')).rejects.toMatchObject({ status: 409 });
});

it('keeps a team member from what only the owner may do, and lets a removed one back only by restoring', async () => {
  const owner = await signIn(server, TINY.owner);
  const cashier = await signIn(server, TINY.cashier);
  const staff = `/stores/${TINY.storeId}/staff`;
  const toManager = { role: 'manager', pack_ids: [] };
  // The cashier aims at their own membership here, so this also shows that nobody in that role can
  // promote themselves.
  await expect(cashier.patch(`${staff}/${TINY.cashier.memberId}/role`, toManager)).rejects.toMatchObject({
    status: 403,
  });
  // From here on the client named cashier acts as a manager. The attempts below therefore test a
  // manager's limits: the owner's passcode, handing out the manager role, and removing the owner.
  await owner.patch(`${staff}/${TINY.cashier.memberId}/role`, toManager);
  for (const attempt of [
    () => cashier.patch(`${staff}/${TINY.owner.memberId}/passcode`, { passcode: '111112' }),
    () => cashier.patch(`${staff}/${TINY.rep.memberId}/role`, toManager),
    () => cashier.delete(`${staff}/${TINY.owner.memberId}`),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ status: 403 });
  }

  await owner.delete(`${staff}/${TINY.cashier.memberId}`);
  // The client still holds the session from before the removal. The reason in the body tells it
  // that the membership has ended, as opposed to a right that is merely lacking.
  await expect(cashier.get(`/stores/${TINY.storeId}`)).rejects.toMatchObject({
    status: 403,
    body: { reason: 'revoked' },
  });
  const person = {
    firstName: 'Kofi',
    lastName: 'Boateng',
    phone: TINY.cashier.phone,
    passcode: '112233',
    role: 'cashier',
  };
  // Hiring the same phone number again must not make a second membership. The error names the old
  // one, which is the id that the restore call below needs.
  await expect(owner.post(`${staff}/create-member`, person)).rejects.toMatchObject({
    status: 409,
    body: { code: 'MEMBERSHIP_RESTORE_REQUIRED', memberId: TINY.cashier.memberId },
  });
  // From a list that somebody had open.
  const newJob = owner.patch(`${staff}/${TINY.cashier.memberId}/role`, { role: 'supervisor', pack_ids: [] });
  // A role change must not work as a hidden restore, not even for the owner.
  await expect(newJob).rejects.toMatchObject({ status: 403 });
  // The role comes from this request: the member was a manager when removed and returns as a
  // cashier, without full access.
  await owner.post(`${staff}/${TINY.cashier.memberId}/restore`, { role: 'cashier' });
  expect(await cashier.get(`${staff}/me/permissions`)).toMatchObject({ role: 'cashier', full_access: false });
});

it('shuts a blocked device out until a code lets it back in', async () => {
  const owner = await signIn(server, TINY.owner, { deviceId: 'a1_web_OFFICE' });
  const till = await signIn(server, TINY.cashier, { deviceId: 'k7_android_TILL1' });
  const devices = `/stores/${TINY.storeId}/devices`;
  // Cursor "0" stands for the beginning of the feed, so this pull needs no bootstrap first.
  const pull = () => till.post('/sync/pull', { protocol: 'oplog', cursor: '0' });
  // Shows that the device gets through before the block, so that the 403 below can be put down to
  // the block alone.
  await pull();
  await owner.patch(`${devices}/k7_android_TILL1`, { status: 'blocked', currentDeviceId: 'a1_web_OFFICE' });
  await expect(pull()).rejects.toMatchObject({ status: 403, body: { reason: 'device_blocked' } });
  // The status call has to stay open to a blocked device, or it could not find out why its pulls
  // fail.
  expect(await till.get(`${devices}/k7_android_TILL1/status`)).toMatchObject({ status: 'blocked' });

  const { code } = await owner.post(`${devices}/k7_android_TILL1/generate-code`);
  const identity = { deviceId: 'k7_android_TILL1', fingerprint: 'k7_android', label: 'TILL1', platformId: 'android' };
  // The client can be swapped while code and identity stay the same, which lets the owner's
  // session try the cashier's code further down.
  const reclaim = (client = till) => client.post(`${devices}/reclaim`, { code, ...identity });
  // The next reclaim fails for the client because its answer gets lost. The repeat with the same
  // code and identity must then succeed, or a device on a bad line would have spent its code for
  // nothing.
  server.faults.next(`${devices}/reclaim`, { kind: 'answer-lost' });
  await expect(reclaim()).rejects.toThrow();
  expect(await reclaim()).toMatchObject({ identity: { label: 'TILL1' } });
  await expect(pull()).resolves.toBeDefined();
  // The repeat is open to the session that used the code. From another session the same code is
  // refused, even from the owner's.
  await expect(reclaim(owner)).rejects.toMatchObject({ status: 400 });
  await owner.patch(`${devices}/k7_android_TILL1`, { status: 'blocked', currentDeviceId: 'a1_web_OFFICE' });
  // A new block also ends the repeats: the old code can't undo it, and the device would need a new
  // one.
  await expect(reclaim()).rejects.toMatchObject({ status: 400 });
});

it('tells the tills the name of a newcomer, also of one who had an account before', async () => {
  const owner = await signIn(server, TINY.owner);
  const till = await signIn(server, TINY.cashier, { deviceId: 'till' });
  // The cursor is taken before either newcomer exists, so the pull below has to bring both names
  // as changes.
  const { oplog_watermark: cursor } = await till.get(`/stores/${TINY.storeId}/bootstrap`);
  const colleague = await signUp(server, '+233551234502', 'Dela');
  // Dela has an account before becoming a member, while Yaw gets account and membership in one
  // call. The till has to learn the name on both ways.
  await colleague.post('/stores/join', { storeCode: TINY.storeCode, passcode: '739164' });
  const hire = { firstName: 'Yaw', lastName: 'Asante', phone: '+233240000044', passcode: '864209', role: 'cashier' };
  await owner.post(`/stores/${TINY.storeId}/staff/create-member`, hire);
  const told = JSON.stringify(await till.post('/sync/pull', { protocol: 'oplog', cursor }));
  // The quotes around the name match a whole JSON string, so a longer text that merely contains
  // the name would not do.
  for (const name of ['Dela', 'Asante']) expect(told).toContain(`"${name}"`);
});

it('holds a sales rep to the van until it is empty', async () => {
  const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
  const rep = `/stores/${TINY.storeId}/staff/${TINY.rep.memberId}`;
  // Changing the role to agent with this field_stock action also makes a location of type
  // agent_bag, which is looked up in the store just below.
  const { member } = await owner.patch(`${rep}/role`, {
    role: 'agent',
    pack_ids: [],
    field_stock: { action: 'create' },
  });
  expect(member.role).toBe('agent');
  const van = server.store
    .ofOutlet('inventory_locations', TINY.storeId)
    .find((row) => row.location_type === 'agent_bag');
  // Builds a stock movement into the van for a positive quantity and out of it for a negative one.
  // Each call makes a new id, so a later movement can't pass for a repeat of an earlier one.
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
  const refused = { status: 409, body: { code: 'FIELD_STOCK_UNSETTLED' } };
  // With 3 pieces in the van, neither removal nor a change to another job through restore may go
  // ahead, because the stock would be left with nobody to answer for it.
  await expect(owner.delete(rep)).rejects.toMatchObject(refused);
  await expect(owner.post(`${rep}/restore`, { role: 'cashier' })).rejects.toMatchObject(refused);
  // Taking 4 out of 3 would leave -1. The push itself resolves and reports the refusal in its
  // result, unlike the calls above, which reject. The 3 pieces must still be there for the next
  // line.
  expect(await owner.push(move(-4))).toMatchObject({ success: false, error: 'Insufficient stock at location' });
  await owner.push(move(-3));
  const day = { id: 'day', store_id: TINY.storeId, agent_user_id: TINY.rep.id, status: 'open' };
  // An open duty session doesn't hold up the removal as stock does. It is closed along with it,
  // which the last line checks.
  server.store.change({}, (write) => write.put('agent_duty_sessions', day));
  await expect(owner.delete(rep)).resolves.toBeDefined();
  expect(server.store.get('agent_duty_sessions', 'day')).toMatchObject({ status: 'checked_out' });
});

describe('who may do what to whom', () => {
  const staff = `/stores/${TINY.storeId}/staff`;
  const memberOf = (person: { memberId: string }) => `${staff}/${person.memberId}`;
  // Writes to the store directly, past the checks of the calls. Columns that are left out keep
  // their values, so a test names just what it changes.
  const setMember = (person: { memberId: string }, columns: Row) =>
    server.store.change({}, (write) => write.put('store_members', { id: person.memberId, ...columns }));
  const FORBIDDEN = { status: 403 };

  it('lets a supervisor suspend a cashier, and no manager touch an administrator', async () => {
    setMember(TINY.rep, { role: 'supervisor' });
    const supervisor = await signIn(server, TINY.rep);
    // Suspending a cashier is within a supervisor's reach, as shown below, but giving one another
    // role is not.
    await expect(supervisor.patch(`${memberOf(TINY.cashier)}/role`, { role: 'agent' })).rejects.toMatchObject(
      FORBIDDEN,
    );
    // Again, as after a lost answer: it is done already.
    const twice = async (path: string, body = {}) => {
      await supervisor.post(`${memberOf(TINY.cashier)}/${path}`, body);
      return (await supervisor.post(`${memberOf(TINY.cashier)}/${path}`)).member;
    };
    expect(await twice('suspend', { reason: 'Late' })).toMatchObject({
      status: 'suspended',
      suspension_reason: 'Late',
    });
    expect(await twice('unsuspend')).toMatchObject({ status: 'active' });
    // The same supervisor and the same person, but a storekeeper is out of a supervisor's reach.
    setMember(TINY.cashier, { role: 'storekeeper' });
    await expect(supervisor.post(`${memberOf(TINY.cashier)}/suspend`)).rejects.toMatchObject(FORBIDDEN);

    // The client keeps its name but acts as a manager from here. Its target has the plain job of a
    // cashier, so it is org_role alone that must protect them.
    setMember(TINY.rep, { role: 'manager' });
    setMember(TINY.cashier, { role: 'cashier', org_role: 'admin' });
    for (const attempt of [
      () => supervisor.post(`${memberOf(TINY.cashier)}/suspend`),
      () => supervisor.delete(memberOf(TINY.cashier)),
      () => supervisor.patch(`${memberOf(TINY.cashier)}/passcode`, { passcode: '111112' }),
    ]) {
      await expect(attempt()).rejects.toMatchObject(FORBIDDEN);
    }
  });

  it('lets an administrator whom the owner removes or suspends into no other outlet', async () => {
    const owner = await signIn(server, TINY.owner);
    const yaw = await signIn(server, TINY.cashier);
    // Takes the outlet's columns without the id, so the copy written next belongs to the same
    // merchant. If the row were missing, expect.unreachable would fail the test at once.
    const { id: _, ...outlet } = server.store.get('stores', TINY.storeId) ?? expect.unreachable();
    server.store.change({}, (write) => write.put('stores', { ...outlet, id: 'second', store_code: '222-222-GH' }));
    const appoint = () => owner.put(`/merchants/${TINY.merchantId}/admins/${TINY.cashier.id}`, { is_admin: true });
    const outlets = async () => (await yaw.get('/settings/stores')).map((row: Row) => row.id);
    const member = memberOf(TINY.cashier);

    await appoint();
    expect(await outlets()).toEqual(expect.arrayContaining([TINY.storeId, 'second']));
    // Whoever opens a till stands on its team from then on.
    await yaw.post('/auth/context', { store_id: 'second' });
    await owner.post(`${member}/suspend`);
    expect(await outlets()).toEqual([]);
    await owner.post(`${member}/unsuspend`);
    // Lifting the suspension brings back the membership it was lifted for, but not the
    // administrator's reach. That takes a new appointment, as the next lines show.
    expect(await outlets()).toEqual([TINY.storeId]);
    await appoint();
    expect(await outlets()).toHaveLength(2);
    await owner.delete(member);
    expect(await outlets()).toEqual([]);
    // The list of outlets being empty is not enough: the second outlet must also refuse when asked
    // for by its id.
    await expect(yaw.get('/stores/second')).rejects.toMatchObject(FORBIDDEN);
    expect(await yaw.get('/merchants/mine')).toEqual({ merchants: [] });

    // Another administrator ends their work at this outlet alone.
    await owner.post(`${member}/restore`);
    await appoint();
    server.store.change({}, (write) => {
      // Makes the rep an administrator as well, so that the same removal can be tried by someone
      // who is not the owner.
      setAdmin(write, server.store, { merchantId: TINY.merchantId, userId: TINY.rep.id, by: TINY.owner.id }, true);
    });
    const other = await signIn(server, TINY.rep);
    await other.delete(member);
    // The counterpart to the owner's removal above: there the list came out empty, here the second
    // outlet stays.
    expect(await outlets()).toEqual(['second']);
    await owner.post(`${member}/restore`);
    await other.post(`${member}/suspend`);
    expect(await outlets()).toEqual(['second']);
    // The owner does the same by an older list, and means everywhere.
    await owner.post(`${member}/suspend`);
    // The member was suspended here already, by the other administrator. The owner's request must
    // not be waved off as done, because it still has the second outlet to close.
    expect(await outlets()).toEqual([]);
  });

  it('makes nobody a sales rep where an outlet sells to shoppers only', async () => {
    const owner = await signIn(server, TINY.owner);
    // An outlet whose target is b2c alone has no use for sales reps.
    server.store.change({}, (write) => write.put('stores', { id: TINY.storeId, target: ['b2c'] }));
    const { user } = await (await signUp(server, '+233551234502', 'Dela')).get('/auth/profile');
    const job = { role: 'agent', field_stock: { action: 'create' } };
    const newcomer = { ...job, firstName: 'Adjoa', lastName: 'Osei', phone: '+233240000188', passcode: '482915' };
    // The agent role can be reached by a role change, by hiring and by an invitation. The rule has
    // to hold on each of these ways, or one would get round the others.
    for (const attempt of [
      () => owner.patch(`${memberOf(TINY.cashier)}/role`, job),
      () => owner.post(`${staff}/create-member`, newcomer),
      () => owner.post(`/stores/${TINY.storeId}/invitations`, { ...job, userId: user.id }),
    ])
      await expect(attempt()).rejects.toThrow('is a shop outlet');
    // The refusal has to come before the write: the cashier keeps the old role.
    expect(server.store.get('store_members', TINY.cashier.memberId)?.role).toBe('cashier');
  });

  it('tells a name by its number only to those who may hire', async () => {
    const cashier = await signIn(server, TINY.cashier);
    const search = () => cashier.post('/users/search-by-phone', { phone: TINY.owner.phone });
    await expect(search()).rejects.toMatchObject(FORBIDDEN);
    server.store.change({}, (write) => {
      // The job remains cashier. Being an administrator is what opens the search, and the client
      // needs no new sign-in for it.
      setAdmin(write, server.store, { merchantId: TINY.merchantId, userId: TINY.cashier.id, by: TINY.owner.id }, true);
    });
    expect(await search()).toMatchObject({ found: true });
  });

  it('gives a member what a pack allows, never more than the giver has, and takes it back with the pack', async () => {
    const owner = await signIn(server, TINY.owner);
    setMember(TINY.rep, { role: 'manager' });
    const manager = await signIn(server, TINY.rep);
    const cashier = await signIn(server, TINY.cashier);
    const packs = `/merchants/${TINY.merchantId}/role-packs`;
    const rightsOf = async () => (await cashier.get(`${staff}/me/permissions`)).permissions;
    const { pack } = await manager.post(packs, { name: 'Counter lead', role_ids: ['returns', 'discounts'] });
    // The keys come back in another order than they were sent in, so a caller can't rely on the
    // order of its request.
    expect(pack.items.map((item: Row) => item.role_key)).toEqual(['discounts', 'returns']);
    await expect(cashier.get(packs)).rejects.toMatchObject(FORBIDDEN);

    // The extra columns are spread last, so a pack_ids among them replaces the single pack given
    // here.
    const toCashier = (more: object) => ({ role: 'cashier', pack_ids: [pack.id], ...more });
    await manager.patch(`${memberOf(TINY.cashier)}/role`, toCashier({}));
    expect(await rightsOf()).toEqual(expect.arrayContaining(['sales:create', 'sales:void']));
    // Nobody touches the cashier's membership here. Taking returns out of the pack must reach
    // those who hold it already, and with it goes sales:void.
    await owner.put(`${packs}/${pack.id}/items`, { role_ids: ['discounts'] });
    expect(await rightsOf()).not.toContain('sales:void');
    // Given by an earlier release, by which the pack allowed less.
    setMember(TINY.cashier, { pack_rights: [] });
    expect(await rightsOf()).not.toContain('sales:discount');
    renewEarlierHolders(server.store);
    expect(await rightsOf()).toContain('sales:discount');
    // … by which colleagues' devices didn't hear of it.
    setMember(TINY.cashier, { permissions: {} });
    renewEarlierHolders(server.store);
    expect(server.store.get('store_members', TINY.cashier.memberId)?.permissions).toMatchObject({
      'sales:discount': true,
    });
    const own = { role: 'manager', pack_ids: [pack.id] };
    setMember(TINY.rep, { role: 'manager' });
    // A manager may give the pack to a cashier, as above, but not to themselves.
    await expect(manager.patch(`${memberOf(TINY.rep)}/role`, own)).rejects.toMatchObject(FORBIDDEN);

    // The two rights let a supervisor handle staff and packs, but not the products role. Such a
    // giver may neither put it into a new pack nor hand out a pack in which the owner has put it.
    setMember(TINY.rep, { role: 'supervisor', pack_rights: ['staff:update', 'roles:manage'] });
    await expect(manager.post(packs, { name: 'Buyers', role_ids: ['products'] })).rejects.toMatchObject(FORBIDDEN);
    const { pack: buyers } = await owner.post(packs, { name: 'Buyers', role_ids: ['products'] });
    const withBuyers = toCashier({ pack_ids: [pack.id, buyers.id] });
    // The cashier holds the first pack already, so what is refused here is the addition of Buyers.
    await expect(manager.patch(`${memberOf(TINY.cashier)}/role`, withBuyers)).rejects.toMatchObject(FORBIDDEN);

    // Deleting a pack also takes its rights from those who hold it, without a role change for each
    // of them.
    await owner.delete(`${packs}/${pack.id}`);
    expect(await rightsOf()).not.toContain('sales:discount');
  });

  it('lets a storekeeper sell from a warehouse of their own, and a later cashier from the floor', async () => {
    const owner = await signIn(server, TINY.owner);
    const keeper = await signIn(server, TINY.cashier);
    const rights = async () => (await keeper.get(`${staff}/me/permissions`)).permissions;
    const change = (body: object) => owner.patch(`${memberOf(TINY.cashier)}/role`, body);
    // The depot has a merchant but no store_id. With a single outlet in the organisation, it still
    // counts as a place of the storekeeper's own.
    const place = { id: 'depot', merchant_id: TINY.merchantId, name: 'Depot', location_type: 'warehouse' };
    server.store.change({}, (write) => write.put('inventory_locations', place));
    await change({ role: 'storekeeper', can_sell: true });
    // The wish to sell isn't enough for a storekeeper: without a place to sell from, can_sell
    // gives no right.
    expect(await rights()).not.toContain('sales:create');
    await change({ role: 'storekeeper', can_sell: true, sells_from_location_id: 'depot' });
    expect(await rights()).toContain('sales:create');
    // A cashier sells by virtue of the job, so can_sell false takes nothing away. The depot must
    // be cleared with the change of job, or sales on the floor would go on drawing from the
    // warehouse.
    await change({ role: 'cashier', can_sell: false });
    expect(await rights()).toContain('sales:create');
    expect(server.store.get('store_members', TINY.cashier.memberId)?.sells_from_location_id).toBeNull();
  });

  it('keeps a storekeeper from selling out of a warehouse that outlets share', async () => {
    const owner = await signIn(server, TINY.owner);
    server.store.change({}, (write) => {
      const { id: _, ...outlet } = server.store.get('stores', TINY.storeId) ?? expect.unreachable();
      // The second outlet of the same merchant is the one difference that matters from the test
      // before: it turns the depot into a shared warehouse.
      write.put('stores', { ...outlet, id: 'second', store_code: '222-222-GH' });
      write.put('inventory_locations', { id: 'depot', merchant_id: TINY.merchantId, location_type: 'warehouse' });
    });
    const job = { role: 'storekeeper', can_sell: true, sells_from_location_id: 'depot' };
    const { member } = await owner.patch(`${memberOf(TINY.cashier)}/role`, job);
    // The request is not refused. The place is kept and can_sell comes back false, so a caller has
    // to read the answer to learn what was granted.
    expect(member).toMatchObject({ sells_from_location_id: 'depot', can_sell: false });
  });

  it('lets no manager into another outlet with a new passcode of somebody who leads it', async () => {
    setMember(TINY.rep, { role: 'manager' });
    const manager = await signIn(server, TINY.rep);
    // A second membership of the same person, in another outlet. A passcode set here would open
    // that one as well, so the manager's reach has to be judged by both jobs.
    const elsewhere = {
      id: 'elsewhere',
      store_id: 'second',
      user_id: TINY.cashier.id,
      status: 'active' as const,
      is_active: true,
    };
    const { id: _, ...outlet } = server.store.get('stores', TINY.storeId) ?? expect.unreachable();
    server.store.change({}, (write) => {
      write.put('stores', { ...outlet, id: 'second', store_code: '222-222-GH' });
      write.put('store_members', { ...elsewhere, role: 'manager' });
    });
    const reset = () => manager.patch(`${memberOf(TINY.cashier)}/passcode`, { passcode: '482915' });
    await expect(reset()).rejects.toMatchObject(FORBIDDEN);
    // As a cashier in both places the person is within the manager's reach, and the same reset
    // goes through.
    server.store.change({}, (write) => write.put('store_members', { id: 'elsewhere', role: 'cashier' }));
    await expect(reset()).resolves.toBeDefined();
    // The same job with somebody else is none of this organisation's business.
    server.store.change({}, (write) => write.put('stores', { id: 'second', merchant_id: 'others' }));
    // The job there is still cashier, but the outlet now belongs to another organisation, in which
    // this manager has no say.
    await expect(reset()).rejects.toMatchObject(FORBIDDEN);
  });

  it('lets somebody in who joined by the code, once they were given a pack or a job', async () => {
    const owner = await signIn(server, TINY.owner);
    // Puts the cashier in the state of someone who came in by the store code: no job, and nobody
    // who invited them.
    setMember(TINY.cashier, { role: 'team_member', invited_by: null });
    const newcomer = await signIn(server, TINY.cashier);
    const list = () => newcomer.get(`/stores/${TINY.storeId}/staff`);
    await expect(list()).rejects.toMatchObject({ status: 403, body: { code: 'NO_JOB' } });
    const packs = `/merchants/${TINY.merchantId}/role-packs`;
    const { pack } = await owner.post(packs, { name: 'Counters', role_ids: ['cash_checks'] });
    const give = (pack_ids: unknown[]) =>
      owner.patch(`${memberOf(TINY.cashier)}/role`, { role: 'team_member', pack_ids });
    // The role stays team_member. The pack alone must lift the NO_JOB refusal, which the same list
    // call shows before and after.
    await give([pack.id]);
    await expect(list()).resolves.toBeDefined();
    const { outlets } = await newcomer.get(`/merchants/${TINY.merchantId}/reports/catalog`);
    expect(outlets[0].artifacts.map(({ id }: Row) => id)).toContain('team_activity');
    // It would open nothing: selling takes a job.
    const { pack: sellers } = await owner.post(packs, { name: 'Sellers', role_ids: ['till'] });
    await expect(give([sellers.id])).rejects.toThrow('Team members cannot sell.');
  });

  it('lets only the owner choose administrators, and names everybody’s packs', async () => {
    const owner = await signIn(server, TINY.owner);
    // Packs are written by name into the row, which is enough for the team list to show them.
    setMember(TINY.rep, { role: 'manager', packs: [{ id: 'p', name: 'Counter lead' }] });
    const manager = await signIn(server, TINY.rep);
    const admins = `/merchants/${TINY.merchantId}/admins`;
    await expect(manager.put(`${admins}/${TINY.cashier.id}`, { is_admin: true })).rejects.toMatchObject(FORBIDDEN);
    const repInTeam = async () => {
      const { outlets } = await owner.get(`/merchants/${TINY.merchantId}/team`);
      return outlets[0].members.find((member: Row) => member.memberId === TINY.rep.memberId);
    };
    await owner.put(`${admins}/${TINY.rep.id}`, { is_admin: true });
    // Being an administrator must not hide the packs: the team list names both side by side.
    expect(await repInTeam()).toMatchObject({ orgRoleKey: 'admin', packs: [{ name: 'Counter lead' }] });
    await owner.put(`${admins}/${TINY.rep.id}`, { is_admin: false });
    expect(await repInTeam()).toMatchObject({ orgRoleKey: null });
  });

  it('names those who were removed when asked, without what checks their passcode', async () => {
    const owner = await signIn(server, TINY.owner);
    await owner.delete(memberOf(TINY.cashier));
    const gone = async (query: string) => {
      const { members } = await owner.get(`${staff}${query}`);
      return members.find((entry: { member: Row }) => entry.member.id === TINY.cashier.memberId);
    };
    // Asking for suspended members must not bring removed ones along. They have a parameter of
    // their own.
    expect(await gone('?include_suspended=true')).toBeUndefined();
    expect(await gone('?include_revoked=true')).toMatchObject({ member: { status: 'revoked' }, passcode: null });
    const { members } = await owner.get(`/stores/${TINY.storeId}/bootstrap`);
    // The bootstrap goes to devices and lists the removed member without being asked, so the
    // passcode has to be blank there too.
    expect(members.find((member: Row) => member.id === TINY.cashier.memberId)).toMatchObject({ passcode: null });
    const passcode = `${memberOf(TINY.cashier)}/passcode`;
    // A removed member's passcode is closed even to the owner, for a reminder as well as for a new
    // one.
    await expect(owner.post(`${passcode}/reminder`)).rejects.toMatchObject(FORBIDDEN);
    await expect(owner.patch(passcode, { passcode: '482915' })).rejects.toMatchObject(FORBIDDEN);
  });
});
