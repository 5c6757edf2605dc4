/*
 * Boils the state of the workspace down to one status with a text and, where there is something to
 * open, a link. Tasks, alerts and sync are each turned into an issue or null, whatever else is
 * going on. Syncing, offline and a needed update then take precedence in that order. Only after
 * them do the issues decide: none is healthy, one speaks for itself, and several are summed up.
 */
import { type QueueCounts, resolveSyncQueueKind, syncQueueHeadline } from '@/lib/sync/outbox/queue-indicator';
import type { SetupTask } from './setup-tasks';

export type WorkspaceStatusKind =
  'syncing' | 'offline' | 'update' | 'multiple' | 'tasks' | 'alerts' | 'sync' | 'healthy';

export interface WorkspaceFacts {
  isOnline: boolean;
  isSyncing: boolean;
  summary: QueueCounts;
  /** The server's changes are still to be fetched; `message` says so to a person. */
  pendingPull: { reason: string | null; needsDeviceUpdate: boolean; message: string | null } | null;
  /** A difference from the server that no banner tells of now. */
  hiddenAnomaly: { hasUploadErrors: boolean } | null;
  stockAlerts: number;
  unreadMessages: number;
  unreadNotifications: number;
  primaryTask: SetupTask | null;
}

interface WorkspaceIssue {
  kind: 'tasks' | 'alerts' | 'sync';
  message: string;
  href: string;
}

export interface WorkspaceStatus {
  kind: WorkspaceStatusKind;
  accessibilityLabel: string;
  detailMessage: string;
  actionHref: string | null;
  /**
   * Filled whatever the kind, so an offline workspace can still list its open tasks.
   */
  issues: WorkspaceIssue[];
}

const ISSUES = {
  tasks: { label: 'Setup tasks remaining', part: 'setup tasks' },
  alerts: { label: 'Attention needed', part: 'alerts' },
  sync: { label: 'Sync needed', part: 'sync' },
};

/** Everything that the frame has to say, as one status. */
export function resolveWorkspaceStatus(facts: WorkspaceFacts): WorkspaceStatus {
  const { isOnline, isSyncing, pendingPull } = facts;
  // The order matters: the first issue lends its link to the "multiple" status, and the parts are
  // named in this order.
  const issues = [taskIssue(facts), alertsIssue(facts), syncIssue(facts)].filter((issue) => issue !== null);
  const [first] = issues;
  const status = (kind: WorkspaceStatusKind, accessibilityLabel: string, detailMessage: string, href?: string) => ({
    kind,
    accessibilityLabel,
    detailMessage,
    actionHref: href ?? null,
    issues,
  });

  // Stands before the offline check, so a sync that is running shows even while `isOnline` is
  // false.
  if (isSyncing) return status('syncing', 'Syncing in progress', 'Syncing store updates…');
  if (!isOnline) {
    const detail = "You're offline. Cash sales still work and will sync when you're back online.";
    return status('offline', "You're offline", detail);
  }
  // `syncTrouble` passes over a pull that needs an update, so without this branch it could end up
  // as "healthy".
  if (pendingPull?.needsDeviceUpdate) {
    const purpose = pendingPull.reason === 'client_upgrade_required' ? 'update the app' : 'keep syncing';
    return status('update', `Reload needed to ${purpose}`, pendingPull.message ?? '');
  }
  if (!first) return status('healthy', 'Connected', 'Connected — store sync is healthy.');
  if (issues.length === 1) return status(first.kind, ISSUES[first.kind].label, first.message, first.href);
  const parts = issues.map(({ kind }) => ISSUES[kind].part).join(', ');
  const detail = `Needs attention: ${parts}. Long-press to review all issues.`;
  // Tasks and sync together read "Needs attention: setup tasks, sync." and open the route of the
  // task.
  return status('multiple', 'Multiple items need attention', detail, first.href);
}

function taskIssue({ primaryTask: task }: WorkspaceFacts): WorkspaceIssue | null {
  return task && { kind: 'tasks', message: `Setup still needed: ${task.label}.`, href: task.route };
}

function alertsIssue({ stockAlerts, unreadMessages, unreadNotifications }: WorkspaceFacts): WorkspaceIssue | null {
  // The keys are the words shown to the person, in this order.
  const counts = { 'stock alerts': stockAlerts, messages: unreadMessages, notifications: unreadNotifications };
  const present = Object.entries(counts).flatMap(([name, count]) => (count > 0 ? name : []));
  if (present.length === 0) return null;
  // Messages and notifications come before stock: 3 stock alerts and 1 message open the
  // notifications, 3 stock alerts alone the inventory.
  const href = unreadMessages + unreadNotifications > 0 ? '/(tabs)/notifications' : '/(tabs)/inventory';
  return { kind: 'alerts', message: `${present.join(' & ')} need attention.`, href };
}

function syncIssue(facts: WorkspaceFacts): WorkspaceIssue | null {
  const message = syncTrouble(facts);
  return message ? { kind: 'sync', message, href: '/sync' } : null;
}

function syncTrouble({ summary, hiddenAnomaly, pendingPull }: WorkspaceFacts): string | null {
  // Fixed values, because being offline, syncing or due for an update has a status of its own;
  // here only the counts of the queue should speak.
  const queue = resolveSyncQueueKind({ isOnline: true, isSyncing: false, deviceUpdate: false, summary });
  if (queue !== 'healthy') return `${syncQueueHeadline(queue, summary)} Open Sync for details.`;
  // From here on the queue has nothing to report. An anomaly hides a pending pull, since only the
  // first trouble found is told.
  if (hiddenAnomaly?.hasUploadErrors) return 'Uploads need attention. Open Sync for details.';
  if (hiddenAnomaly) return 'Location stock is still catching up. Open Sync for details.';
  // A pull that waits only for the connection is no issue; the offline status tells of that.
  if (!pendingPull || pendingPull.needsDeviceUpdate || pendingPull.reason === 'offline') return null;
  return pendingPull.message ?? 'Sync needed. Tap Sync in the workspace menu.';
}
