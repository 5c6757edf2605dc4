/*
 * Follows the passcode lock from the first failure to its clearing, mostly with times passed in so
 * that no test has to wait. It also covers a clock set back, a write that fails, the choice of the
 * key and the wording of the wait. Tests share one store, so those that use KEY clear it or build
 * on what is left.
 */
import { expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  clearPasscodeLock,
  clearPasscodeLocksFor,
  formatLockWait,
  getPasscodeLockRemainingMs,
  PASSCODE_LOCK_DECAY_MS,
  passcodeLockKey,
  recordPasscodeFailure,
} from './passcode-lockout';

const KEY = 'passcode-lockout:v1:sign-in:member:m1';
const MINUTE = 60_000;

it('locks for longer after every third wrong passcode, until a quiet day has passed', async () => {
  let now = 1_000_000;
  const locks: number[] = [];
  for (let failure = 1; failure <= 15; failure++) {
    const lock = await recordPasscodeFailure(KEY, now);
    expect(await getPasscodeLockRemainingMs(KEY, now)).toBe(lock);
    locks.push(lock / MINUTE);
    // One millisecond past the end of the lock, if there was one, so the next failure meets no
    // running lock and is far from the quiet day.
    now += lock + 1;
  }
  // Fifteen failures make five locks. The fourth reaches the last step of the schedule, and the
  // fifth stays at 60 minutes.
  expect(locks).toEqual([0, 0, 1, 0, 0, 5, 0, 0, 15, 0, 0, 60, 0, 0, 60]);

  now += PASSCODE_LOCK_DECAY_MS;
  // All three start before any is awaited. They must still be counted one after another: if they
  // read the same record, the third would see no earlier failures and return 0 instead of a
  // minute.
  const afterQuietDay = [now, now, now].map((at) => recordPasscodeFailure(KEY, at));
  expect(await Promise.all(afterQuietDay)).toEqual([0, 0, MINUTE]);

  await clearPasscodeLock(KEY);
  expect(await getPasscodeLockRemainingMs(KEY, now)).toBe(0);
});

it('ends with the error of a clock that was a day fast', async () => {
  const now = Date.now();
  // The third failure sets a lock and puts the count back to 0. Read at the real time, its stamp
  // lies in the future, so the lock is dropped, and the next failure is only the first of a new
  // three.
  for (let failure = 0; failure < 3; failure++) await recordPasscodeFailure(KEY, now + PASSCODE_LOCK_DECAY_MS);
  expect(await getPasscodeLockRemainingMs(KEY, now)).toBe(0);
  expect(await recordPasscodeFailure(KEY, now)).toBe(0);
  await clearPasscodeLock(KEY);
});

it('tells of the lock even when the failure can’t be stored', async () => {
  await recordPasscodeFailure(KEY);
  await recordPasscodeFailure(KEY);
  // Only the third write fails. The minute comes from the record worked out in memory, not from a
  // second reading.
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(new Error('full'));
  expect(await recordPasscodeFailure(KEY)).toBe(MINUTE);
});

// A blank member id gives way to the phone, of which the last nine digits count, and a phone
// without digits gives way to the username.
it.each([
  [{ memberId: ' m1 ', phone: '024' }, 'member:m1'],
  [{ memberId: ' ', phone: '+233 24 123 4567' }, 'phone:241234567'],
  [{ phone: '-', username: ' Ama ' }, 'username:ama'],
])('knows %o as %s', (who, identity) => {
  expect(passcodeLockKey('approval', who)).toBe(`passcode-lockout:v1:approval:${identity}`);
});

it('locks nobody it can’t tell apart', async () => {
  expect(passcodeLockKey('sign-in', {})).toBeNull();
  for (let failure = 0; failure < 3; failure++) expect(await recordPasscodeFailure(null)).toBe(0);
});

it('clears every identity of a person in both scopes', async () => {
  const who = { memberId: 'm9', phone: '0241234567', username: 'ama' };
  const others = await keyValueStore.getAllKeys();
  for (const scope of ['sign-in', 'approval'] as const) {
    for (const identity of [who, { phone: who.phone }, { username: who.username }]) {
      await recordPasscodeFailure(passcodeLockKey(scope, identity));
    }
  }
  // Three identities in two scopes make six records.
  expect(await keyValueStore.getAllKeys()).toHaveLength(others.length + 6);
  await clearPasscodeLocksFor(who);
  expect(await keyValueStore.getAllKeys()).toEqual(others);
});

it.each([
  [0, '1 minute'],
  [59_000, '1 minute'],
  [61_000, '2 minutes'],
])('%i ms read "%s"', (ms, text) => expect(formatLockWait(ms)).toBe(text));
