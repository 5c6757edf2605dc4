import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { FilterChip } from '@/components/kit';
import { OrderPanes, useOrderPanesSplit } from '@/components/orders/OrderPanes';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { ReportScreenLayout } from '@/components/report';
import { HeaderSyncButton } from '@/components/status/SyncStatusBar';
import { exportServerSalesCsv } from './actions/export';
import { useOrderActions } from './actions/use-order-actions';
import { OrderDetail } from './detail/OrderDetail';
import { QueueFilterSheet } from './list/QueueFilterSheet';
import { QueueList } from './list/QueueList';
import { StageStrip } from './list/StageStrip';
import { useOrderQueue } from './use-order-queue';

/** The order that was opened last: here, or by another screen through the address. */
function useOpenOrderId() {
  const { openOrderId, openedAt } = useLocalSearchParams<{ openOrderId?: string; openedAt?: string }>();
  const link = `${openOrderId}:${openedAt}`;
  const [chosen, setChosen] = useState<{ id: string | null; link: string } | null>(null);
  const openId = chosen?.link === link ? chosen.id : (openOrderId ?? null);
  return [openId, (id: string | null) => setChosen({ id, link })] as const;
}

/** Orders from the marketplace and from the till, from being placed until they are delivered and paid. */
export function OrdersScreen() {
  const viewer = useOrdersViewer();
  const queue = useOrderQueue(viewer);
  const actions = useOrderActions(viewer, queue.selection.clear);
  const period = useDateRangeSelect({ rangeId: queue.period, onSelect: queue.setPeriod, timezone: viewer.timezone });
  const [openId, setOpenId] = useOpenOrderId();
  const [isFiltering, setIsFiltering] = useState(false);
  const isWide = useOrderPanesSplit();
  if (!viewer.canView) return null;

  const { active, payment, origin } = queue.filters;
  const narrowing = [active, payment, origin].filter((value) => value !== 'all').length;
  const exportSales = () => actions.run('sales-file', () => exportServerSalesCsv(viewer, queue.period));
  const exportMenu = {
    isLoading: actions.running === 'sales-file',
    items: [{ key: 'csv', label: 'Export sales CSV', icon: 'download-outline', onPress: exportSales } as const],
  };
  return (
    <ReportScreenLayout
      title="Orders"
      showBackButton={false}
      scrollable={false}
      searchQuery={queue.search}
      onSearchChange={queue.setSearch}
      searchPlaceholder="Customer, phone or number"
      searchAccessoryPlacement={isWide ? 'beside' : 'below'}
      searchAccessory={
        <View style={styles.controls}>
          {period.select}
          <FilterChip
            label={narrowing > 0 ? `Filters (${narrowing})` : 'Filters'}
            iconName="options-outline"
            selected={narrowing > 0}
            onPress={() => setIsFiltering(true)}
          />
        </View>
      }
      exportMenu={viewer.canExport ? exportMenu : undefined}
      headerActionsEnd={<HeaderSyncButton onSynced={queue.reading.retry} />}
    >
      <View style={styles.page}>
        <StageStrip queue={queue} />
        <OrderPanes
          list={
            <QueueList
              viewer={viewer}
              queue={queue}
              actions={actions}
              isWide={isWide}
              openId={openId}
              onOpen={setOpenId}
            />
          }
          detail={openId && <OrderDetail orderId={openId} viewer={viewer} actions={actions} />}
          prompt="Choose an order to see its details"
          title="Order"
          onClose={() => setOpenId(null)}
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
  controls: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
});
