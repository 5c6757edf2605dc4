import { StyleSheet, View } from 'react-native';
import { AlertsDashboard } from '@/components/alerts/AlertsDashboard';
import { localAlertCards } from '@/components/alerts/alert-cards';
import { useAttentionReviewItems } from '@/components/alerts/use-attention-review-items';
import { Icon } from '@/components/base/Icon';
import type { SyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard, Note } from './HomeCard';

interface AttentionCardProps {
  storeId: string;
  sync: SyncQueueIndicator;
  newOrders: number;
}

export function AttentionCard({ storeId, sync, newOrders }: AttentionCardProps) {
  const colors = useThemeColor();
  const { items, loading } = useAttentionReviewItems(storeId, sync, newOrders);
  return (
    <HomeCard title="Needs attention">
      {items.length > 0 || loading ? (
        <AlertsDashboard cards={localAlertCards(items)} />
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
