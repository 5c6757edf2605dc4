/*
 * Asks for a last confirmation before batches are marked picked, and previews the products and
 * quantities of all of them together. The preview is only a help: if it cannot be loaded, the
 * sheet says so and still offers to confirm. Nothing is written here, as busy, onConfirm and
 * onClose are handed straight through from the caller.
 */
import { ActivityIndicator, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { ConfirmSheet, type ConfirmSheetProps } from '@/components/orders/ConfirmSheet';
import { OrderText } from '@/components/orders/OrderText';
import { showWarningToast } from '@/components/overlays/toast';
import { usePackagingStacks } from '@/components/stock/use-packaging-stacks';
import { type BatchSkuLine, mergePickLines } from '@/lib/orders/batches';
import { countOfOrders } from '@/lib/orders/order-texts';
import { getFulfillmentBatch } from '@/services/orders/batches';

/**
 * Resolves to a list even on failure. The batches are fetched together, so one that fails costs
 * the preview of them all.
 */
async function loadPickLines(storeId: string, batchIds: readonly string[]): Promise<BatchSkuLine[]> {
  try {
    const batches = await Promise.all(batchIds.map((id) => getFulfillmentBatch(storeId, id)));
    // A batch without an aggregate adds no lines.
    return mergePickLines(batches.flatMap(({ aggregate }) => aggregate ?? []));
  } catch (error) {
    console.error('[OrdersScreen] Failed to load mark-picked preview', error);
    showWarningToast('Could not load pick list preview');
    // An empty list, unlike a missing one, ends the loading sign and brings up the text that
    // confirming is still possible.
    return [];
  }
}

interface MarkPickedSheetProps extends Pick<ConfirmSheetProps, 'busy' | 'onConfirm' | 'onClose'> {
  storeId: string;
  batchIds: readonly string[];
}

export function MarkPickedSheet({ storeId, batchIds, ...sheet }: MarkPickedSheetProps) {
  // The joined ids are a plain string, which compares equal for the same batches even when the
  // array is a new one.
  const { data: lines } = useLocalData(batchIds.join(), [], () => loadPickLines(storeId, batchIds));
  // Until the lines are there, the hook is called with no products, as it cannot be skipped.
  const { movementLabel } = usePackagingStacks(lines?.map((line) => line.product_key) ?? []);
  // One batch gives '1 batch → Packing', three give '3 batches → Packing'.
  const subtitle = `${batchIds.length} batch${batchIds.length === 1 ? '' : 'es'} → Packing`;
  return (
    <ConfirmSheet {...sheet} title="Mark picked" subtitle={subtitle} confirmLabel="Confirm picked">
      {lines ? null : <ActivityIndicator accessibilityLabel="Loading the pick list" />}
      {lines?.length === 0 ? <OrderText>No SKU aggregate available. You can still confirm.</OrderText> : null}
      {lines?.map((line) => (
        <View key={line.product_key || line.product_name}>
          <OrderText as="strong">{line.product_name}</OrderText>
          <OrderText as="note">{`Qty ${movementLabel(line.product_key, line.total_base_qty)} · ${countOfOrders(line.order_count)}`}</OrderText>
        </View>
      ))}
    </ConfirmSheet>
  );
}
