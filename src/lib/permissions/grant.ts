import { permissionKey } from '@/lib/access/field-ops-grants';
import { orgAdminCan, roleCan } from './catalogue';

/** What the server says a user may do at an outlet. */
export interface PermissionGrant {
  /** The user's job there. */
  role: string | null;
  fullAccess: boolean;
  /** Permissions such as "sales:void"; "*" stands for all of them. */
  permissions: string[];
  /** When the answer came, by this device's clock. */
  fetchedAt: string;
  orgRole: 'admin' | null;
}

/** A list from the server decides alone, also where it refuses what the job would allow by itself. */
export function effectiveCan(
  grant: PermissionGrant | null,
  role: string | null,
  resource: string,
  action: string,
): boolean {
  if (grant?.fullAccess || grant?.permissions.includes('*')) return true;
  if (grant?.role === 'owner' || role === 'owner') return true;
  if (grant?.orgRole === 'admin') return orgAdminCan(resource, action);
  if (grant && grant.permissions.length > 0) return grant.permissions.includes(permissionKey(resource, action));
  return roleCan(role, resource, action);
}

/** An answer that grants nothing is no reason to let a screen show before more is known. */
export function cacheGrantsSomething(grant: PermissionGrant | null): grant is PermissionGrant {
  if (!grant) return false;
  return grant.fullAccess || grant.role === 'owner' || grant.orgRole === 'admin' || grant.permissions.length > 0;
}

/** Whether an arriving answer may take the place of the one held. */
export function isNewerCache(arriving: PermissionGrant, held: PermissionGrant | null): boolean {
  // A time that can't be read compares as false, and the answer is taken.
  return !held || !(Date.parse(arriving.fetchedAt) < Date.parse(held.fetchedAt));
}
