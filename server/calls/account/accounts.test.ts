/*
 * Exercises sign-in, invitations, resets and device rules against a running server, mostly over
 * HTTP and once over a socket. Each test gets a fresh server and an anonymous client, so nothing
 * carries over between tests. Within a test the steps build on each other: many send a call twice,
 * or try a forbidden one after a permitted one, and the order is what gives the last check its
 * meaning.
 */
import { io } from 'socket.io-client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { findDevice } from '../../books/devices';
import { signIn, signUp, TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const outlet = `/stores/${TINY.storeId}`;
let server: TestServer;
let anybody: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  anybody = new TestClient(server.url);
});
afterEach(() => server.stop());

describe('a stranger who hires an owner', () => {
  // The phone is that of an owner who already has an account elsewhere, while the passcode is one
  // that the stranger made up.
  const hire = { firstName: 'A', lastName: 'O', phone: TINY.owner.phone, passcode: '112233', role: 'cashier' };
  // Names no outlet. With two open memberships the login would answer 409 and ask for a choice, so
  // success here also shows that the owner still works in one place.
  const signInPlain = async () => (await signIn(server, TINY.owner)).session.store;
  let stranger: TestClient;
  let shop: { id: string; merchant_id: string };
  beforeEach(async () => {
    stranger = await signUp(server, '+233551234501', 'Naa');
    shop = await stranger.post('/settings/stores', { name: 'Naa Fabrics', store_code: '111-111-GH' });
  });

  it('leaves them an invitation to decline, and nothing else', async () => {
    const team = `/merchants/${shop.merchant_id}/team`;
    // Both ways of creating staff directly have to refuse a person who already has an account.
    for (const path of [`/stores/${shop.id}/staff`, `/stores/${shop.id}/staff/create-member`]) {
      await expect(stranger.post(path, { ...hire, displayName: 'A O' })).rejects.toMatchObject({
        body: { error: 'This person has an account already. Send an invitation.' },
      });
    }
    // This route does answer with a member, so the checks that follow make sure that the entry
    // gives the stranger no hold over the account.
    const { member } = await stranger.post(team, hire);
    const admin = stranger.put(`/merchants/${shop.merchant_id}/admins/${member.userId}`, { is_admin: true });
    await expect(admin).rejects.toMatchObject({ status: 409 });
    await stranger.post(`/stores/${shop.id}/invitations`, { userId: member.userId, role: 'cashier' });
    // The pattern matches an email that holds text. A null would read `email":null` and pass.
    expect(JSON.stringify(await stranger.get(team))).not.toContain('email":"');

    // After all these attempts the owner signs in with their own passcode, sees their own outlet
    // and merchant alone, and finds the new shop only as an invitation.
    expect(await signInPlain()).toMatchObject({ id: TINY.storeId });
    const owner = await signIn(server, TINY.owner);
    expect(await owner.get('/settings/stores')).toMatchObject([{ id: TINY.storeId }]);
    expect((await owner.get('/merchants/mine')).merchants).toMatchObject([{ id: TINY.merchantId }]);
    expect((await owner.get('/users/me/invitations')).invitations).toMatchObject([{ store: { id: shop.id } }]);
  });

  it('says so when an invitation that somebody cancels has let them in meanwhile', async () => {
    const { user } = await stranger.post('/users/search-by-phone', { phone: TINY.owner.phone });
    const { invitation } = await stranger.post(`/stores/${shop.id}/invitations`, { userId: user.id, role: 'cashier' });
    const owner = await signIn(server, TINY.owner);
    // The owner accepts before the stranger cancels. Answering the cancellation with success would
    // hide that a membership exists by now.
    await owner.post(`/stores/invitations/${invitation.id}/accept`, { useDefaultPasscode: true });
    const cancel = stranger.delete(`/stores/${shop.id}/invitations/${invitation.id}`);
    await expect(cancel).rejects.toMatchObject({ status: 409 });
  });

  it('never learns or sets what checks their passcode, also once they have accepted', async () => {
    const { user } = await stranger.post('/users/search-by-phone', { phone: TINY.owner.phone });
    const { invitation } = await stranger.post(`/stores/${shop.id}/invitations`, { userId: user.id, role: 'cashier' });
    const owner = await signIn(server, TINY.owner);
    const { member } = await owner.post(`/stores/invitations/${invitation.id}/accept`, { useDefaultPasscode: true });
    // The outlet is named because the owner now belongs to two. Their own passcode opens the new
    // one, as the invitation was accepted with the default.
    await signIn(server, TINY.owner, { storeId: shop.id });
    const passcode = `/stores/${shop.id}/staff/${member.id}/passcode`;
    // Three answers that speak of the staff or their passcodes, gathered so that one search covers
    // them all.
    const told = [
      await stranger.get(`/stores/${shop.id}/staff`),
      await stranger.get(`/stores/${shop.id}/bootstrap`),
      await stranger.post(`${passcode}/reminder`),
    ];
    expect(JSON.stringify(told)).not.toContain('passcode_hash');
    await expect(stranger.patch(passcode, { passcode: '112233' })).rejects.toMatchObject({ status: 403 });
    // The owner does get the field at their own outlet. This proves that the name searched for
    // above is the one in use, so its absence there means something.
    expect(JSON.stringify(await owner.get(`${outlet}/staff`))).toContain('passcode_hash');
  });
});

