/*
 * Checks the permission rules mostly as tables of cases: what a job allows by itself, how a server
 * answer changes that, and which role is assumed before the answer comes. The gates for managers
 * and the field sales notices follow. Shared base objects are spread first and a case's change
 * last, so a row names only what differs from the base. Each case writes out its own inputs, so
 * the order of the tests doesn't matter.
 */
import { describe, expect, it } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import { gate } from '../../../test/gate';
import { roleCan } from './catalogue';
import { effectiveCan, type PermissionGrant } from './grant';
import {
  canDeactivateFromProductsList,
  jobForOwnerManagerGates,
  resolvePermissionRoleFromWarmState,
  roleFromCachedUserStores,
  shouldDenyCatalogWrite,
} from './roles';
import {
  isSalesRepsOutletUnavailable,
  otherTradeSalesRepStoreNames,
  resolveFieldWorkspaceNotice,
  salesRepShopOutletCopy,
  staffListHasActiveSalesRep,
} from './sales-rep-outlet';

/**
 * The cast gives the spread calls below their two arguments. It checks nothing at run time, so
 * each permission in the tables needs exactly one colon.
 */
const split = (permission: string) => permission.split(':') as [string, string];

// ' Manager ' must match in spite of its spaces and capital. 'constructor' is a name that plain
// objects inherit, so it must count as an unknown job and not be found in a lookup by accident.
it.each([
  ['owner', 'stores:close', true],
  ['admin', 'stores:close', false],
  ['merchant_admin', 'payments:payout', true],
  [' Manager ', 'products:import', true],
  ['manager', 'agreed_prices:approve', true],
  ['manager', 'cash_up:confirm', false],
  ['admin', 'agreed_prices:approve', true],
  ['supervisor', 'agreed_prices:approve', false],
  ['supervisor', 'cash_up:confirm', true],
  ['cashier', 'sales:void', false],
  ['agent', 'visits:create', true],
  ['storekeeper', 'warehouse:transfer_in', true],
  ['team_member', 'products:read', false],
  ['constructor', 'products:read', false],
  [null, 'products:read', false],
])('%s, without a list from the server, %s: %s', (role, permission, allowed) => {
  expect(roleCan(role, ...split(permission))).toBe(allowed);
});

describe('with an answer from the server', () => {
  // The base grants nothing by itself: no full access, an empty list, no organisation role, and a
  // job that isn't owner.
  const grant = (change: Partial<PermissionGrant>): PermissionGrant => ({
    role: 'manager',
    fullAccess: false,
    permissions: [],
    fetchedAt: '2026-01-01T00:00:00.000Z',
    orgRole: null,
    ...change,
  });

  // The role column is the job passed beside the grant, whose own role stays 'manager' in these
  // rows. The list 'a:b' doesn't hold 'sales:void', yet the organisation admin may void, which
  // shows that the admin rule is asked before the list. In the last row the empty list hands the
  // question to the passed 'cashier', not to the grant's 'manager'.
  it.each([
    ['a "*" allows everything', grant({ permissions: ['*'] }), 'cashier', 'stores:close', true],
    ['a list refuses what the job allows', grant({ permissions: ['sales:read'] }), 'manager', 'sales:void', false],
    ['a list allows what the job refuses', grant({ permissions: ['sales:void'] }), 'cashier', 'sales:void', true],
    ['an owner needs no list', grant({ permissions: ['sales:read'] }), 'owner', 'stores:close', true],
    [
      'an org admin does not close',
      grant({ orgRole: 'admin', permissions: ['a:b'] }),
      'cashier',
      'stores:close',
      false,
    ],
    ['an org admin does the rest', grant({ orgRole: 'admin', permissions: ['a:b'] }), 'cashier', 'sales:void', true],
    ['an empty list leaves it to the job asked with', grant({}), 'cashier', 'sales:void', false],
  ])('%s', (_rule, given, role, permission, allowed) => {
    expect(effectiveCan(given, role, ...split(permission))).toBe(allowed);
  });
});

