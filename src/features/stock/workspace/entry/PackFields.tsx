/*
 * Lays out one quantity field per unit of a product in a row that wraps. The quantities stay with
 * the caller: unitField picks the one for each unit and reports an edit as the whole set. Only the
 * primary receiving unit may take the focus, as several fields asking for it would compete.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { primaryReceiveUom } from '@/lib/stock/workspace';
import { useStockloomStyles } from '../styles';
import { type PackEntryProps, unitField } from './pack-fields';
import { QtyInput } from './QtyInput';

/** A field for every pack of the product, side by side, each with its name inside. */
export function PackFields({ autoFocus, ...entry }: PackEntryProps & { autoFocus?: boolean }) {
  const shared = useStockloomStyles();
  return (
    <View style={styles.fields}>
      {entry.product.uoms.map((unit) => (
        <View key={unit.id} style={styles.field}>
          <QtyInput
            {...unitField(entry, unit)}
            fill
            blankWhenZero
            withFractionEntry={false}
            autoFocus={autoFocus && unit.id === primaryReceiveUom(entry.product).id}
            leading={
              <Text numberOfLines={1} style={[shared.label, styles.name]}>
                {unit.label}
              </Text>
            }
          />
        </View>
      ))}
    </View>
  );
}

/**
 * Each field starts from a width of 128 and grows to fill its row.
 */
const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  field: { flexDirection: 'row', flexGrow: 1, flexBasis: 128 },
  name: { maxWidth: 88, flexShrink: 0 },
});
