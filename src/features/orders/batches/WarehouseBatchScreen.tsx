import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { EmptyState, StatusBadge } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { OrderText } from '@/components/orders/OrderText';
import { useFulfilmentModeRouteGuard } from '@/components/orders/use-fulfilment-mode';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { ReportScreenLayout } from '@/components/report';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import type { FulfillmentBatch } from '@/lib/orders/batches';
import { BATCH_TABLES, listFulfillmentBatches, listLocalFulfillmentBatches } from '@/services/orders/batches';
import { useThemeColor } from '@/theme/theme-store';
import { BatchDetail } from './BatchDetail';
import { warehouseBatchBadge, warehouseBatchMetaLine } from './wording';

/** Shown from this device. The server is asked too: an outlet's first download holds no batches. */
function useBatches(storeId: string | null) {
  const batches = useLocalData(storeId, [...BATCH_TABLES, 'sales'], () => listLocalFulfillmentBatches(storeId ?? ''));
  const server = useServerData(storeId, () => listFulfillmentBatches(storeId ?? ''));
  const readAgain = useEffectEvent(() => batches.retry());
  useEffect(() => {
    if (server.data) readAgain();
  }, [server.data]);
  return { batches, server };
}

export function WarehouseBatchScreen() {
  useFulfilmentModeRouteGuard();
  const viewer = useOrdersViewer();
  const { batches, server } = useBatches(viewer.canView ? viewer.storeId : null);
  const goBack = useSafeBackHandler();
  const all = batches.data ?? [];
  const openRow = useOpenRow({
    first: all[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => all.some((batch) => batch.id === id),
    search: null,
  });
  if (!viewer.canView) return null;

  const open = all.find(({ id }) => id === openRow.id);
  const list = (
    <MasterList
      data={all}
      extraData={open}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => <BatchRow batch={item} isOpen={item === open} onPress={() => openRow.open(item.id)} />}
      ListEmptyComponent={
        <Loaded from={batches} what="the batches">
          {() => (
            // Until the server has said so, none here says nothing.
            <Loaded from={server} what="the batches">
              {() => (
                <EmptyState
                  icon="list-outline"
                  title="No open batches"
                  description="Select orders on the Orders tab and choose Batch & assign."
                />
              )}
            </Loaded>
          )}
        </Loaded>
      }
    />
  );
  return (
    <ReportScreenLayout title="Warehouse" subtitle="Open a batch to work on" onBack={goBack} scrollable={false}>
      <MasterDetailShell
        {...PATTERN_B}
        framed
        master={list}
        hasSelection={Boolean(open)}
        detail={
          open && (
            <DetailCard key={open.id}>
              <BatchDetail batch={open} viewer={viewer} />
            </DetailCard>
          )
        }
        emptyDetail={<EmptyState icon="reader-outline" title="A batch's pick list shows here" />}
        page={{ title: 'Batch', onClose: openRow.close }}
      />
    </ReportScreenLayout>
  );
}

function BatchRow({ batch, isOpen, onPress }: { batch: FulfillmentBatch; isOpen: boolean; onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={[
        styles.row,
        { borderColor: colors.surfaceBorder },
        isOpen && { backgroundColor: colors.surfaceHighlight },
      ]}
    >
      <View style={styles.line}>
        <OrderText as="strong">{batch.code}</OrderText>
        <StatusBadge {...warehouseBatchBadge(batch.status)} />
      </View>
      <OrderText as="note">{warehouseBatchMetaLine(batch)}</OrderText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { gap: 4, paddingHorizontal: 16, paddingVertical: 12, borderBottomWidth: 1, outlineOffset: -3 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
});
