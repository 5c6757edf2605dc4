import { meetDevice } from '../books/devices';
import type { DeviceRow, MemberRow, SessionRow, StoreRow, UserRow } from '../data/rows';
import type { Store } from '../data/store';
import { forbidden, HttpError, notFound } from '../http/errors';
import { asInput } from '../http/input';
import type { Call } from '../http/router';
import type { Services } from '../services';

export interface SignedIn {
  user: UserRow;
  session: SessionRow;
  /** The outlet the token was issued for. */
  storeId?: string;
}

export interface AtOutlet extends SignedIn {
  store: StoreRow;
  member: MemberRow;
}

const unauthorized = (error: string, code: string) => new HttpError(401, { error, code });

export function bearerToken(call: Pick<Call, 'request'>): string | undefined {
  return /^Bearer\s+(\S+)$/i.exec(call.request.headers.authorization ?? '')?.[1];
}

/** Who is asking; 401 unless the token is signed, in date, and its session still stands. */
export function signedIn(services: Services, call: Pick<Call, 'request'>): SignedIn {
  const token = bearerToken(call);
  if (!token) throw unauthorized('Authentication required.', 'authentication_required');
  return whoHolds(services, token);
}

export function whoHolds({ store, tokens, now }: Services, token: string): SignedIn {
  const claims = tokens.readAccess(token);
  if (!claims) throw unauthorized('Invalid token.', 'invalid_token');
  if (claims.expiresAt <= now().getTime()) throw unauthorized('Token expired.', 'token_expired');
  const session = store.get('sessions', claims.sessionId);
  const user = store.get('users', claims.userId);
  if (!session || session.revoked_at || !user) throw unauthorized('This session has ended.', 'session_revoked');
  if (!user.is_active) throw unauthorized('This account is switched off.', 'account_disabled');
  return { user, session, storeId: claims.storeId };
}

/** Who is asking, as a member of the outlet; 403 with the reason that the application acts on otherwise. */
export function atOutlet(services: Services, call: Pick<Call, 'request'>, storeId: string): AtOutlet {
  const who = signedIn(services, call);
  return { ...who, ...membershipOf(services.store, who.user.id, storeId) };
}

export function membershipOf(store: Store, userId: string, storeId: string): { store: StoreRow; member: MemberRow } {
  const outlet = store.get('stores', storeId);
  if (!outlet) throw notFound('There is no such outlet.');
  const member = store.ofOutlet('store_members', storeId).find((row) => row.user_id === userId);
  if (!member) throw forbidden('You are not on the team of this outlet.', { reason: 'not_member', code: 'NOT_MEMBER' });
  if (member.status === 'suspended') {
    const cutoff = member.suspended_at ?? null;
    throw forbidden('Your access to this outlet is suspended.', { reason: 'suspended', cutoff_at: cutoff });
  }
  if (member.status === 'revoked' || !member.is_active) {
    const cutoff = member.revoked_at ?? null;
    throw forbidden('Your access to this outlet was removed.', { reason: 'revoked', cutoff_at: cutoff });
  }
  return { store: outlet, member };
}

/** The device that asks, when it tells its id; 403 when the owner blocked it. */
export function callingDevice({ store }: Services, call: Call, storeId: string, userId: string): DeviceRow | undefined {
  const id = deviceIdOf(call);
  const device = id ? meetDevice(store, storeId, id, userId) : undefined;
  if (device?.status === 'blocked') {
    throw forbidden('This phone was blocked. Ask the owner.', { reason: 'device_blocked', code: 'DEVICE_BLOCKED' });
  }
  return device;
}

export function deviceIdOf(call: Call): string | undefined {
  const header = call.request.headers['x-device-id'];
  const named = call.body.device_id ?? asInput(call.body.device).id;
  return (
    (typeof header === 'string' && header) ||
    call.query.get('device_id') ||
    (typeof named === 'string' && named) ||
    undefined
  );
}
