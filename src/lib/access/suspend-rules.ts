import type { GateRole } from '@/lib/permissions/roles';

/** Somebody on an outlet's team, as far as it matters who may suspend them. */
export interface SuspendableMember {
  userId: string;
  role: string;
  orgRole?: string | null;
  status: string;
}

export interface SuspendActor {
  /** Owners and the organisation's administrators have it; managers don't. */
  canRemoveStaff: boolean;
  /** The actor's job at the outlet. */
  gateRole: GateRole;
  actorUserId: string | null;
}

type Target = Omit<SuspendableMember, 'status'>;

export function isSuspendEligibleTargetForManager({ userId, role, orgRole }: Target, actorId: string | null): boolean {
  return Boolean(actorId) && userId !== actorId && orgRole !== 'admin' && role !== 'owner' && role !== 'manager';
}

export function isSuspendEligibleTargetForSupervisor(member: Target, actorId: string | null): boolean {
  return isSuspendEligibleTargetForManager(member, actorId) && ['cashier', 'agent'].includes(member.role);
}

function mayAct({ canRemoveStaff, gateRole, actorUserId }: SuspendActor, member: Target, isBlocked: boolean): boolean {
  if (canRemoveStaff) return !isBlocked && member.role !== 'owner';
  if (gateRole === 'manager') return isSuspendEligibleTargetForManager(member, actorUserId);
  return gateRole === 'supervisor' && isSuspendEligibleTargetForSupervisor(member, actorUserId);
}

/** `isBlocked` holds back even those who may remove staff: nobody suspends themselves. */
export const staffMemberCanSuspendAccess = (actor: SuspendActor, member: SuspendableMember, isBlocked: boolean) =>
  member.status === 'active' && mayAct(actor, member, isBlocked);

export const staffMemberCanUnsuspendAccess = (actor: SuspendActor, member: SuspendableMember) =>
  member.status === 'suspended' && mayAct(actor, member, false);

/** Whether somebody may change a member's job at all: managers and administrators are for those above them. */
export function mayManageMember(actor: Pick<SuspendActor, 'canRemoveStaff' | 'actorUserId'>, member: Target): boolean {
  if (member.userId === actor.actorUserId || member.role === 'owner') return false;
  return actor.canRemoveStaff || (member.role !== 'manager' && member.orgRole !== 'admin');
}
