/*
 * Lists the units in which a product can be sold, each as a card with its price, its size and a
 * stepper for the quantity. The cards hold no state: quantity and limits are worked out from the
 * cart's lines on each render, and taps go up to the caller, which changes the cart. A unit at its
 * stock limit loses its add actions and may tell why.
 */
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { SellRuleLine } from '@/components/cart/SellRuleLine';
import { Stepper } from '@/components/cart/Stepper';
import { useIgnoresStockCap } from '@/components/cart/use-ignores-stock-cap';
import { useNow } from '@/components/dates/use-now';
import { Hint } from '@/components/kit/Words';
import { eligibleRegisterSellOptions } from '@/lib/cart/sell-options';
import { getPosSellOptionUnsupportedReason } from '@/lib/cart/sell-quantity';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import type { SellOption } from '@/lib/catalog/product';
import { formatCurrency } from '@/lib/money';
import { unitSizeText } from '@/lib/quantities/packaging';
import { useCartStore } from '@/stores/cart';
import { rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import type { RegisterProduct } from '../catalog/register-product';
import { getAvailableBaseQuantity, resolveBaseUnitLabel } from '../tiles/stock-rules';
import { type Direction, lineOfUnit, lineStockMaximum } from './sell-actions';
import { PRICE_CLOCK_MS, useUnitPrice } from './use-unit-price';

interface PosSellUnitCardsProps {
  product: RegisterProduct;
  currencyCode: string;
  /** The card itself was tapped. */
  onChoose: (option: SellOption) => void;
  /**
   * The step is -1 or 1, not the new quantity.
   */
  onChangeQuantity: (option: SellOption, step: Direction) => void;
  onEditQuantity: (option: SellOption) => void;
}

export function PosSellUnitCards(props: PosSellUnitCardsProps) {
  return (
    <View style={styles.list}>
      {eligibleRegisterSellOptions(props.product).map((option) => (
        <UnitCard key={option.uom_id} option={option} {...props} />
      ))}
    </View>
  );
}

/**
 * The tap area fills the whole card and lies behind the rest. The words and the notice let touches
 * through to it, while the stepper comes later in the tree and keeps its own taps.
 */
function UnitCard({
  product,
  option,
  currencyCode,
  onChoose,
  onChangeQuantity,
  onEditQuantity,
}: PosSellUnitCardsProps & { option: SellOption }) {
  const colors = useThemeColor();
  const lines = useCartStore((cart) => cart.items);
  const ignoreStockCap = useIgnoresStockCap();
  // The clock renders the card again from time to time, so a price that depends on the time
  // doesn't stay on the screen after it has ended.
  const { unitPriceCents } = useUnitPrice(product, option, useNow(PRICE_CLOCK_MS));
  // Undefined while this unit is not in the cart. Once it is, the card shows the line's own price
  // and not the current one, so that it agrees with the cart.
  const line = lineOfUnit(lines, product, option);
  const quantity = line?.quantity ?? 0;
  const title = option.display_name || option.uom_name || 'Unit';
  const limit = lineStockMaximum(lines, product, option);
  // A limit of null means no limit, and has to be ruled out first: compared as a number it would
  // act as 0 and block every unit. At the limit, both the card's tap and the plus are off, while
  // minus and editing still work.
  const isFull = limit !== null && quantity >= limit;
  // Counted in base units, not in this card's unit. Null stands for a stock cap that is ignored,
  // and then the card has no notice row at all.
  const available = ignoreStockCap
    ? null
    : getAvailableBaseQuantity(product.stock_quantity, lines, product.id, line?.id);
  const baseUnits = (count: number | null) => resolveBaseUnitLabel(product, product.packaging, count);
  // Called with the real stock for the text to show, and with 0 for the hidden text that keeps the
  // room.
  const noticeOf = (left: number | null) =>
    getPosSellOptionUnsupportedReason(option, {
      availableBaseQuantity: left,
      baseUnitLabel: baseUnits(left),
      unitDisplayName: title,
      packaging: product.packaging,
    });
  // The reason is worked out only at the limit, so a card with stock left shows none.
  const notice = isFull ? noticeOf(available) : null;
  const { conversion_factor: factor } = option;
  // A unit larger than the base is told as a number of base units: a factor of 12 gives "12" and
  // the base unit's word for twelve. One below 1, such as 0.5, would read badly that way and gets
  // its text from unitSizeText.
  const size = factor < 1 ? unitSizeText(factor, baseUnits(1)) : `${factor} ${baseUnits(factor)}`;
  // A factor of 1 is the base unit itself, so its size would say nothing new next to the price.
  const holds = factor === 1 ? '' : ` · ${size}`;

  return (
    <View style={[styles.card, { borderColor: quantity > 0 ? colors.primary : colors.surfaceBorderStrong }]}>
      <Pressable
        role="button"
        accessibilityLabel={`Add ${title}`}
        disabled={isFull}
        onPress={() => onChoose(option)}
        style={({ pressed, hovered }) => [styles.target, (pressed || hovered) && rowHighlight(colors)]}
      />
      <View style={styles.words}>
        <AppText weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Hint>{`${formatCurrency(line?.price_cents ?? unitPriceCents, currencyCode)}${holds}`}</Hint>
        <SellRuleLine source={option} />
      </View>
      <Stepper
        name={title}
        quantity={quantity}
        quantityLabel={`${title}: ${formatQuantity(quantity)} in cart`}
        onDecrease={quantity > 0 ? () => onChangeQuantity(option, -1) : undefined}
        onIncrease={isFull ? undefined : () => onChangeQuantity(option, 1)}
        onEdit={() => onEditQuantity(option)}
      />
      {available === null ? null : (
        // Its room is there from the start: a card that grew would move "+" away from under the finger.
        <View style={styles.notice}>
          <View aria-hidden style={styles.unseen}>
            <Notice text={`${noticeOf(0)}00`} />
          </View>
          {notice ? <Notice text={notice} style={StyleSheet.absoluteFill} /> : null}
        </View>
      )}
    </View>
  );
}

/**
 * Used twice for each card: once unseen, with two more characters as a reserve for longer numbers,
 * to set the height, and once laid over that with the real text. Both have to share the same text
 * style, or the reserved height would not fit.
 */
function Notice({ text, style }: { text: string; style?: StyleProp<TextStyle> }) {
  const { danger } = useThemeColor();
  return (
    <AppText variant="sm" style={[{ color: danger }, style]}>
      <Icon name="alert-circle-outline" size={14} color={danger} /> {text}
    </AppText>
  );
}

/**
 * The notice takes the full width, so flexWrap puts it on a row of its own below the words and the
 * stepper. The tap area's corner radius is one less than the card's, because it lies inside a
 * border of 1.
 */
const styles = StyleSheet.create({
  list: { gap: 8 },
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 2,
    padding: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  target: { ...StyleSheet.absoluteFill, borderRadius: KIT_RADIUS.card - 1 },
  words: { flex: 1, gap: 2, pointerEvents: 'none' },
  notice: { width: '100%', pointerEvents: 'none' },
  unseen: { opacity: 0 },
});
