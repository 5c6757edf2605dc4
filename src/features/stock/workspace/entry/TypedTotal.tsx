/*
 * Adds up the quantities of all packs in base units and shows the sum as a badge, or the reason as
 * an alert when they can't be added.
 */
import { Text } from '@/components/base/Text';
import { StatusBadge } from '@/components/kit';
import { baseUnitsLabel, type QtyByUom, type StockloomProduct, uomQtyToBase } from '@/lib/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloomStyles } from '../styles';

/** What the typed packs come to, or why they are no quantity yet. */
export function TypedTotal({ product, qtyByUom }: { product: StockloomProduct; qtyByUom: QtyByUom }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const total = uomQtyToBase(product, qtyByUom);
  // Zero is a valid total too, only in a neutral tone.
  return total.ok ? (
    <StatusBadge label={baseUnitsLabel(product, total.base)} tone={total.base > 0 ? 'primary' : 'neutral'} />
  ) : (
    <Text role="alert" style={[shared.label, shared.fill, { color: colors.warningStrong }]}>
      {total.message}
    </Text>
  );
}
