/*
 * Pins down the workspace's small rules with plain values: marking of drawer entries, sync and
 * update texts, tabs, clearances, names in the menu footer and rights by job. Nothing is rendered;
 * each test calls the functions directly. Two helpers fill in the parts that a case doesn't care
 * about, so a row shows just what makes its result differ.
 */
import { expect, it } from 'vitest';
import {
  floatingTabBarClearancePx,
  globalToastBottomOffset,
  tabScreenEndSpacerHeight,
} from '@/lib/navigation/tab-bar-clearance';
import { isOutletOwnerOrManagerRole } from '@/lib/permissions/team-leads';
import { jobMayAutoFetch } from '@/lib/workspace/auto-fetch';
import type { UpdateCheckResult } from '@/services/device/app-updates';
import { gate } from '../../../../test/gate';
import { sideMenuFooterHint, sideMenuFooterLabel } from './chrome-rules';
import { isDrawerOptionActive } from './drawer/drawer-option';
import { buildWorkspaceUtilityOptions } from './drawer/utility-options';
import { shownTabs, tabBarFrostFill } from './tab-screens';

/**
 * Label and icon are fillers; the key, the path and the extras in `more` are what the cases vary.
 */
const isActive = (key: string, path: string, more = {}) =>
  isDrawerOptionActive({ key, label: '', icon: 'home', ...more }, path);

// The supplier pages lie under the warehouse's path but belong to the inventory entry. That is why
// 'warehouse' stays unmarked there, even with its path among the matchRoutes, while
// '/warehouse/lists' does mark it. A parent is marked through its child, and an empty path marks
// nothing for 'reports'.
it('marks the place where somebody is, and its parents', () => {
  expect(isActive('store', '/(tabs)')).toBe(true);
  expect(isActive('inventory-home', '/products/')).toBe(true);
  expect(isActive('warehouse', '/warehouse/suppliers', { matchRoutes: ['/warehouse'] })).toBe(false);
  expect(isActive('inventory', '/warehouse/suppliers')).toBe(true);
  expect(isActive('warehouse', '/warehouse/lists')).toBe(true);
  expect(isActive('team', '/staff-report', { children: [{ key: 'staff-report', label: '', icon: 'home' }] })).toBe(
    true,
  );
  expect(isActive('reports', '')).toBe(false);
});

const MINUTE = 60_000;
/**
 * The last sync is at time zero, so `now` in a case is directly the age in milliseconds.
 */
const calm = {
  isManualSyncRunning: false,
  isSyncing: false,
  hasPendingPull: false,
  lastSyncAt: 0,
  update: { info: null, isVisible: false, isReady: false, isDownloading: false },
  now: 0,
};
/**
 * The change is merged one level deep: a case that sets `update` has to give the whole object.
 */
const syncEntry = (change: Partial<typeof calm>) =>
  buildWorkspaceUtilityOptions({ ...calm, ...change }).find(({ key }) => key === 'manual-sync');

// The rows sit around the limits: 30 seconds is under 45, 50 seconds is past it but no full minute
// yet, 59 minutes is the last step before hours, and 25 hours makes one day. The negative time
// stands for a clock that runs behind. In the last row both flags are set, and the running sync
// wins.
it.each([
  [{ now: 30_000 }, 'Up to date · just now'],
  [{ now: 50_000 }, 'Up to date · 0m ago'],
  [{ now: 59 * MINUTE }, 'Up to date · 59m ago'],
  [{ now: 25 * 60 * MINUTE }, 'Up to date · 1d ago'],
  [{ now: -MINUTE }, 'Up to date · just now'],
  [{ hasPendingPull: true }, 'Sync needed — tap to open'],
  [{ hasPendingPull: true, isSyncing: true }, 'Syncing…'],
])('says of the sync at %j: %s', (change, description) => {
  expect(syncEntry(change)).toMatchObject({ description, isLoading: description === 'Syncing…' });
});

