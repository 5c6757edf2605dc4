/*
 * Draws the orders screen: search, filters and export around a list of orders and the details of
 * the open one. The queue hook supplies the orders, filters, period and selection, and the actions
 * hook gets the means to clear that selection once a bulk step is done. List and details share one
 * actions object, so a dialog begun in either of them is drawn once, at the end of the layout. The
 * id from useOpenOrder both marks the open order for the list and chooses the details.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { EmptyState, FilterBar, FiltersChip } from '@/components/kit';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { ReportScreenLayout } from '@/components/report';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { HeaderSyncButton } from '@/components/status/SyncStatusBar';
import { exportServerSalesCsv } from './actions/export';
import { useOrderActions } from './actions/use-order-actions';
import { OrderDetail } from './detail/OrderDetail';
import { QueueFilterSheet } from './list/QueueFilterSheet';
import { QueueList, queueLength } from './list/QueueList';
import { StageStrip } from './list/StageStrip';
import { type OrderQueue, useOrderQueue } from './use-order-queue';

/** The order that was opened last: here, or by another screen through the address. */
function useOpenOrder({ visible, searched, setSearch }: OrderQueue, isSplit: boolean) {
  // The order to open can come with the address, and openedAt tells one request for it from the
  // next.
  const { openOrderId, openedAt } = useLocalSearchParams<{ openOrderId?: string; openedAt?: string }>();
  const openRow = useOpenRow({
    first: visible[0]?.id,
    isSplit,
    search: { text: searched, finds: (id) => visible.some((order) => order.id === id) },
    start: openOrderId,
  });
  // The same order can be asked for twice: 'a1:100' and 'a1:200' are two links to order a1, and
  // the second opens it again.
  const link = openOrderId && `${openOrderId}:${openedAt}`;
  // The link present at the first render counts as followed, since its order is already handed to
  // useOpenRow as the start.
  const [followed, setFollowed] = useState(link);
  if (openOrderId && link !== followed) {
    // This runs while rendering, so the link must be noted here: the next pass then finds it
    // equal, and without that the render would repeat without end.
    setFollowed(link);
    // A search left from before may not match the linked order, so it is emptied first.
    setSearch('');
    openRow.open(openOrderId);
  }
  return openRow;
}

/** Orders from the marketplace and from the till, from being placed until they are delivered and paid. */
export function OrdersScreen() {
  const viewer = useOrdersViewer();
  const queue = useOrderQueue(viewer);
  const actions = useOrderActions(viewer, queue.selection.clear);
  // A slow export keeps nobody from working on the orders.
  const [isExporting, run] = useOneAtATime();
  const period = useDateRangeSelect({ rangeId: queue.period, onSelect: queue.setPeriod, timezone: viewer.timezone });
  const [isFiltering, setIsFiltering] = useState(false);
  const isWide = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  // The id is also the key of the detail card, so another order gets a freshly mounted card and no
  // state of the previous one stays in it.
  const { id: openId, open, close } = useOpenOrder(queue, isWide);
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // at each render.
  if (!viewer.canView) return null;

  const { active, payment, origin } = queue.filters;
  // Counts the filters that are not at 'all', for the chip: with only payment narrowed it is 1.
  // Period and search are not counted.
  const narrowing = [active, payment, origin].filter((value) => value !== 'all').length;
  // Only the period goes along, so the filters and the search do not narrow what is exported.
  const exportSales = () => run(() => exportServerSalesCsv(viewer, queue.period));
  const exportMenu = {
    isLoading: isExporting,
    items: [{ key: 'csv', label: 'Export sales CSV', icon: 'download-outline', onPress: exportSales } as const],
  };
  // The same controls sit in the filter bar on a wide screen and inside the stage strip on a
  // narrow one.
  const narrows = (
    <>
      {period.select}
      <FiltersChip count={narrowing} onPress={() => setIsFiltering(true)} />
    </>
  );
  return (
    <ReportScreenLayout
      title="Orders"
      // The list's own head has no room for it on a phone.
      subtitle={isWide ? undefined : queueLength(queue)}
      scrollable={false}
      searchQuery={queue.search}
      onSearchChange={queue.setSearch}
      searchPlaceholder="Customer, phone or number"
      searchAccessory={isWide ? <FilterBar>{narrows}</FilterBar> : <StageStrip queue={queue}>{narrows}</StageStrip>}
      exportMenu={viewer.canExport ? exportMenu : undefined}
      headerActionsEnd={<HeaderSyncButton onSynced={queue.reading.retry} />}
    >
      <View style={styles.page}>
        {isWide ? <StageStrip queue={queue} /> : null}
        <MasterDetailShell
          splitMinWidth={PATTERN_B.splitMinWidth}
          framed
          master={
            <QueueList viewer={viewer} queue={queue} actions={actions} isWide={isWide} openId={openId} onOpen={open} />
          }
          hasSelection={openId !== null}
          detail={
            openId && (
              <DetailCard key={openId}>
                <OrderDetail orderId={openId} viewer={viewer} actions={actions} />
              </DetailCard>
            )
          }
          emptyDetail={<EmptyState icon="reader-outline" title="Choose an order to see its details" />}
          page={{ title: 'Order', onClose: close }}
        />
      </View>
      {isFiltering ? <QueueFilterSheet queue={queue} onClose={() => setIsFiltering(false)} /> : null}
      {period.dialog}
      {actions.dialog}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, gap: 12 },
});
