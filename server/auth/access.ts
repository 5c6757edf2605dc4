import { meetDevice } from '../books/devices';
import { merchantOf } from '../data/row-checks';
import type { DeviceRow, MemberRow, Row, SessionRow, StoreRow, UserRow } from '../data/rows';
import type { Store } from '../data/store';
import { tableRule } from '../data/tables';
import { badRequest, forbidden, HttpError, notFound, unauthorized } from '../http/errors';
import { asInput, optionalName } from '../http/input';
import type { Call } from '../http/router';
import type { Services } from '../services';
import { isHiredAdmin } from './organisation-members';
import { awaitsJob, isOrgAdmin, may } from './roles';
import { blockedDevices, noteDevice } from './session-devices';

export interface SignedIn {
  user: UserRow;
  session: SessionRow;
  /** The outlet the token was issued for. */
  storeId?: string;
}

export interface AtOutlet extends SignedIn {
  outlet: StoreRow;
  member: MemberRow;
}

function bearerToken(call: Pick<Call, 'request'>): string | undefined {
  return /^Bearer\s+(\S+)$/i.exec(call.request.headers.authorization ?? '')?.[1];
}

/** Who is asking; 401 unless the token is signed, in date, and its session still stands. */
export function signedIn(services: Services, call: Pick<Call, 'request'>): SignedIn {
  const token = bearerToken(call);
  if (!token) throw unauthorized('Authentication required.', 'authentication_required');
  return whoHolds(services, token);
}

/** Whose token may be out of date: enough to leave a session alone, never to let anybody in. */
export function namedSessionId({ tokens }: Services, call: Call): string | undefined {
  const token = bearerToken(call);
  return token ? tokens.readAccess(token)?.sessionId : undefined;
}