it('gives somebody who joined by code nothing of the outlet before they have a job', async () => {
  const owner = await signIn(server, TINY.owner);
  const joiner = await signUp(server, '+233551234502', 'Dela');
  // Joining by code creates a membership without a job, the state that the first half of this test
  // is about.
  const { membership } = await joiner.post('/stores/join', { storeCode: TINY.storeCode, passcode: '739164' });
  const { token } = await joiner.post('/auth/context', { store_id: TINY.storeId });
  joiner.headers['X-Store-Id'] = TINY.storeId;
  const socket = io(server.url, { auth: { token }, transports: ['websocket'] });
  const heard: string[] = [];
  socket.on('product:update', ({ changes }) => heard.push(changes.name));
  socket.emit('device:register', { device_id: 'dela' });
  // `emit` doesn't wait for the server. Unless the device is registered before the rename, a
  // silent socket would prove nothing.
  await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'dela'));
  const rename = (name: string) =>
    server.store.change({}, (write) => write.put('products', { id: TINY.products[0].id, name }));
  rename('Secret');

  const snapshot = await joiner.get(`${outlet}/bootstrap`);
  const pull = (cursor: string) => joiner.post('/sync/pull', { protocol: 'oplog', cursor });
  // Covers the three ways to the data: the snapshot, the log from its start, and the log from the
  // snapshot's watermark on.
  const told = JSON.stringify([snapshot, await pull('0'), await pull(snapshot.oplog_watermark)]);
  for (const secret of ['Secret', 'Adwoa', TINY.cashier.id]) expect(told).not.toContain(secret);
  for (const path of [
    `${outlet}/staff`,
    `${outlet}/devices`,
    '/sync/counts',
    `/products?store_id=${TINY.storeId}&envelope=1`,
  ]) {
    await expect(joiner.get(path)).rejects.toMatchObject({ status: 403 });
  }

  // From here on the same person has a job, and the same calls have to succeed.
  await owner.patch(`${outlet}/staff/${membership.id}/role`, { role: 'cashier' });
  // The watermark dates from before the job, when the snapshot left things out. Continuing from it
  // would leave those gaps, so the device is told to load everything afresh.
  await expect(pull(snapshot.oplog_watermark)).rejects.toMatchObject({ body: { bootstrap_required: true } });
  expect((await joiner.get(`${outlet}/bootstrap`)).products).toHaveLength(3);
  rename('News');
  await vi.waitUntil(() => heard.length > 0);
  // The exact list matters: 'Secret' was sent out earlier on the same connection, so hearing
  // 'News' alone shows that the first rename was withheld.
  expect(heard).toEqual(['News']);
  socket.close();
});