// Taking element 0 checks the place in the list together with the content. The second case has no
// latestVersion, so the text comes without a number.
it('puts a waiting update first', () => {
  const install = (info: Partial<UpdateCheckResult>, flags: object) =>
    buildWorkspaceUtilityOptions({
      ...calm,
      update: { ...calm.update, isVisible: true, ...flags, info: info as UpdateCheckResult },
    })[0];
  expect(install({ phase: 'checking' }, { isDownloading: true })).toMatchObject({
    label: 'Update',
    description: 'Checking for update…',
    isLoading: true,
  });
  expect(install({ phase: 'downloaded' }, { isReady: true })).toMatchObject({
    label: 'Restart',
    description: 'Ready — tap to install',
  });
});

// The routes come in a different order from the bar's and include 'help', which belongs to neither
// expected list. In field mode 'store' and 'drawer' drop out too. toMatchObject also compares the
// length of arrays, so an extra tab would fail.
it('shows the tabs of the workspace in their order, those that exist', () => {
  const routes = ['customers', 'drawer', 'help', 'home', 'store'].map((name) => ({ name }));
  expect(shownTabs(routes, 'till').map(({ route }) => route.name)).toEqual(['home', 'store', 'customers', 'drawer']);
  expect(shownTabs(routes, 'field')).toMatchObject([
    { route: { name: 'home' }, isProminent: false },
    { route: { name: 'customers' }, isProminent: true },
  ]);
  expect(tabBarFrostFill({ isDark: false, isOnline: false, solid: true })).toBe('rgba(255, 248, 240, 0.94)');
});

// On a desktop the bar takes no room unless it is said to float; outside the tabs there is none to
// clear. The toast's offset isn't a fixed addition: 88 gives 104, yet 0 gives 40.
it('leaves room for the floating bar where it floats', () => {
  const clearance = (isDesktop: boolean, firstSegment: string, showFloatingBar?: boolean) =>
    floatingTabBarClearancePx({ isDesktop, firstSegment, showFloatingBar });
  expect([
    clearance(false, '(tabs)'),
    clearance(true, '(tabs)'),
    clearance(true, '(tabs)', true),
    clearance(false, '(auth)'),
  ]).toEqual([88, 0, 88, 0]);
  expect([globalToastBottomOffset(88), globalToastBottomOffset(0)]).toEqual([104, 40]);
  expect(tabScreenEndSpacerHeight({ safeBottom: -4, isWeb: false })).toBe(240);
  expect(tabScreenEndSpacerHeight({ safeBottom: 20, isWeb: true })).toBe(348);
});

// The workspace name has a space at its end to show that it is trimmed. Without a job the hint is
// the username alone, and with a blank username and no job it is null, not a lone bullet.
it('names staff by their own name and owners by their workspace', () => {
  const sessionUser = { id: 'u', username: 'kofi', first_name: 'Kofi', last_name: 'Boateng', phone: '', role: 'user' };
  const label = (membershipRole: string | null) =>
    sideMenuFooterLabel({ workspaceName: 'Makola ', sessionUser, membershipRole });
  expect(label('agent')).toEqual({ name: 'Kofi Boateng', username: 'kofi', jobTitle: 'Sales Rep' });
  expect(label('owner').name).toBe('Makola');
  expect(sideMenuFooterHint(label(null))).toBe('• kofi');
  expect(sideMenuFooterHint(label('agent'))).toBe('• Sales Rep · kofi');
  expect(sideMenuFooterHint({ name: '', username: ' ', jobTitle: null })).toBeNull();
});

// Spaces around a job name don't count, as ' admin ' and ' Supervisor' show. A missing job gives
// no manager's rights.
it('fetches for a job only what it may see', () => {
  expect(jobMayAutoFetch(' admin ', 'field_plan')).toBe(true);
  expect(jobMayAutoFetch('agent', 'field_plan')).toBe(false);
  expect(jobMayAutoFetch('agent', 'agent_bag')).toBe(true);
  expect(jobMayAutoFetch('Owner', 'merchant_org')).toBe(false);
  expect([' Supervisor', null].map((job) => isOutletOwnerOrManagerRole(gate(job)))).toEqual([true, false]);
});
