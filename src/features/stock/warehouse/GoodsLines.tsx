import { StyleSheet, View } from 'react-native';
import { RowText, Rule } from '@/components/kit/LongList';
import { type ServerTransferItem, warehouseItemQtyLabel } from '@/lib/stock/transfer';

/** The goods of a transfer or a delivery, a line each. */
export function GoodsLines({ items }: { items: readonly ServerTransferItem[] }) {
  return (
    <View>
      {items.map((item, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one product may stand in two lines, and nothing is kept in a row
        <View key={at}>
          {at > 0 ? <Rule /> : null}
          <View style={styles.item}>
            <View style={styles.words}>
              <RowText weight="semiBold" numberOfLines={2}>
                {item.product_name || item.product_id}
              </RowText>
              {item.sku ? <RowText tone="neutral">{item.sku}</RowText> : null}
            </View>
            <RowText weight="semiBold">{warehouseItemQtyLabel(item)}</RowText>
          </View>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingVertical: 12,
  },
  words: { flex: 1, minWidth: 0, gap: 2 },
});
