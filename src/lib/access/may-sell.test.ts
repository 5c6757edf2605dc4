/*
 * Checks who may take money for goods, by role, selling right and warehouse placement.
 */
import { expect, it } from 'vitest';
import { maySell } from './may-sell';

/**
 * Has a warehouse but no can_sell, so each case adds just what it tests.
 */
const placed = { role: 'storekeeper', sells_from_location_id: 'tema' };

// The last case shows that a bare team member is refused even with the right and a warehouse.
it.each([
  ['a cashier', { role: 'cashier' }, true, true],
  ['a storekeeper', placed, false, false],
  ['a storekeeper who sells from their warehouse', { ...placed, can_sell: 1 }, false, true],
  ['one who has no warehouse', { role: 'storekeeper', can_sell: true }, false, false],
  ['one whose pack has the right', placed, true, true],
  ['somebody who left that job', { ...placed, role: 'supervisor', can_sell: true }, false, false],
  ['somebody without a job', { role: 'team_member', can_sell: true, sells_from_location_id: 'tema' }, true, false],
])('knows whether %s may sell', (_, member, holdsRight, verdict) => {
  expect(maySell(member, holdsRight)).toBe(verdict);
});
