/** Who may see and change what waits on this device to be uploaded. */
export interface SyncDetailsAccess {
  canView: boolean;
  canManageStorage: boolean;
  /** May give up a change that was refused. */
  canManageQueue: boolean;
}

export function syncDetailsAccess(viewer: {
  hasActiveStore: boolean;
  /** The viewer's role lands on the merchant hub. */
  merchantHome: boolean;
  settingsRead: boolean;
}): SyncDetailsAccess {
  const canManage = viewer.merchantHome || viewer.settingsRead;
  return { canView: viewer.hasActiveStore, canManageStorage: canManage, canManageQueue: canManage };
}

/** Whose word counts against the copy that another device saved online. */
export function canKeepDeviceCopy(role: string | null | undefined): boolean {
  return role === 'owner' || role === 'manager';
}
