/*
 * Keeps a small store filled with what one user may do at one outlet, and stays on it until told
 * to stop. A follower first subscribes to saved grants and network changes, then gathers the grant
 * held on the device, the local membership and, when online, the server's answer, and publishes
 * the result. The store's key says whom its contents belong to, and updates are taken only while
 * it matches. As the gathering waits several times, it checks after its waits whether its follower
 * is still wanted before it writes to the store.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';
import { cacheGrantsSomething, isNewerCache, type PermissionGrant } from '@/lib/permissions/grant';
import { resolvePermissionRoleFromWarmState, roleFromCachedUserStores } from '@/lib/permissions/roles';
import { isQvStaffSessionActive, qvStaffCanWrite } from '@/lib/session/staff-embed';
import { peekCachedUserStores } from '@/services/access/auth';
import { type HeldAccess, type PermissionSubject, subjectKey } from './access';
import {
  clearEffectivePermissionsMemory,
  loadCachedPermissions,
  PERMISSION_FRESH_MS,
  peekCachedPermissionsSync,
  refreshEffectivePermissions,
  subscribeEffectivePermissions,
} from './effective-permissions';
import { lookupStoreMembershipRole, type MemberRoleLookup } from './membership-role';

type AccessStore = StoreApi<HeldAccess>;

export function createAccessStore(): AccessStore {
  return createStore<HeldAccess>()(() => ({ key: null, role: null, grant: null, loading: true, unresolved: false }));
}

/** Finds out what the user may do and keeps the answer up to date, until the returned function is called. */
export function followAccess(access: AccessStore, subject: PermissionSubject): () => void {
  let isCurrent = true;
  // Subscribing comes before resolving, since an answer to a background request reaches the store
  // only through this subscription.
  const stopUpdates = followUpdates(access, subject);
  resolveAccess(access, subject, () => isCurrent).catch((error) => console.error('[permissions]', error));
  return () => {
    isCurrent = false;
    stopUpdates();
  };
}

/** Takes over every answer of the server, as they come in the order of their questions, and asks when the line is back. */
function followUpdates(access: AccessStore, subject: PermissionSubject): () => void {
  const { userId, storeId } = subject;
  if (!userId || !storeId) return () => {};
  const key = subjectKey(subject);
  const stopGrants = subscribeEffectivePermissions(storeId, userId, (grant) => {
    const held = access.getState();
    // Until the key is set for this subject, answers are dropped here, and the one that
    // resolveAccess waits for is published by publish. A grant that names no role leaves the held
    // one in place.
    if (held.key === key) access.setState({ grant, role: grant.role ?? held.role });
  });
  let wasOnline = getCachedNetworkStatus().isOnline;
  const stopNetwork = subscribeToNetworkStatus(({ isOnline }) => {
    // Only the step from offline to online asks, not every report of being online. It is forced,
    // since a grant from before the gap may look fresh and still be outdated.
    if (isOnline && !wasOnline) refreshInBackground(storeId, userId, { force: true });
    wasOnline = isOnline;
  });
  return () => {
    stopGrants();
    stopNetwork();
  };
}

/** Its answer arrives through the subscription. Without one, what is known stands. */
function refreshInBackground(storeId: string, userId: string, options: { force?: boolean; maxAgeMs?: number }): void {
  refreshEffectivePermissions(storeId, userId, { ...options, skipSessionInvalidation: true }).catch(() => {});
}

