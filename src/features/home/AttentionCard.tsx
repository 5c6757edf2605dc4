import { StyleSheet, View } from 'react-native';
import { AlertsDashboard } from '@/components/alerts/AlertsDashboard';
import { type AlertsDashboardModel, useAlertsDashboardModel } from '@/components/alerts/use-alerts-dashboard-model';
import { Icon } from '@/components/base/Icon';
import type { SyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard, Note } from './HomeCard';

interface AttentionCardProps {
  storeId: string;
  sync: SyncQueueIndicator;
  newOrders: number;
}

export function AttentionCard(scope: AttentionCardProps) {
  return <AlertsCard model={useAlertsDashboardModel(scope)} />;
}

export function AlertsCard({ model }: { model: AlertsDashboardModel }) {
  const colors = useThemeColor();
  return (
    <HomeCard title="Needs attention">
      {model.cardCount !== 0 ? (
        <AlertsDashboard model={model} />
      ) : (
        <View style={styles.calm}>
          <Icon name="checkmark-circle" size={20} color={colors.success} />
          <Note>Nothing needs you right now.</Note>
        </View>
      )}
    </HomeCard>
  );
}

const styles = StyleSheet.create({ calm: { flexDirection: 'row', alignItems: 'center', gap: 8 } });
