/*
 * Covers the two halves of signing in with a password: how the typed text becomes either an
 * identity or a problem to show, and the PIN step that comes after it. The first test compares
 * plain values. The second drives a single PIN flow against the test server, so each entry starts
 * from the mode that the entry before it left behind, and the order of the lines matters.
 */
import { expect, it, vi } from 'vitest';
import { authService } from '@/services/access/auth';
import { withNewTill } from '@/services/session/outlet-entry/testing';
import { TINY } from '../../../server/testing';
import { accountIdentityOf, passwordLoginOf } from './password-identity';
import { createPinFlow } from './pin-flow';

const { cashier } = TINY;
const till = withNewTill();

it('finds out what is missing before it asks the server', () => {
  const login = (identifier: string, password = 'secret', lockedPhone?: string) =>
    passwordLoginOf({ identifier, password, lockedPhone });
  expect(login('ama@shop')).toEqual({ problem: 'Enter a valid email address.' });
  expect(login('024 00')).toEqual({ problem: 'Enter the email or phone on your account.' });
  expect(login('ama@shop.gh', '')).toEqual({ problem: 'Enter your password.' });
  // The email is trimmed and put in lower case, but the spaces around the password stay, since
  // they may be part of it.
  expect(login(' Ama@Shop.GH ', ' s ')).toEqual({ email: 'ama@shop.gh', password: ' s ' });
  // A locked phone wins over the identifier field, even when half an address is left in there.
  expect(login('ignored@', 'secret', '0240000002')).toEqual({ phone: '0240000002', password: 'secret' });
  expect(accountIdentityOf('AMA@shop.gh ')).toEqual({ email: 'ama@shop.gh' });
});

it('takes a PIN that signs in, or sets a new one with the password', async () => {
  const { token } = await authService.requestLogin(cashier);
  await authService.setPassword(
    { email: 'kofi@shop.gh', password: 'long-enough-1', passcode: cashier.passcode },
    { token },
  );
  const onPinReady = vi.fn((pin: string) => authService.requestLogin({ ...cashier, passcode: pin }).then(() => {}));
  const flow = createPinFlow({ token, password: 'long-enough-1', onPinReady });
  const type = async (digits: string) => {
    await flow.enter(digits);
    return flow.store.getState();
  };

  // The fault answers one request. Its own words are shown because they arrive as an ApiError,
  // while the TypeError below has to give way to the fallback of the flow.
  till.server.faults.next('/auth/login-passcode', { kind: 'status', status: 401, body: { error: 'Wrong PIN.' } });
  expect(await type('111112')).toEqual({ mode: 'enter', digits: '', error: 'Wrong PIN.', isBusy: false });
  onPinReady.mockRejectedValueOnce(new TypeError('odd'));
  expect((await type('111112')).error).toBe('That PIN did not sign you in.');

  flow.chooseNew();
  expect(await type('000000')).toMatchObject({ mode: 'new', error: expect.stringContaining('same digit') });
  expect(await type('314150')).toMatchObject({ mode: 'confirm', digits: '', error: null });
  expect(await type('314151')).toMatchObject({ mode: 'new', error: 'PINs do not match.' });
  // The mismatch has sent the flow back to 'new', so 314150 is needed twice more: here as the
  // first entry, then as its confirmation.
  await type('314150');
  // Forgets the calls of the failed attempts above, so that the check below speaks of the sign-in
  // after the save.
  onPinReady.mockClear();
  expect(await type('314150')).toMatchObject({ error: null });
  expect(onPinReady).toHaveBeenCalledWith('314150');
  await expect(authService.requestLogin({ ...cashier, passcode: '314150' })).resolves.toBeDefined();
});
