/** Which of a member's permission strings open the field-sales features. */
type Grant = readonly [resource: string, action: string];
/**
 * Answers for one resource and action, so callers can decide from any source of rights and not
 * only from a raw grant list.
 */
export type PermissionPredicate = (resource: string, action: string) => boolean;

/**
 * Holding one of these pairs is enough to open the field features.
 */
export const FIELD_OPS_PERMISSION_GRANTS: readonly Grant[] = [
  ['agents', 'read'],
  ['agents', 'manage'],
  ['agents', 'loadout'],
  ['visits', 'create'],
  ['visits', 'read'],
  ['visits', 'read_all'],
];

/**
 * A narrower list than the one above: "agents:loadout" alone opens field features but not the
 * workspace.
 */
export const FIELD_WORKSPACE_ENTRY_GRANTS: readonly Grant[] = [
  ['agents', 'read'],
  ['visits', 'read'],
  ['visits', 'read_all'],
];

/**
 * Grants are compared as exact strings of this form, such as "visits:read_all".
 */
export function permissionKey(resource: string, action: string): string {
  return `${resource}:${action}`;
}

/**
 * Accepts unchecked input. A Set is returned as it is, an array becomes a Set, and anything else,
 * even the string "agents:read", holds no grants.
 */
function grantSet(grants: unknown): ReadonlySet<unknown> {
  if (grants instanceof Set) return grants;
  return new Set(Array.isArray(grants) ? grants : []);
}

/**
 * "*" grants every pair.
 */
export function hasFieldOpsGrant(grants: unknown, resource: string, action: string): boolean {
  const set = grantSet(grants);
  return set.has('*') || set.has(permissionKey(resource, action));
}

/**
 * Converts the grants once; the Set then passes through the inner check without being copied for
 * each pair.
 */
export function hasAnyFieldOpsGrant(grants: unknown, pairs: readonly Grant[]): boolean {
  const set = grantSet(grants);
  return pairs.some(([resource, action]) => hasFieldOpsGrant(set, resource, action));
}

export function hasAnyFieldOpsPermission(grants: unknown): boolean {
  return hasAnyFieldOpsGrant(grants, FIELD_OPS_PERMISSION_GRANTS);
}

export function canEnterFieldWorkspaceFromPermissions(grants: unknown): boolean {
  return hasAnyFieldOpsGrant(grants, FIELD_WORKSPACE_ENTRY_GRANTS);
}

/**
 * Uses the same pairs as the check on raw grants, but a "*" counts only if the predicate honours
 * it.
 */
export function canEnterFieldWorkspace(can: PermissionPredicate): boolean {
  return FIELD_WORKSPACE_ENTRY_GRANTS.some(([resource, action]) => can(resource, action));
}

export function canOpenFieldHome(can: PermissionPredicate): boolean {
  return can('agents', 'read');
}

export function canManageFieldActivities(can: PermissionPredicate): boolean {
  return can('agents', 'manage');
}

export function canRunOwnVisits(can: PermissionPredicate): boolean {
  return can('visits', 'create');
}

export function canReadAllVisits(can: PermissionPredicate): boolean {
  return can('visits', 'read_all');
}
