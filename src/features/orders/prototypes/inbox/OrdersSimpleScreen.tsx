/*
 * Lists orders for today or all open ones, with an optional set of demo rows, and shows the
 * selected order beside or after the list through the shared layout. The view and the viewer's
 * scope form the key of a local reading; its rows are joined with the demo rows, filtered, and
 * used for both the list and the detail. Nothing here changes an order: the buttons only lead to
 * Serve or the team workflow.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Loaded, useLocalData } from '@/components/data';
import { Button, EmptyState, FilterChip, StatusBadge } from '@/components/kit';
import { FulfillmentStatusMark } from '@/components/orders/FulfillmentStatusMark';
import { OrderText } from '@/components/orders/OrderText';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { WorkPage, workStyles } from '@/components/orders/WorkPage';
import { FigureRow } from '@/components/payments/FigureRow';
import { deviceClockTime } from '@/lib/dates/device-locale';
import { ticketsHref } from '@/lib/orders/tickets/queue';
import { formatTenderMethod } from '@/lib/reports/sale-rules';
import { ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { useThemeColor } from '@/theme/theme-store';
import { QueueRow } from '../../QueueRow';
import { PrototypeLayout } from '../PrototypeLayout';
import {
  type InboxOrder,
  type InboxView,
  isDelivered,
  isSampleOrderId,
  loadInboxOrders,
  referenceOf,
  SAMPLE_ORDERS,
} from './inbox-orders';

/**
 * Keyed by `InboxView`, so the text of the empty list follows the chosen view.
 */
const NOTHING = {
  today: { title: 'No orders today', description: 'New orders will appear here. Fulfil them in Serve.' },
  open: { title: 'No open orders', description: "Everything is delivered. Switch to Today to see this day's work." },
};

/** A trial of a plainer Orders tab. It only lists. */
export function OrdersSimpleScreen() {
  const viewer = useOrdersViewer();
  const colors = useThemeColor();
  const [view, setView] = useState<InboxView>('today');
  const [isDemo, setIsDemo] = useState(false);
  // Holds an id rather than an order, so the detail shows fresh data after a refresh.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Contains everything the loader depends on, so a change of store, user, scope or view gives a
  // different key. Anything new that `loadInboxOrders` reads from the viewer belongs in here too.
  // It is null for someone who may not see orders.
  const key = viewer.canView ? JSON.stringify([viewer.storeId, viewer.userId, viewer.canViewAll, view]) : null;
  const reading = useLocalData(key, ORDER_QUEUE_TABLES, () => loadInboxOrders(viewer, view));
  // Must stay below the hooks: React needs the same hooks to run in the same order on each render,
  // also when permission changes.
  if (!viewer.canView) return null;

  // Demo rows follow the real ones, and before the first reading arrives the real part is simply
  // empty. The filter is needed for the demo rows as well: of the three, the delivered one shows
  // under Today but not under All open.
  const orders = [...(reading.data ?? []), ...(isDemo ? SAMPLE_ORDERS : [])].filter(
    (order) => view === 'today' || !isDelivered(order),
  );
  // Looked up in the filtered rows, so the detail closes when a change of view or demo mode
  // removes the order. The id is kept, and the detail returns if the order comes back while
  // nothing else was selected.
  const open = orders.find(({ id }) => id === selectedId);
  // Refresh here and pulling the list down both call `reading.retry`, and both show the same
  // `isRefreshing` state.
  const controls = (
    <View style={workStyles.apart}>
      <View style={workStyles.row}>
        <Button
          title="Serve"
          accessibilityLabel="Open Serve"
          variant="secondary"
          onPress={() => router.push(ticketsHref())}
        />
        <Button
          title="Team workflow"
          accessibilityLabel="Open team workflow"
          variant="secondary"
          onPress={() => router.navigate('/(tabs)/orders')}
        />
      </View>
      <View style={workStyles.row}>
        <FilterChip label="Today" selected={view === 'today'} onPress={() => setView('today')} />
        <FilterChip label="All open" selected={view === 'open'} onPress={() => setView('open')} />
        <FilterChip
          label={isDemo ? 'Demo on' : 'Demo'}
          accessibilityLabel="Toggle demo data"
          selected={isDemo}
          onPress={() => setIsDemo(!isDemo)}
        />
        <Button
          accessibilityLabel="Refresh"
          variant="ghost"
          icon={<Icon name="sync-outline" size={18} color={colors.neutralStrong} />}
          loading={reading.isRefreshing}
          onPress={reading.retry}
        />
      </View>
    </View>
  );
  // Shown only when the list has no rows, demo rows included. The first load gets a spinner; after
  // that the reading is handed to `Loaded`, with the empty message as its content. The button
  // turns the demo rows on.
  const empty =
    reading.status === 'loading' ? (
      <View style={styles.waiting}>
        <ActivityIndicator color={colors.primary} accessibilityLabel="Loading" />
        <OrderText as="note">Loading today's orders…</OrderText>
      </View>
    ) : (
      <Loaded from={reading} what="the orders">
        {() => (
          <EmptyState
            {...NOTHING[view]}
            actionLabel={isDemo ? undefined : 'Load demo orders'}
            onAction={() => setIsDemo(true)}
          />
        )}
      </Loaded>
    );
  // `item === open` compares objects, which works because both come from the same `orders` array
  // in this render. An empty or null customer name is shown as "Walk-in", here and in the detail.
  return (
    <PrototypeLayout
      title="Today's Orders"
      subtitle="Comparison prototype. Fulfil tickets in Serve."
      controls={controls}
      list={
        <FlatList
          data={orders}
          keyboardShouldPersistTaps="handled"
          keyExtractor={({ id }) => id}
          refreshing={reading.isRefreshing}
          onRefresh={reading.retry}
          ListEmptyComponent={empty}
          renderItem={({ item }) => (
            <QueueRow
              title={item.customerName || 'Walk-in'}
              figure={viewer.money(item.totalCents)}
              lines={[[referenceOf(item.id), deviceClockTime(item.createdAt, 'numeric')]]}
              isSelected={item === open}
              onPress={() => setSelectedId(item.id)}
            >
              <Marks order={item} />
              {isDelivered(item) ? null : <OrderText as="note">Prototype · open in Serve</OrderText>}
            </QueueRow>
          )}
        />
      }
      detail={open && <DetailBody order={open} total={viewer.money(open.totalCents)} />}
      onBack={() => setSelectedId(null)}
    />
  );
}

