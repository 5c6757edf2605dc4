/*
 * Checks the drawer's data without drawing it: which entries a person gets, which are current on a
 * path, where the store code goes, which groups open and how badges add up. Several cases start
 * from one generous set of facts, change a few and compare keys in drawing order. Permissions and
 * path matching come from the modules the app imports, so a changed right or route can fail here
 * too.
 */
import { expect, it } from 'vitest';
import { pathsMatch } from '@/lib/navigation/paths';
import { bareTeamMemberMustLeavePath } from '@/lib/navigation/route-tables';
import { roleCan } from '@/lib/permissions/catalogue';
import { allDrawerOptions, findRetailDrawerOption, isDrawerOptionActive } from './drawer-option';
import { buildOutletIdentitySection, buildRetailDrawerSections, type DrawerFacts, withBadges } from './drawer-sections';
import { followSurroundings } from './expansion';

const OWNER: DrawerFacts = {
  outletName: 'Makola',
  canAccessMerchantHome: true,
  canSwitchStore: true,
  can: () => true,
  isField: false,
  endsShift: false,
  hasFiscalInbox: true,
  teamOps: { tillStaff: true, salesReps: true, showTeamOps: true },
  fulfilmentMode: 'tickets',
  screenExists: () => true,
};
const everything = buildRetailDrawerSections(OWNER);
const keysOf = (facts: Partial<DrawerFacts>) =>
  allDrawerOptions(buildRetailDrawerSections({ ...OWNER, ...facts })).map(({ key }) => key);

// The first two keys stay although `screenExists` says no to everything but the cheques, because
// the identity section never asks it. `money-owed` stays for its one remaining child.
it('leads only to screens that exist, and shows no empty group', () => {
  expect(keysOf({ screenExists: (href) => href === '/cheques-report' })).toEqual([
    'merchant-home',
    'select-outlet',
    'money-owed',
    'collections-cheques',
  ]);
  // Lookup takes the first match, and open groups and badge counts go by key alone, so a double
  // would mix two entries up. This covers the entries that `OWNER` sees.
  expect(new Set(keysOf({})).size).toBe(keysOf({}).length);
});

it('follows rights, the workspace and the way orders are packed', () => {
  expect(keysOf({ can: (resource) => resource !== 'partners' })).not.toContain('partners-members');
  expect(keysOf({ isField: true })).not.toContain('store');
  expect(keysOf({})).not.toContain('orders-packing-list');
  expect(keysOf({ fulfilmentMode: 'assignment' })).toContain('orders-packing-list');
  expect(keysOf({ fulfilmentMode: 'assignment' })).not.toContain('orders-serve');
  expect(keysOf({ teamOps: { tillStaff: true, salesReps: false, showTeamOps: true } })).not.toContain(
    'team-ops-settlement',
  );
});

it.each([
  ['supervisor', '/stockloom/count'],
  ['supervisor', '/field-agent-run-report'],
  ['agent', '/agent-map'],
] as const)('the menu of this %s leads to %s', (role, path) => {
  const sections = buildRetailDrawerSections({
    ...OWNER,
    can: (resource, action) => roleCan(role, resource, action),
    isField: role === 'agent',
    teamOps: { tillStaff: false, salesReps: false, showTeamOps: false },
  });
  // Exactly one, because two entries lead to `/agent-map`: `field-own-visits` for somebody in the
  // field and `agent-map` among the field reports. Groups carry no `href` and so don't count.
  expect(allDrawerOptions(sections).filter(({ href }) => href && pathsMatch(href, path))).toHaveLength(1);
});

it.each([
  ['/sales', ['sales-history']],
  ['/store', ['store']],
  ['/users', ['team-ops', 'team-ops-members']],
  ['/partners/sales', ['partners', 'partners-sales']],
  ['/stockloom/receive', ['inventory', 'stockloom-receive']],
  ['/field-visit-collections', ['field-reports', 'reports-field-visit-collections']],
])('at %s the current entries are %j', (path, keys) => {
  // `merchant-home` is in none of the expected lists although it is drawn as current:
  // `pinnedActive` plays no part in this check.
  const current = allDrawerOptions(everything).filter((option) => isDrawerOptionActive(option, path));
  expect(current.map(({ key }) => key)).toEqual(keys);
});

it('puts the store code where it belongs', () => {
  const entries = (
    outletName: string,
    outletStoreCode: string,
    canSwitchStore: boolean,
    canAccessMerchantHome = false,
  ) =>
    allDrawerOptions(
      buildOutletIdentitySection({ outletName, outletStoreCode, canSwitchStore, canAccessMerchantHome }),
    ).map(({ label, subLabel }) => [label, subLabel].filter(Boolean).join(' '));
  // Blanks are trimmed first, so ' ' is no name and the section is empty. In the next case access
  // to the merchant home keeps the entry, under the fallback label.
  expect(entries(' ', 'AB12', true)).toEqual([]);
  expect(entries('', ' ', true, true)).toEqual(['Outlet']);
  expect(entries('Makola', 'AB12', true)).toEqual(['Makola', 'Switch store AB12']);
  expect(entries('Makola', 'AB12', false)).toEqual(['Makola AB12']);
});

// `gone` matches no group and drops out, `partners` stays open, and `money-owed` joins them for
// its child's screen. The result has the menu's order, not that of the list passed in.
it('opens the group of the current screen, closes none but on the rail, and adds up its badges', () => {
  const at = { sections: everything, currentRoute: '/cheques-report', compact: false };
  expect(followSurroundings(['partners', 'gone'], at)).toEqual(['money-owed', 'partners']);
  expect(followSurroundings(['partners'], { ...at, compact: true })).toEqual([]);
  const badged = withBadges(everything, { 'collections-debts': 2, 'collections-cheques': 3 });
  expect(findRetailDrawerOption(badged, 'money-owed')?.badgeCount).toBe(5);
});

it('sends a member without a job away from the till’s own screens alone', () => {
  expect(['/orders?x=1', '/(tabs)/store', '/store/', '/store/team', ''].map(bareTeamMemberMustLeavePath)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});
