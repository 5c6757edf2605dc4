import { useState } from 'react';
import { Platform, StyleSheet, View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { Button, type ButtonVariant, EmptyState } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { FulfillmentStatusMark } from '@/components/orders/FulfillmentStatusMark';
import { OrderText } from '@/components/orders/OrderText';
import { PackedBeforeEdit } from '@/components/orders/PackedBeforeEdit';
import { UnsuppliedMoney } from '@/components/orders/UnsuppliedMoney';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { formatStoreDate, formatStoreDateTime } from '@/lib/dates/store-instant';
import { deliveryAddressSummary, deliveryNavigateUrl } from '@/lib/orders/delivery-address';
import { type FulfillmentStage, parseStage } from '@/lib/orders/fulfillment-stages';
import { formatItemQuantity } from '@/lib/orders/order-texts';
import { batchLabelOf, formatOrderDetailTitle } from '@/lib/orders/queue/order';
import { moneyLabelOf } from '@/lib/orders/report/row';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { links } from '@/platform/links';
import { loadOpenOrder, type OpenOrder, ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { useThemeColor } from '@/theme/theme-store';
import { copyOrderId } from '../actions/export';
import type { OrderActions } from '../actions/use-order-actions';
import { FulfilmentStepper } from './FulfilmentStepper';
import { isUndoable, nextSteps, type OfferedAction, otherActions } from './offered-actions';

interface DetailProps {
  viewer: OrdersViewer;
  actions: OrderActions;
}

export function OrderDetail({ orderId, viewer, actions }: DetailProps & { orderId: string }) {
  const key = JSON.stringify([viewer.storeId, orderId, viewer.canViewAll, viewer.timezone]);
  const reading = useLocalData(key, ORDER_QUEUE_TABLES, () => loadOpenOrder(viewer.storeId, orderId, viewer, viewer));
  return (
    <Loaded from={reading} what="this order">
      {(order) =>
        order ? (
          // A new stage begins with no step picked.
          <Details key={`${order.id}:${order.fulfillmentStatus}`} order={order} viewer={viewer} actions={actions} />
        ) : (
          <EmptyState icon="help-circle-outline" title="This order isn't among yours on this device" />
        )
      }
    </Loaded>
  );
}

function Details({ order, viewer, actions }: DetailProps & { order: OpenOrder }) {
  const colors = useThemeColor();
  const hasServe = useScreenExists()('/(tabs)/serve');
  const [picked, setPicked] = useState<FulfillmentStage | null>(null);
  const steps = nextSteps(order, picked, viewer, hasServe);
  const directions = deliveryNavigateUrl(order.address, Platform.OS);

  const button = (action: OfferedAction, variant: ButtonVariant) => (
    <Button
      key={action.label}
      title={action.label}
      variant={variant}
      loading={actions.running === ('one' in action ? action.one : action.many)}
      onPress={() => ('one' in action ? actions.onOne(action.one, order) : actions.onMany(action.many, [order]))}
      style={styles.grow}
    />
  );
  const section = [styles.section, { borderColor: colors.surfaceBorder }];
  return (
    <View style={styles.page}>
      <View style={styles.head}>
        <OrderText as="strong" role="heading" aria-level={2}>
          {formatOrderDetailTitle(order.customerName, order.id)}
        </OrderText>
        <View style={[styles.row, styles.apart]}>
          <OrderText as="hero">{viewer.money(order.totalCents)}</OrderText>
          <FulfillmentStatusMark status={order.fulfillmentStatus} style={styles.middle} />
        </View>
        <OrderText as="note" style={order.owedHint ? { color: colors.warningStrong } : null}>
          {[...new Set([order.methodLabel, order.owedHint ?? moneyLabelOf(order)])].join(' · ')}
        </OrderText>
      </View>
      {isVoidStatus(order.fulfillmentStatus) ? null : (
        <FulfilmentStepper current={parseStage(order.fulfillmentStatus)} picked={picked} onPick={setPicked} />
      )}
      <PackedBeforeEdit order={order} />
      {order.shortSupplyGoodsCents > 0 ? (
        <UnsuppliedMoney
          storeId={order.storeId}
          orderId={order.id}
          money={viewer.money}
          onRefund={isUndoable(order, viewer) ? () => actions.onOne('refund', order) : undefined}
        />
      ) : null}
      {steps.length > 0 ? (
        <View style={styles.row}>
          {steps.map((step, index) => button(step, index === 0 ? 'primary' : 'secondary'))}
        </View>
      ) : null}
      <View style={section}>
        {order.items.map((item) => (
          <View key={item.id} style={styles.pair}>
            <View style={styles.fill}>
              <OrderText>{item.productName}</OrderText>
              <OrderText as="note">{quantityLine(item, viewer)}</OrderText>
            </View>
            <OrderText>{viewer.money(item.subtotalCents)}</OrderText>
          </View>
        ))}
        {order.unpaidShortSupplyCents > 0 ? (
          <View style={styles.pair}>
            <OrderText style={styles.fill}>Not supplied</OrderText>
            <OrderText>{`−${viewer.money(order.unpaidShortSupplyCents)}`}</OrderText>
          </View>
        ) : null}
      </View>
      <View style={section}>
        {factsOf(order, viewer.timezone).map(([label, value]) => (
          <View key={label} style={styles.pair}>
            <OrderText as="note">{label}</OrderText>
            <OrderText as="note" selectable style={[styles.fill, styles.value, { color: colors.neutralStrong }]}>
              {value}
            </OrderText>
          </View>
        ))}
      </View>
      <View style={styles.row}>
        {directions ? (
          <Button title="Directions" variant="secondary" onPress={() => links.open(directions)} style={styles.grow} />
        ) : null}
        {otherActions(order, viewer).map((action) => button(action, 'secondary'))}
        <Button title="Copy ID" variant="secondary" onPress={() => copyOrderId(order.id)} style={styles.grow} />
      </View>
    </View>
  );
}

function quantityLine(item: OpenOrder['items'][number], { money }: OrdersViewer): string {
  const quantity = [formatItemQuantity(item.selectedQuantity), item.selectedUomAbbreviation].filter(Boolean).join(' ');
  const short =
    item.unavailableSelectedQuantity > 0
      ? ` · ${formatItemQuantity(item.unavailableSelectedQuantity)} not supplied`
      : '';
  return `${quantity} × ${money(item.unitPriceCents)}${short}`;
}

function factsOf(order: OpenOrder, timezone: string) {
  const isLocked = order.metadata.deliveryDateLocked === true;
  return Object.entries({
    [isLocked ? 'Delivery day' : 'Proposed day']:
      order.expectedDeliveryAt && formatStoreDate(order.expectedDeliveryAt, timezone),
    Address: deliveryAddressSummary(order.address),
    Phone: order.address?.recipientPhone ?? order.customerPhone,
    'Fulfil from': order.fulfilFrom,
    Institution: [order.institutionName, order.departmentName].filter(Boolean).join(' · '),
    Placed: formatStoreDateTime(order.createdAt, timezone),
    Staff: order.staffName ?? 'Unassigned',
    // An order from the marketplace has for its cashier whoever took it up first.
    'Booked by': isPosOriginatedSale(order) && order.cashierName !== order.staffName ? order.cashierName : null,
    Batch: batchLabelOf(order),
    Notes: order.notes,
  }).filter(([, value]) => value);
}

const styles = StyleSheet.create({
  page: { gap: 16 },
  head: { gap: 4 },
  section: { gap: 8, paddingTop: 16, borderTopWidth: 1 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  apart: { justifyContent: 'space-between' },
  middle: { alignSelf: 'center' },
  pair: { flexDirection: 'row', gap: 12 },
  fill: { flex: 1 },
  value: { textAlign: 'right' },
  grow: { flexGrow: 1 },
});
