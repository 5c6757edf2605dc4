/*
 * Lists the visible orders beneath a header and, while loaded orders are ticked, shows the bulk
 * action bar under the list. The queue object carries the filtered orders, the selection, the
 * filters and the state of the reading; header, rows and bar draw from it and change it through
 * its own functions, so no state is kept here. Opening an order goes to the caller, a bulk action
 * to `actions` together with the ticked orders.
 */
import { FlatList, StyleSheet, View } from 'react-native';
import { Loaded } from '@/components/data';
import { Banner, EmptyState } from '@/components/kit';
import { Toggle } from '@/components/kit/Toggle';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { OrderText } from '@/components/orders/OrderText';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { deriveBulkActions } from '@/lib/orders/bulk-actions';
import { parseStage } from '@/lib/orders/fulfillment-stages';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { useThemeColor } from '@/theme/theme-store';
import type { OrderActions } from '../actions/use-order-actions';
import type { OrderQueue } from '../use-order-queue';
import { OrderBulkActionBar } from './OrderBulkActionBar';
import { OrdersQueueRow } from './OrdersQueueRow';
import { SelectBox } from './SelectBox';

const EMPTY =
  'New online and in-store delivery orders show up here as soon as they are placed. Hide settled keeps finished, paid-out work off this list. Takeaway till sales (money in the drawer) live on Sales.';

/**
 * Neither void nor delivered: a status that matches neither counts as work still to do.
 */
const isToDo = ({ fulfillmentStatus }: QueueOrder) =>
  !isVoidStatus(fulfillmentStatus) && parseStage(fulfillmentStatus) !== 'delivered';

/** What was delivered is listed until it is settled, and not counted. Holds its line while nothing has been read yet. */
export const queueLength = ({ visible, reading }: OrderQueue): string =>
  reading.data ? `${visible.filter(isToDo).length} to pack or deliver` : ' ';

interface QueueListProps {
  viewer: OrdersViewer;
  queue: OrderQueue;
  actions: OrderActions;
  isWide: boolean;
  /**
   * Null while no order is open; compared with the id of a row to highlight the open one.
   */
  openId: string | null;
  onOpen(id: string): void;
}

export function QueueList({ viewer, queue, actions, isWide, openId, onOpen }: QueueListProps) {
  const { visible, selection, reading } = queue;
  // Goes to the list only while the bar is away. With a selection the bar is the lowest element
  // and pads for the tab bar itself, so using both would leave the space twice.
  const paddingBottom = useTabBarSafePadding();
  // Asks for ticked orders that are still loaded, not for ticked ids. An id whose order has left
  // the queue does not keep the bar open, while a ticked order that the search hides still does.
  const hasSelection = selection.orders.length > 0;
  // Without a store there is no reading to wait for, so this is drawn at once and asks for one.
  // With a store it is handed to `Loaded` along with the reading, since an empty list may also
  // mean that loading is under way or has failed.
  const nothing = (
    <EmptyState
      icon="file-tray-outline"
      title="Nothing to pack or deliver"
      description={viewer.storeId ? EMPTY : 'Select a store to load orders to pack or deliver.'}
    />
  );
  // The open id and the ticked ids are not part of `data`, so they go into `extraData` for the
  // list to notice their changes. FlatList wants a boolean `refreshing` beside `onRefresh`; fixed
  // at false, it does not hold the pull spinner open while `retry` runs. With taps "handled", a
  // row can be pressed while the keyboard is up, instead of the first tap just closing it.
  return (
    <>
      <FlatList
        data={visible}
        extraData={[openId, selection.ids]}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <OrdersQueueRow
            order={item}
            timezone={viewer.timezone}
            currencyCode={viewer.currencyCode}
            isWide={isWide}
            isOpen={item.id === openId}
            isSelected={selection.ids.has(item.id)}
            onOpen={onOpen}
            onToggle={selection.toggle}
          />
        )}
        initialNumToRender={12}
        windowSize={5}
        keyboardShouldPersistTaps="handled"
        refreshing={false}
        onRefresh={reading.retry}
        contentContainerStyle={hasSelection ? null : { paddingBottom }}
        ListHeaderComponent={<QueueHeader viewer={viewer} queue={queue} isWide={isWide} />}
        ListEmptyComponent={
          viewer.storeId ? (
            <Loaded from={reading} what="the orders">
              {() => nothing}
            </Loaded>
          ) : (
            nothing
          )
        }
      />
      {hasSelection ? (
        <OrderBulkActionBar
          {...deriveBulkActions(selection.orders, { canFulfill: viewer.canFulfil, fulfilmentMode: viewer.mode })}
          count={selection.orders.length}
          isWide={isWide}
          running={actions.running}
          onClear={selection.clear}
          onAction={(id) => actions.onMany(id, selection.orders)}
        />
      ) : null}
    </>
  );
}