describe('the role before the server answers', () => {
  // With an outlet set, the account's role is ignored, so a row must set hasStoreId to false to
  // reach it.
  const unknown = { busy: false, hasStoreId: true };
  // The rows fix the order of the sources. A peeked 'manager' beats a cached 'cashier' because
  // owners and managers are looked for in all remembered roles first. The row with two null ids
  // guards against taking null for the owner, as null equals null.
  it.each([
    ['the local membership first', { sqliteRole: 'cashier', cachedGrantRole: 'owner' }, 'cashier'],
    ['an organisation admin is an owner', { sqliteRole: 'merchant_admin' }, 'owner'],
    ['a remembered owner or manager', { cachedGrantRole: 'cashier', peekedStoreRole: 'manager' }, 'manager'],
    ["the outlet's owner", { cachedGrantRole: 'cashier', storeOwnerUserId: 'u', userId: 'u' }, 'owner'],
    ['nobody owns an outlet without owner', { storeOwnerUserId: null, userId: null }, null],
    ['the role held so far only while busy', { previousRole: 'agent', cachedGrantRole: 'cashier' }, 'cashier'],
    ['the role held so far while busy', { busy: true, previousRole: 'agent', cachedGrantRole: 'cashier' }, 'agent'],
    ["the account's role counts in no outlet", { accountRole: 'merchant_admin' }, null],
    ["the account's role without an outlet", { busy: true, accountRole: 'merchant_admin', hasStoreId: false }, 'owner'],
    ['an ordinary account has none', { accountRole: 'cashier', hasStoreId: false }, null],
  ])('%s', (_rule, known, role) => {
    expect(resolvePermissionRoleFromWarmState({ ...unknown, ...known })).toBe(role);
  });

  it("comes from the list of the user's outlets, the best one without an outlet", () => {
    const stores = [
      { id: 'a', role: 'cashier' },
      { id: 'b', role: 'merchant_admin' },
      { id: 'c', role: 'manager' },
    ];
    // 'x' is an outlet the user isn't in and gives null, not the best role elsewhere. For
    // undefined the ranks decide: merchant_admin is 1, manager 3 and cashier 9, so merchant_admin
    // wins and comes back as 'owner'.
    const at = ['a', 'b', 'x', undefined].map((id) => roleFromCachedUserStores(stores, id));
    expect(at).toEqual(['cashier', 'owner', null, 'owner']);
    expect(roleFromCachedUserStores([])).toBeNull();
  });
});

it('lets an organisation admin through gates for managers, whatever their job', () => {
  // Only a job below manager is raised. An owner stays an owner, and null stays null even for an
  // organisation admin.
  const roles = ['cashier', 'owner', null].map((role) => jobForOwnerManagerGates(role, 'admin'));
  expect(roles).toEqual(['manager', 'owner', null]);
  expect(jobForOwnerManagerGates('cashier', null)).toBe('cashier');
});

it('refuses catalogue changes only when it is certain', () => {
  // The one combination that is refused. Each change below alters a single condition, which shows
  // that any of the four is enough to prevent the refusal.
  const cashier = { loading: false, unresolved: false, canWrite: false, membershipRole: 'cashier' };
  expect(shouldDenyCatalogWrite(cashier)).toBe(true);
  for (const change of [{ loading: true }, { unresolved: true }, { canWrite: true }, { membershipRole: 'manager' }]) {
    expect(shouldDenyCatalogWrite({ ...cashier, ...change })).toBe(false);
  }
});

