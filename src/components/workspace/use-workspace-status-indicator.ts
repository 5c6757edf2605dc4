/*
 * Collects what the stores and hooks know about connection, syncing, stock, messages and setup,
 * and passes it to resolveWorkspaceStatus, which does the ranking. Nothing is cached here: a
 * change in any source renders the caller again with a fresh status.
 */
import { useInventoryAlerts } from '@/components/badges';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { useOutboxSummary } from '@/components/status/use-sync-queue-indicator';
import { resolveWorkspaceStatus, type WorkspaceStatus } from '@/lib/workspace/status';
import { useMessageStore } from '@/stores/message-store';
import { useNotificationStore } from '@/stores/notification-store';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import {
  getPendingPullUserMessage,
  isDeviceUpdateAttention,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import { useSetupTasks } from './use-setup-tasks';

export function useWorkspaceStatusIndicator({ extraSyncing = false } = {}): WorkspaceStatus {
  const { isSyncing, hasPendingPull, reason, upgradeMessage } = useSyncAttentionStore();
  const anomaly = useSyncAnomalyStore();
  // An anomaly counts only if it is active, severe enough for a banner, and its resolution sheet
  // isn't open; with the sheet in view the indicator needn't point to it.
  const hasHiddenAnomaly =
    anomaly.isAnomalyActive && anomaly.isBannerSeverity(anomaly.anomalySeverity) && !anomaly.isResolutionSheetVisible;
  const message = getPendingPullUserMessage(reason, upgradeMessage);
  // Several hooks are called inside this object, so it must be built on every render, with no
  // early return or condition before it.
  return resolveWorkspaceStatus({
    isOnline: useNetworkStatus().isOnline,
    isSyncing: isSyncing || extraSyncing,
    summary: useOutboxSummary(),
    pendingPull: hasPendingPull ? { reason, message, needsDeviceUpdate: isDeviceUpdateAttention(reason) } : null,
    hiddenAnomaly: hasHiddenAnomaly ? { hasUploadErrors: Boolean(anomaly.anomalyDetails?.pendingErrorsCount) } : null,
    stockAlerts: useInventoryAlerts().totalAlerts,
    unreadMessages: useMessageStore((state) => state.unreadCount),
    unreadNotifications: useNotificationStore((state) => state.unreadCount),
    primaryTask: useSetupTasks()[0] ?? null,
  });
}
