/** "till" is the counter, "field" a sales rep's day on the road. */
export type WorkspaceMode = 'till' | 'field';

type Role = string | null | undefined;

export function isFieldWorkspaceMode(mode: WorkspaceMode | null | undefined): boolean {
  return mode === 'field';
}

export function workspaceModeForMemberRole(role: Role): WorkspaceMode {
  return role === 'agent' ? 'field' : 'till';
}

export function resolveWorkspaceJobRole({ memberRole }: { memberRole?: Role }): string | null {
  return memberRole?.trim() || null;
}

/** A refusal wins over everything, then the job decides. Only somebody whose job isn't known keeps the mode they had. */
export function resolveOutletWorkspaceMode(entry: {
  memberRole?: Role;
  workspaceMode?: WorkspaceMode | null;
  /** Undefined or null while the person's permissions aren't known. */
  canEnterFieldWorkspace?: boolean | null;
}): WorkspaceMode {
  const { memberRole, workspaceMode, canEnterFieldWorkspace } = entry;
  if (canEnterFieldWorkspace === false) return 'till';
  if (memberRole) return workspaceModeForMemberRole(memberRole);
  return workspaceMode === 'field' ? 'field' : 'till';
}

export function tabsWorkspaceRestoreAction(entry: {
  memberRole?: Role;
  canEnterFieldWorkspace?: boolean | null;
}): 'enter-field' | 'leave-field' {
  return resolveOutletWorkspaceMode({ ...entry, workspaceMode: 'till' }) === 'field' ? 'enter-field' : 'leave-field';
}
