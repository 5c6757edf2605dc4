import type { SyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { type DashboardCard, dashboardAlertCards } from './alert-cards';
import {
  type ReconciliationHolder,
  type ReconciliationScope,
  useReconciliationReport,
} from './reconciliation/use-reconciliation-report';
import { useAttentionReviewItems } from './use-attention-review-items';

export interface AlertsScope extends ReconciliationScope {
  sync: SyncQueueIndicator;
  newOrders: number;
  /** False where only the server's checks matter. */
  showLocalAlerts?: boolean;
}

export interface AlertsDashboardModel {
  review: ReconciliationHolder;
  cards: DashboardCard[];
  /** Null until both sources have answered. */
  cardCount: number | null;
}

/** What needs somebody: what this device knows, and what the server found in the outlet's records. */
export function useAlertsDashboardModel({
  sync,
  newOrders,
  showLocalAlerts = true,
  ...scope
}: AlertsScope): AlertsDashboardModel {
  const local = useAttentionReviewItems(scope.storeId ?? '', sync, newOrders);
  const review = useReconciliationReport(scope);
  const cards = dashboardAlertCards(showLocalAlerts ? local.items : [], review.data?.issues ?? null);
  // A check that failed says nothing: not that all is well, and nothing against what this device knows.
  const isSettled = !review.permitted || review.data !== null || (review.error !== null && cards.length > 0);
  const isKnown = Boolean(scope.storeId) && isSettled && !(showLocalAlerts && local.loading);
  return { review, cards, cardCount: isKnown ? cards.length : null };
}
