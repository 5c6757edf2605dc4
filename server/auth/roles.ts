import { maySell, SELLING_RIGHT } from '../../src/lib/access/may-sell';
import { jobForOwnerManagerGates } from '../../src/lib/permissions/roles';
import type { MemberRow, Row } from '../data/rows';

/** What each job may do, as `resource:action`. Owners and organisation administrators may do everything. */
const JOBS: Record<string, Record<string, string>> = {
  manager: {
    products: 'create read update delete import export',
    product_media: 'create read update delete',
    inventory: 'read update adjust transfer count',
    orders: 'create read read_all update cancel refund fulfill',
    customers: 'create read update delete import',
    sales: 'create read read_all void discount open_drawer',
    agents: 'read manage loadout settle',
    visits: 'create read read_all',
    reports: 'view_sales view_inventory view_financial view_staff export',
    staff: 'create read update',
    roles: 'manage',
    settings: 'read update',
    promotions: 'create read update delete activate',
    warehouse: 'read update transfer_in transfer_out',
    store_profile: 'read',
    payments: 'process refund view_history',
    agreed_prices: 'read approve',
    devices: 'register manage',
    partners: 'create read update delete',
    price_books: 'read update',
    cash_up: 'confirm',
    reconciliation: 'review',
  },
  supervisor: {
    products: 'read',
    inventory: 'read adjust',
    orders: 'read read_all refund',
    customers: 'create read update',
    sales: 'create read read_all void discount open_drawer',
    reports: 'view_sales view_inventory view_staff',
    staff: 'read',
    payments: 'process refund view_history',
    cash_up: 'confirm',
  },
  cashier: {
    products: 'read',
    inventory: 'read',
    orders: 'read',
    customers: 'read',
    sales: 'create read open_drawer',
    payments: 'process',
  },
  agent: {
    products: 'read',
    inventory: 'read',
    orders: 'create read update cancel fulfill',
    customers: 'create read update',
    sales: 'create read open_drawer',
    payments: 'process',
    agents: 'read',
    visits: 'create read',
  },
  storekeeper: {
    products: 'read',
    inventory: 'read update adjust count',
    warehouse: 'read update transfer_in transfer_out',
  },
  team_member: {},
};

export const JOB_KEYS = ['team_member', 'manager', 'supervisor', 'cashier', 'storekeeper', 'agent'];

const hasFullAccess = (member: MemberRow) => member.role === 'owner';

export const isOrgAdmin = (member: Row) => member.org_role === 'admin';

/** By the till's own rule. */
export const gateRoleOf = (member: MemberRow) =>
  jobForOwnerManagerGates(member.role, isOrgAdmin(member) ? 'admin' : null);

/** Has no job at the outlet but to administer it with the rest of the organisation. */
export const onlyAdministers = (member: Row) => member.role === 'team_member' && isOrgAdmin(member);

/** Came in by the outlet's code, which any customer may have overheard, and nobody has given them a job since. */
export const awaitsJob = (member: Row) => member.role === 'team_member' && !member.invited_by && !isOrgAdmin(member);

function permissionsOf(member: MemberRow): string[] {
  if (hasFullAccess(member)) return ['*'];
  const packRights = Array.isArray(member.pack_rights) ? member.pack_rights.map(String) : [];
  const rights = new Set([...rightsOfJob(member.role), ...packRights]);
  // Whoever may sell can do all that a sale takes, and nobody else can record one.
  if (!maySell(member, rights.has(SELLING_RIGHT))) rights.delete(SELLING_RIGHT);
  else if (!rights.has(SELLING_RIGHT)) for (const right of rightsOfJob('cashier')) rights.add(right);
  return [...rights];
}

const rightsOfJob = (role: string): string[] =>
  Object.entries(JOBS[role] ?? {}).flatMap(([resource, actions]) =>
    actions.split(' ').map((action) => `${resource}:${action}`),
  );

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
