/*
 * Pins the names and kinds of jobs, the wording of a job with its packs, and which grants open the
 * field features and workspace. The grant cases run both the raw-list check and the predicate
 * check, so the two can't drift apart.
 */
import { expect, it } from 'vitest';
import {
  canEnterFieldWorkspace,
  canEnterFieldWorkspaceFromPermissions,
  hasAnyFieldOpsPermission,
  hasFieldOpsGrant,
} from './field-ops-grants';
import { defaultJobAssignment, isInvitableJob, isStoreJob, jobBlurb, jobLabel, jobWithPacksLabel } from './job-roles';

// "constructor" exists on every plain object, so it shows that lookups ignore inherited keys. An
// unknown key only gets a capital first letter, and a key that is no store job falls back to
// cashier.
it.each([
  ['team_member', 'Team member', true, false],
  ['agent', 'Sales Rep', true, true],
  ['owner', 'Owner', false, false],
  ['merchant_admin', 'Merchant_admin', false, false],
  ['constructor', 'Constructor', false, false],
])('%s is called %s', (key, label, isJob, isInvitable) => {
  expect(jobLabel(key)).toBe(label);
  expect(isStoreJob(key)).toBe(isJob);
  expect(jobBlurb(key) !== undefined).toBe(isJob);
  expect(isInvitableJob(key)).toBe(isInvitable);
  expect(defaultJobAssignment(key)).toEqual({ roleKey: isJob ? key : 'cashier', packIds: [] });
});

it('names the packs that a job comes with', () => {
  // A pack without a name adds neither text nor a separator.
  expect(jobWithPacksLabel('cashier', [{ name: '' }])).toBe('Cashier');
  expect(jobWithPacksLabel('cashier', [{ name: 'Refunds' }, { name: '' }, { name: 'Stock' }])).toBe(
    'Cashier · Refunds, Stock',
  );
});

// The last case passes a bare string, which must count as no grants even though it reads like one.
it.each([
  [['*'], true, true],
  [new Set(['visits:read']), true, true],
  [['agents:loadout'], true, false],
  [['sales:read'], false, false],
  ['agents:read', false, false],
])('%j opens field features: %s, the field workspace: %s', (grants, features, workspace) => {
  expect(hasAnyFieldOpsPermission(grants)).toBe(features);
  expect(canEnterFieldWorkspaceFromPermissions(grants)).toBe(workspace);
  expect(canEnterFieldWorkspace((resource, action) => hasFieldOpsGrant(grants, resource, action))).toBe(workspace);
});