/**
 * Used by the rows and by the detail, so both show the same badges. Payment is read from
 * `buyerPaid` alone, and the DEMO badge from the id prefix, so a demo row needs no extra field.
 */
function Marks({ order }: { order: InboxOrder }) {
  return (
    <View style={workStyles.row}>
      <FulfillmentStatusMark compact status={order.fulfillmentStatus} style={styles.middle} />
      <StatusBadge
        label={order.buyerPaid ? 'Paid' : 'Unpaid'}
        tone={order.buyerPaid ? 'success' : 'warning'}
        icon={order.buyerPaid ? 'checkmark-circle' : 'cash-outline'}
      />
      {isSampleOrderId(order.id) ? <StatusBadge label="DEMO" /> : null}
    </View>
  );
}

function DetailBody({ order, total }: { order: InboxOrder; total: string }) {
  // A demo order has no sale behind its id, and a delivered one has nothing left to fulfil, so
  // neither gets the Serve button.
  const canServe = !isDelivered(order) && !isSampleOrderId(order.id);
  // `Date.now()` sits inside the press handler, so the link carries the moment of the tap and not
  // that of the render.
  return (
    <WorkPage
      footer={
        canServe && <Button title="Open in Serve" onPress={() => router.push(ticketsHref(order.id, Date.now()))} />
      }
    >
      <OrderText
        as="title"
        role="heading"
        aria-level={2}
      >{`${order.customerName || 'Walk-in'} · ${referenceOf(order.id)}`}</OrderText>
      <Marks order={order} />
      <FigureRow isMain label={formatTenderMethod(order.paymentMethod)} figure={total} />
    </WorkPage>
  );
}

const styles = StyleSheet.create({
  middle: { alignSelf: 'center' },
  waiting: { alignItems: 'center', gap: 12, padding: 24 },
});
