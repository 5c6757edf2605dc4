/*
 * Opens a sheet with a quantity field for each pack of one product, the largest first, and the
 * running total in its footer. It keeps no draft set of quantities: edits go straight to the
 * caller and return through qtyByUom. Closing it therefore confirms nothing and undoes nothing.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { asUnitsHeader, formatGhs, type StockloomProduct, timesUnitsHint } from '@/lib/stock/workspace';
import { useStockloomStyles } from '../styles';
import { type PackEntryProps, unitField } from './pack-fields';
import { QtyInput } from './QtyInput';
import { TypedTotal } from './TypedTotal';

interface Props extends Pick<PackEntryProps, 'qtyByUom' | 'onChange'> {
  visible: boolean;
  product?: StockloomProduct | null;
  onClose(): void;
  onClear(): void;
  /**
   * Adds the buying cost to each pack; a cost that is missing or zero is shown as a dash.
   */
  showCatalogCost?: boolean;
}

/** Every pack size of a product. What is typed reaches the caller at once. */
export function UomPackModal({ visible, product, qtyByUom, onChange, onClose, onClear, showCatalogCost }: Props) {
  const shared = useStockloomStyles();
  const { currencyCode } = useOutletMoney();
  // Must stay below the hooks, which have to run in the same order on every render, also while the
  // sheet is closed.
  if (!product || !visible) return null;
  const entry = { product, qtyByUom, onChange, accessibilityPrefix: 'Pack' };
  // Clear doesn't close the sheet by itself; both buttons only call the caller.
  const footer = (
    <>
      <View style={[shared.productRow, shared.row]}>
        <Text style={[shared.meta, shared.fill]}>{asUnitsHeader(product)}</Text>
        <TypedTotal product={product} qtyByUom={qtyByUom} />
      </View>
      <View style={shared.row}>
        <Button title="Clear" variant="outline" onPress={onClear} />
        <Button title="Done" onPress={onClose} style={shared.fill} />
      </View>
    </>
  );
  // The units are copied before sorting, because sort works in place and would reorder the
  // product's own list. Factors 1, 12 and 6 come out as 12, 6 and 1. A fractional unit isn't laid
  // out as a row, since its field brings numerator and denominator along and needs the width.
  return (
    <Sheet visible scroll title={product.name} onClose={onClose} footer={footer}>
      {[...product.uoms]
        .sort((a, b) => b.factor - a.factor)
        .map((unit) => (
          <View key={unit.id} style={[shared.productRow, !unit.isFractional && shared.row]}>
            <View style={!unit.isFractional && shared.fill}>
              <Text style={shared.name}>{unit.label}</Text>
              <Text style={shared.meta}>
                {timesUnitsHint(product, unit.factor)}
                {showCatalogCost ? ` · Cost ${unit.buyCostGhs ? formatGhs(unit.buyCostGhs, currencyCode) : '—'}` : ''}
              </Text>
            </View>
            <QtyInput {...unitField(entry, unit)} blankWhenZero width={96} />
          </View>
        ))}
    </Sheet>
  );
}
