/*
 * Calls lookForServer by hand, without its timer, and checks the two ways back from offline: the
 * session resumes by itself, or the passcode is offered. The session and the offer are read from
 * their stores after each look.
 */
import { expect, it } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { clearServerSession } from '@/services/access/auth/session-tokens';
import { useAuthStore } from '@/stores/auth-store';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { goOffline, goOnline } from '../../../test/offline';
import { lookForServer } from './back-online';
import { withSignedInCashier } from './testing';

const server = withSignedInCashier();
const session = useAuthStore.getState;
const isOffered = () => useOnlineReconnectStore.getState().isOffered;

it('takes the session up by itself where the device still holds a good one', async () => {
  session().setAuthMode('offline');
  // The access token no longer works, but the rest of the sign-in is kept, so the session can
  // still be taken up once the server is reachable.
  await secureStorage.setAuthToken('ran out');
  goOffline();
  await lookForServer();
  expect(session().authMode).toBe('offline');

  goOnline(server().url);
  await lookForServer();
  expect(session().authMode).toBe('online');
  expect(isOffered()).toBe(false);
});

it('asks for the passcode otherwise, as long as the server answers', async () => {
  session().setAuthMode('offline');
  await clearServerSession();
  await lookForServer();
  expect(session()).toMatchObject({ authMode: 'reauth_required', isAuthenticated: true });
  expect(isOffered()).toBe(true);

  // One 503 withdraws the offer although the session still needs the passcode. The next look finds
  // the server healthy and offers it again.
  server().faults.next('/healthz', { kind: 'status', status: 503 });
  await lookForServer();
  expect(isOffered()).toBe(false);
  await lookForServer();
  expect(isOffered()).toBe(true);
  await session().logout();
  await lookForServer();
  expect(isOffered()).toBe(false);
});