/** Their id, or why it is nobody. */
export function personIn(services: Services, request: Call['request']): string | HttpError {
  try {
    return signedIn(services, { request }).user.id;
  } catch (error) {
    if (error instanceof HttpError) return error;
    throw error;
  }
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

/** A permission such as "products:update"; of a list, any one will do. */
export type Right = string | readonly string[];

/**
 * The door of every call about an outlet: an active member with a job and the right, on a device that isn't blocked;
 * else 403 with the reason that the application acts on. From here on the call can write no other merchant's rows.
 */
export function atOutlet(services: Services, call: Call, storeId: string, right?: Right): AtOutlet {
  const at = asMember(services, call, storeId);
  refuseBlockedDevice(services.store, call, at);
  if (awaitsJob(at.member)) throw noJobYet();
  if (right) requireRight(at.member, right);
  return at;
}

/** The same for the outlet that the call names: in its path, its query, its body, `X-Store-Id`, or else its token. */
export const atNamedOutlet = (services: Services, call: Call, right?: Right): AtOutlet =>
  atOutlet(services, call, namedOutletId(call) ?? openOutletId(services, call), right);

function namedOutletId({ params, query, body }: Call): string | undefined {
  const named = params.storeId ?? query.get('store_id') ?? query.get('storeId') ?? body.store_id ?? body.storeId;
  return typeof named === 'string' ? named : undefined;
}

/** For calls below `/merchants/:merchantId`: the same, at an outlet of that merchant where the caller has the right. */
export function atMerchant(services: Services, call: Call, right: Right): AtOutlet {
  const { user, storeId } = signedIn(services, call);
  const merchantId = String(call.params.merchantId);
  const open = outletsOpenTo(services, call, merchantId, right);
  // Whoever has closed all their outlets goes on from one of those.
  const closed = () => outletsAllowing(services.store, user.id, merchantId, right)[0];
  const outlet = open.find(({ id }) => id === storeId) ?? open[0] ?? closed();
  if (!outlet) throw forbidden('Your role does not allow this.', { permission: [right].flat()[0] });
  return atOutlet(services, call, outlet.id, right);
}

/**
 * For a product, which its merchant's outlets share: at the outlet that the call names, else at any where the caller has
 * the right. The one that is open may be another organisation's, or one where they only sell.
 */
export function atProduct(services: Services, call: Call, right: Right): AtOutlet & { product: Row } {
  const { store } = services;
  const { user } = signedIn(services, call);
  const product = store.get('products', String(call.params.productId));
  const merchantId = String(product?.merchant_id);
  const isOfMerchant = (outletId: unknown) => store.get('stores', String(outletId))?.merchant_id === merchantId;
  const worksThere = () => activePlacesOf(store, user.id).some(({ store_id }) => isOfMerchant(store_id));
  const isNamed = isOfMerchant(namedOutletId(call) ?? call.request.headers['x-store-id']);
  const isMissing = !product || product.deleted_at || (call.params.merchantId ?? merchantId) !== merchantId;
  if (isMissing || !(isNamed || worksThere())) throw notFound('There is no such product.');
  const at = isNamed
    ? atNamedOutlet(services, call, right)
    : atMerchant(services, { ...call, params: { ...call.params, merchantId } }, right);
  return { ...at, product };
}

/** For calls below `/merchants/:merchantId/outlets/:outletId`. */
export function atOutletOfMerchant(services: Services, call: Call, right: Right): AtOutlet {
  const at = atOutlet(services, call, String(call.params.outletId), right);
  if (at.outlet.merchant_id !== call.params.merchantId) throw notFound('There is no such outlet.');
  return at;
}

/**
 * Who administers the organisation needs no place on the team of the outlet that they configure. Whoever has one, or had
 * one that was ended, goes by that.
 */
export function asAdministrator(store: Store, userId: string, outlet: StoreRow): MemberRow | undefined {
  if (outlet.deleted_at || !isHiredAdmin(store, outlet.merchant_id, userId)) return undefined;
  if (store.ofOutlet('store_members', outlet.id).some((row) => row.user_id === userId)) return undefined;
  return {
    id: `administrator:${userId}`,
    store_id: outlet.id,
    user_id: userId,
    role: 'team_member',
    org_role: 'admin',
    status: 'active',
    is_active: true,
  };
}

/** Everywhere that somebody may work or administer today. */
export const activePlacesOf = (store: Store, userId: string): MemberRow[] => [
  ...membershipsOf(store, userId).filter(isAtWork),
  ...store.all('stores').flatMap((outlet) => asAdministrator(store, userId, outlet) ?? []),
];

export function outletsAllowing(store: Store, userId: string, merchantId: string, right: Right): StoreRow[] {
  return activePlacesOf(store, userId)
    .filter((member) => [right].flat().some((permission) => may(member, permission)))
    .flatMap((member) => store.get('stores', member.store_id) ?? [])
    .filter((outlet) => outlet.merchant_id === merchantId);
}

/** The same for whoever calls, without the outlets that have blocked their device. */
export function outletsOpenTo(services: Services, call: Call, merchantId: string, right: Right): StoreRow[] {
  const { user, session } = signedIn(services, call);
  const allowed = outletsAllowing(services.store, user.id, merchantId, right).filter(({ deleted_at }) => !deleted_at);
  const open = allowed.filter(({ id }) => !isBlocked(services.store, call, session, id));
  if (open.length === 0 && allowed.length > 0) throw deviceBlocked();
  return open;
}

const membershipsOf = (store: Store, userId: string): MemberRow[] =>
  store.all('store_members').filter((member) => member.user_id === userId);

const isAtWork = (member: MemberRow): boolean => member.status === 'active' && member.is_active;

/** For calls that are about no outlet: the right at any outlet, or as an organisation's administrator. */
export function requireRightAnywhere(store: Store, userId: string, right: Right): void {
  const any = [right].flat();
  const isAdmin = () => store.all('merchants').some(({ id }) => isHiredAdmin(store, id, userId));
  const isAllowed = (member: MemberRow) => isAtWork(member) && any.some((permission) => may(member, permission));
  if (membershipsOf(store, userId).some(isAllowed) || isAdmin()) return;
  throw forbidden('Your role does not allow this.', { permission: any[0] });
}

/** What somebody is above the single outlets. Null for those who only work at one. */
export function roleInMerchant(store: Store, userId: string, merchantId: string): 'owner' | 'admin' | null {
  const jobs = store
    .all('store_members')
    .filter((member) => member.user_id === userId && member.is_active)
    .filter((member) => store.get('stores', member.store_id)?.merchant_id === merchantId);
  const isOwner = store.get('merchants', merchantId)?.owner_user_id === userId;
  if (isOwner || jobs.some(({ role }) => role === 'owner')) return 'owner';
  return jobs.some(isOrgAdmin) || isHiredAdmin(store, merchantId, userId) ? 'admin' : null;
}

/** The outlet that the device has open. */
export function openOutletId(services: Services, call: Call): string {
  const { storeId } = signedIn(services, call);
  const named = call.request.headers['x-store-id'] ?? storeId;
  if (typeof named !== 'string') throw badRequest('The token names no outlet.');
  return named;
}

/** Only for the few calls that a blocked device, or somebody who waits for a job, must still be able to make. */
export function asMember(services: Services, call: Call, storeId: string): AtOutlet {
  const who = signedIn(services, call);
  const { store } = services;
  const outlet = store.get('stores', storeId);
  const administrator = outlet && asAdministrator(store, who.user.id, outlet);
  const at = administrator ? { outlet, member: administrator } : membershipOf(store, who.user.id, storeId);
  store.confineTo(at.outlet.merchant_id);
  return { ...who, ...at };
}

/** The same, for calls that leave something at the outlet: whoever only knows its code has nothing to leave there. */
export function asWorker(services: Services, call: Call, storeId: string): AtOutlet {
  const at = asMember(services, call, storeId);
  if (awaitsJob(at.member)) throw noJobYet();
  return at;
}

const noJobYet = () => forbidden('You have no job at this outlet yet.', { code: 'NO_JOB' });

export function requireRight(member: MemberRow, right: Right): void {
  const any = [right].flat();
  if (any.some((permission) => may(member, permission))) return;
  throw forbidden('Your role does not allow this.', { permission: any[0] });
}

/** A row that the outlet may see: its own, or what its merchant's outlets share. Any other is as good as missing. */
export function findOwnRow<T extends string>(store: Store, outlet: StoreRow, table: T, id: unknown) {
  const row = typeof id === 'string' ? store.get(table, id) : undefined;
  if (!row) return undefined;
  const { audience } = tableRule(table);
  if (audience === 'everyone') return row;
  const isShared = audience === 'merchant' || audience === 'product' || typeof row.store_id !== 'string';
  const isOwn = isShared ? merchantOf(store, table, row) === outlet.merchant_id : row.store_id === outlet.id;
  return isOwn ? row : undefined;
}

/** The same, and 404 when it is missing or deleted. `what` is its name for people. */
export function ownRow<T extends string>(store: Store, outlet: StoreRow, table: T, id: unknown, what: string) {
  const row = findOwnRow(store, outlet, table, id);
  if (!row || row.deleted_at) throw notFound(`There is no such ${what}.`);
  return row;
}

export function membershipOf(store: Store, userId: string, storeId: string): { outlet: StoreRow; member: MemberRow } {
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
  return { outlet, member };
}

/** The device that asks, when it tells its id; 403 when the owner blocked it. */
export function callingDevice(services: Services, call: Call, storeId: string, userId: string): DeviceRow | undefined {
  const { store } = services;
  const { session } = signedIn(services, call);
  const id = deviceIdOf(call);
  if (id) noteDevice(store, session, id);
  const device = id ? meetDevice(store, storeId, id, userId) : undefined;
  refuseBlockedDevice(store, call, { session, outlet: { id: storeId } });
  return device;
}

function refuseBlockedDevice(store: Store, call: Call, at: { session: SessionRow; outlet: { id: string } }): void {
  if (isBlocked(store, call, at.session, at.outlet.id)) throw deviceBlocked();
}

const isBlocked = (store: Store, call: Call, session: SessionRow, storeId: string): boolean =>
  blockedDevices(store, storeId, session, deviceIdOf(call)).length > 0;

const deviceBlocked = () =>
  forbidden('This phone was blocked. Ask the owner.', { reason: 'device_blocked', code: 'DEVICE_BLOCKED' });

function deviceIdOf(call: Call): string | undefined {
  const header = call.request.headers['x-device-id'];
  const named = call.body.device_id ?? asInput(call.body.device).id;
  const id = header || call.query.get('device_id') || named;
  return optionalName({ device_id: typeof id === 'string' ? id : undefined }, 'device_id');
}
