/*
 * Joins the connection state, the sync store and the selected store's outbox counts into one
 * description of the sync queue, ready to be drawn. The kind is settled first; the headline,
 * detail, badge visibility, spinner and spoken label then follow from it, so they can't contradict
 * each other.
 */
import { useBadge } from '@/components/badges/use-badge';
import {
  resolveSyncQueueKind,
  type SyncQueueKind,
  syncQueueBadgeCount,
  syncQueueDetail,
  syncQueueHeadline,
  syncQueueShowBadge,
} from '@/lib/sync/outbox/queue-indicator';
import { outboxBadge, reviewBadge } from '@/services/device/badges';
import { useAuthStore } from '@/stores/auth-store';
import {
  getPendingPullUserMessage,
  isDeviceUpdateAttention,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import { useNetworkStatus } from './use-network-status';

/**
 * One shared object, so that a badge without a value gives the same reference on each render.
 */
const NOTHING_QUEUED = { pending: 0, processing: 0, failed: 0, needsReview: 0 };

/**
 * A kind that is missing here is spoken as “Sync: ” followed by its headline.
 */
const SPOKEN: Partial<Record<SyncQueueKind, string>> = {
  healthy: 'Sync is up to date',
  syncing: 'Sync in progress',
  offline: 'Offline',
};

export function useOutboxSummary() {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  return useBadge(outboxBadge, storeId) ?? NOTHING_QUEUED;
}

export function useReviewCount(): number {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  return useBadge(reviewBadge, storeId) ?? 0;
}

export type SyncQueueIndicator = ReturnType<typeof useSyncQueueIndicator>;

export function useSyncQueueIndicator() {
  const { isOnline } = useNetworkStatus();
  const { isSyncing, hasPendingPull, reason, upgradeMessage } = useSyncAttentionStore();
  const summary = useOutboxSummary();
  // A reason may still stand in the store; it counts only while a pull is pending.
  const deviceUpdate = hasPendingPull && isDeviceUpdateAttention(reason);
  const deviceUpdateMessage = deviceUpdate ? getPendingPullUserMessage(reason, upgradeMessage) : null;
  const kind = resolveSyncQueueKind({ isOnline, isSyncing, deviceUpdate, summary });
  const headline = syncQueueHeadline(kind, summary);
  // A message about a device update takes the place of the detail that goes with the kind.
  return {
    kind,
    summary,
    headline,
    detail: deviceUpdateMessage ?? syncQueueDetail(kind),
    badgeCount: syncQueueBadgeCount(summary),
    showBadge: syncQueueShowBadge(kind),
    isSpinning: kind === 'syncing',
    accessibilityLabel: SPOKEN[kind] ?? `Sync: ${headline}`,
    deviceUpdateMessage,
  };
}
