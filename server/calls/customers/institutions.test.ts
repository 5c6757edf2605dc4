/*
 * Runs the calls for institutions, departments and their texts against a fresh test server for
 * each test. The setup makes one institution with one department through the owner's calls, and
 * the tests add customers straight to the store. They cover repeated requests, what an
 * administrator without an open outlet sees, sending a text more than once, and what a cashier may
 * not do.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId } = TINY;
let server: TestServer;
let owner: TestClient;
let kitchen: { id: string };
let path: string;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
  const ridge = await owner.post('/institutions', { name: 'Ridge', slug: 'ridge', store_id: storeId });
  path = `/institutions/${ridge.id}`;
  kitchen = await owner.post(`${path}/departments`, { name: 'Kitchen' });
});
afterEach(() => server.stop());

/**
 * The name doubles as the id, so the lists below can name people directly. Fields in more come
 * last and override the others.
 */
const employ = (name: string, phone: string | null, more = {}) =>
  server.store.change({}, (write) =>
    write.put('customers', { id: name, store_id: storeId, name, phone, department_id: kitchen.id, ...more }),
  );
/**
 * A function, because path and kitchen get their values only in the setup before each test.
 */
const sms = () => `${path}/departments/${kitchen.id}/sms`;

it('makes an institution and a department once, when their answers were lost', async () => {
  // The slug differs in its capital and its trailing space and must still count as the same one.
  // The setup made both already, so these two posts are repeats.
  await owner.post('/institutions', { name: 'Ridge', slug: 'Ridge ', store_id: storeId });
  await owner.post(`${path}/departments`, { name: 'Kitchen' });
  expect((await owner.get('/institutions/me')).data).toMatchObject([{ name: 'Ridge', slug: 'ridge', role: 'admin' }]);
  expect((await owner.get(`${path}/departments`)).data).toHaveLength(1);
  // The same slug with another name is no repeat and has to be refused.
  const other = owner.post('/institutions', { name: 'Other', slug: 'ridge', store_id: storeId });
  await expect(other).rejects.toMatchObject({ status: 409 });
});

it('lists those of all outlets for an administrator who has none open', async () => {
  const person = { firstName: 'Yaw', lastName: 'Asante', phone: '+233240000044', passcode: '864209' };
  const { member } = await owner.post(`/merchants/${TINY.merchantId}/team`, person);
  // Signs in without an outlet, so what the list shows depends on the role in the merchant.
  const hired = await signIn(server, person);
  expect((await hired.get('/institutions/me')).data).toEqual([]);
  // Changes the role in the store during the session; the next request must see it without a new
  // sign-in.
  server.store.change({}, (write) => write.put('merchant_members', { id: member.merchantMemberId, role_key: 'admin' }));
  expect((await hired.get('/institutions/me')).data).toMatchObject([{ name: 'Ridge', role: 'admin' }]);
});

it('texts each chosen number once, however often the send comes', async () => {
  employ('Abena', '+233244000011');
  // The local form here and the spaced form of the twin are the same number, +233244000012, so
  // only the first of the two is kept.
  employ('Kojo', '0244000012');
  employ('Kojo’s twin', '+233 244 000 012');
  employ('Nobody', null);
  employ('Gone', '+233244000013', { is_active: false });
  const message = 'Delivery tomorrow';
  const review = await owner.post(`${sms()}/recipients`, { message });
  // Arrays must match in length and order, so this also proves that nobody else is in either list.
  expect(review).toMatchObject({
    department_name: 'Kitchen',
    recipients: [{ id: 'Abena' }, { id: 'Kojo', normalized_phone: '+233244000012' }],
    skipped: [
      { id: 'Gone', reason: 'Switched off' },
      { id: 'Kojo’s twin', reason: 'Same number as Kojo' },
      { id: 'Nobody', reason: 'No phone number' },
    ],
  });
  // The id is fixed, which makes every call after the first a repeat of the same send.
  const send = (...recipient_ids: string[]) =>
    owner.post(sms(), { id: 'first', slot_key: 'sms_slot_1', message, recipient_ids });
  const sent = () => server.messages.filter(({ text }) => text === message).map(({ to }) => to);

  // The server does the work but its answer never arrives, so the client sees an error although
  // Abena has her text.
  server.faults.next(/\/sms$/, { kind: 'answer-lost' });
  await expect(send('Abena')).rejects.toThrow();
  await send('Abena');
  expect(sent()).toEqual(['+233244000011']);
  // Abena was told before, Kojo is new and Nobody has no number: one more text goes out and one
  // person fails.
  expect(await send('Abena', 'Kojo', 'Nobody')).toMatchObject({ hubtel_status: 'partial', failed_count: 1 });
  expect(sent()).toEqual(['+233244000011', '+233244000012']);
  expect((await owner.get(sms())).data).toMatchObject([{ id: 'first', requested_count: 3, submitted_count: 2 }]);
});

it('lets a cashier see the departments and change nothing', async () => {
  const cashier = await signIn(server, TINY.cashier, { storeId });
  expect((await cashier.get(`${path}/departments`)).data).toHaveLength(1);
  // Functions, so that each request starts only when the loop reaches it and its refusal is
  // awaited there.
  for (const call of [
    () => cashier.post('/institutions', { name: 'Mine', slug: 'mine' }),
    () => cashier.patch(`${path}/minimum-order`, { minimum_order_cents: 0 }),
    () => cashier.delete(path),
    () => cashier.post(`${sms()}/recipients`, { message: 'Hello' }),
    () => cashier.post(sms(), { id: 'x', slot_key: 'sms_slot_1', message: 'Hello', recipient_ids: ['Abena'] }),
  ])
    await expect(call()).rejects.toMatchObject({ status: 403 });
});
