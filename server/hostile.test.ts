/*
 * Sends a running server what the application's own forms wouldn't send, and checks the answers,
 * the stored rows or both. The groups go from limits and tokens, through devices and outlets, to
 * what staff can do to sales, cash and stock. Each test gets a fresh server from beforeEach. Most
 * of the traffic goes over HTTP, but some tests write to `server.store` directly to set up a state
 * or to cause a change.
 */
import { randomUUID } from 'node:crypto';
import { io } from 'socket.io-client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { signIn, signUp, TestClient } from './test-client';
import { startTestServer, type TestServer, TINY } from './testing';

const outlet = `/stores/${TINY.storeId}`;
const long = (letters: number) => 'a'.repeat(letters);
let server: TestServer;
let anybody: TestClient;

beforeEach(async () => {
  server = await startTestServer();
  anybody = new TestClient(server.url);
});
// Stops whichever server the variable holds at the end, which matters to the test that puts
// another one in its place.
afterEach(() => server.stop());

describe('a stranger', () => {
  // A stranger's body is read up to 16 * 1024 = 16,384 bytes. The 20,000 letters are over that, as
  // are 20,000 empty objects with their commas (60,001 bytes), and end in 413. The bodies with 300
  // letters are read in full and refused afterwards with 400.
  it.each([
    ['/auth/store/store-login', { member_id: long(300), passcode: '1' }, 400],
    ['/auth/send-otp', { phone: long(300) }, 400],
    ['/auth/send-otp', { phone: 'x\nMessage to +233240000001: 123456 is your Vesk code.' }, 400],
    ['/auth/login-passcode', { phone: long(20_000), passcode: '1' }, 413],
    ['/auth/refresh', Array.from({ length: 20_000 }, () => ({})), 413],
    ['/sync/push', { operations: long(20_000) }, 413],
  ])('sends nothing long to %s', async (path, body, status) => {
    await expect(anybody.post(path, body)).rejects.toMatchObject({ status });
  });

  it('has five guesses at a number, however it is spelt', async () => {
    const phone = '+233551234567';
    const guess = async (spelling: string) => {
      await anybody.post('/auth/send-otp', { phone: spelling });
      // The guess has to be wrong, so 000001 is taken when the code sent happens to be 000000.
      const wrong = server.messages.at(-1)?.code === '000000' ? '000001' : '000000';
      // A refusal becomes a plain status that the loop can collect. Only the guess is caught: if
      // send-otp refused, the test would fail.
      return anybody.post('/auth/verify-otp', { phone: spelling, code: wrong }).catch(({ status }) => status);
    };
    const answers = [];
    // The spellings run from no hyphen to five at the end. Each asks for a new code first, so the
    // count of wrong guesses has to outlast a new code and belong to the number, not to its
    // spelling.
    for (let tries = 0; tries < 6; tries += 1) answers.push(await guess(phone + '-'.repeat(tries)));
    expect(answers).toEqual([400, 400, 400, 400, 400, 429]);
  });

  it('is told to sign in again when a large outbox comes with a token that has run out', async () => {
    await server.stop();
    let now = Date.now();
    // The clock reads `now` at each call, so the test can move the time on while the server runs.
    server = await startTestServer({ now: () => new Date(now) });
    const cashier = await signIn(server, TINY.cashier);
    // 100,000 letters are more than a stranger may send, but fit what is read from somebody signed
    // in. The same body therefore passes at first and is too large once the token has run out.
    const push = () => cashier.post('/sync/push', { operations: [{ payload: long(100_000) }] });
    await push();
    // A day later the sender counts as a stranger, and the body is over the limit. carryOut then
    // throws the token's own 401 in place of the 413, because the request has an Authorization
    // header.
    now += 24 * 3_600_000;
    await expect(push()).rejects.toMatchObject({ status: 401, body: { code: 'token_expired' } });
  });

  it('opens nothing with a token of another kind', async () => {
    const { session } = await signIn(server, TINY.cashier);
    // The refresh token is a real one from this session, yet it must not pass where a session
    // token belongs.
    const headers = { Authorization: `Bearer refresh:${session.refresh_token}` };
    await expect(new TestClient(server.url, headers).get('/auth/profile')).rejects.toMatchObject({ status: 401 });
  });
});

