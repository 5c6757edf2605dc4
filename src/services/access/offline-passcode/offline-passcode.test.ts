/*
 * Exercises the seeding and the checking of offline passcodes together, against a test database. A
 * case seeds a sign-in, sometimes alters the rows by SQL or by an upsert, and then expects
 * verifyOfflinePasscode either to return a result or to throw an OfflinePasscodeError with a
 * certain code. The helpers `seed` and `failure` carry these two halves.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import type { AuthUser } from '@/lib/access/auth-user';
import { OfflinePasscodeError } from '@/lib/access/offline-passcode';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  reinforceOfflineLoginPhone,
  seedOfflineMembershipsForUser,
  seedOfflinePasscodeAfterLogin,
  upsertLocalStoreMemberRow,
  upsertLocalUserRow,
  verifyOfflinePasscode,
} from './index';

const kofi: AuthUser = {
  id: 'u-kofi',
  username: 'kofi',
  first_name: 'Kofi',
  phone: '+233 24 000 0002',
  role: 'cashier',
};
const passcode = '246801';
const shop = { store: { id: 's-shop', name: 'Shop' }, membershipId: 'm-shop' };

useTestDb();

// Only warnings are silenced. A seed that fails logs through console.error, so it still shows in
// the output.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Puts the real clock back even when the test that faked it failed midway.
  vi.useRealTimers();
  // Whatever a test left in key-value storage goes, so that the next one begins empty.
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
});

/**
 * The login phone is in local form and the account's in international form, so matching between
 * the two is covered as well. `more` is spread last and can replace the user, the passcode or the
 * outlet.
 */
const seed = (more: Partial<Parameters<typeof seedOfflinePasscodeAfterLogin>[0]> = {}) =>
  seedOfflinePasscodeAfterLogin({ user: kofi, passcode, loginPhone: '024 000 0002', ...shop, ...more });

/**
 * Turns the expected rejection into a value whose code and choices can be looked at. A success, or
 * an error of another class, fails the test.
 */
const failure = (request: Parameters<typeof verifyOfflinePasscode>[0]) =>
  verifyOfflinePasscode(request).then(
    () => expect.unreachable(),
    (error: unknown) => (error instanceof OfflinePasscodeError ? error : expect.unreachable(String(error))),
  );

const run = async (sql: string, params: (string | number)[] = []) => (await getLocalDb()).runAsync(sql, params);

describe('after an online sign-in', () => {
  it('the same passcode opens the device without the server', async () => {
    await seed({ passcodeMeta: { version: 3, last_rotated_at: '2026-01-05T10:00:00.000Z' } });
    // The phone that comes back is the digits of the login phone, not the account's +233 form. The
    // seed stores no role for the membership and no owner for the outlet, yet the result names
    // both.
    expect(await verifyOfflinePasscode({ passcode, phone: '+233240000002' })).toMatchObject({
      user: { id: 'u-kofi', username: 'kofi', first_name: 'Kofi', phone: '0240000002', role: 'cashier' },
      store: { id: 's-shop', name: 'Shop', currency_code: 'GHS', is_active: true, owner_id: 'u-kofi' },
      member: { id: 'm-shop', store_id: 's-shop', role: 'cashier', permissions: {} },
      passcode: { algorithm: 'sha256', version: 3, requires_rotation: false },
    });
  });

  it('nothing is kept of a text that is no passcode', async () => {
    // Five digits make the seed return before it writes, so the answer is 'not-found' and not
    // 'invalid'.
    await seed({ passcode: '24680' });
    expect(await failure({ passcode: '24680', phone: kofi.phone })).toMatchObject({ code: 'not-found' });
  });

  it("the number that somebody signs in with survives the server's answers", async () => {
    await seed();
    const db = await getLocalDb();
    // This replaces the number in `users`. The sign-in below still works because the number used
    // at login is kept apart and compared too.
    await upsertLocalUserRow(db, { ...kofi, phone: '+233559999999', updated_at: '2026-02-01' });
    expect(await verifyOfflinePasscode({ passcode, phone: '0240000002' })).toMatchObject({ user: { id: 'u-kofi' } });
    await reinforceOfflineLoginPhone('u-kofi', db);
    expect(await db.getFirstAsync('SELECT phone FROM users')).toEqual({ phone: '0240000002' });
  });
});

