/*
 * Asks how much of a product a cart line should hold, by typing, stepping or quick-add chips. The
 * field's text and its last readable value are kept as state, and the amount, the line's total and
 * the price are worked out from them on each render. Steps and chips calculate with the line's
 * total, then write back the part that goes beyond what the cart has. The confirm button and a
 * scan that comes in between use the same judgement: a number goes to onUpdate, whose answer
 * decides whether the editor closes, and a refusal is shown to the user.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { SellRuleLine } from '@/components/cart/SellRuleLine';
import { Button, KIT_RADIUS, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import { showAlert } from '@/components/overlays/alerts';
import { showWarningToast } from '@/components/overlays/toast';
import {
  formatSellQuantityValue,
  getMaxSellQuantity,
  parseSellQuantityInput,
  roundSellQuantity,
  sanitizeQuantityInput,
  stepSellQuantity,
} from '@/lib/cart/sell-quantity';
import { formatQuantity, quickAddAmounts, type SellUnit, unitLabel, unitNoun } from '@/lib/cart/unit-quantity';
import { formatCurrency } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';
import { typedQuantity } from '@/lib/quantities/typed';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { useThemeColor } from '@/theme/theme-store';
import { useTypeScale } from '@/theme/use-type-scale';
import { applyQuickAdd, judgeTypedQuantity, quickAddLabel } from './quantity-rules';
import { holdTypedQuantity } from './typed-quantity';

interface QuantityEditorProps {
  name: string;
  /**
   * Null for a product without units. The field then asks for the whole-number keypad and no price
   * total is shown.
   */
  unit: SellUnit | null;
  /** In the cart now. */
  quantity: number;
  /** What is typed comes on top of that. */
  adds?: boolean;
  /**
   * Limits the whole line, including what is already in the cart. Null means that stock sets no
   * limit.
   */
  stockMax: number | null;
  /**
   * Shown as the price of one unit, and used for the total when no priceAt is given.
   */
  unitPriceCents: number;
  /** Of one, when the line has so many. */
  priceAt?: (quantity: number) => number;
  currencyCode: string;
  /** 0 takes the line away. False keeps the editor open. */
  onUpdate: (quantity: number) => boolean;
  /**
   * Called on cancelling, and after onUpdate has returned true.
   */
  onClose: () => void;
}

