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
afterEach(() => server.stop());

describe('a stranger', () => {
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
      const wrong = server.messages.at(-1)?.code === '000000' ? '000001' : '000000';
      return anybody.post('/auth/verify-otp', { phone: spelling, code: wrong }).catch(({ status }) => status);
    };
    const answers = [];
    for (let tries = 0; tries < 6; tries += 1) answers.push(await guess(phone + '-'.repeat(tries)));
    expect(answers).toEqual([400, 400, 400, 400, 400, 429]);
  });

  it('opens nothing with a token of another kind', async () => {
    const { session } = await signIn(server, TINY.cashier);
    const headers = { Authorization: `Bearer refresh:${session.refresh_token}` };
    await expect(new TestClient(server.url, headers).get('/auth/profile')).rejects.toMatchObject({ status: 401 });
  });
});

describe('somebody with an account', () => {
  it('never sets the passcode of an owner whom they hired', async () => {
    const other = await signUp(server, '+233551234501', 'Naa');
    const { id: storeId } = await other.post('/settings/stores', { name: 'Naa Fabrics', store_code: '111-111-GH' });
    const hire = { firstName: 'A', lastName: 'O', phone: TINY.owner.phone, passcode: '112233', role: 'cashier' };
    const { member } = await other.post(`/stores/${storeId}/staff/create-member`, hire);
    await signIn(server, TINY.owner, { storeId });
    const change = other.patch(`/stores/${storeId}/staff/${member.id}/passcode`, { passcode: '190283' });
    await expect(change).rejects.toMatchObject({ status: 403 });
  });

  it('leaves nothing but a device where they only know the code', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    await owner.post(`${outlet}/devices/register`, { deviceId: 'office', label: 'OFFICE' });
    const joiner = await signUp(server, '+233551234502', 'Dela');
    await joiner.post('/stores/join', { storeCode: TINY.storeCode, passcode: '739164' });
    const { token } = await joiner.post('/auth/context', { store_id: TINY.storeId });
    joiner.headers.Authorization = `Bearer ${token}`;

    const register = (body: object) => joiner.post(`${outlet}/devices/register`, body);
    await register({ deviceId: 'dela', label: 'PHONE' });
    await joiner.post('/sync/health/heartbeat', { device_id: 'dela', junk: long(5000) });
    await register({ deviceId: 'office', label: 'MINE' });
    const refused = [
      joiner.post('/sync/health/heartbeat', { device_id: 'dela', junk: long(50_000) }),
      register({ deviceId: 'dela', metadata: { junk: long(5000) } }),
      register({ deviceId: long(300) }),
      joiner.put(`${outlet}/devices/office/push-token`, { push_token: 'mine' }),
      joiner.put(`${outlet}/devices/dela/pending-upload-backup`, { pack: {} }),
      (async () => {
        for (const deviceId of ['b', 'c', 'd']) await register({ deviceId });
      })(),
    ];
    for (const call of refused) await expect(call).rejects.toThrow();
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
    expect(await unit(long(41))).toMatchObject({ success: false });
    expect(await unit('Basket')).toMatchObject({ success: true });
    expect(server.store.all('global_units').find(({ name }) => name === 'Basket')).not.toHaveProperty('junk');

    for (let device = 0; device < 12; device += 1)
      await owner.put(`${outlet}/devices/d${device}/pending-upload-backup`, { pack: { device } });
    expect(server.store.all('upload_backups').filter(({ pack }) => pack)).toHaveLength(10);
  });

  it('stays blocked under whatever id the session names, and only at that outlet', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    const { session, headers } = await signIn(server, TINY.cashier, { deviceId: 'phone' });
    await new TestClient(server.url, headers).get(`${outlet}/bootstrap`);
    await owner.patch(`${outlet}/devices/phone`, { status: 'blocked' });
    const renamed = new TestClient(server.url, { ...headers, 'X-Device-Id': 'k3_web_OTHER' });
    await expect(renamed.get(`${outlet}/bootstrap`)).rejects.toMatchObject({ body: { reason: 'device_blocked' } });

    const socket = io(server.url, { auth: { token: session.token }, transports: ['websocket'] });
    const heard = vi.fn();
    socket.onAny(heard);
    socket.emit('device:register', { device_id: 'another' });
    await vi.waitUntil(() => server.store.all('store_devices').some(({ device_id }) => device_id === 'another'));
    server.store.change({}, (write) => write.put('products', { id: TINY.products[0].id, name: 'Secret' }));
    const elsewhere = await renamed.post('/settings/stores', { name: 'Elsewhere', store_code: '222-222-GH' });
    await renamed.get(`/stores/${elsewhere.id}/bootstrap`);
    expect(heard).not.toHaveBeenCalled();
    socket.close();
  });
});
