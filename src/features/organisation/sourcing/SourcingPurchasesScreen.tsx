/*
 * Lists the orders placed in this session, followed by the sample ones, as cards behind the online
 * gate. The placed orders come from the provider's state and the samples from a constant, and both
 * have the same shape, so one card draws either. The status of an order decides its badge colour
 * and whether the receive button shows; that button raises a toast and changes no data.
 */
import { useRouter } from 'expo-router';
import { FlatList, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Banner, Button, Card, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useMerchantPageHeader } from '@/components/organisation/shell/context';
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { useThemeColor } from '@/theme/theme-store';
import { WhenOnline } from './online';
import { useSourcingMock } from './SourcingMockProvider';
import {
  formatGhs,
  MOCK_PURCHASES,
  MOCK_WAREHOUSES,
  type SourcingPurchaseOrder,
  sellerById,
  statusLabel,
} from './sample';
import { showDeskToast } from './toast';

/**
 * Built once outside the component, so the header hook gets the same object at each render.
 */
const HEADER = {
  eyebrow: 'Sourcing · Online · Mockup',
  title: 'Purchases',
  subtitle: 'Prototype purchase history only. It does not create stock or a warehouse receive document.',
  // The page has a way back of its own.
  onBack: null,
};
/**
 * Statuses that turn the badge green and bring the receive button. The other two known ones,
 * placed and in_transit, get a neutral badge and no button.
 */
const RECEIVABLE = ['receive_pending', 'delivered'];

/**
 * The header is set outside the gate, so the title stands while the connection is checked or
 * missing.
 */
export function SourcingPurchasesScreen() {
  useMerchantPageHeader(HEADER);
  return (
    <WhenOnline>
      <Purchases />
    </WhenOnline>
  );
}

/**
 * A component of its own, so that its hooks run only once the gate lets it through.
 */
function Purchases() {
  const router = useRouter();
  const colors = useThemeColor();
  const { purchases } = useSourcingMock();
  // The ids serve as list keys and must differ across both sources: placed orders begin with
  // po-mock-, the samples with po- and a number.
  return (
    <FlatList
      data={[...purchases, ...MOCK_PURCHASES]}
      keyboardShouldPersistTaps="handled"
      keyExtractor={({ id }) => id}
      contentContainerStyle={styles.page}
      ListHeaderComponent={
        <View style={styles.head}>
          <Button
            variant="ghost"
            size="sm"
            title="Browse sourcing"
            icon={<Icon name="arrow-back" size={16} color={colors.neutral} />}
            onPress={() => router.navigate('/merchant/sourcing')}
            style={styles.back}
          />
          <Banner tone="warning">
            Prototype data only. Use Receive Stock for real warehouse receipts; this screen does not change warehouse
            balances.
          </Banner>
        </View>
      }
      renderItem={({ item }) => <PurchaseCard order={item} />}
    />
  );
}

function PurchaseCard({ order }: { order: SourcingPurchaseOrder }) {
  const { id, sellerId, status, placedAt, totalGhs, warehouseId, lineSummary, deliveryCode } = order;
  // Undefined for an unknown id; the card then falls back to a general word in both the facts line
  // and the toast.
  const warehouse = MOCK_WAREHOUSES.find((one) => one.id === warehouseId)?.name;
  const isReceivable = RECEIVABLE.includes(status);
  // For po-1042 this gives a green "Ready to receive", the Tema Warehouse, a total of 1380 and a
  // delivery code. po-1021 has no code, so that row is left out.
  return (
    <Card style={styles.card}>
      <View style={styles.line}>
        <Label style={styles.grows}>{id}</Label>
        <StatusBadge tone={isReceivable ? 'success' : 'neutral'} label={statusLabel(status)} />
      </View>
      <Label weight="medium">{sellerById(sellerId)?.name ?? sellerId}</Label>
      <Hint>{lineSummary}</Hint>
      <Hint>{[formatCalendarYmd(placedAt), warehouse ?? 'Warehouse', formatGhs(totalGhs)].join(' · ')}</Hint>
      {deliveryCode ? <Hint>{`Delivery code ${deliveryCode}`}</Hint> : null}
      {isReceivable ? (
        <Button
          variant="outline"
          size="sm"
          title="Open draft receive"
          onPress={() => showDeskToast(`Draft consignment opened for ${warehouse ?? 'warehouse'} (mock)`)}
          style={styles.back}
        />
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 760, alignSelf: 'center', gap: 12, padding: 16, paddingBottom: 32 },
  head: { gap: 8 },
  back: { alignSelf: 'flex-start' },
  card: { gap: 6 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  grows: { flex: 1, minWidth: 0 },
});