export function QuantityEditor({
  name,
  unit,
  quantity,
  adds = false,
  stockMax,
  unitPriceCents,
  priceAt = () => unitPriceCents,
  currencyCode,
  onUpdate,
  onClose,
}: QuantityEditorProps) {
  const colors = useThemeColor();
  const fontSize = useTypeScale().xl;
  // The part of the line that the field leaves out. When replacing it is 0, so the field stands
  // for the whole line.
  const already = adds ? quantity : 0;
  // Empty when adding and for a line that doesn't exist yet, so that the placeholder shows.
  // takeOver also compares with it to see whether anything was entered.
  const first = quantity > already ? formatSellQuantityValue(quantity) : '';
  const [field, setField] = useState<{ value: string; lastValidValue: string; notice?: string | null }>({
    value: first,
    lastValidValue: first,
  });
  // Text that a step or a chip wrote equals the last valid value, which lets it keep more than two
  // decimals: 0.125 stays 0.125, while a typed 0.375 becomes 0.38.
  const ownText = field.lastValidValue;
  const parsed = parseSellQuantityInput(field.value, unit, ownText);
  const isZero = (typedQuantity(field.value) ?? 0) === 0;
  // Text that reads as a number but breaks the unit's rules, such as a part of a whole unit,
  // leaves the last valid amount in force. Empty or unreadable text counts as 0.
  const current = parsed.ok ? parsed.quantity : isZero ? 0 : Number(field.lastValidValue);
  const limits = [stockMax, getMaxSellQuantity(unit)].filter((limit) => limit !== null);

  // Sets both values alike, which marks the text as the editor's own. Leaving out the notice
  // clears an earlier one.
  const show = (value: string, notice?: string | null) => setField({ value, lastValidValue: value, notice });
  // Price tiers and limits go by this total, but the price shown is for the current amount alone.
  // With 8 kg in the cart and 4 typed, 4 kg are shown at the price from 12.
  const total = roundSellQuantity(already + current);
  // Takes a total for the line and shows only what is added: with 1.2 in the cart, a total of 2.2
  // puts 1 in the field. It never goes below 0, so adding can't eat into the cart.
  const showTotal = (next: number, notice?: string | null) =>
    show(formatSellQuantityValue(Math.max(0, roundSellQuantity(next - already))), notice);
  const stepper = (direction: number) => {
    // Math.min of nothing is Infinity, so having no limit is passed on as null.
    const next = stepSellQuantity(total, direction, unit, limits.length > 0 ? Math.min(...limits) : null);
    // Null means there is no step to take that way. Stepping down also ends when the field is at
    // 0, even if the cart holds more.
    return { disabled: next === null || (direction < 0 && current === 0), onPress: () => showTotal(next ?? total) };
  };

  function type(text: string) {
    const value = sanitizeQuantityInput(text, unit?.is_fractional === true, currencyCode);
    // Parsed without ownText, so typed text gets the normal rounding. If it can't be read, the
    // earlier valid value stays for update to go back to.
    const read = parseSellQuantityInput(value, unit);
    setField({ value, lastValidValue: read.ok ? formatSellQuantityValue(read.quantity) : field.lastValidValue });
  }

  // Changes only the wording: a refusal over the unit's minimum or maximum then says where to
  // change it.
  const maySetLimits = usePermission().can('products', 'update');
  const judge = () => judgeTypedQuantity(field.value, { name, unit, stockMax, already, maySetLimits, ownText });

  // Nobody looks at the screen between two scans: what was typed before the second counts as if it had been confirmed.
  const takeOver = useEffectEvent(() => {
    // Blank text is judged as “nothing more”, which is 0 when replacing. Without this check a scan
    // would remove the line of a field that was just emptied.
    if (field.value === first || !field.value.trim()) return;
    const verdict = judge();
    // It closes at once: the next scan may come before the others are closed, and would add the same weight again.
    if (typeof verdict === 'number') onUpdate(verdict) && onClose();
    else showWarningToast(`${name}: ${field.value} was not taken. ${verdict.message}`);
  });
  // Registers once per mount. The effect event still sees the latest text, and what
  // holdTypedQuantity returns serves as the cleanup on unmounting.
  useEffect(() => holdTypedQuantity(() => takeOver()), []);

  // Unlike a scan, confirming accepts a blank field: when replacing it takes the line away, when
  // adding it leaves the quantity as it was.
  function update() {
    const verdict = judge();
    if (typeof verdict === 'number') return onUpdate(verdict) && onClose();
    // Only a part of a whole unit puts the old text back. Other refusals leave what was typed, so
    // it can be corrected.
    if (verdict.reverts) show(field.lastValidValue);
    showAlert(verdict.title, verdict.message);
  }

  return (
    <Sheet visible scroll title="Update Quantity" onClose={onClose}>
      <View style={styles.body}>
        <View style={styles.about}>
          <AppText weight="semiBold" numberOfLines={2} style={{ color: colors.neutralStrong }}>
            {name}
          </AppText>
          <View style={styles.row}>
            <Hint>{`${formatCurrency(unitPriceCents, currencyCode)} per ${unitNoun(unit, 1)}`}</Hint>
            <SellRuleLine source={unit} />
          </View>
          {already > 0 ? (
            <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
              {`${formatQuantity(already)} ${unitLabel(unit)} in the cart, add …`}
            </AppText>
          ) : null}
        </View>
        <View style={styles.row}>
          <Button
            size="lg"
            variant="secondary"
            accessibilityLabel={`Decrease quantity for ${name}`}
            icon={<Icon name="remove" size={24} color={colors.primary} />}
            {...stepper(-1)}
          />
          <TextInput
            autoFocus
            selectTextOnFocus
            accessibilityLabel={`Quantity ${formatQuantity(current)}`}
            inputMode={unit?.is_fractional ? 'decimal' : 'numeric'}
            maxLength={9}
            placeholder="0"
            placeholderTextColor={colors.neutralSubtle}
            value={field.value}
            onChangeText={type}
            onSubmitEditing={update}
            style={[styles.field, { fontSize, color: colors.neutralStrong, borderColor: colors.primary }]}
          />
          <Button
            size="lg"
            variant="secondary"
            accessibilityLabel={`Increase quantity for ${name}`}
            icon={<Icon name="add" size={24} color={colors.primary} />}
            {...stepper(1)}
          />
        </View>
        {unit?.is_fractional ? (
          <AppText variant="lg" weight="semiBold" style={[styles.notice, { color: colors.neutralStrong }]}>
            {formatCurrency(lineTotalCents(priceAt(total), current, currencyCode), currencyCode)}
          </AppText>
        ) : null}
        {field.notice ? (
          <AppText role="alert" weight="bold" style={[styles.notice, { color: colors.danger }]}>
            {field.notice}
          </AppText>
        ) : null}
        <QuickAddChips
          unit={unit}
          showClear={current > 0}
          onClear={() => show('0')}
          onAdd={(amount) => {
            // Gets the line's total, so the limits cover what is in the cart too. With a total of
            // 8, a chip of 5 and a stock of 10, it gives 10 and a notice.
            const next = applyQuickAdd(unit, total, amount, stockMax);
            showTotal(next.quantity, next.notice);
          }}
        />
        <View style={styles.row}>
          <Button size="lg" variant="secondary" title="Cancel" onPress={onClose} style={styles.half} />
          <Button size="lg" title={already > 0 ? 'Add' : 'Update'} onPress={update} style={styles.half} />
        </View>
      </View>
    </Sheet>
  );
}

