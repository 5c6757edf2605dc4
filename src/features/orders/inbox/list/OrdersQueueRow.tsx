/*
 * Draws one order of the queue as a row with two press targets: the box ticks the order, the rest
 * opens it. Both hand the order's id to the caller, which keeps what is open and what is ticked
 * and passes it back as props. Text density and window width decide how customer and amount share
 * the space.
 */
import { StyleSheet, View } from 'react-native';
import { Facts } from '@/components/base/Facts';
import { Pressable } from '@/components/base/Pressable';
import { FulfillmentStatusMark } from '@/components/orders/FulfillmentStatusMark';
import { OrderText } from '@/components/orders/OrderText';
import { SaleOriginBadge } from '@/components/sales/SaleOriginBadge';
import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';
import { customerOf, type OutletFormats, type QueueOrder, queueSubtitleOf } from '@/lib/orders/queue/order';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import { fulfillmentStatusLabel } from '@/lib/orders/status-marks';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { SelectBox } from './SelectBox';

interface OrdersQueueRowProps extends OutletFormats {
  order: QueueOrder;
  isOpen: boolean;
  isSelected: boolean;
  isWide: boolean;
  onOpen(id: string): void;
  onToggle(id: string): void;
}

export function OrdersQueueRow({
  order,
  timezone,
  currencyCode,
  isOpen,
  isSelected,
  isWide,
  onOpen,
  onToggle,
}: OrdersQueueRowProps) {
  const colors = useThemeColor();
  // When set, name and amount stand one beneath the other, the name may take two lines instead of
  // one, and the subtitle as many as it needs.
  const isStacked = useUiDensity().stackTitleAndPrice;
  const customer = customerOf(order);
  // The short form is drawn only in a narrow, unstacked row, and only if it saves at least one
  // character; at equal length the full one wins. The spoken labels use the full form in any case,
  // so a screen reader gives the exact figure even where the row shortens it.
  const [full, short] = [
    formatCurrency(order.totalCents, currencyCode),
    formatCurrencyStatShorthand(order.totalCents, currencyCode),
  ];
  return (
    <View
      style={[
        styles.row,
        { borderColor: colors.surfaceBorder },
        isOpen && { backgroundColor: colors.surfaceHighlight },
      ]}
    >
      <SelectBox
        label={`Select the order of ${customer}, ${full}`}
        checked={isSelected}
        onPress={() => onToggle(order.id)}
      />
      <Pressable
        role="button"
        accessibilityLabel={`${customer}, ${full}, ${fulfillmentStatusLabel(order.fulfillmentStatus)}`}
        onPress={() => onOpen(order.id)}
        style={styles.body}
      >
        <View style={isStacked ? null : styles.line}>
          <OrderText as="strong" numberOfLines={isStacked ? 2 : 1} style={isStacked ? null : styles.fill}>
            {customer}
          </OrderText>
          <OrderText as="strong">{isWide || isStacked || full.length <= short.length ? full : short}</OrderText>
        </View>
        <OrderText as="note" numberOfLines={isStacked ? undefined : 2}>
          <Facts>{queueSubtitleOf(order, timezone)}</Facts>
        </OrderText>
        <View style={styles.line}>
          <FulfillmentStatusMark status={order.fulfillmentStatus} />
          {isPosOriginatedSale(order) ? (
            <SaleOriginBadge origin={order.origin} compact />
          ) : (
            <OrderText as="note">Marketplace</OrderText>
          )}
        </View>
      </Pressable>
    </View>
  );
}

/**
 * `minWidth: 0` lets the body shrink below the width of its text, so a long name is cut instead of
 * widening the row. The negative `outlineOffset` draws the focus outline inside the body.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', borderBottomWidth: 1 },
  body: { flex: 1, minWidth: 0, gap: 4, paddingVertical: 12, paddingRight: 16, outlineOffset: -3 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
});
