import { filledText } from '@/lib/values/server-row';

/** The data of a push of type "sync": an outlet's data, or somebody's access to it, has changed. */
export interface SyncPushData {
  type: 'sync';
  /** What changed, in the server's words. */
  scope?: string;
  store_id?: string;
  storeId?: string;
  store_name?: string;
  silent?: unknown;
  notificationTitle?: string;
  notificationBody?: string;
  /** "role_changed", "suspended", "unsuspended" or "removed"; absent for a change of data. */
  reason?: string;
  newRole?: string;
  suspensionReason?: string;
}

const TEXTS = [
  'scope',
  'store_id',
  'storeId',
  'store_name',
  'notificationTitle',
  'notificationBody',
  'reason',
  'newRole',
  'suspensionReason',
] as const;

/** Null for a push of any other type. */
export function readSyncPush(data: Readonly<Record<string, unknown>>): SyncPushData | null {
  if (data.type !== 'sync') return null;
  const push: SyncPushData = { type: 'sync', silent: data.silent };
  for (const key of TEXTS) push[key] = filledText(data[key]) ?? undefined;
  return push;
}

export const isForAnotherOutlet = (target: string | undefined, open: string | null): target is string =>
  Boolean(target && open && target !== open);

export const formatRoleName = (role: string): string => role.charAt(0).toUpperCase() + role.slice(1);

function textsOf({ reason, scope = '', newRole, suspensionReason }: SyncPushData): [title: string, body: string] {
  switch (reason) {
    case 'role_changed':
      return [
        'Role Changed',
        newRole ? `Your role has been changed to ${formatRoleName(newRole)}` : 'Your role has been updated',
      ];
    case 'suspended':
      return ['Access Suspended', suspensionReason || 'Your access has been temporarily suspended'];
    case 'unsuspended':
      return ['Access Restored', 'Your access has been restored'];
    case 'removed':
      return ['Removed from Store', 'You have been removed from this store'];
    default:
      return [`Sync: ${scope}`, `Data sync triggered for ${scope}`];
  }
}

export const getNotificationTitle = (data: SyncPushData): string => textsOf(data)[0];
export const getNotificationBody = (data: SyncPushData): string => textsOf(data)[1];