interface QuickAddChipsProps {
  unit: SellUnit | null;
  onAdd: (amount: number) => void;
  onClear: () => void;
  showClear: boolean;
}

/**
 * Which amounts are offered depends on the unit. A chip only reports its amount, and the editor
 * applies the limits.
 */
function QuickAddChips({ unit, onAdd, onClear, showClear }: QuickAddChipsProps) {
  const colors = useThemeColor();
  return (
    <View role="group" aria-label="Quick add quantity" style={[styles.row, styles.chips]}>
      <Hint>Quick add</Hint>
      {quickAddAmounts(unit).map((amount) => (
        <Button
          key={amount}
          size="sm"
          variant="outline"
          title={quickAddLabel(amount)}
          accessibilityLabel={`Add ${formatQuantity(amount)} ${unitNoun(unit, amount)}`}
          onPress={() => onAdd(amount)}
          style={styles.chip}
        />
      ))}
      {showClear ? (
        <IconButton label="Clear quantity" icon="trash-outline" side={36} color={colors.danger} onPress={onClear} />
      ) : null}
    </View>
  );
}

/**
 * minWidth 0 lets the field shrink between the two step buttons on a narrow screen.
 */
const styles = StyleSheet.create({
  body: { gap: 16 },
  about: { gap: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  field: {
    flex: 1,
    minWidth: 0,
    minHeight: 52,
    borderWidth: 2,
    borderRadius: KIT_RADIUS.control,
    textAlign: 'center',
    fontFamily: FONT_WEIGHT.semiBold,
    outlineWidth: 0,
  },
  notice: { textAlign: 'center' },
  chips: { flexWrap: 'wrap' },
  chip: { minWidth: 52, borderRadius: KIT_RADIUS.pill },
  half: { flex: 1 },
});
