import { isBareTeamMemberRole } from './job-roles';

export interface SellingMember {
  role?: unknown;
  /** Of a storekeeper: whether they may sell from the warehouse at which they are placed. */
  can_sell?: unknown;
  sells_from_location_id?: unknown;
}

export const TEAM_MEMBERS_CANNOT_SELL = 'Team members cannot sell. Change their job first.';
export const NO_SELLING_JOB =
  'Your job here doesn’t include selling, so take no money for goods. A manager can change it under Team.';

export const OUTLET_IS_CLOSING = 'This store is closing and is not accepting new sales';

export const SELLING_RIGHT = 'sales:create';

/**
 * Whether somebody may take money for goods at an outlet. The server grants by this rule, and the till asks it before
 * money is taken. `holdsRight` tells whether their job or a pack of theirs has the right to sell.
 */
export function maySell(member: SellingMember, holdsRight: boolean): boolean {
  const role = typeof member.role === 'string' ? member.role : null;
  if (isBareTeamMemberRole(role)) return false;
  if (holdsRight) return true;
  return role === 'storekeeper' && Boolean(member.can_sell) && Boolean(member.sells_from_location_id);
}