/**
 * Places the select-all box by width. A narrow window has it in the band, where a wide one shows
 * the count; the wide one puts it into a second row with the column titles, left out while no
 * order is visible.
 */
function QueueHeader({ viewer, queue, isWide }: Pick<QueueListProps, 'viewer' | 'queue' | 'isWide'>) {
  const { visible, selection, filters, setFilters } = queue;
  const colors = useThemeColor();
  // Shared by the band and the row of column titles. The latter nests this array in another, which
  // React Native flattens, later entries winning.
  const band = [styles.header, { borderColor: colors.surfaceBorder, backgroundColor: colors.surfaceMuted }];
  // Covers the visible orders, not all that are loaded. It stays unticked over an empty list,
  // because `areAllSelected` asks for at least one visible order.
  const selectAll = (
    <SelectBox label="Select all visible orders" checked={selection.areAllSelected} onPress={selection.toggleAll} />
  );
  // Whoever lists the delivered orders is likely to be looking for one that comes back.
  const hintsAtReturns = filters.active === 'delivered' && viewer.can('orders', 'refund');
  return (
    <>
      {hintsAtReturns ? (
        <Banner title="Returns workflow" style={styles.banner}>
          Open the order, then choose Undo sale. The same wizard covers a cancel and a return.
        </Banner>
      ) : null}
      <View style={band}>
        <View style={[styles.pair, styles.count, isWide && styles.inset]}>
          {isWide ? (
            <OrderText as="label" style={styles.shrink}>
              {queueLength(queue)}
            </OrderText>
          ) : (
            selectAll
          )}
        </View>
        <View style={styles.switches}>
          <Switch
            label="Hide settled"
            spoken="Hide settled orders that are delivered and fully paid"
            value={filters.hideSettled}
            onChange={(hideSettled) => setFilters({ ...filters, hideSettled })}
          />
        </View>
      </View>
      {isWide && visible.length > 0 ? (
        <View style={[band, styles.columns]}>
          {selectAll}
          <OrderText as="note" style={styles.count}>
            Customer
          </OrderText>
          <OrderText as="note">Amount</OrderText>
        </View>
      ) : null}
    </>
  );
}

function Switch({
  label,
  spoken = label,
  ...toggle
}: {
  label: string;
  /**
   * Read out in place of the short label where that says too little; without it the label serves
   * for both.
   */
  spoken?: string;
  value: boolean;
  onChange(next: boolean): void;
}) {
  return (
    <View style={[styles.pair, styles.switch]}>
      <Toggle {...toggle} accessibilityLabel={spoken} />
      <OrderText as="note" style={styles.shrink}>
        {label}
      </OrderText>
    </View>
  );
}

/**
 * React Native does not shrink flex items by default, so the `flexShrink` entries are what lets
 * the texts wrap in a narrow window instead of running past its edge.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', borderBottomWidth: 1 },
  pair: { flexDirection: 'row', alignItems: 'center' },
  count: { flexGrow: 1, flexShrink: 1 },
  inset: { minHeight: 44, paddingLeft: 12 },
  columns: { paddingRight: 16 },
  banner: { margin: 12 },
  switches: { flexDirection: 'row', flexShrink: 1, gap: 12, paddingHorizontal: 12 },
  switch: { flexShrink: 1, gap: 8, minHeight: 44 },
  shrink: { flexShrink: 1 },
});