it('sends a reset code to the account’s own number, and sets one passcode by it however often it is sent', async () => {
  const phone = '233 0240000001';
  // The check stands at the head of the loop, so its second round proves that the request with the
  // foreign prefix sent nothing. The second spelling, with both country code and leading zero,
  // does send the code.
  for (const asked of ['+44 240000001', phone]) {
    expect(server.messages).toEqual([]);
    await anybody.post('/auth/request-passcode-reset', { phone: asked });
  }
  const { to, code } = server.messages.at(-1) ?? {};
  expect(to).toBe(TINY.owner.phone);
  const verify = () => anybody.post('/auth/verify-passcode-reset', { phone, code });
  // Confirmed twice with the same code, as when the first answer is lost. The token of the second
  // answer is the one used below.
  await verify();
  const { verification_token } = await verify();
  const reset = (new_passcode: string) =>
    anybody.post('/auth/reset-passcode', { phone, verification_token, new_passcode });
  await reset('482915');
  // The repeat sets the passcode that is already there and passes. A different one with the same
  // token fails, because the proof was tied to the passcode that has since been replaced.
  await reset('482915');
  await expect(reset('482916')).rejects.toMatchObject({ status: 403 });
  // The finished reset also ends the code, so it can't earn a new token.
  await expect(verify()).rejects.toMatchObject({ status: 400 });
  await signIn(server, { ...TINY.owner, passcode: '482915' });
});

it.each([
  ['passcode', 'Passcode', TINY.cashier.passcode, '482915'],
  ['password', 'Password', 'first-secret', 'second-secret'],
])('takes a new %s whose answer was lost a second time, and is no way to guess it', async (secret, Name, old, next) => {
  const cashier = await signIn(server, TINY.cashier);
  const passcode = TINY.cashier.passcode;
  // The cashier starts with a passcode but needs a password of their own before it can be changed.
  if (secret === 'password')
    await cashier.post('/auth/set-password', { email: 'a@b.example', password: old, passcode });
  const change = (current: string, to: string) =>
    cashier.patch(`/auth/change-${secret}`, { [`current${Name}`]: current, [`new${Name}`]: to });
  await change(old, next);
  // By now `old` is out of date. The call passes because `next` is already in force.
  await change(old, next);
  await expect(change('', next)).rejects.toMatchObject({ status: 400 });
  // Dropping the first character and adding a 0 keeps the length, so '482915' becomes '829150':
  // well-formed, but not the secret in force.
  for (let guess = 0; guess < 4; guess += 1)
    await expect(change(old, `${next}0`.slice(1))).rejects.toMatchObject({ status: 401 });
  // Even the pair that passed before is refused now. Otherwise the repeat would tell a guesser,
  // without limit, whether a secret is right.
  await expect(change(old, next)).rejects.toMatchObject({ status: 429 });
});

it('sends the code for a new password by SMS to whoever asks for that, and also has an address', async () => {
  const cashier = await signIn(server, TINY.cashier);
  const { phone, passcode } = TINY.cashier;
  const email = 'ama@shop.example';
  await cashier.post('/auth/set-password', { email, password: 'kente cloth', passcode });
  // Phone and email are both given, so `channel` decides where the code goes.
  await anybody.post('/auth/request-password-reset', { phone, email, channel: 'sms' });
  const { to, code } = server.messages.at(-1) ?? {};
  expect(to).toBe(phone);
  // No channel is sent here or in the reset itself. With a phone in the body both calls settle on
  // the phone, the same target as the request.
  const { verification_token } = await anybody.post('/auth/verify-password-reset', { phone, email, code });
  await anybody.post('/auth/reset-password', { phone, email, verification_token, new_password: 'adinkra cloth' });
  await anybody.post('/auth/request-password-reset', { email, channel: 'email' });
  expect(server.messages.at(-1)?.to).toBe(email);
});

