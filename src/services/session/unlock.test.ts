/*
 * Tests of the passcode screen over a running session, from the digits typed to the message shown.
 * They run against a real test server and local database, so a refusal by the device, a question
 * to the server and the renewal of the session are exercised together. The later tests call the
 * database wait and the error mapping directly, without a passcode. Failures and lost networks are
 * brought about through the server's faults and goOffline.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { createDbBusyError } from '@/db/db-turn';
import { acquireExclusiveWriter } from '@/db/exclusive-writer';
import { beginWrite, endWrite } from '@/db/turn-queue';
import { delay } from '@/lib/dates/time';
import { authService } from '@/services/access/auth';
import { OfflinePasscodeError, seedOfflinePasscodeAfterLogin } from '@/services/access/offline-passcode';
import { apiClient } from '@/services/api';
import { isSyncPaused } from '@/services/sync/background-sync';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { endOtherSessions } from '../../../server/auth/sessions';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { login, loginAtSharedTill, reconnectOnlineWithPasscode } from './sign-in';
import { logout } from './sign-out';
import { withSignedInCashier } from './testing';
import { runUnlockAgainstLocalDb, SESSION_UNLOCK_BUSY_HINT, sessionUnlockFailure, unlockSession } from './unlock';

const server = withSignedInCashier();
// The shared set-up resets the session but not the lock, which would otherwise carry over into the
// next test.
afterEach(() => useSessionLockStore.getState().unlock());

it('opens for the passcode of the person whose session it is, and for nobody else', async () => {
  const { user } = useAuthStore.getState();
  if (!user) throw new Error('the cashier is signed in');
  useSessionLockStore.getState().lock();

  // A colleague on the same phone number is the only one whose passcode this device knows.
  await seedOfflinePasscodeAfterLogin({ user: { ...user, id: 'colleague', username: 'other' }, passcode: '918273' });
  await expect(unlockSession('918273')).rejects.toThrow('Incorrect passcode.');
  // Now the cashier's own passcode is known here too, and the colleague's digits must still be
  // refused: a match with somebody else's entry is not enough.
  await seedOfflinePasscodeAfterLogin({ user, passcode: TINY.cashier.passcode });
  await expect(unlockSession('918273')).rejects.toThrow('Incorrect passcode.');
  expect(useSessionLockStore.getState().isLocked).toBe(true);

  await unlockSession(TINY.cashier.passcode);
  expect(useSessionLockStore.getState().isLocked).toBe(false);
});

// Both ways of signing in have to lift a lock-out on this device.
it.each([
  ['phone', () => login(TINY.cashier.phone, TINY.cashier.passcode)],
  ['name', () => loginAtSharedTill(TINY.cashier.memberId, TINY.cashier.passcode)],
])('opens for somebody whom the server has let in by %s since they were locked out here', async (_way, signIn) => {
  await signIn();
  for (const guess of ['918273', '918274', '918275']) await unlockSession(guess).catch(() => {});
  // The right passcode is refused as well, because after three wrong guesses the lock-out counts
  // before the digits do.
  await expect(unlockSession(TINY.cashier.passcode)).rejects.toThrow('Too many failed attempts');
  await signIn();
  await unlockSession(TINY.cashier.passcode);
});

it('asks the server for a passcode that the device has lost', async () => {
  await (await getLocalDb()).execAsync('DELETE FROM user_passcodes');
  useSessionLockStore.getState().lock();
  await expect(unlockSession('918273')).rejects.toThrow('Incorrect passcode.');
  // The owner's passcode is valid at the server, but for another person, so it must not open the
  // cashier's session.
  await expect(unlockSession(TINY.owner.passcode)).rejects.toThrow('Incorrect passcode.');
  // The fault hits one request only. With no answer from the server, unlockSession rethrows the
  // device's own refusal instead of the network failure, and the next try gets through.
  server().faults.next('/auth/login-passcode', { kind: 'no-answer' });
  await expect(unlockSession(TINY.cashier.passcode)).rejects.toThrow('No passcode for these details');
  expect(useSessionLockStore.getState().isLocked).toBe(true);
  await unlockSession(TINY.cashier.passcode);
  expect(useSessionLockStore.getState().isLocked).toBe(false);

  // The network goes right after the unlock, so this passes only if the passcode that the server
  // confirmed was also stored on the device.
  goOffline();
  useSessionLockStore.getState().lock();
  await unlockSession(TINY.cashier.passcode);
  expect(useSessionLockStore.getState().isLocked).toBe(false);
});

it('takes a passcode that was changed on another device, keeps it, and gets the session that this has ended', async () => {
  const { user } = useAuthStore.getState();
  if (!user) throw new Error('the cashier is signed in');
  // The device holds the old digits while the server knows the cashier's real ones. The device
  // therefore refuses first, the server then confirms, and unlockSession treats the session as
  // missing without checking it.
  await seedOfflinePasscodeAfterLogin({ user, passcode: '918273' });
  endOtherSessions(server().store, user.id);
  useSessionLockStore.getState().lock();
  await unlockSession(TINY.cashier.passcode);
  // unlockSession resolves before the session is renewed, so the request is repeated until the new
  // session answers. Going offline earlier would cut the renewal short.
  await vi.waitFor(() => apiClient.get('/auth/profile', undefined, { skipSessionInvalidation: true }));
  goOffline();
  await expect(unlockSession('918273')).rejects.toThrow('Incorrect passcode.');
  await unlockSession(TINY.cashier.passcode);
});

it('whoever signs out while the till goes online is not signed in again', async () => {
  const { user } = useAuthStore.getState();
  if (!user) throw new Error('the cashier is signed in');
  await seedOfflinePasscodeAfterLogin({ user, passcode: TINY.cashier.passcode });
  // Puts the sign-out in the middle of reconnecting: by the time this step returns, the person is
  // gone, and what follows must not write them back into the store.
  vi.spyOn(authService, 'switchStoreContext').mockImplementation(() => logout().then(() => null));
  await reconnectOnlineWithPasscode(TINY.cashier.passcode);
  expect(useAuthStore.getState()).toMatchObject({ user: null, isAuthenticated: false });
});

it('breaks a hung exclusive access, but waits for a sale that is being saved', async () => {
  const sync = { pause: vi.fn(), resume: vi.fn() };
  // Short limits, since the test would otherwise sit through the default waits of 4 and 8 seconds.
  const limits = { waitMs: 5, writeWaitMs: 5 };
  // Never released by the test itself; the unlock has to take it away by force.
  await acquireExclusiveWriter();
  expect(await runUnlockAgainstLocalDb(async () => 'open', sync, limits)).toBe('open');

  // An open write is not broken like the exclusive access: once writeWaitMs has passed, the unlock
  // gives up with a busy error and the work is not run.
  beginWrite();
  await expect(runUnlockAgainstLocalDb(async () => 'open', sync, limits)).rejects.toThrow('database is locked');
  endWrite();
  // One success and one failure make two calls, as resume stands in a finally block.
  expect(sync.resume).toHaveBeenCalledTimes(2);
  expect(isSyncPaused()).toBe(false);
});

it('is not kept out by short writes that follow one another', async () => {
  let isWriting = true;
  const writes = (async () => {
    // Two transactions are started at a time, so that one tends to be waiting when the other ends.
    // The unlock must find its gap between them.
    while (isWriting) await Promise.all([1, 2].map(() => withDbTransaction(() => delay(1))));
  })();
  const sync = { pause() {}, resume() {} };
  for (let tries = 0; tries < 5; tries += 1) {
    // Lets each try meet the writes at a different moment.
    await delay(2);
    expect(await runUnlockAgainstLocalDb(async () => 'open', sync)).toBe('open');
  }
  // The loop ends after its current pair, which is awaited so that no write runs on into the
  // clean-up.
  isWriting = false;
  await writes;
});

// Only an error that says nothing about the digits leaves countsAsWrongPin false. A thrown text is
// no Error, so it gets the standard wording and does count. A lock-out without a time gives 0, one
// with 60,000 ms passes that on.
it.each([
  [createDbBusyError('x'), { message: SESSION_UNLOCK_BUSY_HINT, countsAsWrongPin: false, lockedForMs: 0 }],
  [
    new TypeError('x is undefined'),
    { message: 'Your passcode could not be checked. Try again.', countsAsWrongPin: false, lockedForMs: 0 },
  ],
  ['a text', { message: 'Incorrect passcode.', countsAsWrongPin: true, lockedForMs: 0 }],
  [new OfflinePasscodeError('Wait.', 'locked'), { message: 'Wait.', countsAsWrongPin: true, lockedForMs: 0 }],
  [
    new OfflinePasscodeError('Wait.', 'locked', undefined, 60_000),
    { message: 'Wait.', countsAsWrongPin: true, lockedForMs: 60_000 },
  ],
])('tells a busy or faulty device from a wrong passcode: %s', (error, failure) => {
  expect(sessionUnlockFailure(error)).toEqual(failure);
});
