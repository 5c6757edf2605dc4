/*
 * Checks where sign-in leads, by the outlets and merchants that somebody has. Short tuples become
 * raw records, pass through `toStoreMembershipSummaries` and reach the resolver as summaries, so
 * the destination tables exercise the normalising step too. The merchant list matters only once
 * there are no outlets, which is why it has a table of its own.
 */
import { expect, it } from 'vitest';
import {
  landingRoleForStore,
  type MerchantMembership,
  pickDefaultMerchantId,
  resolveNoOutletLanding,
  resolvePostLoginDestination,
  toStoreMembershipSummaries,
} from './post-login';

/**
 * Ids follow the position, so the first outlet is `o1`. A merchant left out arrives as undefined
 * and becomes null in the summary.
 */
const outlets = (...places: [role: string, merchantId?: string, orgRole?: 'admin'][]) =>
  toStoreMembershipSummaries(
    places.map(([role, merchantId, orgRole], index) => ({ id: `o${index + 1}`, role, merchantId, orgRole })),
  );

it.each([
  ['one outlet as a manager', outlets(['manager', 'm1']), { type: 'auto-enter', storeId: 'o1' }],
  ['one outlet without a merchant', outlets(['cashier']), { type: 'auto-enter', storeId: 'o1' }],
  [
    'a cashier who runs the organisation',
    outlets(['cashier', 'm1', 'admin']),
    { type: 'merchant-home', merchantId: 'm1' },
  ],
  ['two outlets of one merchant', outlets(['cashier', 'm1'], ['agent', 'm1']), { type: 'outlet-picker' }],
  ['two outlets, one owned', outlets(['cashier', 'm1'], ['owner', 'm1']), { type: 'merchant-home', merchantId: 'm1' }],
  ['outlets of two merchants', outlets(['cashier', 'm1'], ['cashier', 'm2']), { type: 'outlet-picker' }],
  ['two merchants, one run', outlets(['cashier', 'm1'], ['admin', 'm2']), { type: 'merchant-picker' }],
  ['an owned outlet without a merchant', outlets(['owner']), { type: 'merchant-home', merchantId: null }],
])('leads somebody with %s where they work', (_who, stores, destination) => {
  expect(resolvePostLoginDestination(stores)).toEqual(destination);
});

const member = (id: string, isOwner: boolean, memberRoleKey: string | null): MerchantMembership => ({
  id,
  name: id,
  isOwner,
  memberRoleKey,
});

// Ownership outweighs the role key: `m1` in the second row is passed over although its key is
// "cashier". With `m2` run by an admin, no employer remains to wait for.
it.each([
  ['owns one merchant and works at another', [member('m1', true, null), member('m2', false, 'manager')], 'm2'],
  ['only owns or runs merchants', [member('m1', true, 'cashier'), member('m2', false, 'admin')], null],
  ['belongs to no merchant', [], null],
])('lets somebody without an outlet wait who %s', (_who, merchants, waitsAt) => {
  // The second argument is ignored by the resolver and only holds the place before the merchants.
  expect(resolvePostLoginDestination([], [], merchants)).toEqual(
    waitsAt ? { type: 'waiting-room', merchantId: waitsAt } : { type: 'account-home' },
  );
});

it('finds the hub for those who run a merchant, and the choice of an outlet for those who work there', () => {
  // Null stands for an unknown role and gets the hub, so it is listed among the first three.
  expect(['owner', 'admin', null, 'cashier', 'manager', 'agent'].map(resolveNoOutletLanding)).toEqual([
    ...Array(3).fill('/merchant'),
    ...Array(3).fill('/(auth)/store-selection'),
  ]);
  expect(landingRoleForStore({ role: 'owner', orgRole: 'admin' })).toBe('owner');
});

it('takes records in either spelling, and fills what is missing', () => {
  const [summary] = toStoreMembershipSummaries([{ id: 'a', org_role: 'admin', merchant_id: 'm', store_code: 'C1' }]);
  expect(summary).toMatchObject({
    name: 'Outlet',
    role: 'cashier',
    orgRole: 'admin',
    merchantId: 'm',
    storeCode: 'C1',
  });
  // "gone" matches no outlet, and the first outlet has no merchant, so the search goes on to `m2`.
  expect(pickDefaultMerchantId(outlets(['cashier'], ['cashier', 'm2']), 'gone')).toBe('m2');
});
