import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AlertsDashboard } from '@/components/alerts/AlertsDashboard';
import { ReconciliationPanel } from '@/components/alerts/reconciliation/ReconciliationPanel';
import { useAlertsDashboardModel } from '@/components/alerts/use-alerts-dashboard-model';
import { useNewOrderCount } from '@/components/badges';
import { Button, EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { useAuthStore } from '@/stores/auth-store';

export function AttentionReviewScreen() {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  return (
    <SettingsPage title="Review" columnWidth={1050}>
      {storeId ? <Alerts key={storeId} storeId={storeId} /> : <Hint>Choose a shop to see what needs you.</Hint>}
    </SettingsPage>
  );
}

function Alerts({ storeId }: { storeId: string }) {
  const model = useAlertsDashboardModel({ storeId, sync: useSyncQueueIndicator(), newOrders: useNewOrderCount() });
  const [showsAll, setShowsAll] = useState(false);
  return (
    <View style={styles.column}>
      {model.cardCount === 0 ? (
        <EmptyState icon="checkmark-circle-outline" title="Nothing needs you right now." />
      ) : (
        <AlertsDashboard model={model} />
      )}
      {model.review.permitted ? (
        <Button
          variant="outline"
          title={showsAll ? 'Hide the checks' : 'See everything that was checked'}
          onPress={() => setShowsAll(!showsAll)}
          style={styles.start}
        />
      ) : null}
      {showsAll ? <ReconciliationPanel storeId={storeId} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({ column: { gap: 16 }, start: { alignSelf: 'flex-start' } });
