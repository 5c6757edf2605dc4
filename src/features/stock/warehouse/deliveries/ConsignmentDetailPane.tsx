import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useStoreTimezone } from '@/components/dates';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { deliveryStatusLabel, isDeliveryPosted } from '@/lib/stock/receive';
import type { Consignment } from '@/services/stock/stock-documents';
import { useThemeColor } from '@/theme/theme-store';
import { FactCard } from '../FactCard';

interface ConsignmentDetailPaneProps {
  item: Consignment;
  canPost: boolean;
  posting: boolean;
  onDismiss?(): void;
  onPost?(): void;
}

export function ConsignmentDetailPane({ item, canPost, posting, onDismiss, onPost }: ConsignmentDetailPaneProps) {
  const colors = useThemeColor();
  const { storeId, money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  const timezone = useStoreTimezone(storeId);
  const isPosted = isDeliveryPosted(item.status);
  return (
    <View style={styles.pane}>
      <View style={styles.head}>
        <View style={styles.titles}>
          <RowText role="heading" aria-level={2} variant="lg" weight="bold" numberOfLines={2}>
            {item.reference_number || 'No Ref'}
          </RowText>
          <RowText tone="neutral">Receive Stock</RowText>
        </View>
        {onDismiss ? (
          <Button
            variant="ghost"
            accessibilityLabel="Close"
            icon={<Icon name="close" size={20} color={colors.neutral} />}
            onPress={onDismiss}
          />
        ) : null}
      </View>
      <FactCard
        facts={[
          { label: 'Supplier', value: item.vendor_name || 'Unknown Vendor' },
          {
            label: 'Status',
            value: deliveryStatusLabel(item.status),
            tone: isPosted ? 'success' : 'warningStrong',
          },
          { label: isPosted ? 'Received' : 'Saved', value: formatStoreDate(item.created_at, timezone) },
          ...(canViewCosts ? [{ label: 'Total cost', value: money(item.total_cost ?? 0), isMain: true }] : []),
        ]}
      />
      {isPosted ? null : (
        <Hint>Saved but not posted yet. Post Entry adds these quantities to the destination warehouse.</Hint>
      )}
      {canPost && onPost && !isPosted ? (
        <Button title="Post Entry" size="lg" fullWidth loading={posting} onPress={onPost} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 16 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  titles: { flex: 1, minWidth: 0, gap: 4 },
});
