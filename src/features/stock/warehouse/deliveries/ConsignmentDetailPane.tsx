/*
 * Shows one delivery in full: its facts, its goods and, where allowed, the button that posts it.
 * It works from the record and flags handed to it and leaves the posting itself to onPost. Whether
 * the delivery is posted governs the wording, the tone, the hint and the button together. The cost
 * and time helpers are exported so that the list rows show the same values as this pane.
 */
import { StyleSheet, View } from 'react-native';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useStoreTimezone } from '@/components/dates';
import { Button, Card } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { deliveryStatusLabel, isDeliveryPosted } from '@/lib/stock/receive';
import type { Consignment } from '@/services/stock/stock-documents';
import { FactCard } from '../FactCard';
import { GoodsLines } from '../GoodsLines';
import { PaneHead } from '../PaneHead';

interface ConsignmentDetailPaneProps {
  item: Consignment;
  /**
   * Not enough for the button by itself: onPost must be given as well, and the delivery must still
   * be unposted.
   */
  canPost: boolean;
  posting: boolean;
  onDismiss?(): void;
  onPost?(): void;
}

/**
 * Tests for a number rather than for truth, so a cost of 0 is printed as money, and only a missing
 * cost becomes a dash.
 */
export const costOf = ({ total_cost: cost }: Consignment, money: (cents: number) => string): string =>
  typeof cost === 'number' ? money(cost) : '—';

/** When it came. Until it is posted: when it was saved. */
export const deliveryTime = ({ received_at, created_at }: Consignment): string => received_at ?? created_at;

export function ConsignmentDetailPane({ item, canPost, posting, onDismiss, onPost }: ConsignmentDetailPaneProps) {
  const { storeId, money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  // Dates follow the outlet's time zone, not that of the device.
  const timezone = useStoreTimezone(storeId);
  const isPosted = isDeliveryPosted(item.status);
  // Without the right to see costs, the fact is left out altogether, so not even its label shows.
  // The goods card needs item.items; a record without them still shows its facts.
  return (
    <View style={styles.pane}>
      <PaneHead title={item.reference_number || 'No Ref'} subtitle="Receive Stock" onDismiss={onDismiss} />
      <FactCard
        facts={[
          { label: 'Supplier', value: item.vendor_name || 'Unknown Vendor' },
          {
            label: 'Status',
            value: deliveryStatusLabel(item.status),
            tone: isPosted ? 'success' : 'warningStrong',
          },
          { label: isPosted ? 'Received' : 'Saved', value: formatStoreDate(deliveryTime(item), timezone) },
          ...(canViewCosts ? [{ label: 'Total cost', value: costOf(item, money), isMain: true }] : []),
        ]}
      />
      {isPosted ? null : (
        <Hint>Saved but not posted yet. Post Entry adds these quantities to the destination warehouse.</Hint>
      )}
      {item.items ? (
        <Card>
          <SectionHeading inCard>
            {item.destination_location_name ? `Into ${item.destination_location_name}` : 'Products'}
          </SectionHeading>
          <GoodsLines items={item.items} />
        </Card>
      ) : null}
      {canPost && onPost && !isPosted ? (
        <Button title="Post Entry" size="lg" fullWidth loading={posting} onPress={onPost} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 16 },
});
