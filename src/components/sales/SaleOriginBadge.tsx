/*
 * Shows where a sale was made as a small icon, with the origin's label for screen readers because
 * no text is drawn.
 */
import { View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { type SaleOrigin, saleOriginLabel } from '@/lib/sales/sale-origin';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Indexed by origin below, so an origin added to the type without an icon here fails the type
 * check.
 */
export const SALE_ORIGIN_ICONS = { field: 'bus-outline', till: 'storefront-outline' } as const;

export function SaleOriginBadge({ origin, compact = false }: { origin: SaleOrigin; compact?: boolean }) {
  const colors = useThemeColor();
  const color = origin === 'field' ? colors.primaryStrong : colors.neutral;
  return (
    <View role="img" aria-label={saleOriginLabel(origin)} accessibilityHint="Sale origin">
      <Icon name={SALE_ORIGIN_ICONS[origin]} size={compact ? 14 : 16} color={color} />
    </View>
  );
}
