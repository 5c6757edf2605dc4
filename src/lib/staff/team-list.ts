// How an outlet's team is listed.

export const TEAM_ROUTE = '/(tabs)/users';
export const TEAM_TITLE = 'Team';
export const TEAM_SUBTITLE = 'Team access, roles, and invitations';
export const TEAM_EMPTY_DETAIL_TITLE = 'Select a team member';
export const TEAM_EMPTY_DETAIL_COPY = 'Choose a row to view profile details, role, status, and management actions.';

/**
 * A filter can't be 'pending': that figure is handed to countTeam from outside and isn't read from
 * any member's status.
 */
export type TeamFilter = 'all' | 'active' | 'suspended' | 'revoked';

export const TEAM_STATUS_CHIPS: readonly { key: TeamFilter; label: string }[] = [
  { key: 'all', label: 'All' },
  { key: 'active', label: 'Active' },
  { key: 'suspended', label: 'Suspended' },
  { key: 'revoked', label: 'Revoked' },
];

export const TEAM_KPI_CHIPS = [
  { key: 'total', label: 'Team' },
  { key: 'active', label: 'Active' },
  { key: 'suspended', label: 'Suspended' },
  { key: 'pending', label: 'Pending' },
] as const;

/**
 * Keyed by status, with 'Active' for one that has no entry here. staffStatusBadgeTone falls back
 * to 'success' in the same way, so a new status needs a case in both.
 */
export const staffStatusBadgeLabel = (status: string): string =>
  ({ suspended: 'Suspended', revoked: 'Revoked' })[status] ?? 'Active';

export function staffStatusBadgeTone(status: string): 'success' | 'warning' | 'danger' {
  if (status === 'suspended') return 'warning';
  return status === 'revoked' ? 'danger' : 'success';
}

/** A press on the selected row clears the selection. */
export const nextStaffMemberSelection = (selectedId: string | null, pressedId: string): string | null =>
  pressedId === selectedId ? null : pressedId;

interface Listed {
  status: string;
}

/** "All" is the team as it stands: who was removed has a filter of their own. */
export const filterTeam = <Member extends Listed>(members: readonly Member[], filter: TeamFilter): Member[] =>
  members.filter(({ status }) => (filter === 'all' ? status !== 'revoked' : status === filter));

/**
 * The total leaves out revoked members, as the "All" list does: two active, one suspended and one
 * revoked make a total of 3. The pending figure is passed through and isn't part of that total.
 */
export function countTeam(
  members: readonly Listed[],
  pending: number,
): Record<'total' | 'active' | 'suspended' | 'pending', number> {
  // Counted through filterTeam, so a figure can't differ from the length of the list that the same
  // filter shows.
  const count = (filter: TeamFilter) => filterTeam(members, filter).length;
  return { total: count('all'), active: count('active'), suspended: count('suspended'), pending };
}
