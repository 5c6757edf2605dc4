/*
 * Runs against a real test server to check what an organisation's administrator can reach, and
 * that this ends when the right is withdrawn. Before each test the owner adds a member to the team
 * without giving them an outlet; the tests then switch that member's administrator right on and
 * off through the owner. Most checks go through the member's own client, while seats looks
 * straight into the store for rows that tie the member to the outlet.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { joinTeam } from '../../books/outlets';
import { signIn, signUp, type TestClient } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, storeId } = TINY;
const HIRED = { phone: '+233240000188', passcode: '482915' };
const OUTLET = `/stores/${storeId}`;
const FORBIDDEN = { status: 403 };

let server: TestServer;
let owner: TestClient;
let hired: TestClient;
let hiredId: string;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner);
  const { member } = await owner.post(`/merchants/${merchantId}/team`, {
    ...HIRED,
    firstName: 'Adjoa',
    lastName: 'Osei',
  });
  // The answer may give the person's id as userId; otherwise id is taken. Both the administrator
  // route and the lookup of seats need it.
  hiredId = member.userId ?? member.id;
  hired = await signIn(server, HIRED);
});
afterEach(() => server.stop());

/**
 * The member doesn't sign in again after this call, so the tests also show that the change reaches
 * a session already open.
 */
const administers = (is_admin: boolean) => owner.put(`/merchants/${merchantId}/admins/${hiredId}`, { is_admin });
const listed = async () => (await hired.get('/settings/stores')).map(({ id }: { id: string }) => id);
const seats = () => server.store.ofOutlet('store_members', storeId).filter((row) => row.user_id === hiredId);

it('lists the outlets of the organisation to its administrator alone, and for no longer', async () => {
  // A second organisation with its own outlet, needed to show that the administrator's reach ends
  // at their own organisation.
  const stranger = await signUp(server, '+233551234501', 'Naa');
  await stranger.post('/auth/complete-onboarding', { firstName: 'Naa', passcode: '739164', countryCode: 'GH' });
  const other = await stranger.post('/settings/stores', { name: 'Naa Fabrics', store_code: '111-111-GH' });
  // The same checks run before the right is given and after it is withdrawn, so anything that
  // lingers makes the second run fail.
  const isShutOut = async () => {
    expect(await listed()).toEqual([]);
    await expect(hired.get(OUTLET)).rejects.toMatchObject(FORBIDDEN);
    await expect(hired.get(`${OUTLET}/bootstrap`)).rejects.toMatchObject(FORBIDDEN);
    await expect(hired.post('/auth/context', { store_id: storeId })).rejects.toMatchObject(FORBIDDEN);
  };
  await isShutOut();
  await administers(true);
  // An array has to match in length too, so the stranger's outlet must not appear. The null
  // membership_id shows that the outlet comes from the organisation role and not from a seat.
  expect(await hired.get('/settings/stores')).toMatchObject([
    { id: storeId, role: 'admin', org_role: 'admin', membership_id: null, merchant_id: merchantId },
  ]);
  await expect(hired.post('/auth/context', { store_id: other.id })).rejects.toMatchObject(FORBIDDEN);
  // There is no seat to leave, so even the correct passcode is refused. The next check makes sure
  // that nothing so far has created one.
  await expect(hired.delete(`${OUTLET}/staff/me`, { passcode: HIRED.passcode })).rejects.toMatchObject(FORBIDDEN);
  expect(seats()).toEqual([]);
  await administers(false);
  await isShutOut();
});

it('puts an administrator who opens a till on its team, where nothing is left to them afterwards', async () => {
  await administers(true);
  await hired.post('/auth/context', { store_id: storeId });
  // Opening the same till a second time must not add a second seat; the check below expects
  // exactly one row.
  await hired.post('/auth/context', { store_id: storeId });
  // The seat itself carries only the plain role team_member. What the administrator may do beyond
  // that comes from org_role, which is why withdrawing it leaves them nothing.
  expect(seats()).toMatchObject([{ role: 'team_member', org_role: 'admin' }]);
  expect((await hired.get(`${OUTLET}/bootstrap`)).products).not.toEqual([]);
  expect(await hired.get('/settings/stores')).toMatchObject([{ id: storeId, role: 'admin', membership_id: null }]);

  await administers(false);
  expect(await listed()).toEqual([]);
  await expect(hired.get(`${OUTLET}/bootstrap`)).rejects.toMatchObject(FORBIDDEN);
  await expect(hired.get(`/merchants/${merchantId}/team`)).rejects.toMatchObject(FORBIDDEN);

  // With the right restored, suspending the seat must still shut the member out: the suspension
  // outweighs the organisation role.
  await administers(true);
  await owner.post(`${OUTLET}/staff/${seats()[0]?.id}/suspend`, { reason: 'Away' });
  expect(await listed()).toEqual([]);
  await expect(hired.get(OUTLET)).rejects.toMatchObject(FORBIDDEN);
});

it('lists nobody as waiting for an outlet who was removed from their last one', async () => {
  const waiting = async () => (await owner.get(`/merchants/${merchantId}/team`)).unassigned;
  const places = [storeId, openSecondOutlet(server.store).id];
  const join = (outlet: string) =>
    server.store.change({}, (write) =>
      joinTeam(write, { storeId: outlet, userId: hiredId, role: 'cashier', invitedBy: TINY.owner.id }),
    );
  // A member hired without an outlet is waiting for one. This first check proves that the list can
  // hold them, so that the empty list at the end means something.
  expect(await waiting()).toHaveLength(1);
  const members = places.map(join);
  // One removal follows the other, so the second takes away the last outlet they had.
  for (const { store_id, id } of members) await owner.delete(`/stores/${store_id}/staff/${id}`);
  expect(await waiting()).toEqual([]);
});

it('lets an administrator who has no outlet open work on the organisation’s products', async () => {
  await administers(true);
  const at = `/products/${TINY.products[0].id}`;
  const { id: uom_id } = await hired.post('/units', { name: 'Crate', abbreviation: 'crt' });
  // The first entry is the product's piece and the second the new crate, which holds 24. The price
  // tier below is set for that crate.
  const stack = [{ uom_id: TINY.pieceId }, { uom_id, conversion_factor: 24 }];
  await hired.post(`${at}/uom-stack`, { stack });
  await hired.put(`${at}/price-tiers`, {
    tiers: [{ uom_id, min_quantity: 2, unit_price_cents: 100, channel: 'both' }],
  });
  expect(await hired.get(`${at}/price-tiers`)).toMatchObject([{ uom_id, unit_price_cents: 100 }]);
  // Another outlet has blocked their phone.
  openSecondOutlet(server.store);
  // Blocks the phone at the first outlet only. The member signs in again with that device id and
  // must still reach the organisation's products.
  const lost = { id: 'lost', store_id: storeId, device_id: 'phone', status: 'blocked' };
  server.store.change({}, (write) => write.put('store_devices', lost));
  hired = await signIn(server, HIRED, { deviceId: 'phone' });
  expect(await hired.get(`${at}/price-tiers`)).toMatchObject([{ uom_id }]);
  const picture = { image_url: 'https://ik.example.com/milo.jpg' };
  expect(await hired.post(`${at}/images`, picture)).toMatchObject({ image: picture });
});
