import { once } from 'node:events';
import { get } from 'node:http';
import { json } from 'node:stream/consumers';
import { io } from 'socket.io-client';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { findDevice, registerDevice } from './books/devices';
import type { Row } from './data/rows';
import { signIn, TestClient } from './test-client';
import { startTestServer, TINY } from './testing';

const open: { stop(): Promise<void> }[] = [];
async function kept<T extends { stop(): Promise<void> }>(starting: Promise<T>): Promise<T> {
  const server = await starting;
  open.push(server);
  return server;
}
afterEach(async () => {
  for (const server of open.splice(0)) await server.stop();
});

describe('sessions', () => {
  it('refuses tokens that are forged, old or revoked', async () => {
    let now = Date.now();
    const server = await kept(startTestServer({ accessTokenSeconds: 300, now: () => new Date(now) }));
    const { session } = await signIn(server, TINY.cashier);
    const profileWith = (token: string) =>
      new TestClient(server.url, { Authorization: `Bearer ${token}` }).get('/auth/profile');
    expect(await profileWith(session.token)).toMatchObject({ user: { id: TINY.cashier.id } });

    const [header, payload, signature] = session.token.split('.');
    const claims = JSON.parse(Buffer.from(payload, 'base64url').toString());
    const forged = Buffer.from(JSON.stringify({ ...claims, sub: TINY.owner.id })).toString('base64url');
    const none = Buffer.from('{"alg":"none"}').toString('base64url');
    for (const token of [`${header}.${forged}.${signature}`, `${none}.${forged}.`, session.refresh_token, 'x']) {
      await expect(profileWith(token)).rejects.toMatchObject({ status: 401, body: { code: 'invalid_token' } });
    }
    now += 301_000;
    await expect(profileWith(session.token)).rejects.toMatchObject({ body: { code: 'token_expired' } });

    const client = new TestClient(server.url);
    const renewed = await client.post('/auth/refresh', { refresh_token: session.refresh_token });
    await client.post('/auth/logout', { refresh_token: renewed.refresh_token });
    await expect(profileWith(renewed.token)).rejects.toMatchObject({ body: { code: 'session_revoked' } });
  });

  it('renews with each refresh token once more when its answer was lost, and ends a session whose token was copied', async () => {
    const server = await kept(startTestServer());
    const { session } = await signIn(server, TINY.cashier);
    const refresh = (token: string) => new TestClient(server.url).post('/auth/refresh', { refresh_token: token });
    server.faults.next('/auth/refresh', { kind: 'answer-lost' });
    await expect(refresh(session.refresh_token)).rejects.toThrow();
    const second = await refresh(session.refresh_token);
    const third = await refresh(second.refresh_token);
    await expect(refresh(session.refresh_token)).rejects.toMatchObject({ status: 401 });
    await expect(refresh(third.refresh_token)).rejects.toMatchObject({ status: 401 });
  });

  it('holds back whoever guesses passcodes, and lets the right one in later', async () => {
    let now = Date.now();
    const server = await kept(startTestServer({ now: () => new Date(now) }));
    const guess = (passcode: string) => signIn(server, { ...TINY.cashier, passcode });
    for (let tries = 0; tries < 5; tries++) await expect(guess('000001')).rejects.toMatchObject({ status: 401 });
    await expect(guess(TINY.cashier.passcode)).rejects.toMatchObject({ status: 429 });
    now += 61_000;
    await expect(guess(TINY.cashier.passcode)).resolves.toBeDefined();
  });
});

