/*
 * Works out the landing from two facts, the person's role and the workspace mode. The synchronous
 * functions answer from memory and say when they can't yet; the asynchronous ones look up the role
 * and end in one shared step, which weighs the cached permissions, stores the resulting mode and
 * returns the route. That step changes the workspace store, so these are more than mere queries.
 */
import { canEnterFieldWorkspaceFromPermissions } from '@/lib/access/field-ops-grants';
import { throwIfAborted } from '@/lib/async/abort';
import { type OutletLanding, REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import {
  type ColdEntryDecision,
  type LandingOptions,
  landingHrefForResolvedMemberRole,
  tillLandingOpensHome,
} from '@/lib/landing/store-entry';
import { resolvePermissionRoleFromWarmState, roleFromCachedUserStores } from '@/lib/permissions/roles';
import { resolveOutletWorkspaceMode, resolveWorkspaceJobRole, type WorkspaceMode } from '@/lib/session/workspace-mode';
import { peekCachedUserStores } from '@/services/access/auth';
import {
  getStoreMembershipRole,
  loadCachedPermissions,
  lookupStoreMembershipRole,
} from '@/services/access/permissions';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

// The tab on which somebody starts work at an open outlet: at once from what is in memory, or after a look into the
// local database. Nothing here asks the server.

type Role = string | null | undefined;

/** The role as far as memory has it. */
export function peekMemberRoleForColdEntry(storeId: string, memberRole?: Role): string | null {
  // A role handed in by the caller goes before the one in the cached list of outlets.
  return resolveWorkspaceJobRole({ memberRole }) ?? roleFromCachedUserStores(peekCachedUserStores(), storeId);
}

/**
 * Pending means that a caller has to wait or take the asynchronous way. The mode counts only once
 * hydrated, since a default would look like a real choice.
 */
export function decideColdEntryLandingSync(entry: {
  storeId: string;
  memberRole?: Role;
  workspaceMode: WorkspaceMode;
  workspaceHydrated: boolean;
}): ColdEntryDecision {
  const { storeId, workspaceMode, workspaceHydrated } = entry;
  if (!workspaceHydrated) return { state: 'pending' };
  // The field opens home whatever the role, so this comes before the role is looked for.
  if (workspaceMode === 'field') return { state: 'ready', href: TILL_HOME_HREF };
  const memberRole = peekMemberRoleForColdEntry(storeId, entry.memberRole);
  if (!memberRole) return { state: 'pending' };
  return { state: 'ready', href: landingHrefForResolvedMemberRole({ memberRole, workspaceMode }) };
}

/**
 * Treats the mode as settled, by default the till, so null here means that the role is unknown.
 */
export function resolveAuthenticatedTabLanding(entry: {
  storeId: string;
  memberRole?: Role;
  workspaceMode?: WorkspaceMode;
}): OutletLanding | null {
  const { workspaceMode = 'till' } = entry;
  const decision = decideColdEntryLandingSync({ ...entry, workspaceMode, workspaceHydrated: true });
  return decision.state === 'ready' ? decision.href : null;
}

/** The first tab of the outlet workspace, or null while too little is known. */
export function resolveTabsInitialRouteName(entry: {
  storeId?: string | null;
  memberRole?: Role;
  workspaceHydrated: boolean;
  workspaceField: boolean;
}): 'home' | 'store' | null {
  const { storeId, memberRole, workspaceHydrated, workspaceField } = entry;
  // With no outlet open there is nothing to wait for, hence a name and not null.
  if (!storeId) return 'store';
  const workspaceMode = workspaceField ? 'field' : 'till';
  const decision = decideColdEntryLandingSync({ storeId, memberRole, workspaceMode, workspaceHydrated });
  if (decision.state === 'pending') return null;
  return decision.href === TILL_HOME_HREF ? 'home' : 'store';
}

export async function loadWorkspaceJobRole(person: {
  memberRole?: Role;
  storeId?: string | null;
  userId?: string | null;
}): Promise<string | null> {
  // The database is asked only when the role at hand doesn't settle the job and both ids are
  // there.
  const known = resolveWorkspaceJobRole(person);
  if (known || !person.storeId || !person.userId) return known;
  return getStoreMembershipRole(person.storeId, person.userId);
}

/** The start after a relaunch: takes up the stored mode, settles the role, and keeps the mode that follows from both. */
export async function resolveColdEntryTabLanding(
  storeId: string,
  options: { userId?: string | null; memberRole?: Role; signal?: AbortSignal } = {},
): Promise<OutletLanding> {
  const { memberRole, signal } = options;
  const { user, selectedStore } = useAuthStore.getState();
  // Without an id from the caller or the session, no stored mode is taken up and the permissions
  // count as unknown.
  const userId = options.userId ?? user?.id ?? null;
  throwIfAborted(signal);
  if (userId) await useWorkspaceModeStore.getState().hydrate(userId, storeId);
  // Checked again after each wait, so that an abandoned start doesn't go on to change the mode in
  // settleLanding.
  throwIfAborted(signal);
  const local = await lookupStoreMembershipRole(storeId, userId);
  throwIfAborted(signal);
  const isKnown = local.status === 'ok';
  // A lookup that didn't succeed is passed on as busy, which keeps "could not be read" apart from
  // "has no role here".
  const warmRole = resolvePermissionRoleFromWarmState({
    sqliteRole: isKnown ? local.role : null,
    busy: !isKnown,
    peekedStoreRole: peekMemberRoleForColdEntry(storeId),
    accountRole: user?.role,
    hasStoreId: true,
    storeOwnerUserId: selectedStore?.id === storeId ? selectedStore.owner_id : null,
    userId,
  });
  // The caller's role or the membership goes first, then what memory suggests, and last the plain
  // local role.
  const role =
    (await loadWorkspaceJobRole({ memberRole, storeId, userId })) ?? warmRole ?? (isKnown ? local.role : null);
  // Read only now, because the hydration above may have changed the mode.
  return settleLanding({ storeId, userId, role, workspaceMode: useWorkspaceModeStore.getState().mode });
}

/** The start after an outlet was opened. */
export async function resolveWorkspaceLanding(storeId: string, options: LandingOptions = {}): Promise<OutletLanding> {
  const { landingPrepared, memberRole, workspaceMode } = options;
  // The landing was already prepared, so neither the role nor the stored mode is touched again.
  if (landingPrepared) return landingHrefForResolvedMemberRole({ memberRole, workspaceMode });
  const userId = useAuthStore.getState().user?.id ?? null;
  const role = await loadWorkspaceJobRole({ memberRole, storeId, userId });
  return settleLanding({ storeId, userId, role, workspaceMode });
}

export async function settleLanding(entry: {
  storeId: string;
  userId: string | null;
  role: string | null;
  workspaceMode?: WorkspaceMode;
}): Promise<OutletLanding> {
  const { storeId, userId, role, workspaceMode } = entry;
  const canEnterFieldWorkspace = userId ? await mayEnterField(storeId, userId) : null;
  const mode = resolveOutletWorkspaceMode({ memberRole: role, workspaceMode, canEnterFieldWorkspace });
  const { enterField, leaveField } = useWorkspaceModeStore.getState();
  // Awaited before the route is returned, so the mode is in place when the caller navigates.
  if (mode === 'field') await enterField(userId, storeId);
  else await leaveField(userId, storeId);
  // A cashier at the till gets the register, an owner home; in the field the role no longer
  // matters.
  return mode === 'field' || tillLandingOpensHome(role) ? TILL_HOME_HREF : REGISTER_HREF;
}

/** Null while nothing is known about the person's permissions: then their job decides. */
async function mayEnterField(storeId: string, userId: string): Promise<boolean | null> {
  const cached = await loadCachedPermissions(storeId, userId).catch(() => null);
  // Missing permissions and a failed read both give null; only permissions that are there can give
  // false.
  return cached && canEnterFieldWorkspaceFromPermissions(cached.permissions);
}
