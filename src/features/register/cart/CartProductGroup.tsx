/*
 * Renders one product of the cart: a head with name and remove button, then a block for each of
 * its lines with price, stepper and total. The look settings pass from the group down to the lines
 * unchanged, and each line also receives its siblings, because its maximum is worked out against
 * them. Steps and removals go straight to the line actions, while a tap on the quantity is handed
 * up to the list. The group is memoised on the identity of its lines, so a change to one product
 * leaves the others undrawn.
 */
import { Fragment, memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { CartUnitPrice, PartnerBookLineLabel, WithOutOfStockIcon } from '@/components/cart/line-parts';
import { SellRuleLine } from '@/components/cart/SellRuleLine';
import { Stepper } from '@/components/cart/Stepper';
import { useIgnoresStockCap } from '@/components/cart/use-ignores-stock-cap';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import { type CartGroup, cartGroupTotalCents, cartLineTotalCents, getCartLineUnitLabel } from '@/lib/cart/groups';
import type { CartLine } from '@/lib/cart/records';
import { formatSellQuantityValue, stepSellQuantity } from '@/lib/cart/sell-quantity';
import { getCartLineMaxQuantity, lineIsOutOfStock, unsellableReason } from '@/lib/cart/stock-caps';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import { numberInName } from '@/lib/catalog/product-codes';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { handleUpdateQuantity, removeLines } from './line-actions';

interface LineLook {
  currencyCode: string;
  /** A line in one row, where there is width for it. */
  dense: boolean;
  /**
   * Must keep its identity between renders, since the memo check compares it. A state setter does;
   * an inline arrow function would redraw every group each time.
   */
  onEditQuantity: (line: CartLine) => void;
}

interface CartProductGroupProps extends LineLook {
  group: CartGroup;
}

/** Groups are made anew from every cart, but a line that stays is the same record. */
const isSameGroup = (before: CartProductGroupProps, now: CartProductGroupProps) =>
  before.currencyCode === now.currencyCode &&
  before.dense === now.dense &&
  before.onEditQuantity === now.onEditQuantity &&
  before.group.lines.length === now.group.lines.length &&
  before.group.lines.every((line, at) => line === now.group.lines[at]);

/**
 * Redraws from props when `isSameGroup` finds a difference. That check compares line records by
 * reference, so a line must be replaced when it changes; one altered in place would keep its old
 * figures on screen.
 */
export const CartProductGroup = memo(function CartProductGroup({ group, ...look }: CartProductGroupProps) {
  const colors = useThemeColor();
  const { name, lines } = group;
  // With a single line, the line's own total is already the product's total, so the head leaves
  // out the sum. With several, the head adds the sum and the remove button says "all", as it takes
  // every line of the product.
  const hasUnits = lines.length > 1;
  return (
    <View role="listitem" style={[styles.group, { borderColor: colors.surfaceBorder }]}>
      <View style={[styles.row, styles.head]}>
        <View style={styles.words}>
          <WithOutOfStockIcon outOfStock={lines.some(lineIsOutOfStock)}>
            <AppText
              variant="sm"
              weight="semiBold"
              numberOfLines={lines.some(numberInName) ? undefined : 2}
              style={{ color: colors.neutralStrong }}
            >
              {name}
            </AppText>
          </WithOutOfStockIcon>
          {hasUnits ? (
            <Hint>{`${lines.length} units · ${formatCurrency(cartGroupTotalCents(group, look.currencyCode), look.currencyCode)}`}</Hint>
          ) : null}
        </View>
        <View style={styles.remove}>
          <IconButton
            label={`Remove ${hasUnits ? 'all ' : ''}${name}`}
            icon="close"
            side={32}
            color={colors.neutralSubtle}
            onPress={() => removeLines(lines)}
          />
        </View>
      </View>
      {lines.map((line) => (
        <Fragment key={line.id}>
          <LineBlock line={line} siblings={lines} {...look} />
          <Unsellable line={line} />
        </Fragment>
      ))}
    </View>
  );
}, isSameGroup);

function Unsellable({ line }: { line: CartLine }) {
  const colors = useThemeColor();
  // Asked for each line separately, so in a product with two units the alert stands directly under
  // the unit it concerns.
  const reason = unsellableReason(line);
  return reason ? (
    <AppText role="alert" variant="sm" weight="semiBold" style={{ color: colors.danger }}>
      {reason}
    </AppText>
  ) : null;
}

interface LineProps extends LineLook {
  line: CartLine;
  /** All lines of its product. */
  siblings: readonly CartLine[];
}

function LineBlock(props: LineProps) {
  const { line, siblings, currencyCode, dense } = props;
  const colors = useThemeColor();
  // A line without a unit label still needs a name once it has siblings, or its row could not be
  // told from theirs. Alone it stays null, and the price gets the suffix " each" instead, unless
  // the line is fractional.
  const unit = getCartLineUnitLabel(line) ?? (siblings.length > 1 ? 'Unit' : null);
  // Shown for units that hold more than one base unit: a factor of 12 with a base quantity of 24
  // adds " · base 24" after the unit, while a factor of 1 adds nothing. It is part of the unit
  // text, so it does not appear when there is no unit to show.
  const base = line.conversion_factor <= 1 ? '' : ` · base ${formatSellQuantityValue(line.base_quantity)}`;
  return (
    <View style={dense ? styles.row : styles.stacked}>
      <View style={dense ? styles.words : styles.inLine}>
        {unit ? (
          <AppText variant="sm" weight="medium" numberOfLines={2} style={{ color: colors.neutralStrong }}>
            {`${unit}${base}`}
          </AppText>
        ) : null}
        <CartUnitPrice item={line} currencyCode={currencyCode} suffix={unit || line.is_fractional ? '' : ' each'} />
        <PartnerBookLineLabel item={line} compact />
        <SellRuleLine source={line} />
      </View>
      <View style={styles.row}>
        <LineStepper {...props} />
        <View style={dense ? styles.totalColumn : styles.words}>
          <FittedFigure
            text={formatCurrency(cartLineTotalCents(line, currencyCode), currencyCode)}
            smallest={0.6}
            style={[styles.total, { color: colors.neutralStrong }]}
          />
        </View>
      </View>
    </View>
  );
}

function LineStepper({ line, siblings, onEditQuantity }: LineProps) {
  // The siblings go along because lines of one product are capped together, not each by itself. A
  // null maximum means no cap, which is why the decrease below falls back to `down` itself.
  const max = getCartLineMaxQuantity(line, siblings, useIgnoresStockCap());
  // Null or zero here means there is no smaller quantity to sell: the stepper is told it is on the
  // last step, and a decrease removes the line. Otherwise the result is also held to the maximum,
  // so a step to 9 under a maximum that has dropped to 4 sends 4.
  const down = stepSellQuantity(line.quantity, -1, line, max);
  // Null when no higher step is allowed; the stepper then gets no increase handler at all.
  const up = stepSellQuantity(line.quantity, 1, line, max);
  return (
    <Stepper
      name={line.name}
      quantity={line.quantity}
      quantityLabel={`Qty ${formatQuantity(line.quantity)} ${line.name}`}
      isLastStep={!down}
      // Also from above a maximum that has fallen since: the way down is never refused.
      onDecrease={() => (down ? handleUpdateQuantity(line, Math.min(down, max ?? down)) : removeLines([line]))}
      onIncrease={up === null ? undefined : () => handleUpdateQuantity(line, up)}
      onEdit={() => onEditQuantity(line)}
    />
  );
}

/**
 * `minWidth: 0` lets the text column shrink below its content's width, so a long name wraps or is
 * cut instead of pushing the stepper and total out. The fixed total column keeps the amounts of
 * dense rows aligned under each other.
 */
const styles = StyleSheet.create({
  group: { gap: 8, paddingVertical: 12, borderBottomWidth: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  head: { alignItems: 'flex-start', zIndex: 1 },
  remove: { margin: -8, marginLeft: 0 },
  stacked: { gap: 4 },
  words: { flex: 1, minWidth: 0 },
  inLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  totalColumn: { width: 88 },
  total: { fontSize: FONT_SIZE.md, fontWeight: '700', textAlign: 'right', fontVariant: ['tabular-nums'] },
});
