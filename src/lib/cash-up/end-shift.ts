export interface ShiftMember {
  role?: string | null;
  /** The kind of place that the member sells from. */
  sellsFromLocationType?: string | null;
  status?: string | null;
  isActive?: number | boolean | null;
  /** Left out where only the server knows it, which then counts as yes. */
  maySell?: boolean;
}

interface OutletSetting {
  cashUpEnabledForCashiers: unknown;
}

/** On, unless the outlet has switched it off. */
export const cashierCashUpEnabled = (flag: unknown): boolean => flag !== 0 && flag !== '0' && flag !== false;

/** Whether this member ends their shift with a count of the cash. */
export function showEndShiftHomeCard(member: ShiftMember & OutletSetting): boolean {
  const role = member.role?.toLowerCase();
  if (role === 'team_member' || role === 'agent' || member.maySell === false) return false;
  if (member.sellsFromLocationType === 'warehouse') return true;
  return role === 'cashier' && cashierCashUpEnabled(member.cashUpEnabledForCashiers);
}

export const isAtWork = ({ isActive, status }: ShiftMember) =>
  isActive !== 0 && isActive !== false && (!status || status === 'active');

/** Whose cash is asked for, also when they have left: a rep's is counted with the van. */
export const jobEndsWithCount = (member: ShiftMember & OutletSetting): boolean =>
  member.role?.toLowerCase() === 'agent' || showEndShiftHomeCard(member);

export const countsCash = (member: ShiftMember & OutletSetting): boolean =>
  isAtWork(member) && jobEndsWithCount(member);

export const outletSomeoneEndsShift = ({
  cashUpEnabledForCashiers,
  members,
}: OutletSetting & { members: readonly ShiftMember[] }): boolean =>
  members.some((member) => isAtWork(member) && showEndShiftHomeCard({ ...member, cashUpEnabledForCashiers }));
