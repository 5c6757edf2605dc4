import { permissionKey } from '@/lib/access/field-ops-grants';
import { describePermission, shouldFirePermissionGuard } from '@/lib/permissions/describe';
import { effectiveCan, type PermissionGrant } from '@/lib/permissions/grant';
import { type GateRole, jobForOwnerManagerGates } from '@/lib/permissions/roles';
import { isQvStaffSessionActive, qvStaffAllowsAction, qvStaffCanWrite } from '@/lib/session/staff-embed';
import { showPermissionDenied } from '@/stores/permission-denied-store';

/** Whose permissions a screen asks for, and where. */
export interface PermissionSubject {
  userId: string | null;
  /** The role of the account itself. */
  accountRole: string | null;
  storeId: string | null;
  /** Who owns the outlet, when that is known. */
  storeOwnerUserId: string | null;
}

/** What a screen knows of the user's permissions so far. */
export interface HeldAccess {
  /** The user and outlet that the rest was found for. */
  key: string | null;
  role: string | null;
  grant: PermissionGrant | null;
  loading: boolean;
  /** Nobody could tell the role: not known yet, and no refusal. */
  unresolved: boolean;
}

/** Null while nobody is signed in. */
export const subjectKey = ({ userId, storeId }: PermissionSubject) => (userId ? `${userId}:${storeId ?? ''}` : null);

type Pair = readonly [resource: string, action: string];

export interface PermissionAccess {
  can(resource: string, action: string): boolean;
  canAny(pairs: readonly Pair[]): boolean;
  canAll(pairs: readonly Pair[]): boolean;
  /** Runs the callback when the user may do this; otherwise tells them why not, unless that isn't certain yet. */
  guard(resource: string, action: string, callback?: () => void): boolean;
  /** The user's job at the outlet. */
  role: string | null;
  orgRole: 'admin' | null;
  /** The role for gates that open to owners and managers. */
  gateRole: GateRole;
  loading: boolean;
  unresolved: boolean;
  grantCache: PermissionGrant | null;
}

export function permissionAccess(held: HeldAccess, subject: PermissionSubject): PermissionAccess {
  const isOwn = held.key === subjectKey(subject);
  const role = isOwn ? held.role : null;
  const grant = isOwn ? held.grant : null;
  const loading = held.loading || !isOwn;
  const { unresolved } = held;
  const orgRole = grant?.orgRole ?? null;

  const can = (resource: string, action: string) =>
    isQvStaffSessionActive()
      ? qvStaffAllowsAction(qvStaffCanWrite(), action)
      : effectiveCan(grant, role, resource, action);

  const guard = (resource: string, action: string, callback?: () => void) => {
    const allowed = can(resource, action);
    if (allowed) callback?.();
    else if (shouldFirePermissionGuard({ userId: subject.userId, loading, unresolved, allowed })) {
      showPermissionDenied({
        message: describePermission(resource, action),
        permission: permissionKey(resource, action),
      });
    }
    return allowed;
  };

  return {
    can,
    canAny: (pairs) => pairs.some(([resource, action]) => can(resource, action)),
    canAll: (pairs) => pairs.every(([resource, action]) => can(resource, action)),
    guard,
    role,
    orgRole,
    gateRole: jobForOwnerManagerGates(role, orgRole),
    loading,
    unresolved,
    grantCache: grant,
  };
}
