/*
 * Pure functions and constants that turn facts about the viewer into what the navigation shows:
 * menu variant, footer name and hint, initials, and the visibility of the team group. They read no
 * store, so callers pass in current facts on each use. The footer works in two steps:
 * sideMenuFooterLabel builds the label, and sideMenuFooterHint makes its second line from it.
 */
import type { AuthUser } from '@/lib/access/auth-user';
import { jobLabel } from '@/lib/access/job-roles';
import { displayNameOf } from '@/lib/text/person-name';

// Small rules that the drawer and its header share.

type Job = string | null | undefined;

/** Their account menu holds only what concerns them. */
export function isSlimNavAccountRole(job: Job): boolean {
  // An exact match: null, other casing or surrounding spaces all give false.
  return job === 'cashier' || job === 'agent';
}

export const FIELD_HOME_PROFILE_HREF = '/(auth)/profile';
export const FIELD_HOME_ACCOUNT_MENU = {
  profile: 'Profile',
  invitations: 'Invitations',
  theme: 'Theme',
  signOut: 'Sign out',
} as const;

export interface SideMenuFooterLabel {
  name: string;
  username: string;
  jobTitle: string | null;
}

/** Staff see their own name at the foot of the drawer; owners, and sessions without a job, the workspace's. */
export function sideMenuFooterLabel(viewer: {
  workspaceName?: string | null;
  sessionUser: AuthUser | null;
  membershipRole?: Job;
}): SideMenuFooterLabel {
  const { workspaceName, sessionUser } = viewer;
  const role = viewer.membershipRole?.trim();
  // A blank role counts as none. If the person has no name to display, the empty result falls
  // through to the workspace's name below, and at last to ''.
  const ownName = role && role !== 'owner' ? displayNameOf(sessionUser) : '';
  return {
    name: ownName || workspaceName?.trim() || '',
    username: sessionUser?.username?.trim() ?? '',
    jobTitle: role ? jobLabel(role) : null,
  };
}

export function sideMenuFooterHint({ jobTitle, username }: SideMenuFooterLabel): string | null {
  // Blank parts are dropped before joining, so no separator is left dangling: "Cashier" and
  // "till1" give "• Cashier · till1", "till1" alone gives "• till1", and neither gives null.
  const facts = [jobTitle?.trim(), username.trim()].filter(Boolean);
  return facts.length > 0 ? `• ${facts.join(' · ')}` : null;
}

export function footerInitials(name: string): string {
  // Takes the first two words, whatever the spacing: " north side shop " gives "NS". A blank name
  // has no words and ends as "WS".
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map(([first = '']) => first.toUpperCase()).join('') || 'WS';
}

export interface TeamOpsVisibility {
  tillStaff: boolean;
  salesReps: boolean;
  showTeamOps: boolean;
}

export function teamOpsGroupVisibility(facts: {
  isOutletOwnerOrManager: boolean;
  canViewStaffReports: boolean;
  outletHasEndShift: boolean;
  canManageAgents: boolean;
  canSettleAgents: boolean;
}): TeamOpsVisibility {
  // The report right counts only in an outlet with an end of shift, while an owner or manager
  // needs neither. Someone who can only settle agents gets salesReps and, through it, the group,
  // with tillStaff false.
  const tillStaff = facts.isOutletOwnerOrManager || (facts.canViewStaffReports && facts.outletHasEndShift);
  const salesReps = facts.canManageAgents || facts.canSettleAgents;
  return { tillStaff, salesReps, showTeamOps: tillStaff || salesReps };
}
