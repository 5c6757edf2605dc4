import { maySell, SELLING_RIGHT } from '../../src/lib/access/may-sell';
import { JOB_ACTIONS, permissionsOfActions } from '../../src/lib/permissions/catalogue';
import { jobForOwnerManagerGates } from '../../src/lib/permissions/roles';
import type { MemberRow, MemberStatus, Row } from '../data/rows';

/** A manager may also do what tills grant only once they have heard it from here. */
const JOBS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  ...JOB_ACTIONS,
  manager: {
    ...JOB_ACTIONS.manager,
    agents: 'read manage loadout settle',
    settings: 'read update',
    cash_up: 'confirm',
    reconciliation: 'review',
  },
};

export const JOB_KEYS = ['team_member', 'manager', 'supervisor', 'cashier', 'storekeeper', 'agent'];

const hasFullAccess = (member: MemberRow) => member.role === 'owner';

export const isOrgAdmin = (member: Row) => member.org_role === 'admin';

/** By the till's own rule. */
export const gateRoleOf = (member: MemberRow) =>
  jobForOwnerManagerGates(member.role, isOrgAdmin(member) ? 'admin' : null);

/** Has no job at the outlet but to administer it with the rest of the organisation. */
export const onlyAdministers = (member: Row) => member.role === 'team_member' && isOrgAdmin(member);

/** How a membership says that access was given, held back or ended. */
export const accessColumns = (status: MemberStatus, at: string): Row => ({
  status,
  is_active: status !== 'revoked',
  suspended_at: status === 'suspended' ? at : null,
  revoked_at: status === 'revoked' ? at : null,
});

/** Came in by the outlet's code, which any customer may have overheard, and nobody has given them a job since. */
export const awaitsJob = (member: Row) => hasNoJob(member) && !isOrgAdmin(member);

/** Nobody has given them one. Administrators come so onto the team of each outlet whose till they open. */
export const hasNoJob = (member: Row) => member.role === 'team_member' && !member.invited_by;

function permissionsOf(member: MemberRow): string[] {
  if (hasFullAccess(member)) return ['*'];
  const packRights = Array.isArray(member.pack_rights) ? member.pack_rights.map(String) : [];
  const rights = new Set([...rightsOfJob(member.role), ...packRights]);
  // Whoever may sell can do all that a sale takes, and nobody else can record one.
  if (!maySell(member, rights.has(SELLING_RIGHT))) rights.delete(SELLING_RIGHT);
  else if (!rights.has(SELLING_RIGHT)) for (const right of rightsOfJob('cashier')) rights.add(right);
  return [...rights];
}

const rightsOfJob = (role: string): string[] => permissionsOfActions(JOBS[role] ?? {});

/** The answer to "what may I do here", as devices keep it. */
export function grantOf(member: MemberRow) {
  return {
    role: member.role,
    full_access: hasFullAccess(member),
    permissions: permissionsOf(member),
    org_role: isOrgAdmin(member) ? 'admin' : null,
  };
}

export function may(member: MemberRow, permission: string): boolean {
  if (hasFullAccess(member)) return true;
  if (isOrgAdmin(member)) return permission !== 'stores:close';
  return permissionsOf(member).includes(permission);
}
