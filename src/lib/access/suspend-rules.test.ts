/*
 * Checks both suspend rules against one table, since whoever may suspend a member may also let
 * that member back. A row crosses one target with the four actors, its verdicts standing in the
 * order of ACTORS. The status differs between the two calls because suspending needs an active
 * member and unsuspending a suspended one.
 */
import { expect, it } from 'vitest';
import { gate } from '../../../test/gate';
import { staffMemberCanSuspendAccess, staffMemberCanUnsuspendAccess } from './suspend-rules';

const member = (role: string, status: string, orgRole: string | null = null) => ({
  userId: 'x',
  role,
  orgRole,
  status,
});
const ACTORS = [
  { canRemoveStaff: true, gateRole: gate('owner'), actorUserId: 'me' },
  { canRemoveStaff: false, gateRole: gate('manager'), actorUserId: 'me' },
  { canRemoveStaff: false, gateRole: gate('supervisor'), actorUserId: 'me' },
  { canRemoveStaff: false, gateRole: gate('cashier'), actorUserId: 'me' },
];

it.each([
  ['owner', null, [false, false, false, false]],
  ['cashier', 'admin', [true, false, false, false]],
  ['manager', null, [true, false, false, false]],
  ['supervisor', null, [true, true, false, false]],
  ['cashier', null, [true, true, true, false]],
  ['agent', null, [true, true, true, false]],
  ['storekeeper', null, [true, true, false, false]],
  ['team_member', null, [true, true, false, false]],
])('says who may suspend and let back a %s (%s)', (role, orgRole, verdicts) => {
  expect(ACTORS.map((actor) => staffMemberCanSuspendAccess(actor, member(role, 'active', orgRole), false))).toEqual(
    verdicts,
  );
  expect(ACTORS.map((actor) => staffMemberCanUnsuspendAccess(actor, member(role, 'suspended', orgRole)))).toEqual(
    verdicts,
  );
  const [owner, manager] = ACTORS;
  // The table passes false here; true stops even an actor with canRemoveStaff.
  expect(owner && staffMemberCanSuspendAccess(owner, member(role, 'active', orgRole), true)).toBe(false);
  // Sharing the id 'x' refuses the manager even a cashier, whom the table allows.
  expect(manager && staffMemberCanSuspendAccess({ ...manager, actorUserId: 'x' }, member(role, 'active'), false)).toBe(
    false,
  );
});
