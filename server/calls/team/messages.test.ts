/*
 * Runs the message calls against a test server that is started before each test and stopped after
 * it. An owner, a cashier and a rep sign in to the same outlet, and short helpers send, count and
 * list messages on behalf of whichever client they are given. The tests follow one message through
 * its recipients' steps, check who is refused and with which status, and compare the pushes that
 * the server collected.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { signIn, signUp, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId } = TINY;
/**
 * Reads and deletions name the outlet in the query, while posts carry storeId in the body. The
 * stats calls below name none, because the outlet is found from the message.
 */
const HERE = `?storeId=${storeId}`;
const PHONE = 'k7f2_android_TILL1';

let server: TestServer;
let owner: TestClient;
let cashier: TestClient;
let rep: TestClient;

beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner);
  cashier = await signIn(server, TINY.cashier, { deviceId: PHONE });
  rep = await signIn(server, TINY.rep);
});
afterEach(() => server.stop());

/**
 * The extra fields are spread last, so a test can replace any default. Without recipientMemberIds
 * the message goes to the team at large.
 */
const send = (by: TestClient, more: object = {}) =>
  by.post('/messages', { storeId, subject: 'Recall', body: 'Stop selling it.', priority: 'urgent', ...more });
const unread = async (client: TestClient) => (await client.get(`/messages/unread-count${HERE}`)).count;
const inbox = async (client: TestClient, query = '') => (await client.get(`/messages/inbox${HERE}${query}`)).messages;

test('each recipient reads, acknowledges and dismisses for themselves', async () => {
  const { id } = (await send(owner)).message;
  await cashier.post(`/messages/${id}/acknowledge`, { storeId });
  // The owner has 0 because a sender gets no receipt, the cashier has 0 because acknowledging also
  // counts as reading, and the rep still has 1.
  expect([await unread(owner), await unread(cashier), await unread(rep)]).toEqual([0, 0, 1]);
  expect(await inbox(cashier, '&includeRead=false')).toEqual([]);
  expect((await owner.get(`/messages/sent${HERE}`)).messages).toMatchObject([{ recipient_count: 2, read_count: 1 }]);

  await cashier.post(`/messages/${id}/dismiss`, { storeId });
  expect(await inbox(cashier)).toEqual([]);
  // Dismissing only hides the message from its recipient, so it can still be asked for.
  expect(await inbox(cashier, '&includeDismissed=true')).toMatchObject([{ id, sender_role: 'owner' }]);
  await owner.delete(`/messages/${id}${HERE}`);
  expect(await inbox(rep)).toEqual([]);
});

test('a message is for those it names, and its sender alone follows it up', async () => {
  const { id } = (await send(owner, { recipientMemberIds: [TINY.cashier.memberId] })).message;
  const stranger = await signUp(server, '+233209990001', 'Abla');
  expect(await inbox(rep)).toEqual([]);
  // Each call is wrapped in a function so that its request starts only when the loop awaits it.
  // The rep gets 404 rather than 403, since a message without a receipt for them is treated as
  // absent.
  const refusals: [() => Promise<unknown>, number][] = [
    [() => rep.post(`/messages/${id}/read`, { storeId }), 404],
    [() => cashier.get(`/messages/${id}/stats`), 403],
    [() => cashier.delete(`/messages/${id}${HERE}`), 403],
    [() => send(cashier), 403],
    [() => inbox(stranger), 403],
    [() => stranger.get(`/messages/${id}/stats`), 403],
    [() => send(owner, { recipientMemberIds: ['nobody'] }), 400],
  ];
  for (const [call, status] of refusals) await expect(call()).rejects.toMatchObject({ status });
});

test('a phone is pushed its user’s messages and changes of access, and its token reaches no other till', async () => {
  await cashier.post(`/stores/${storeId}/devices/register`, { deviceId: PHONE });
  await cashier.put(`/stores/${storeId}/devices/${PHONE}/push-token`, { push_token: 'token-of-the-phone' });
  // This one is not for the cashier and must cause no push. Five actions therefore leave four
  // pushes below, and the array match fails on an extra one.
  await send(owner, { recipientMemberIds: [TINY.rep.memberId] });
  await send(owner);
  const member = `/stores/${storeId}/staff/${TINY.cashier.memberId}`;
  await owner.patch(`${member}/role`, { role: 'supervisor' });
  await owner.post(`${member}/suspend`, { reason: 'Till short' });
  await owner.post(`${member}/unsuspend`);

  expect(server.pushes).toMatchObject([
    { token: 'token-of-the-phone', data: { type: 'sync', store_id: storeId, notificationTitle: 'Urgent message' } },
    { data: { reason: 'role_changed', newRole: 'supervisor' } },
    { data: { reason: 'suspended', suspensionReason: 'Till short' } },
    { data: { reason: 'unsuspended' } },
  ]);
  expect(JSON.stringify(await rep.get(`/stores/${storeId}/bootstrap`))).not.toContain('token-of-the-phone');
});