describe('which outlet opens', () => {
  const phone = kofi.phone;

  it('asks when a passcode opens several, and takes the chosen one', async () => {
    await seed();
    // The blank name becomes 'Store', and the outlet without a membership id is skipped. Two
    // choices remain, ordered by outlet name.
    await seedOfflineMembershipsForUser('u-kofi', [
      { id: 's-kiosk', name: ' ', membershipId: 'm-kiosk', role: 'manager' },
      { id: 's-other', name: 'Not a member' },
    ]);
    const ambiguous = await failure({ passcode, phone });
    expect(ambiguous.code).toBe('ambiguous');
    expect(ambiguous.choices).toEqual([
      {
        memberId: 'm-shop',
        store: { id: 's-shop', name: 'Shop' },
        user: { id: 'u-kofi', username: 'kofi' },
        role: 'cashier',
      },
      {
        memberId: 'm-kiosk',
        store: { id: 's-kiosk', name: 'Store' },
        user: { id: 'u-kofi', username: 'kofi' },
        role: 'manager',
      },
    ]);
    // A membership id is enough to say who is meant; neither phone nor name is needed.
    expect(await verifyOfflinePasscode({ passcode, memberId: 'm-kiosk' })).toMatchObject({ store: { id: 's-kiosk' } });
    expect(await verifyOfflinePasscode({ passcode, phone, storeId: 's-shop' })).toMatchObject({
      member: { id: 'm-shop' },
    });
  });

  it.each([
    ['a suspended member', "UPDATE store_members SET status = 'suspended'"],
    ['a removed member', 'UPDATE store_members SET is_active = 0'],
    ['a switched-off account', 'UPDATE users SET is_active = 0'],
  ])('refuses %s, also one who asks for another outlet', async (_case, sql) => {
    await seed();
    await run(sql);
    expect(await failure({ passcode, phone })).toMatchObject({ code: 'not-found' });
    // For the two member cases, asking for an outlet where there is no membership must not end in
    // a sign-in without an outlet.
    expect(await failure({ passcode, phone, storeId: 's-kiosk' })).toMatchObject({ code: 'not-found' });
    expect(await failure({ passcode, memberId: 'm-shop' })).toMatchObject({ code: 'not-found' });
  });

  it('lets a restored member in, whatever marks the removal left', async () => {
    await seed();
    await run(
      "UPDATE store_members SET status = 'revoked', is_active = 0, deleted_at = '2026-01-01', revoked_at = '2026-01-01'",
    );
    const db = await getLocalDb();
    // The upsert makes status and flag active again but doesn't touch deleted_at, so the old mark
    // is still there when the sign-in succeeds.
    await upsertLocalStoreMemberRow(db, {
      id: 'm-shop',
      store_id: 's-shop',
      user_id: 'u-kofi',
      role: 'cashier',
      updated_at: '2026-02-01',
    });
    expect(await db.getFirstAsync('SELECT deleted_at FROM store_members')).toEqual({ deleted_at: '2026-01-01' });
    expect(await verifyOfflinePasscode({ passcode, phone })).toMatchObject({ store: { id: 's-shop' } });
  });

  it('signs somebody without any membership in without an outlet', async () => {
    // Without a store no membership is seeded. The person still yields one row through the left
    // join, and that row becomes the result.
    await seed({ store: null, membershipId: null });
    expect(await verifyOfflinePasscode({ passcode, phone })).toMatchObject({
      user: { id: 'u-kofi' },
      store: null,
      member: null,
    });
  });

  it('tells people on a shared number apart by their passcodes, and by name where those are equal', async () => {
    await seed();
    const esi = { ...kofi, id: 'u-esi', username: 'esi' };
    await seed({ user: esi, passcode: '975310', membershipId: 'm-esi' });
    expect(await verifyOfflinePasscode({ passcode: '975310', phone })).toMatchObject({ user: { id: 'u-esi' } });
    // Seeding again replaces Esi's passcode with the shared one. Now both hashes match, and only
    // the name decides, compared without regard to case.
    await seed({ user: esi, membershipId: 'm-esi' });
    expect(await verifyOfflinePasscode({ passcode, phone, username: 'Esi' })).toMatchObject({ user: { id: 'u-esi' } });
  });
});

describe('whoever guesses', () => {
  it('waits after three wrong passcodes, even with the right one', async () => {
    // Just Date is faked, so timers that other code waits for keep running.
    vi.useFakeTimers({ toFake: ['Date'] });
    await seed();
    const wrong = { passcode: '000001', phone: kofi.phone };
    expect((await failure(wrong)).code).toBe('invalid');
    expect((await failure(wrong)).code).toBe('invalid');
    // The third failure starts the wait and is itself reported as locked, with the full 60,000 ms.
    expect(await failure(wrong)).toMatchObject({ code: 'locked', retryAfterMs: 60_000 });
    // The number in another spelling meets the same lock.
    expect(await failure({ passcode, phone: '0240000002' })).toMatchObject({ code: 'locked' });
    // A manager's PIN for one action counts on its own.
    await verifyOfflinePasscode({ passcode, phone: kofi.phone, lockScope: 'approval' });

    // One millisecond past the minute the right passcode works again. That success also resets the
    // count, so the next wrong one is 'invalid' and not 'locked'.
    vi.setSystemTime(Date.now() + 60_001);
    await verifyOfflinePasscode({ passcode, phone: kofi.phone });
    expect((await failure(wrong)).code).toBe('invalid');
  });
});

it('demands a new passcode of whoever signs in with one digit six times, but not of an approver', async () => {
  // The seed stores no demand for rotation. The sign-in adds it to its answer only, which is why
  // the approval afterwards still reads false.
  await seed({ passcode: '777777' });
  const request = { passcode: '777777', phone: kofi.phone };
  expect(await verifyOfflinePasscode(request)).toMatchObject({
    passcode: { requires_rotation: true },
    member: { requires_rotation: true },
  });
  expect(await verifyOfflinePasscode({ ...request, lockScope: 'approval' })).toMatchObject({
    passcode: { requires_rotation: false },
  });
});
