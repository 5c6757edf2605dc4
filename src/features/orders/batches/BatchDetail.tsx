import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, StatusBadge } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { AssignSheet } from '@/components/orders/AssignSheet';
import { OrderText } from '@/components/orders/OrderText';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showSuccessToast } from '@/components/overlays/toast';
import { PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { usePackagingStacks } from '@/components/stock/use-packaging-stacks';
import type { BatchSkuLine, FulfillmentBatch } from '@/lib/orders/batches';
import { getLocalFulfillmentBatch, markBatchPacked, markBatchPicked, reassignBatch } from '@/services/orders/batches';
import { handleApiError } from '@/services/session/api-errors';
import { useThemeColor } from '@/theme/theme-store';
import { warehouseBatchBadge, warehouseBatchMetaLine } from './wording';

/** What to fetch for one batch, and its next step. */
export function BatchDetail({ batch, viewer }: { batch: FulfillmentBatch; viewer: OrdersViewer }) {
  const { storeId } = viewer;
  const detail = useLocalData(batch.id, ['sales', 'sale_items'], () => getLocalFulfillmentBatch(storeId, batch.id));
  const { movementLabel } = usePackagingStacks(detail.data?.aggregate?.map((line) => line.product_key) ?? []);
  const hasPackingList = useScreenExists()('/packing-list-report');
  const [isBusy, run, running] = useOneAtATime();
  const [isReassigning, setIsReassigning] = useState(false);

  const attempt = (action: string, done: string, step: () => Promise<unknown>) =>
    run(
      () =>
        step().then(
          () => showSuccessToast(done),
          (error) => handleApiError(error, { screen: 'Warehouse', action }),
        ),
      action,
    );
  const stepButton = (title: string, done: string, step: typeof markBatchPicked, isPrimary = true) => (
    <Button
      title={title}
      variant={isPrimary ? 'primary' : 'secondary'}
      loading={running === title}
      onPress={() => attempt(title, done, () => step(storeId, batch.id))}
      style={styles.grow}
    />
  );
  const mayWork = viewer.canFulfil || batch.assigned_to === viewer.userId;
  const isPacking = mayWork && batch.status === 'packing';
  return (
    <View style={styles.page}>
      <View>
        <View style={styles.row}>
          <OrderText as="title" role="heading" aria-level={2} style={styles.grow}>
            {batch.code}
          </OrderText>
          <StatusBadge {...warehouseBatchBadge(batch.status)} />
        </View>
        <OrderText as="note">{warehouseBatchMetaLine(batch)}</OrderText>
      </View>
      <View style={styles.row}>
        {mayWork && batch.status === 'processing'
          ? stepButton('Mark picked', 'Batch picked — ready to pack', markBatchPicked)
          : null}
        {isPacking && hasPackingList ? (
          <Button title="Open packing list" onPress={() => router.push('/packing-list-report')} style={styles.grow} />
        ) : null}
        {isPacking ? stepButton('Mark packed', 'Batch packed', markBatchPacked, !hasPackingList) : null}
        {viewer.canFulfil ? (
          <Button title="Reassign" variant="secondary" onPress={() => setIsReassigning(true)} />
        ) : null}
      </View>
      <Loaded from={detail} what="the pick list">
        {(loaded) => (
          <View>
            {loaded?.aggregate?.map((line) => (
              <SkuRow
                key={line.product_key}
                line={line}
                quantity={movementLabel(line.product_key, line.total_base_qty)}
              />
            ))}
          </View>
        )}
      </Loaded>
      {isReassigning ? (
        <AssignSheet
          viewer={viewer}
          title="Reassign"
          subtitle={`Who takes over ${batch.code}?`}
          confirmLabel="Reassign batch"
          busy={isBusy}
          onClose={() => setIsReassigning(false)}
          onConfirm={({ userId }) =>
            attempt('Reassign batch', 'Batch reassigned', () =>
              reassignBatch(storeId, batch.id, userId).then(() => setIsReassigning(false)),
            )
          }
        />
      ) : null}
    </View>
  );
}

function SkuRow({ line, quantity }: { line: BatchSkuLine; quantity: string }) {
  const colors = useThemeColor();
  const isDense = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const figures = { Qty: quantity, Orders: String(line.order_count) };
  return (
    <View style={[styles.sku, isDense && styles.dense, { borderColor: colors.surfaceBorder }]}>
      <OrderText as="strong" numberOfLines={2} style={isDense && styles.fill}>
        {line.product_name}
      </OrderText>
      <View style={styles.row}>
        {Object.entries(figures).map(([label, figure]) => (
          <View key={label} style={styles.figure}>
            <OrderText as="note">{label}</OrderText>
            <OrderText as={label === 'Qty' ? 'title' : 'body'}>{figure}</OrderText>
          </View>
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { gap: 16 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  grow: { flexGrow: 1 },
  fill: { flex: 1 },
  sku: { gap: 4, paddingVertical: 12, borderTopWidth: 1 },
  dense: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  figure: { flexDirection: 'row', alignItems: 'baseline', gap: 8, minWidth: 104 },
});
