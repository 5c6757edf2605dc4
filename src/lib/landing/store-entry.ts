import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { resolveOutletWorkspaceMode, type WorkspaceMode } from '@/lib/session/workspace-mode';
import { type OutletLanding, REGISTER_HREF, TILL_HOME_HREF } from './routes';

// The tab on which work starts inside an outlet. `services/session/landing` finds out what these rules are given.

type Role = string | null | undefined;

export type ColdEntryDecision = { state: 'pending' } | { state: 'ready'; href: OutletLanding };

/** What the caller of a landing knows already. */
export interface LandingOptions {
  /** The role and the workspace mode are settled, and the mode is stored. */
  landingPrepared?: boolean;
  workspaceMode?: WorkspaceMode;
  memberRole?: string | null;
  /** The result of an owner setup refresh that ran already. */
  hydration?: OwnerSetupRefresh | null;
  /** Whether to run that refresh when there is no result: by default always. */
  hydrate?: boolean | 'if-incomplete';
  signal?: AbortSignal;
}

export interface OwnerSetupRefresh {
  /** The outlet record came from the server, for the session that is still current. */
  storeFetched: boolean;
}

/** Owners and managers start with how the day goes, everybody else with the next customer. */
export function tillLandingOpensHome(role: Role): boolean {
  const job = role?.trim();
  return isBareTeamMemberRole(role) || job === 'owner' || job === 'manager';
}

export function landingHrefForResolvedMemberRole(entry: {
  memberRole?: Role;
  workspaceMode?: WorkspaceMode;
  workspaceField?: boolean;
  canEnterFieldWorkspace?: boolean | null;
}): OutletLanding {
  const { memberRole, workspaceField } = entry;
  const opensHome = workspaceField || resolveOutletWorkspaceMode(entry) === 'field' || tillLandingOpensHome(memberRole);
  return opensHome ? TILL_HOME_HREF : REGISTER_HREF;
}
