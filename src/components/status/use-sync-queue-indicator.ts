import { useReading } from '@/components/data/use-reading';
import {
  resolveSyncQueueKind,
  type SyncQueueKind,
  syncQueueBadgeCount,
  syncQueueDetail,
  syncQueueHeadline,
  syncQueueShowBadge,
} from '@/lib/sync/queue-indicator';
import { syncService } from '@/services/sync/sync-service';
import { localDataEvents } from '@/stores/local-data-events';
import {
  getPendingPullUserMessage,
  isDeviceUpdateAttention,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import { syncEvents } from '@/stores/sync-events';
import { useNetworkStatus } from './use-network-status';

const LOOK_AGAIN_MS = 15_000;
const NOTHING_QUEUED = { pending: 0, processing: 0, failed: 0, needsReview: 0 };

const SPOKEN: Partial<Record<SyncQueueKind, string>> = {
  healthy: 'Sync is up to date',
  syncing: 'Sync in progress',
  offline: 'Offline',
};

function watchOutbox(readAgain: () => void): () => void {
  const timer = setInterval(readAgain, LOOK_AGAIN_MS);
  const stopSyncs = syncEvents.subscribe((isSyncing) => isSyncing || readAgain());
  const stopWrites = localDataEvents.subscribe(({ source }) => source === 'local-write' && readAgain());
  return () => {
    clearInterval(timer);
    stopSyncs();
    stopWrites();
  };
}

export type SyncQueueIndicator = ReturnType<typeof useSyncQueueIndicator>;

export function useSyncQueueIndicator() {
  const { isOnline } = useNetworkStatus();
  const { isSyncing, hasPendingPull, reason, upgradeMessage } = useSyncAttentionStore();
  const { data: summary = NOTHING_QUEUED } = useReading('outbox-summary', () => syncService.getSummary(), watchOutbox);
  const deviceUpdate = hasPendingPull && isDeviceUpdateAttention(reason);
  const deviceUpdateMessage = deviceUpdate ? getPendingPullUserMessage(reason, upgradeMessage) : null;
  const kind = resolveSyncQueueKind({ isOnline, isSyncing, deviceUpdate, summary });
  const headline = syncQueueHeadline(kind, summary);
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