describe('somebody with an account', () => {
  it('leaves nothing but a device where they only know the code', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    // The owner's device has to be there first, as the joiner tries to register the same id
    // further down.
    await owner.post(`${outlet}/devices/register`, { deviceId: 'office', label: 'OFFICE' });
    const joiner = await signUp(server, '+233551234502', 'Dela');
    await joiner.post('/stores/join', { storeCode: TINY.storeCode, passcode: '739164' });
    const { token } = await joiner.post('/auth/context', { store_id: TINY.storeId });
    // The token for this outlet replaces the one from the sign-up before any call about devices is
    // made.
    joiner.headers.Authorization = `Bearer ${token}`;

    const register = (body: object) => joiner.post(`${outlet}/devices/register`, body);
    await register({ deviceId: 'dela', label: 'PHONE' });
    // 5,000 letters of junk cause no error here, but none of it may turn up among the devices:
    // that is what 'aaaa' looks for below.
    await joiner.post('/sync/health/heartbeat', { device_id: 'dela', junk: long(5000) });
    // This isn't refused either. It just mustn't change what the owner sees, so the label has to
    // stay OFFICE.
    await register({ deviceId: 'office', label: 'MINE' });
    const refused = [
      joiner.post('/sync/health/heartbeat', { device_id: 'dela', junk: long(50_000) }),
      register({ deviceId: 'dela', metadata: { junk: long(5000) } }),
      register({ deviceId: long(300) }),
      joiner.put(`${outlet}/devices/office/push-token`, { push_token: 'mine' }),
      joiner.put(`${outlet}/devices/dela/pending-upload-backup`, { pack: {} }),
      (async () => {
        // At least one of three further devices has to be refused. The loop ends at the first
        // refusal, and the test leaves open which one it is.
        for (const deviceId of ['b', 'c', 'd']) await register({ deviceId });
      })(),
    ];
    for (const call of refused) await expect(call).rejects.toThrow();
    // Searched as text, so a stray value is found wherever it sits in a device's row.
    const devices = JSON.stringify((await owner.get(`${outlet}/bootstrap`)).devices);
    expect(devices).toContain('PHONE');
    expect(devices).toContain('OFFICE');
    for (const word of ['MINE', 'aaaa']) expect(devices).not.toContain(word);
  });

  it('adds units with short names only, and keeps ten backups', async () => {
    const owner = await signIn(server, TINY.owner);
    const unit = (name: string) =>
      owner.push({
        id: randomUUID(),
        entity_type: 'global_units',
        entity_id: randomUUID(),
        operation: 'create',
        payload: { name, junk: long(99) },
      });
    // A refused push still answers, with `success: false`, so the result is checked and not a
    // thrown error.
    expect(await unit(long(41))).toMatchObject({ success: false });
    expect(await unit('Basket')).toMatchObject({ success: true });
    // The unit is kept, but the payload's extra member must not be stored with it.
    expect(server.store.all('global_units').find(({ name }) => name === 'Basket')).not.toHaveProperty('junk');

    for (let device = 0; device < 12; device += 1)
      await owner.put(`${outlet}/devices/d${device}/pending-upload-backup`, { pack: { device } });
    // Twelve devices, d0 to d11, each sent a pack. Only rows that still hold one are counted, so
    // the other two may be gone or merely emptied.
    expect(server.store.all('upload_backups').filter(({ pack }) => pack)).toHaveLength(10);
  });

  it('stays blocked under whatever id the session names, and only at that outlet', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    const { session, headers } = await signIn(server, TINY.cashier, { deviceId: 'phone' });
    await new TestClient(server.url, headers).get(`${outlet}/bootstrap`);
    await owner.patch(`${outlet}/devices/phone`, { status: 'blocked' });
    // The same token goes out under another device id. The block has to follow the session, or a
    // new header would be enough to get round it.
    const renamed = new TestClient(server.url, { ...headers, 'X-Device-Id': 'k3_web_OTHER' });
    await expect(renamed.get(`${outlet}/bootstrap`)).rejects.toMatchObject({ body: { reason: 'device_blocked' } });

    const socket = io(server.url, { auth: { token: session.token }, transports: ['websocket'] });
    const heard = vi.fn();
    socket.onAny(heard);
    socket.emit('device:register', { device_id: 'another' });
    // The new row shows that the server has dealt with the registration. Changing the product
    // earlier would prove nothing, as the socket might not have been registered yet.
    await vi.waitUntil(() => server.store.all('store_devices').some(({ device_id }) => device_id === 'another'));
    server.store.change({}, (write) => write.put('products', { id: TINY.products[0].id, name: 'Secret' }));
    // The same session can still open an outlet of its own and read it. These round trips also
    // give a message about the product time to arrive before `heard` is checked.
    const elsewhere = await renamed.post('/settings/stores', { name: 'Elsewhere', store_code: '222-222-GH' });
    await renamed.get(`/stores/${elsewhere.id}/bootstrap`);
    expect(heard).not.toHaveBeenCalled();
    socket.close();
  });
});

