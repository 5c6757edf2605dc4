/*
 * Puts one member at a time into an outlet, so each row shows whether that member alone, under
 * that setting, makes outletSomeoneEndsShift true.
 */
import { expect, it } from 'vitest';
import { outletSomeoneEndsShift, type ShiftMember } from './end-shift';

// An absent setting counts as on. A warehouse seller ends shifts even at 0, unless they may not
// sell or are an agent.
it.each<[ShiftMember, unknown, boolean]>([
  [{ role: 'Cashier', isActive: 1, status: null }, undefined, true],
  [{ role: 'cashier' }, '0', false],
  [{ role: 'cashier', status: 'suspended' }, 1, false],
  [{ role: 'cashier', isActive: 0, status: 'active' }, 1, false],
  [{ role: 'manager' }, 1, false],
  [{ role: 'manager', sellsFromLocationType: 'warehouse' }, 0, true],
  [{ role: 'storekeeper', sellsFromLocationType: 'warehouse', maySell: false }, 1, false],
  [{ role: 'agent', sellsFromLocationType: 'warehouse' }, 1, false],
])('%j under the setting %j ends shifts: %s', (member, cashUpEnabledForCashiers, ends) => {
  expect(outletSomeoneEndsShift({ cashUpEnabledForCashiers, members: [member] })).toBe(ends);
});