it('takes a code only for the number that it was sent to, also where another ends alike', async () => {
  // The two differ in the digit after the country code and share the last nine, 031234567.
  const [own, other] = ['+2347031234567', '+2348031234567'];
  await signUp(server, other, 'Ada');
  await signUp(server, own, 'Obi');
  await anybody.post('/auth/request-passcode-reset', { phone: own });
  const { to, code } = server.messages.at(-1) ?? {};
  expect(to).toBe(own);
  await expect(anybody.post('/auth/verify-passcode-reset', { phone: other, code })).rejects.toMatchObject({
    status: 400,
  });
  await anybody.post('/auth/verify-passcode-reset', { phone: own, code });
});

it('counts guesses at a reset code for the account, however its number is spelled', async () => {
  // Only the prefix changes from guess to guess. Five spellings get a 400 and the sixth a 429,
  // which shows that they share one count.
  const guess = (prefix: number) =>
    anybody.post('/auth/verify-passcode-reset', { phone: `+${prefix}240000001`, code: 'x' });
  for (const prefix of [1, 2, 3, 4, 5]) await expect(guess(prefix)).rejects.toMatchObject({ status: 400 });
  await expect(guess(6)).rejects.toMatchObject({ status: 429 });
});

it('replaces no passcode for a token alone', async () => {
  const cashier = await signIn(server, TINY.cashier);
  await expect(cashier.post('/auth/complete-onboarding', { passcode: '482915' })).rejects.toMatchObject({
    status: 401,
  });
  // The old passcode still opens the account, so the refused call changed nothing.
  await signIn(server, TINY.cashier);
});

it('keeps a backup from colleagues', async () => {
  const path = `${outlet}/devices/office/pending-upload-backup`;
  // Both people sign in on the same device and use the same path, so the account is the only thing
  // that tells their backups apart.
  const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
  const cashier = await signIn(server, TINY.cashier, { deviceId: 'office' });
  await owner.put(path, { pack: { token: 'secret' } });
  expect(await cashier.get(path)).toEqual({});
  // The colleague's write and deletion succeed for them, yet must not reach the owner's pack.
  await cashier.put(path, { pack: {} });
  await cashier.delete(path);
  expect(await owner.get(path)).toEqual({ pack: { token: 'secret' } });
});

it('gives a blocked device neither products nor staff, also when the call doesn’t name it', async () => {
  const till = await signIn(server, TINY.cashier, { deviceId: 'till' });
  await till.get(`${outlet}/bootstrap`);
  await (await signIn(server, TINY.owner)).patch(`${outlet}/devices/till`, { status: 'blocked' });
  // Without the header, the block has to be found through the session that was opened on this
  // device.
  delete till.headers['X-Device-Id'];
  for (const path of [`${outlet}/staff`, `/products?store_id=${TINY.storeId}&envelope=1`]) {
    await expect(till.get(path)).rejects.toMatchObject({ body: { reason: 'device_blocked' } });
  }
});

it('doesn’t let the owner shut themselves out', async () => {
  const owner = await signIn(server, TINY.owner);
  const self = `${outlet}/staff/${TINY.owner.memberId}`;
  // Functions, not promises, so that each request starts only after the one before it was refused.
  for (const step of [
    () => owner.post(`${self}/suspend`),
    () => owner.delete(self),
    () => owner.patch(`${self}/role`, { role: 'cashier' }),
  ]) {
    await expect(step()).rejects.toMatchObject({ status: 403 });
  }
});

it('lets somebody in Togo in with the eight digits that they dial, and nobody whose number only ends alike', async () => {
  // Gives the owner a Togolese number: 228 followed by eight digits.
  server.store.change({}, (write) => write.put('users', { id: TINY.owner.id, phone: '+22890123456' }));
  const signIn = (phone: string) => anybody.post('/auth/login-passcode', { phone, passcode: TINY.owner.passcode });
  expect((await signIn('90 12 34 56')).user.id).toBe(TINY.owner.id);
  // Ends in the same eight digits, 90123456, but has 08 before them, so comparing endings alone
  // would let it in.
  await expect(signIn('0890123456')).rejects.toMatchObject({ status: 401 });
});
