/*
 * Shows prototype orders in a list with a work panel where items are ticked and the order is
 * finished. The hook's `work` object holds the orders and the actions; the screen keeps only the
 * selected id. Ticking or adjusting builds a changed order and passes it to `work.change`, and the
 * finish button passes the order to `work.finish`. The button stays disabled until each item is in
 * hand.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Loaded } from '@/components/data';
import { Banner, Button, StatusBadge } from '@/components/kit';
import { TickRow } from '@/components/orders/OrderLines';
import { OrderText } from '@/components/orders/OrderText';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { WorkPage } from '@/components/orders/WorkPage';
import { FigureRow } from '@/components/payments/FigureRow';
import { PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { QueueRow } from '../../QueueRow';
import { PrototypeLayout } from '../PrototypeLayout';
import { adjustedQuantity, adjustItem, type PrototypeOrder, toggleInHand } from './prototype-order';
import { usePrototypeOrders } from './use-prototype-orders';

/**
 * Delivered is tested first, so a finished order shows "Complete" whatever exception it carries.
 * After that, any exception other than short stock reads as a payment alert.
 */
function chipOf({ fulfillmentStatus, exceptionType }: PrototypeOrder) {
  if (fulfillmentStatus === 'delivered')
    return { label: 'Complete', tone: 'success', icon: 'checkmark-circle' } as const;
  if (!exceptionType) return { label: 'Ready to Finish', tone: 'neutral', icon: 'time-outline' } as const;
  return {
    label: exceptionType === 'short_stock' ? 'Short Stock' : 'Payment Alert',
    tone: 'warning',
    icon: 'warning',
  } as const;
}

/** A trial of finishing an order with one action. A live order is really delivered by it. */
export function SingleFulfillmentPrototypeScreen() {
  const viewer = useOrdersViewer();
  const work = usePrototypeOrders(viewer);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  if (!viewer.canView) return null;

  // In the split layout the first order fills the panel when nothing is selected or the selected
  // one is gone. On a narrow screen it stays undefined, so the list is what shows.
  const open = work.orders.find(({ id }) => id === selectedId) ?? (isSplit ? work.orders[0] : undefined);
  // `Loaded` sits in the header and draws nothing for a finished reading, so the state of the live
  // orders does not take the place of the rows.
  const list = (
    <MasterList
      data={work.orders}
      keyExtractor={({ id }) => id}
      ListHeaderComponent={
        <Loaded from={work.live} what="the live orders">
          {() => null}
        </Loaded>
      }
      renderItem={({ item }) => (
        <QueueRow
          title={item.isLiveStoreData ? `${item.customerName} (Live DB)` : item.customerName}
          figure={viewer.money(item.totalCents)}
          lines={[[item.orderNumber, item.timeAgo]]}
          isSelected={item === open}
          onPress={() => setSelectedId(item.id)}
        >
          <StatusBadge {...chipOf(item)} />
        </QueueRow>
      )}
    />
  );
  // The key remounts the panel when another order opens, so no view state carries over from the
  // previous one.
  return (
    <PrototypeLayout
      title="Finish orders"
      subtitle="Prototype. Finishing a live order marks it delivered."
      list={list}
      detail={open && <OrderWork key={open.id} order={open} work={work} total={viewer.money(open.totalCents)} />}
      onBack={() => setSelectedId(null)}
    />
  );
}

function OrderWork({
  order,
  work,
  total,
}: {
  order: PrototypeOrder;
  /**
   * Follows the hook's return type, so a change to the hook is checked here as well.
   */
  work: ReturnType<typeof usePrototypeOrders>;
  total: string;
}) {
  const isDone = order.fulfillmentStatus === 'delivered';
  // Only samples run short here: a live order's quantities are decided in Serve.
  const isAdjusting = order.exceptionType === 'short_stock';
  const isInHand = order.items.every(({ inHand }) => inHand);
  // The hint and the disabled state share one condition, so the button is blocked exactly while
  // the hint explains why.
  const footer = (
    <>
      {isInHand ? null : <OrderText as="note">Tick each item once it is in hand.</OrderText>}
      <Button title="Finish order" disabled={!isInHand} loading={work.isFinishing} onPress={() => work.finish(order)} />
    </>
  );
  // A delivered order loses its footer and its toggles, which makes it read-only. The adjust
  // button appears only for short stock and only on a line not yet in hand: sample 1042 offers
  // "Adjust Qty to 3" for its 4 bags, and ticking the line hides the button.
  return (
    <WorkPage footer={!isDone && footer}>
      <View>
        <OrderText as="title" role="heading" aria-level={2}>
          {order.customerName}
        </OrderText>
        <OrderText as="note">{[order.orderNumber, order.channel, order.customerPhone].join(' · ')}</OrderText>
      </View>
      {order.exceptionMessage ? <Banner tone="warning">{order.exceptionMessage}</Banner> : null}
      <View>
        {order.items.map((item) => (
          <View key={item.id}>
            <TickRow
              name={`${item.quantity}x ${item.name}`}
              isTicked={item.inHand}
              onToggle={isDone ? undefined : () => work.change(toggleInHand(order, item))}
            >
              <OrderText as="note">{item.sku}</OrderText>
            </TickRow>
            {isAdjusting && !item.inHand ? (
              <Button
                title={`Adjust Qty to ${adjustedQuantity(item)}`}
                variant="secondary"
                onPress={() => work.change(adjustItem(order, item))}
              />
            ) : null}
          </View>
        ))}
      </View>
      <FigureRow isMain label={`${order.paymentMethod} · ${order.paymentStatus}`} figure={total} />
    </WorkPage>
  );
}