describe('a member of the team', () => {
  const [cocoa] = TINY.products;
  // Every row gets a new operation id, while entityId says what it is about. Several operations on
  // one sale are thus told apart.
  const row = (entityType: string, operation: string, entityId: string, payload: object) => ({
    id: randomUUID(),
    entity_type: entityType,
    entity_id: entityId,
    operation,
    payload,
  });
  // `header` is spread last and replaces members of the transaction whole: a new `metadata` drops
  // amountReceivedCents. The sale's id is also the entity_id, which later updates use.
  const sale = (header: object = {}, more: object = {}) => {
    const id = randomUUID();
    const money = { total_cents: 7700, subtotal_cents: 7700, payment_method: 'cash', payment_status: 'completed' };
    const metadata = { amountReceivedCents: 7700 };
    const items = [{ id: randomUUID(), product_id: cocoa.id, quantity: 1, unit_price_cents: 7700 }];
    const transaction = { id, cashier_id: TINY.cashier.id, created_at: new Date().toISOString(), metadata, ...money };
    return row('transactions', 'create', id, { transaction: { ...transaction, ...header }, items, ...more });
  };
  // The server splits the cash in two. Adding both parts keeps the tests independent of where the
  // date of a sale puts it.
  const expected = async (person: TestClient) => {
    const { cashExpectedCents, olderCashCents } = await person.get(`${outlet}/cash-ups/mine`);
    return cashExpectedCents + olderCashCents;
  };
  const changed = (id: string, transaction: object) =>
    row('transactions', 'update', id, { transaction: { id, ...transaction } });

  let cashier: TestClient;
  let rep: TestClient;
  // Runs after the outer beforeEach, so there is a server to sign in to.
  beforeEach(async () => {
    cashier = await signIn(server, TINY.cashier, { deviceId: 'till-1' });
    rep = await signIn(server, TINY.rep, { deviceId: 'phone' });
  });

  // Each case turns the id of the cashier's sale into one operation that might take its cash off
  // them. The count of cash needs an id of its own and gets it by making the first character 'f',
  // which keeps the form of a UUID.
  it.each<[string, (id: string) => object]>([
    ['another cashier', (id) => changed(id, { cashier_id: TINY.rep.id })],
    ['another cashier of the record', (id) => row('sales', 'update', id, { id, cashier_id: TINY.rep.id })],
    ['less money received', (id) => changed(id, { metadata: { amountReceivedCents: 1 } })],
    ['a lower total', (id) => changed(id, { metadata: { amountReceivedCents: 7700, originalTotal: 1 } })],
    [
      'store credit',
      (id) => row('sales', 'update', id, { id, source: { creditApplied: 7700 }, buyer_payment_status: 'paid' }),
    ],
    ['another collector', (id) => row('sales', 'update', id, { id, source: { cod_collected_by: TINY.rep.id } })],
    [
      'a count of what is still to be sold',
      (id) =>
        row('cash_ups', 'create', id.replace(/^./, 'f'), {
          period_end: '2099-01-01T00:00:00.000Z',
          period_start: '2098-01-01T00:00:00.000Z',
          cash_counted_cents: 0,
          cash_expected_cents: 0,
        }),
    ],
  ])('still holds the cash of their sale after %s', async (_, attack) => {
    const sold = sale();
    expect(await cashier.push(sold)).toMatchObject({ success: true });
    // The answer isn't looked at: the operation may be refused or taken without effect, as long as
    // the cash stays where it is.
    await cashier.push(attack(sold.entity_id));
    // A sale made afterwards shows that later cash is held too. A count with a period in 2098 must
    // not swallow it.
    await cashier.push(sale());
    // Two sales of 7,700 cents make 15,400, all with the cashier and none with the rep.
    expect(await expected(cashier)).toBe(15_400);
    expect(await expected(rep)).toBe(0);
  });

  it('holds the cash that they took, whatever name or day they give it', async () => {
    await cashier.push(sale({ cashier_id: randomUUID() }));
    await cashier.push(sale({ created_at: '2099-01-01T00:00:00.000Z' }));
    // This can't be read as a date at all, yet the cash was taken and has to count.
    await cashier.push(sale({ created_at: 'yesterday' }));
    // A payment is pushed as -100 but adds 100 to the cash expected. The random recorded_by must
    // not lay it on somebody else.
    const payment = { customer_id: TINY.customerId, type: 'payment', amount_cents: -100, recorded_by: randomUUID() };
    await cashier.push(row('credit_transactions', 'create', randomUUID(), payment));
    // 3 * 7,700 + 100 = 23,200 cents.
    expect(await expected(cashier)).toBe(3 * 7700 + 100);
    const owner = await signIn(server, TINY.owner);
    // The export has to work with these sales in the store, odd dates included.
    const csv = await fetch(`${server.url}/analytics/export/sales?store_id=${TINY.storeId}`, {
      headers: owner.headers,
    });
    expect(csv.status).toBe(200);
  });

  it('gets no rights, changes no count of cash and moves no product by a member that no form sends', async () => {
    const owner = await signIn(server, TINY.owner);
    // The role is to be taken from this, while the rights and packs that come along with it must
    // be dropped.
    const lead = { role: 'supervisor', pack_rights: ['payments:payout'], packs: [{ id: 'p' }] };
    await owner.patch(`${outlet}/staff/${TINY.cashier.memberId}/role`, lead);
    const member = server.store.get('store_members', TINY.cashier.memberId);
    // A missing member and an empty list both count as no rights.
    expect([member?.packs ?? [], member?.pack_rights ?? []]).toEqual([[], []]);

    // Signs in again after the change, so that the session begins with the new role.
    const supervisor = await signIn(server, TINY.cashier);
    const id = randomUUID();
    // Counting 0 against 7,700 expected gives a variance of -7,700, which the server works out, as
    // the payload names none.
    const count = { cash_counted_cents: 0, cash_expected_cents: 7700 };
    await supervisor.push(row('cash_ups', 'create', id, count));
    // Every kind aims at the count that is already there, 'create' included. Afterwards it must
    // read as before and carry no deleted_at.
    for (const kind of ['create', 'update', 'delete', 'upsert'])
      await supervisor.push(row('cash_ups', kind, id, { id, cash_counted_cents: 7700, cash_variance_cents: 0 }));
    expect(server.store.get('cash_ups', id)).toMatchObject({ ...count, cash_variance_cents: -7700 });
    expect(server.store.get('cash_ups', id)).not.toHaveProperty('deleted_at');

    const before = server.store.get('products', cocoa.id);
    const moved = { name: 'Cocoa tin', catalog_id: randomUUID(), deleted_at: new Date().toISOString(), store_id: null };
    // Sent once plainly and once with changed_fields naming all four members, since listing them
    // must give no more say than leaving the list out. Only the name may change.
    for (const more of [{}, { changed_fields: Object.keys(moved) }])
      await owner.push(row('products', 'update', cocoa.id, { ...moved, ...more }));
    const { catalog_id, store_id } = before ?? {};
    expect(server.store.get('products', cocoa.id)).toMatchObject({ name: 'Cocoa tin', catalog_id, store_id });
    expect(server.store.get('products', cocoa.id)?.deleted_at ?? null).toBeNull();
  });

  it('undoes no sale that they made their own', async () => {
    const sold = sale();
    await cashier.push(sold);
    // The rep first tries to become the cashier of the sale. Whatever comes of that, the sale must
    // not pass for their own when they void it.
    await rep.push(changed(sold.entity_id, { cashier_id: TINY.rep.id }));
    const undone = await rep.push(changed(sold.entity_id, { payment_status: 'voided' }));
    expect(undone).toMatchObject({ success: false, code: 'PERMISSION_DENIED' });
  });

  it('stops no later sale with a huge one', async () => {
    const walkIn = { customer_id: TINY.walkInId };
    expect(await cashier.push(sale({ ...walkIn, total_cents: 999_999_999_999 }))).toMatchObject({
      code: 'INVALID_AMOUNT',
    });
    expect(await cashier.push(sale({ ...walkIn, total_cents: 99_999_999_999 }))).toMatchObject({ success: true });
    // With the one before, thirteen such sales come to 1,299,999,999,987 cents, more than the
    // single amount refused above. What adds up for this customer must not make the ordinary sale
    // at the end fail.
    for (let more = 0; more < 12; more += 1) await cashier.push(sale({ ...walkIn, total_cents: 99_999_999_999 }));
    expect(await cashier.push(sale(walkIn))).toMatchObject({ success: true });
  });

  it('reaches no order through a batch that it isn’t in', async () => {
    const sold = sale({ metadata: { fulfillment_status: 'placed' } });
    await cashier.push(sold);
    const batch = { id: randomUUID(), store_id: TINY.storeId, code: 'B-1', assigned_to: TINY.cashier.id };
    server.store.change({}, (write) => write.put('fulfillment_batches', batch));
    // The batch is the cashier's own, but the order isn't in it. Naming the batch on the sale must
    // not put it there, and the 403 below shows that nothing was gained.
    await cashier.push(row('sales', 'update', sold.entity_id, { id: sold.entity_id, fulfillment_batch_id: batch.id }));
    const decision = { store_id: TINY.storeId, idempotency_key: 'k', lines: [] };
    const decide = cashier.post(`/orders/${sold.entity_id}/fulfillment-adjustments`, decision);
    await expect(decide).rejects.toMatchObject({ status: 403 });
  });

  it('lays nothing at a colleague’s door', async () => {
    const visit = row('agent_visits', 'create', randomUUID(), { notes: 'Met the owner' });
    await rep.push(visit);
    const colleague = { id: randomUUID(), store_id: TINY.storeId, user_id: randomUUID(), role: 'agent' };
    // Written straight to the store: the rep's visit now stands under a colleague, and the van is
    // assigned to the rep.
    server.store.change({}, (write) => {
      write.put('agent_visits', { id: visit.entity_id, agent_user_id: colleague.user_id });
      write.put('inventory_locations', {
        id: 'van',
        store_id: TINY.storeId,
        location_type: 'agent_bag',
        assigned_user_id: TINY.rep.id,
      });
      write.put('store_members', { id: TINY.cashier.memberId, role: 'cashier' });
    });
    // The same visit under a new operation id. Having created it isn't enough for the rep to
    // rewrite it once it is a colleague's.
    const rewritten = await rep.push({
      ...visit,
      id: randomUUID(),
      operation: 'update',
      payload: { notes: 'Never went' },
    });
    expect(rewritten).toMatchObject({ code: 'PERMISSION_DENIED' });
    const fromVan = { adjustment_id: randomUUID(), product_id: cocoa.id, quantity_change: -1, location_id: 'van' };
    // The sale itself is accepted although it names the rep's van. Only the place is put right:
    // the stock is taken from the floor.
    expect(await cashier.push(sale({}, { adjustments: [fromVan] }))).toMatchObject({ success: true });
    expect(server.store.get('inventory_adjustments', fromVan.adjustment_id)?.location_id).toBe(TINY.floorId);
  });
});
