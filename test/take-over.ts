/*
 * Signs another person in at the till through the app's own services and state, stores the token
 * for that person's outbox, and then cuts the network.
 */
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { useAuthStore } from '@/stores/auth-store';
import { signedInOnline } from '@/stores/session-state';
import { type TestServer, TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';

const { storeId } = TINY;

export type Person = typeof TINY.owner | typeof TINY.cashier | typeof TINY.rep;

/** The next one at the same till, which then has no network for a while. */
export async function takeOver(
  server: TestServer,
  person: Person,
  authorToken = server.services.tokens.outboxAuthor(storeId, person.id),
): Promise<void> {
  // The login talks to the server, so the network must be on until it has answered.
  goOnline(server.url);
  const { user } = await authService.login(person);
  await rememberOpenStore(storeId);
  const selectedStore = { id: storeId, name: 'Tiny Shop', currency_code: 'GHS', is_active: true };
  useAuthStore.setState(signedInOnline(user, false, { currentStoreId: storeId, selectedStore, cachedStoreIds: [] }));
  // Stored under outlet and person. Unless the caller passes another token, it is one the server
  // has just issued for this pair.
  await saveOutboxAuthorToken(storeId, person.id, authorToken);
  goOffline();
}
