/*
 * Small pieces that a cart line is put together from: the mark for missing stock, the unit price
 * and the label for a partner's price. They take the line or a flag from the parent and read the
 * rest, such as whether an order is being taken or which partner prices apply, from the cart
 * store. Wording and prices are worked out by the helpers in lib/cart; the pieces choose what to
 * show and leave out what doesn't apply.
 */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { cartLineStruckOriginalCents } from '@/lib/cart/line-display';
import { resolvePartnerBookLineLabel } from '@/lib/cart/partner-labels';
import type { CartLine } from '@/lib/cart/records';
import { isTakingOrder } from '@/lib/cart/stock-caps';
import { formatCurrency } from '@/lib/money';
import { useCartStore } from '@/stores/cart/cart-store';
import { useThemeColor } from '@/theme/theme-store';

const OUT_OF_STOCK = 'Currently out of stock';

/** A crossed-out box that says what it means when pressed. */
export function OutOfStockIcon() {
  const colors = useThemeColor();
  // Belongs to this one icon: a second press closes the bubble, and opening another line's bubble
  // leaves this one open.
  const [isExplained, setIsExplained] = useState(false);
  return (
    <Pressable
      role="img"
      accessibilityLabel={OUT_OF_STOCK}
      hitSlop={10}
      onPress={() => setIsExplained(!isExplained)}
      style={styles.mark}
    >
      <Icon name="cube-outline" size={18} color={colors.neutralStrong} />
      <View style={[styles.stroke, { backgroundColor: colors.neutralStrong }]} />
      {isExplained ? (
        <AppText
          variant="sm"
          weight="medium"
          style={[styles.bubble, { backgroundColor: colors.neutralStrong, color: colors.backgroundStrong }]}
        >
          {OUT_OF_STOCK}
        </AppText>
      ) : null}
    </Pressable>
  );
}

/**
 * Gives the children back unwrapped while there is stock or the cart is taking an order, so the
 * mark costs no room then. Otherwise the children may shrink and the icon keeps its place beside
 * them.
 */
export function WithOutOfStockIcon({ outOfStock, children }: { outOfStock: boolean; children: ReactNode }) {
  const takesOrder = useCartStore(isTakingOrder);
  if (!outOfStock || takesOrder) return children;
  return (
    <View style={styles.beside}>
      <View style={styles.shrinks}>{children}</View>
      <OutOfStockIcon />
    </View>
  );
}

interface CartUnitPriceProps {
  item: CartLine;
  currencyCode: string;
  style?: StyleProp<TextStyle>;
  suffix?: string;
  numberOfLines?: number;
}

export function CartUnitPrice({ item, currencyCode, style, suffix = '', numberOfLines }: CartUnitPriceProps) {
  const colors = useThemeColor();
  const price = formatCurrency(item.price_cents, currencyCode);
  // Null means that there is nothing to cross out. A line with price_cents 800 and a struck 1000
  // shows the formatted 1000 crossed out, a space, then the formatted 800 and the suffix. A struck
  // 0 is not null and would be shown too.
  const struck = cartLineStruckOriginalCents(item);
  const original = struck === null ? null : formatCurrency(struck, currencyCode);
  return (
    <AppText
      variant="sm"
      numberOfLines={numberOfLines}
      accessibilityLabel={original ? `Original price ${original}. New unit price ${price}` : undefined}
      style={[{ color: colors.neutral }, style]}
    >
      {original ? (
        <AppText variant="sm" style={[styles.struck, { color: colors.neutral }]}>
          {original}
        </AppText>
      ) : null}
      {`${original ? ' ' : ''}${price}${suffix}`}
    </AppText>
  );
}

/** Says why a line doesn't sell at the shelf price. */
export function PartnerBookLineLabel({ item, compact = false }: { item: CartLine; compact?: boolean }) {
  const colors = useThemeColor();
  const book = useCartStore((cart) => cart.partnerPricing);
  const isAgreed = item.price_source === 'agreed';
  // An agreed price wins over the book, so the book isn't asked for such a line. For other lines
  // an empty answer hides the label altogether.
  const label = isAgreed ? 'Dynamic' : resolvePartnerBookLineLabel(item, book);
  if (!label) return null;
  const size = compact ? 11 : 12;
  return (
    <View role="group" aria-label={isAgreed ? 'Dynamic pricing line' : `Partner price: ${label}`} style={styles.label}>
      <Icon name={isAgreed ? 'pricetag-outline' : 'book-outline'} size={size} color={colors.textSecondary} />
      <AppText
        variant={null}
        numberOfLines={1}
        style={[styles.shrinks, { fontSize: size, color: colors.textSecondary }]}
      >
        {label}
      </AppText>
    </View>
  );
}

/**
 * The bubble is placed absolutely, so opening it moves nothing in the row, and the zIndex on the
 * row around it lifts it over neighbours that are drawn later.
 */
const styles = StyleSheet.create({
  beside: { flexDirection: 'row', alignItems: 'center', gap: 6, zIndex: 1 },
  shrinks: { flexShrink: 1 },
  mark: { alignItems: 'center', justifyContent: 'center' },
  stroke: { position: 'absolute', width: 22, height: 1.5, transform: [{ rotate: '-45deg' }] },
  bubble: {
    position: 'absolute',
    bottom: 24,
    left: -72,
    width: 168,
    paddingVertical: 6,
    paddingHorizontal: 10,
    borderRadius: 6,
    textAlign: 'center',
    pointerEvents: 'none',
  },
  struck: { textDecorationLine: 'line-through' },
  label: { flexDirection: 'row', alignItems: 'center', gap: 4 },
});