async function resolveAccess(access: AccessStore, subject: PermissionSubject, isCurrent: () => boolean): Promise<void> {
  const { userId, storeId } = subject;
  const key = subjectKey(subject);
  // A screen that passes through several outlets while it opens starts only for the last one.
  await Promise.resolve();
  if (!isCurrent()) return;
  if (!userId) {
    clearEffectivePermissionsMemory();
    return access.setState({ key, role: null, grant: null, loading: false, unresolved: false });
  }
  // For the same subject the store keeps showing what it has while everything is looked up again.
  // For another one the old key stays for now, and permissionAccess hides what belongs to it.
  const isKnownSubject = access.getState().key === key;
  if (!isKnownSubject) access.setState({ loading: true, unresolved: false });
  if (isQvStaffSessionActive()) {
    const role = qvStaffCanWrite() ? 'owner' : null;
    return access.setState({ key, role, grant: null, loading: false, unresolved: false });
  }

  const cached = storeId
    ? (peekCachedPermissionsSync(storeId, userId) ?? (await loadCachedPermissions(storeId, userId)))
    : null;
  if (!isCurrent()) return;
  const isCacheUseful = cacheGrantsSomething(cached);
  // This shows the device's grant before the membership lookup, which may spend time on retries.
  if (!isKnownSubject && isCacheUseful) {
    access.setState({ key, role: cached.role, grant: cached, loading: false, unresolved: false });
  }

  const membership = await lookupStoreMembershipRole(storeId, userId);
  if (!isCurrent()) return;
  // With nothing cached, the grant in the store may stand in, but only if it was found for this
  // same subject.
  const known = cached ?? (isKnownSubject ? access.getState().grant : null);
  const found = await askServer(subject, { cached, known, membership });
  if (isCurrent()) publish(access, subject, found, membership);
}

interface FoundGrant {
  grant: PermissionGrant | null;
  /** The role in an answer that was waited for. */
  serverRole: string | null;
}

async function askServer(
  { userId, storeId }: PermissionSubject,
  local: { cached: PermissionGrant | null; known: PermissionGrant | null; membership: MemberRoleLookup },
): Promise<FoundGrant> {
  const { cached, known, membership } = local;
  const withoutServer = { grant: known, serverRole: null };
  // Offline with no cached grant, a membership that answered "ok" clears the grant, so that the
  // role decides. With "busy" the known grant stays.
  if (!userId || !storeId || !getCachedNetworkStatus().isOnline) {
    // A grant held from before proves nothing once the local membership answers for itself.
    return !cached && membership.status === 'ok' ? { grant: null, serverRole: null } : withoutServer;
  }
  // A useful cached grant is not held up by the request. Otherwise the server is waited for below,
  // and if it fails, what is known stands.
  if (cacheGrantsSomething(cached)) {
    refreshInBackground(storeId, userId, { maxAgeMs: PERMISSION_FRESH_MS });
    return withoutServer;
  }
  try {
    const grant = await refreshEffectivePermissions(storeId, userId, {
      maxAgeMs: PERMISSION_FRESH_MS,
      skipSessionInvalidation: true,
    });
    return { grant, serverRole: grant.role };
  } catch {
    return withoutServer;
  }
}

function publish(
  access: AccessStore,
  subject: PermissionSubject,
  { grant, serverRole }: FoundGrant,
  { role: membershipRole, status }: MemberRoleLookup,
): void {
  const key = subjectKey(subject);
  const { userId, storeId, accountRole, storeOwnerUserId } = subject;
  const held = access.getState();
  // A role or grant held for another user or outlet must not flow into this result.
  const before = held.key === key ? held : { role: null, grant: null };
  const busy = status === 'busy';
  // A role from an awaited answer goes first. Otherwise it is worked out from local sources, where
  // a busy lookup passes no membership role as certain, only as a guess.
  const role =
    serverRole ??
    resolvePermissionRoleFromWarmState({
      sqliteRole: busy ? null : membershipRole,
      busy,
      previousRole: before.role,
      cachedGrantRole: grant?.role,
      peekedStoreRole: roleFromCachedUserStores(peekCachedUserStores(), storeId) ?? membershipRole,
      accountRole,
      hasStoreId: storeId !== null,
      storeOwnerUserId,
      userId,
    });
  // The subscription may have stored a newer grant while the lookups ran, so the held one stays
  // unless the found one is newer. A busy lookup counts as unresolved only if there is neither a
  // role nor full access.
  const news: HeldAccess = {
    key,
    role,
    grant: grant && before.grant && !isNewerCache(grant, before.grant) ? before.grant : grant,
    loading: false,
    unresolved: busy && !role && !grant?.fullAccess,
  };
  // Each of a page's many askers would be drawn again for nothing.
  const isKnown = (Object.keys(news) as (keyof HeldAccess)[]).every((name) => news[name] === held[name]);
  // The fields are compared by identity, so a grant with equal contents but a new object still
  // counts as news.
  if (!isKnown) access.setState(news);
}
