/** A user's place in an outlet, as it stands in the lists of their outlets. */
export interface StoreRole {
  id: string;
  role: string;
}

const OWNER_LIKE_ROLES = ['owner', 'admin', 'merchant_admin'];
const CATALOG_WRITER_ROLES = ['owner', 'manager'];
const RESTRICTED_JOB_ROLES = ['cashier', 'agent', 'storekeeper', 'supervisor', 'team_member'];
const ADMIN_ACCOUNT_ROLES = ['admin', 'manager', 'super_admin'];

type Role = string | null | undefined;

const isOneOf = (roles: readonly string[], role: Role) => Boolean(role) && roles.some((known) => known === role);

export const isOwnerLikeRole = (role: Role): boolean => isOneOf(OWNER_LIKE_ROLES, role);
export const isCatalogWriterRole = (role: Role): boolean => isOneOf(CATALOG_WRITER_ROLES, role);
export const canManageInventoryProducts = isCatalogWriterRole;
export const canSetupWarehouse = (role: Role): boolean => role === 'owner';

/** Who administers the whole organisation acts as an owner in each outlet. */
export function roleForCapabilityFallback(role: Role): string | null {
  return role === 'merchant_admin' ? 'owner' : role || null;
}

const RANKS: Readonly<Record<string, number>> = { owner: 1, merchant_admin: 1, admin: 2, manager: 3 };
const rankOf = (role: string) => (Object.hasOwn(RANKS, role) && RANKS[role]) || 9;

/** The role in that outlet; without an outlet the best one that the user has anywhere. */
export function roleFromCachedUserStores(
  stores: readonly StoreRole[] | null | undefined,
  storeId?: string | null,
): string | null {
  if (!stores) return null;
  const found = storeId
    ? stores.find(({ id }) => id === storeId)
    : [...stores].sort((a, b) => rankOf(a.role) - rankOf(b.role))[0];
  return roleForCapabilityFallback(found?.role);
}

/** What is known about a role before the server answers. */
export interface WarmRoleState {
  /** The role in the local membership row. */
  sqliteRole?: string | null;
  /** The local database could not answer. */
  busy: boolean;
  previousRole?: string | null;
  cachedGrantRole?: string | null;
  /** The role in the list of the user's outlets. */
  peekedStoreRole?: string | null;
  /** The role of the account itself, apart from any outlet. */
  accountRole?: string | null;
  hasStoreId: boolean;
  storeOwnerUserId?: string | null;
  userId?: string | null;
}

export function resolvePermissionRoleFromWarmState(state: WarmRoleState): string | null {
  const { sqliteRole, busy, previousRole, cachedGrantRole, peekedStoreRole, storeOwnerUserId, userId } = state;
  if (sqliteRole) return roleForCapabilityFallback(sqliteRole);
  const writer = [previousRole, cachedGrantRole, peekedStoreRole].find(isCatalogWriterRole);
  if (writer) return writer;
  if (userId && storeOwnerUserId === userId) return 'owner';
  const remembered = (busy && previousRole) || cachedGrantRole || peekedStoreRole;
  if (remembered) return remembered;
  if (state.hasStoreId || !isOwnerLikeRole(state.accountRole)) return null;
  return roleForCapabilityFallback(state.accountRole);
}

export const resolveMembershipRoleAfterBusy = resolvePermissionRoleFromWarmState;

declare class Gated {
  private readonly isGated: true;
}

/** What a question for "owner or manager" takes: a plain job would turn an organisation's administrator away. */
export type GateRole = (string & Gated) | null;

/** An organisation's administrator passes the gates for owners and managers in any job. Only this makes a `GateRole`. */
export function jobForOwnerManagerGates(role: string | null, orgRole: 'admin' | null): GateRole {
  return (role && orgRole === 'admin' && !isCatalogWriterRole(role) ? 'manager' : role) as GateRole;
}

interface Certainty {
  loading: boolean;
  unresolved: boolean;
}

export function shouldDenyCatalogWrite(state: Certainty & { canWrite: boolean; membershipRole: Role }): boolean {
  const { loading, unresolved, canWrite, membershipRole } = state;
  return !loading && !unresolved && !canWrite && !isCatalogWriterRole(membershipRole);
}

export function canDeactivateFromProductsList(
  state: Certainty & {
    salesRepReadOnly: boolean;
    membershipRole: GateRole;
    canUpdateOrDelete: boolean;
    userId?: string | null;
    storeOwnerUserId?: string | null;
    merchantOwnerUserId?: string | null;
    /** The account's role as the session token names it. */
    jwtRole?: string | null;
  },
): boolean {
  const { salesRepReadOnly, membershipRole, userId, storeOwnerUserId, merchantOwnerUserId } = state;
  if (salesRepReadOnly || isOneOf(RESTRICTED_JOB_ROLES, membershipRole)) return false;
  if (isOwnerLikeRole(membershipRole) || isCatalogWriterRole(membershipRole) || state.canUpdateOrDelete) return true;
  const owns = Boolean(userId) && (storeOwnerUserId === userId || merchantOwnerUserId === userId);
  if (!membershipRole && owns) return true;
  return isOneOf(ADMIN_ACCOUNT_ROLES, state.jwtRole?.toLowerCase()) || state.loading || state.unresolved;
}
