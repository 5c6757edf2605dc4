/*
 * Sends one photo in three states: offline, online without a session, and signed in. The token is
 * cleared first, so that the first two attempts have none.
 */
import { expect, it } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { uploadProductImage } from '.';

const server = withSignedInCashier();

it('sends a photo once the passcode has brought a session, and asks for it before', async () => {
  const photo = URL.createObjectURL(new Blob(['%PDF-1.4', new Uint8Array(200 * 1024)]));
  const send = () => uploadProductImage(photo, { fileName: 'shelf.jpg' });
  await secureStorage.clearAuthToken();
  goOffline();
  // Offline, the passcode check is passed over, and the error comes from the call to the server
  // instead.
  await expect(send()).rejects.toThrow('This device is offline.');
  goOnline(server().url);
  await expect(send()).rejects.toThrow('Enter your passcode first: photos can be sent then.');
  await authService.login(TINY.cashier);
  expect(await send()).toMatchObject({ url: expect.any(String) });
});