describe('realtime', () => {
  it('wakes the other devices of the outlet, and nobody without access', async () => {
    const server = await kept(startTestServer());
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    const { session } = await signIn(server, TINY.cashier);
    const connect = (token: string) =>
      io(server.url, { auth: { token, storeId: TINY.storeId }, reconnection: false, transports: ['websocket'] });

    const till = connect(session.token);
    await new Promise((resolve) => till.on('connect', () => resolve(undefined)));
    const woken = new Promise((resolve) => till.on('product:update', resolve));
    const id = TINY.products[0].id;
    const payload = { price_cents: 4600 };
    await owner.push({ id: 'op-1', entity_type: 'products', entity_id: id, operation: 'update', payload });
    expect(await woken).toMatchObject({ id, store_id: TINY.storeId, origin_device_id: 'office', changes: payload });

    const closed = new Promise((resolve) => till.on('disconnect', resolve));
    await owner.post(`/stores/${TINY.storeId}/staff/${TINY.cashier.memberId}/suspend`, { reason: 'till count' });
    await closed;
    const refused = connect(session.token);
    const error = await new Promise<Error>((resolve) => refused.on('connect_error', resolve));
    expect(error.message).toContain('suspended');
  });

  it('tells a device nothing while it is blocked, not even when it asks', async () => {
    const server = await kept(startTestServer());
    const { session } = await signIn(server, TINY.cashier);
    const till = io(server.url, { auth: { token: session.token }, reconnection: false, transports: ['websocket'] });
    const put = (table: string, row: Row) => server.store.change({}, (write) => write.put(table, row));
    const told: string[] = [];
    till.onAny((event, payload) => event !== 'sync:start' && told.push(payload.changes?.name ?? event));

    till.emit('device:register', { device_id: 'till-9' });
    const { id } = await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'till-9'));
    put('store_devices', { id, status: 'blocked' });
    put('products', { id: TINY.products[0].id, name: 'Secret' });
    till.emit('sync:request', { since: new Date(Date.now() - 60_000).toISOString() });
    // Its messages are taken in their order: once this one has left its mark, the request was dealt with.
    put('store_devices', { id, last_used_by: null });
    till.emit('device:register', { device_id: 'till-9' });
    await vi.waitUntil(() => server.store.get('store_devices', id)?.last_used_by);
    put('store_devices', { id, status: 'active' });
    put('products', { id: TINY.products[0].id, name: 'News' });
    await vi.waitUntil(() => told.includes('News'));
    expect(told).toEqual(['News']);
    till.close();
  });

  it('has a device sync as it is blocked, so that the refusal shuts it at once', async () => {
    const server = await kept(startTestServer());
    const owner = await signIn(server, TINY.owner);
    const { session } = await signIn(server, TINY.cashier);
    const till = io(server.url, { auth: { token: session.token }, reconnection: false, transports: ['websocket'] });
    till.emit('device:register', { device_id: 'till-9' });
    await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'till-9'));
    const told = new Promise((resolve) => till.on('sync:start', () => resolve('to sync')));
    await owner.patch(`/stores/${TINY.storeId}/devices/till-9`, { status: 'blocked' });
    expect(await told).toBe('to sync');
    till.close();
  });

  it('tells a device that it may upload again', async () => {
    const server = await kept(startTestServer());
    const owner = await signIn(server, TINY.owner);
    const { session } = await signIn(server, TINY.cashier);
    const till = io(server.url, { auth: { token: session.token }, reconnection: false, transports: ['websocket'] });
    till.emit('device:register', { device_id: 'till-9' });
    await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'till-9'));
    const device = `/stores/${TINY.storeId}/devices/till-9`;
    await owner.post(`${device}/quarantine-push`);
    const told = new Promise((resolve) => till.on('sync:start', () => resolve('to sync')));
    await owner.post(`${device}/release-push`);
    expect(await told).toBe('to sync');
    till.close();
  });

  it('lets a browser in that forgets everything, up to 100 times a month', async () => {
    let now = Date.now();
    const { store } = await kept(startTestServer({ now: () => new Date(now) }));
    const open = (name: string) => registerDevice(store, TINY.storeId, name, TINY.cashier.id);
    for (let time = 0; time < 100; time += 1) open(`browser-${time}`);
    expect(() => open('one-more')).toThrow('too many devices');
    now += 31 * 86_400_000;
    expect(open('one-more').status).toBe('active');
  });

  it('counts a device as seen for as long as its line is open, without a change that all tills would fetch', async () => {
    let now = Date.now();
    const server = await kept(startTestServer({ now: () => new Date(now) }));
    const owner = await signIn(server, TINY.owner);
    const { session } = await signIn(server, TINY.cashier);
    const till = io(server.url, { auth: { token: session.token }, reconnection: false, transports: ['websocket'] });
    till.emit('device:register', { device_id: 'till-9' });
    await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'till-9'));
    const changes = server.store.cursorAt();
    now += 20 * 60_000;
    const silentFor = async () => {
      const { devices } = await owner.get(`/stores/${TINY.storeId}/devices`);
      const { lastSeenAt } = devices.find(({ deviceId }: { deviceId: string }) => deviceId === 'till-9');
      return now - Date.parse(lastSeenAt);
    };
    expect(await silentFor()).toBe(0);
    expect(server.store.cursorAt()).toBe(changes);
    till.close();
    await vi.waitUntil(async () => (await silentFor()) > 0);
  });
});

it.each([
  ['a phone on the network', 'http://192.168.1.20:3001', { host: '192.168.1.20:3001' }],
  ['who comes through a proxy', 'https://api.example', { host: 'api.example', 'x-forwarded-proto': 'https' }],
])(
  'gives %s addresses that work there, also of pictures that the shop’s computer kept',
  async (_who, address, sent) => {
    const server = await kept(startTestServer());
    const { session } = await signIn(server, TINY.cashier);
    const logo = '/media/uploads/logo.png';
    const headers = { authorization: `Bearer ${session.token}`, ...sent };
    const expected = { logo_url: address + logo, storefront_url: expect.stringContaining(`${address}/`) };
    for (const keptUnder of [server.url, `http://${sent.host}`]) {
      server.store.change({}, (write) => write.put('stores', { id: TINY.storeId, logo_url: keptUnder + logo }));
      // `fetch` lets nobody choose the host.
      const asking = get(`${server.url}/stores/${TINY.storeId}`, { headers });
      const [answer] = await once(asking, 'response');
      expect(await json(answer)).toMatchObject(expected);
    }
  },
);
