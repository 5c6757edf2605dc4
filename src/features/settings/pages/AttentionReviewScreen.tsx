import { AlertsDashboard } from '@/components/alerts/AlertsDashboard';
import { localAlertCards } from '@/components/alerts/alert-cards';
import { useAttentionReviewItems } from '@/components/alerts/use-attention-review-items';
import { useNewOrderCount } from '@/components/badges';
import { EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { useAuthStore } from '@/stores/auth-store';

export function AttentionReviewScreen() {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  return (
    <SettingsPage title="Review" maxWidth={1050}>
      {storeId ? <Alerts key={storeId} storeId={storeId} /> : <Hint>Choose a shop to see what needs you.</Hint>}
    </SettingsPage>
  );
}

function Alerts({ storeId }: { storeId: string }) {
  const { items, loading } = useAttentionReviewItems(storeId, useSyncQueueIndicator(), useNewOrderCount());
  if (items.length > 0 || loading) return <AlertsDashboard cards={localAlertCards(items)} />;
  return <EmptyState icon="checkmark-circle-outline" title="Nothing needs you right now." />;
}
