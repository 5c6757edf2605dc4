/*
 * Shows how many products are chosen for price labels and opens the print dialog for them. The
 * choice itself belongs to the parent; only the visibility of the dialog is kept here. Cancel and
 * a finished print both call onDone, with which the parent ends the choosing.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { PrintPriceLabelModal } from '@/components/receipts/PrintPriceLabelModal';
import type { InventoryGridRow } from '@/lib/stock/grid/row';

/** Stands over the rows while products are chosen for price labels. */
export function PriceLabelBar({ chosen, onDone }: { chosen: readonly InventoryGridRow[]; onDone(): void }) {
  // Closing the dialog without printing resets just this, so the chosen products remain and more
  // can be added before the next try.
  const [isPrinting, setIsPrinting] = useState(false);
  return (
    <View style={styles.bar}>
      <RowText weight="semiBold" style={styles.grows}>
        {chosen.length > 0 ? `${chosen.length} selected` : 'Choose products'}
      </RowText>
      <Button size="sm" variant="secondary" title="Cancel" onPress={onDone} />
      <Button size="sm" title="Print labels" disabled={chosen.length === 0} onPress={() => setIsPrinting(true)} />
      <PrintPriceLabelModal
        visible={isPrinting}
        products={chosen}
        onClose={() => setIsPrinting(false)}
        onPrinted={onDone}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 8, marginBottom: 12 },
  grows: { flex: 1 },
});