// The type of membershipRole doesn't accept a plain string, hence the calls to gate. 'agent' is
// turned away before canUpdateOrDelete is looked at, 'SUPER_ADMIN' matches once in lower case, and
// loading alone is enough for the offer.
it.each([
  ['a sales rep, whatever else holds', { membershipRole: gate('agent'), canUpdateOrDelete: true }, false],
  ['a manager', { membershipRole: gate('manager') }, true],
  ['a manager in the read-only view', { membershipRole: gate('manager'), salesRepReadOnly: true }, false],
  ["the merchant's owner without a membership", { userId: 'u', merchantOwnerUserId: 'u' }, true],
  ['nobody in particular', { userId: null, merchantOwnerUserId: null }, false],
  ['an account admin', { jwtRole: 'SUPER_ADMIN' }, true],
  ['somebody not known yet', { loading: true }, true],
])('offers to take products off the list to %s: %#', (_who, change, offered) => {
  const base = { salesRepReadOnly: false, membershipRole: null, canUpdateOrDelete: false };
  expect(canDeactivateFromProductsList({ ...base, loading: false, unresolved: false, ...change })).toBe(offered);
});

describe('field sales at a shop outlet', () => {
  const code = 'SALES_REPS_OUTLET_UNAVAILABLE';

  it('are recognised by the code of the refusal', () => {
    // The third error has an empty code of its own, so the one in its payload counts. The fourth
    // fails on its status 404, the fifth has no code, and the last is a bare string instead of an
    // object.
    const errors = [
      new ApiError('No', 403, undefined, { code }),
      { code },
      { code: '', payload: { code }, statusCode: 403 },
      { code, statusCode: 404 },
      new ApiError('No', 403),
      code,
    ];
    expect(errors.map(isSalesRepsOutletUnavailable)).toEqual([true, true, true, false, false, false]);
  });

  it('names the trade outlets of the same merchant where the user is a sales rep', () => {
    const at = (id: string, name: string, role = 'agent', merchantId = 'm') => ({ id, name, role, merchantId });
    // Only the first 't1' remains, with its name trimmed. 'here' is the current outlet, the second
    // 't1' repeats an id, 't2' has another job, 't3' another merchant, and the name of 't4' is
    // blank.
    const stores = [
      at('here', 'Here'),
      at(' t1 ', ' Depot '),
      at('t1', 'Depot again'),
      at('t2', 'Till', 'cashier'),
      at('t3', 'Elsewhere', 'agent', 'other'),
      at('t4', ' '),
    ];
    expect(otherTradeSalesRepStoreNames(stores, { id: 'here', merchantId: 'm' })).toEqual(['Depot']);
    expect(otherTradeSalesRepStoreNames(stores, { id: 'here' })).toEqual([]);
  });

  it('says what to do', () => {
    // The blank second name is dropped before counting, so the one left is named; two real names
    // become "your trade stores".
    expect(salesRepShopOutletCopy(' Kiosk ', ['Depot', ' '])).toBe(
      'Kiosk is a shop outlet. You are a Sales Rep at Depot. Switch store to continue.',
    );
    expect(salesRepShopOutletCopy('', ['A', 'B'])).toMatch(/^This is a shop outlet\. .* at your trade stores\./);
    expect(salesRepShopOutletCopy('Kiosk', [])).toMatch(/ask the store admin\.$/);

    // The user may enter the workspace here, yet the notice still appears, because the outlet's
    // refusal is looked at first.
    const workspace = { salesRepsUnavailable: true, canEnterFieldWorkspace: true, outletName: ' Kiosk ' };
    expect(resolveFieldWorkspaceNotice(workspace)?.copy).toBe(
      'Sales Rep is not available at Kiosk. Ask the store admin.',
    );
    expect(resolveFieldWorkspaceNotice({ ...workspace, salesRepsUnavailable: false })).toBeNull();
  });

  it('need an active sales rep on the team', () => {
    // A row without a status counts as active.
    expect(staffListHasActiveSalesRep([{ role: 'agent' }])).toBe(true);
    expect(staffListHasActiveSalesRep([{ role: 'agent', status: 'suspended' }, { role: 'owner' }])).toBe(false);
  });
});
