/*
 * Shows one cart line at checkout: a stepper, the name with any stock or sale notes, and the line
 * total. The row itself only displays; the stepper reads the limits and writes the new quantity to
 * the cart store, or removes the line there. The sibling lines are passed through to the stepper
 * because the highest quantity is worked out with them.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { CartUnitPrice, PartnerBookLineLabel, WithOutOfStockIcon } from '@/components/cart/line-parts';
import { FittedFigure } from '@/components/money/FittedFigure';
import { cartLineStruckOriginalCents } from '@/lib/cart/line-display';
import type { CartLine } from '@/lib/cart/records';
import { stepSellQuantity } from '@/lib/cart/sell-quantity';
import { getCartLineMaxQuantity, lineIsOutOfStock, unsellableReason } from '@/lib/cart/stock-caps';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import { formatCurrency } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';
import { useCartStore } from '@/stores/cart/cart-store';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Sets the drawn size of a step button and is also given to touchSlop, so the touch area follows
 * when this changes.
 */
const STEP_BUTTON = 32;

interface StepperProps {
  line: CartLine;
  siblingItems: readonly CartLine[];
  ignoreStockLimit: boolean;
}

/**
 * The stepper's props are gathered by the rest pattern and passed on whole. isShort comes from the
 * caller and is not worked out from the line here.
 */
export function CheckoutLineRow({
  isShort,
  currency,
  ...stepper
}: StepperProps & { isShort: boolean; currency: string }) {
  const colors = useThemeColor();
  const { line } = stepper;
  const unsellable = unsellableReason(line);
  // Shared by the name, the shortage note and the total, so a short line stands out in all three.
  const color = isShort ? colors.warningStrong : colors.neutralStrong;
  // The name and the trimmed unit label are joined with a dot, and a missing or blank label leaves
  // no dot behind. The shortage and the reason a line can't be sold are independent and can show
  // together. The unit price appears when there is an original price to strike; the test is
  // against null, so 0 would still count as one.
  return (
    <View style={[styles.row, { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder }]}>
      <CheckoutLineStepper {...stepper} />
      <View style={styles.words}>
        <WithOutOfStockIcon outOfStock={lineIsOutOfStock(line)}>
          <AppText variant="sm" weight="semiBold" numberOfLines={2} style={{ color }}>
            {[line.name, line.selected_uom_label?.trim()].filter(Boolean).join(' · ')}
          </AppText>
        </WithOutOfStockIcon>
        {isShort ? (
          <AppText variant="sm" style={{ color }}>
            Not enough stock for Take now
          </AppText>
        ) : null}
        {unsellable ? (
          <AppText variant="sm" weight="semiBold" style={{ color: colors.danger }}>
            {unsellable}
          </AppText>
        ) : null}
        {cartLineStruckOriginalCents(line) === null ? null : <CartUnitPrice item={line} currencyCode={currency} />}
        <PartnerBookLineLabel item={line} compact />
      </View>
      <View style={styles.amount}>
        <FittedFigure
          text={formatCurrency(lineTotalCents(line.price_cents, line.quantity, currency), currency)}
          smallest={0.6}
          style={[styles.figure, { color }]}
        />
      </View>
    </View>
  );
}

function CheckoutLineStepper({ line, siblingItems, ignoreStockLimit }: StepperProps) {
  const colors = useThemeColor();
  const updateQuantity = useCartStore((cart) => cart.updateQuantity);
  const removeFromCart = useCartStore((cart) => cart.removeFromCart);
  // Bounds both buttons, since each passes it to stepSellQuantity.
  const maximum = getCartLineMaxQuantity(line, siblingItems, ignoreStockLimit);
  // The text comes from selected_quantity, while the steps and the line total work on quantity.
  // Keep the two apart when changing either.
  const quantity = formatQuantity(line.selected_quantity);

  // The next quantity decides what the button does: null disables it, 0 removes the line, and any
  // other number is stored. Testing for truth in onPress is enough, because a disabled button
  // isn't pressed.
  const button = (verb: string, icon: IconName, next: number | null) => (
    <Pressable
      role="button"
      accessibilityLabel={`${verb} ${line.name}`}
      disabled={next === null}
      hitSlop={touchSlop(STEP_BUTTON)}
      onPress={() => (next ? updateQuantity(line.id, next) : removeFromCart(line.id))}
      style={({ pressed }) => [
        styles.step,
        { backgroundColor: colors.primarySoft },
        pressed && { opacity: OPACITY.pressed },
        next === null && { opacity: OPACITY.disabled },
      ]}
    >
      <Icon name={icon} size={18} color={colors.primary} />
    </Pressable>
  );
  // Both steps are worked out before any press, from the line as rendered, so each button already
  // knows whether it can act and shows it.
  return (
    <View style={styles.stepper}>
      {button('Decrease', 'remove', stepSellQuantity(line.quantity, -1, line, maximum))}
      <AppText
        weight="semiBold"
        accessibilityLabel={`Quantity ${quantity}`}
        style={[styles.quantity, { color: colors.neutralStrong }]}
      >
        {quantity}
      </AppText>
      {button('Increase', 'add', stepSellQuantity(line.quantity, 1, line, maximum))}
    </View>
  );
}

/**
 * The words take the free width while the total stays within 104. Figures of equal width and the
 * minimum of 32 for the quantity keep the buttons from shifting as the number changes from 1 to 2.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderBottomWidth: 1,
  },
  words: { flex: 1 },
  amount: { maxWidth: 104 },
  figure: { fontSize: FONT_SIZE.md, fontWeight: '600', textAlign: 'right', fontVariant: ['tabular-nums'] },
  stepper: { flexDirection: 'row', alignItems: 'center' },
  step: {
    width: STEP_BUTTON,
    height: STEP_BUTTON,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.pill,
  },
  quantity: { minWidth: 32, paddingHorizontal: 4, textAlign: 'center', fontVariant: ['tabular-nums'] },
});
