/*
 * Sets a column for each unit beside a last column with the total. An edit goes through unitField
 * to the caller as a full set of quantities, and the total follows once the caller passes that set
 * back as qtyByUom. With units A and B both empty, typing 3 under A reports A as 3 and B as 0.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { asUnitsHeader, timesUnitsHint } from '@/lib/stock/workspace';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useStockloomStyles } from '../styles';
import { type PackEntryProps, unitField } from './pack-fields';
import { QtyInput } from './QtyInput';
import { TypedTotal } from './TypedTotal';

/** A field for each unit of the product, and what they come to. */
export function ProductUomQtyFields({
  compact,
  blankWhenZero,
  ...entry
}: PackEntryProps & { compact?: boolean; blankWhenZero?: boolean }) {
  const shared = useStockloomStyles();
  const { product } = entry;
  return (
    <View style={styles.columns}>
      {product.uoms.map((unit) => (
        <View key={unit.id} style={styles.column}>
          <Text style={shared.label}>{unit.label}</Text>
          <Text style={shared.meta}>{timesUnitsHint(product, unit.factor)}</Text>
          <QtyInput
            {...unitField(entry, unit)}
            compact={compact}
            blankWhenZero={blankWhenZero}
            withFractionEntry={false}
          />
        </View>
      ))}
      <View style={styles.column}>
        <Text style={shared.meta}>{asUnitsHeader(product)}</Text>
        <View style={styles.total}>
          <TypedTotal product={product} qtyByUom={entry.qtyByUom} />
        </View>
      </View>
    </View>
  );
}

/**
 * Columns line up at their lower edge, so the fields stay level when a label above them wraps. The
 * total is at least a touch target high and centred, to sit beside the fields.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 12 },
  column: { gap: 4 },
  total: { minHeight: TOUCH_TARGET, flexDirection: 'row', alignItems: 'center' },
});
