// How this device's outbox stands, in one word and one line.

export type SyncQueueKind = 'offline' | 'device_update' | 'syncing' | 'review' | 'retry' | 'pending' | 'healthy';

export interface QueueCounts {
  pending: number;
  processing: number;
  failed: number;
  needsReview: number;
}

interface QueueFacts {
  isOnline: boolean;
  isSyncing: boolean;
  deviceUpdate: boolean;
  summary: QueueCounts;
}

/**
 * The order of the checks is the rule, as several facts can hold at once: offline with 2 rows to
 * review gives 'offline', and the review shows only once the device is online, needs no update and
 * isn't syncing. Rows in processing count as 'pending' when no sync is running.
 */
export function resolveSyncQueueKind({ isOnline, isSyncing, deviceUpdate, summary }: QueueFacts): SyncQueueKind {
  if (!isOnline) return 'offline';
  if (deviceUpdate) return 'device_update';
  if (isSyncing) return 'syncing';
  if (summary.needsReview > 0) return 'review';
  if (summary.failed > 0) return 'retry';
  return summary.pending + summary.processing > 0 ? 'pending' : 'healthy';
}

/**
 * The first count that isn't zero wins and the counts are never added across groups: 2 to review
 * and 5 failed show 2. It doesn't look at the kind, so an offline badge follows the same order.
 */
export const syncQueueBadgeCount = ({ needsReview, failed, pending, processing }: QueueCounts): number =>
  needsReview || failed || pending + processing;

/**
 * Offline and device_update pass even when nothing is queued, so a shown badge can go with a count
 * of 0.
 */
export const syncQueueShowBadge = (kind: SyncQueueKind): boolean => kind !== 'healthy' && kind !== 'syncing';

export function syncQueueHeadline(kind: SyncQueueKind, summary: QueueCounts): string {
  // Where one wording fits both numbers, `many` is left out and falls back to `one`.
  const changes = (count: number, one: string, many = one) =>
    count === 1 ? `1 change ${one}` : `${count} changes ${many}`;
  return {
    offline: "You're offline — sales still save on this device.",
    device_update: 'This device needs a refresh to keep syncing.',
    syncing: 'Syncing now…',
    review: changes(summary.needsReview, 'needs your choice', 'need your choice'),
    retry: changes(summary.failed, 'is still uploading', 'are still uploading'),
    pending: changes(summary.pending + summary.processing, 'waiting to upload'),
    healthy: 'All caught up',
  }[kind];
}

const DETAILS: Record<SyncQueueKind, string> = {
  offline: 'Changes will upload when you reconnect.',
  device_update: 'Tap Fix device in advanced settings if this persists.',
  syncing: 'You can keep selling while this runs.',
  review: 'Open review to pick which version to keep.',
  retry: 'We will keep retrying. Tap Sync now to try immediately.',
  pending: 'Uploads usually finish in the background.',
  healthy: 'Your sales and stock are up to date on this device.',
};

export const syncQueueDetail = (kind: SyncQueueKind): string => DETAILS[kind];
