import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { PrintPriceLabelModal } from '@/components/receipts/PrintPriceLabelModal';
import type { InventoryGridRow } from '@/lib/stock/grid/row';
import { INVENTORY_GRID_TABLES, readBasePrices } from '@/services/stock/grid/queries';
import { useAuthStore } from '@/stores/auth-store';

/** Stands over the rows while products are chosen for price labels. */
export function PriceLabelBar({ chosen, onDone }: { chosen: readonly InventoryGridRow[]; onDone(): void }) {
  const outlet = useAuthStore((auth) => auth.selectedStore);
  const [isPrinting, setIsPrinting] = useState(false);
  const storeId = outlet?.id ?? '';
  const ids = chosen.map(({ id }) => id);
  // A price may change while others are chosen, and the search may hide the product by then.
  const prices = useLocalData(JSON.stringify([storeId, ids]), INVENTORY_GRID_TABLES, () =>
    readBasePrices(storeId, ids),
  );
  return (
    <View style={styles.bar}>
      <RowText weight="semiBold" style={styles.grows}>
        {chosen.length > 0 ? `${chosen.length} selected` : 'Choose products'}
      </RowText>
      <Button size="sm" variant="secondary" title="Cancel" onPress={onDone} />
      <Button size="sm" title="Print labels" disabled={chosen.length === 0} onPress={() => setIsPrinting(true)} />
      <PrintPriceLabelModal
        visible={isPrinting}
        products={chosen.map((row) => ({ ...row, price_cents: prices.data?.get(row.id) ?? row.priceCents }))}
        storeName={outlet?.name}
        currencyCode={outlet?.currency_code}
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
