/*
 * Tests the first tab and the workspace mode that follow from role, permissions and stored mode.
 * The slow path runs against a real local database with a membership row and, where given, cached
 * permissions; the synchronous path gets its facts as arguments.
 */
import { afterEach, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { keyValueStore } from '@/platform/storage/key-value';
import { clearEffectivePermissionsMemory, saveCachedPermissions } from '@/services/access/permissions';
import { resetWorkspaceMode, useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { decideColdEntryLandingSync, resolveColdEntryTabLanding, resolveTabsInitialRouteName } from './cold-entry';

useTestDb();
const storeId = 'makola';
const userId = 'ama';

afterEach(async () => {
  resetWorkspaceMode();
  clearEffectivePermissionsMemory();
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
});

async function joinOutlet(role: string, permissions?: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.runAsync(
    "INSERT INTO store_members (id, store_id, user_id, role, is_active, status) VALUES ('m1', ?, ?, ?, 1, 'active')",
    [storeId, userId, role],
  );
  // Without a cached grant the permissions count as unknown, which is not the same as an empty
  // list: the job alone then decides about the field.
  if (!permissions) return;
  const grant = { role, permissions, fullAccess: false, orgRole: null, fetchedAt: new Date().toISOString() };
  await saveCachedPermissions(storeId, userId, grant);
}

// The three agent rows show the order of precedence. With unknown permissions the job leads to the
// field, "visits:read" confirms it, and "products:read" alone overrules the job, so that agent
// starts at the till on the store tab.
it.each([
  ['owner', undefined, '/(tabs)/home', 'till'],
  ['manager', ['sales:create'], '/(tabs)/home', 'till'],
  ['team_member', undefined, '/(tabs)/home', 'till'],
  ['cashier', undefined, '/(tabs)/store', 'till'],
  ['supervisor', undefined, '/(tabs)/store', 'till'],
  ['agent', undefined, '/(tabs)/home', 'field'],
  ['agent', ['visits:read'], '/(tabs)/home', 'field'],
  ['agent', ['products:read'], '/(tabs)/store', 'till'],
])('starts the day of "%s" with permissions %j at %s', async (role, permissions, landing, mode) => {
  await joinOutlet(role, permissions);
  expect(await resolveColdEntryTabLanding(storeId, { userId })).toBe(landing);
  expect(useWorkspaceModeStore.getState()).toMatchObject({ mode, userId, storeId, hydrated: true });
});

it('keeps the mode of somebody whose job is not known, and stops when nobody waits any more', async () => {
  // Entering the field stores the mode and the reset forgets it in memory, so landing on home
  // shows that it was read back. No membership row exists here that could give a role.
  await useWorkspaceModeStore.getState().enterField(userId, storeId);
  resetWorkspaceMode();
  expect(await resolveColdEntryTabLanding(storeId, { userId })).toBe('/(tabs)/home');
  const signal = AbortSignal.abort();
  await expect(resolveColdEntryTabLanding(storeId, { userId, signal })).rejects.toThrow('Aborted.');
});

it('decides at once when memory knows enough', () => {
  const entry = { storeId, workspaceMode: 'till' as const, workspaceHydrated: true };
  expect(decideColdEntryLandingSync({ ...entry, workspaceHydrated: false, memberRole: 'owner' })).toEqual({
    state: 'pending',
  });
  // Hydrated and at the till, but no role is given and none is cached, so the decision has to
  // wait.
  expect(decideColdEntryLandingSync(entry)).toEqual({ state: 'pending' });
  // The spaces around the role must not matter.
  expect(decideColdEntryLandingSync({ ...entry, memberRole: ' manager ' })).toMatchObject({ href: '/(tabs)/home' });
  expect(decideColdEntryLandingSync({ ...entry, workspaceMode: 'field' })).toMatchObject({ href: '/(tabs)/home' });

  const first = (memberRole?: string, workspaceField = false) =>
    resolveTabsInitialRouteName({ storeId, memberRole, workspaceHydrated: true, workspaceField });
  // The field opens home even without a role; at the till a missing role gives null.
  expect([first('cashier'), first('owner'), first(undefined, true), first()]).toEqual(['store', 'home', 'home', null]);
});
