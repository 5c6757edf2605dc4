import { randomUUID } from 'node:crypto';
import type { Json, MemberRow, SessionRow, StoreRow, UserRow } from '../data/rows';
import { HttpError } from '../http/errors';
import type { Services } from '../services';
import { hasOwnPassword } from './credentials';

/** Opens a session and answers it as every kind of sign-in does. */
export function openSession(services: Services, user: UserRow, at?: { outlet: StoreRow; member: MemberRow }) {
  const { store, tokens } = services;
  const session = store.change({ userId: user.id }, (write) =>
    write.put('sessions', {
      id: randomUUID(),
      user_id: user.id,
      context_store_id: at?.outlet.id ?? null,
      generation: 1,
      revoked_at: null,
    }),
  );
  const passcode = store.get('user_passcodes', user.id);
  return {
    token: tokens.access({ userId: user.id, sessionId: session.id, storeId: at?.outlet.id }),
    refresh_token: tokens.refresh(session.id, session.generation),
    session_id: session.id,
    user: accountOf(services, user),
    store: at ? outletCard(at.outlet) : null,
    membershipId: at?.member.id ?? null,
    passcode: passcode && {
      requires_rotation: passcode.requires_rotation,
      version: passcode.version,
      last_rotated_at: passcode.last_rotated_at,
    },
  };
}

/**
 * Trades a refresh token for a new pair. The last one but one is answered once more with the same new token, for the
 * device whose answer got lost on the way; anything older was copied, and ends the session.
 */
export function renewSession({ store, tokens }: Services, refreshToken: string) {
  const claims = tokens.readRefresh(refreshToken);
  const session = claims && store.get('sessions', claims.sessionId);
  if (!claims || !session || session.revoked_at || !store.get('users', session.user_id)?.is_active) throw sessionOver();
  if (claims.generation < session.generation - 1) {
    endSession(store, session);
    throw sessionOver();
  }
  const generation = claims.generation + 1;
  if (generation > session.generation)
    store.change({}, (write) => write.put('sessions', { id: session.id, generation }));
  return {
    token: tokens.access({
      userId: session.user_id,
      sessionId: session.id,
      storeId: session.context_store_id ?? undefined,
    }),
    refresh_token: tokens.refresh(session.id, generation),
    session_id: session.id,
  };
}

const sessionOver = () =>
  new HttpError(401, { error: 'This session has ended. Sign in again.', code: 'session_revoked' });

export function endSession(store: Services['store'], session: SessionRow): void {
  if (session.revoked_at) return;
  store.change({}, (write) => write.put('sessions', { id: session.id, revoked_at: store.now().toISOString() }));
}

/** Signs a user out everywhere, but for the session that asked for it. */
export function endOtherSessions(store: Services['store'], userId: string, keep?: string): void {
  for (const session of store.all('sessions')) {
    if (session.user_id === userId && session.id !== keep) endSession(store, session);
  }
}

/** The account as its owner may see it. */
export function accountOf({ store }: Pick<Services, 'store'>, user: UserRow): { [key: string]: Json } {
  return {
    id: user.id,
    username: user.username,
    email: user.email,
    phone: user.phone,
    role: user.role,
    first_name: user.first_name,
    last_name: user.last_name,
    country_code: user.country_code,
    account_kind: user.account_kind ?? 'business',
    is_active: user.is_active,
    has_password: hasOwnPassword({ store }, user.id),
  };
}

export const outletCard = (store: StoreRow) => ({ id: store.id, name: store.name, logo_url: store.logo_url ?? null });
