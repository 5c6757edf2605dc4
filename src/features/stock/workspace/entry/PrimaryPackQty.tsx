/*
 * Shows the quantity field of the primary pack, with a button that leads to the other packs when
 * the product has more than one. The button also tells how many of those are filled in, so that a
 * quantity typed elsewhere isn't overlooked. Below them stands the total of all packs, where it
 * adds something to the figure in the field.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { primaryReceiveUom, qtyBreakdownText, secondaryPackCount, typedBaseQty } from '@/lib/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { Field } from '../Field';
import { useStockloomStyles } from '../styles';
import { type PackEntryProps, unitField } from './pack-fields';
import { QtyInput } from './QtyInput';
import { TypedTotal } from './TypedTotal';

interface Props extends PackEntryProps {
  /**
   * Opening the other packs is left to the caller; nothing here shows them.
   */
  onMore(): void;
  infieldLabel?: string;
  qtyPlaceholder?: string;
  autoFocus?: boolean;
}

/** One field for the largest pack; the others are behind a button. */
export function PrimaryPackQty({ onMore, infieldLabel, qtyPlaceholder, autoFocus, ...entry }: Props) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  // Both are read from entry and not split off it, since unitField needs them there too.
  const { product, qtyByUom } = entry;
  const primary = primaryReceiveUom(product);
  // Above zero it colours the button and replaces the plus icon: 2 gives "+2 more…".
  const others = secondaryPackCount(product, qtyByUom);
  // NaN has a test of its own below, because every comparison with it is false: the row must still
  // appear so that TypedTotal can say what is wrong. A primary pack of factor 1 typed alone gets
  // no total, which would only repeat it. The breakdown in brackets needs a total above zero and
  // another pack in use.
  const total = typedBaseQty(product, qtyByUom);
  return (
    <Field label={infieldLabel}>
      <View style={styles.line}>
        <QtyInput
          {...unitField(entry, primary)}
          fill
          blankWhenZero
          withFractionEntry={false}
          placeholder={qtyPlaceholder}
          autoFocus={autoFocus}
          leading={
            <Text numberOfLines={1} style={[shared.label, styles.pack]}>
              {primary.label}
            </Text>
          }
        />
        {product.uoms.length > 1 ? (
          <Button
            variant="outline"
            accessibilityLabel={`${entry.accessibilityPrefix} more pack sizes`}
            onPress={onMore}
            style={[styles.more, others > 0 && { borderColor: colors.primary, backgroundColor: colors.surfaceAccent }]}
          >
            {others > 0 ? null : <Icon name="add" size={16} color={colors.neutral} />}
            <Text style={[shared.label, others > 0 && { color: colors.primary }]}>
              {others > 0 ? `+${others} more…` : 'more…'}
            </Text>
          </Button>
        ) : null}
      </View>
      {Number.isNaN(total) || (total > 0 && (others > 0 || primary.factor > 1)) ? (
        <View style={shared.row}>
          <TypedTotal product={product} qtyByUom={qtyByUom} />
          {others > 0 && total > 0 ? (
            <Text numberOfLines={1} style={[shared.meta, shared.fill]}>
              ({qtyBreakdownText(product, qtyByUom)})
            </Text>
          ) : null}
        </View>
      ) : null}
    </Field>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  pack: { minWidth: 56, maxWidth: 88, paddingLeft: 4 },
  more: { paddingHorizontal: 12 },
});
