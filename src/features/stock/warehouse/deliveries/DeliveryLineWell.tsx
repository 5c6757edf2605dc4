import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { KIT_RADIUS, Sheet, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { getCurrencySymbol } from '@/lib/money';
import { formatObservedQuantity } from '@/lib/quantities/base';
import {
  type BuyingUnit,
  buyingUnitLabel,
  type DeliveryLine,
  deliveryBaseQty,
  deliveryLineCents,
  deliveryQty,
  deliveryUnit,
  factorOf,
  resolveUnitCostCents,
  unitCostText,
} from '@/lib/stock/receive';
import type { StockloomProduct } from '@/lib/stock/workspace';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Field, QtyInput, type SelectOption, useStockloomStyles } from '../../workspace';
import { LineWell, NoProductYet, useIsWide } from '../../workspace/document/parts';
import { FigureInput } from '../../workspace/entry/FigureInput';
import { PickerButton } from '../../workspace/pickers/PickerButton';

interface Props {
  line: DeliveryLine;
  number: number;
  product?: StockloomProduct;
  options: readonly SelectOption[];
  showsCosts: boolean;
  onChange(line: DeliveryLine): void;
  onProduct(productId: string): void;
  onRemove(key: string): void;
}

export function DeliveryLineWell({ line, number, product, options, showsCosts, onChange, onProduct, onRemove }: Props) {
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const { money, currencyCode } = useOutletMoney();
  const [isChoosing, setIsChoosing] = useState(false);
  const unit = deliveryUnit(line);
  const quantity = deliveryQty(line);
  const base = deliveryBaseQty(line);
  const cents = deliveryLineCents(line);

  const chooseUnit = (chosen: BuyingUnit) => {
    setIsChoosing(false);
    const cost = product ? unitCostText(chosen, line.units, product) : line.cost;
    onChange({ ...line, uomId: chosen.uom_id, qtyByUom: { [chosen.uom_id]: quantity }, cost });
  };
  const hint =
    product && unit && factorOf(unit) > 1 && base > 0 ? (
      <Text style={shared.meta}>
        {`${formatObservedQuantity(quantity)} ${buyingUnitLabel(unit)} → ${formatObservedQuantity(base)} base units into warehouse`}
      </Text>
    ) : null;
  return (
    <LineWell
      line={line}
      number={number}
      options={options}
      onChange={({ productId }) => onProduct(productId)}
      onRemove={onRemove}
      hint={product?.sku ? `SKU ${product.sku}` : ''}
      below={hint}
    >
      <Field label="Quantity" style={isWide && styles.quantity}>
        {product ? (
          <View style={styles.entry}>
            {line.units.length > 1 ? (
              <PickerButton
                text={buyingUnitLabel(unit)}
                isOpen={isChoosing}
                accessibilityLabel={`Unit row ${number}: ${buyingUnitLabel(unit)}`}
                onPress={() => setIsChoosing(true)}
                style={styles.unit}
              />
            ) : (
              <View style={[styles.unit, styles.onlyUnit]}>
                <Text numberOfLines={1} style={shared.label}>
                  {buyingUnitLabel(unit)}
                </Text>
              </View>
            )}
            <QtyInput
              key={`${unit?.uom_id}:${line.isNext}`}
              fill
              blankWhenZero
              withFractionEntry={false}
              placeholder="0"
              autoFocus={Boolean(line.isNext)}
              accessibilityLabel={`Quantity row ${number}`}
              allowFraction={unit?.is_fractional === true}
              unitLabel={buyingUnitLabel(unit)}
              value={quantity}
              onChange={(qty) => onChange({ ...line, qtyByUom: { [line.uomId]: qty } })}
            />
          </View>
        ) : (
          <NoProductYet />
        )}
      </Field>
      {showsCosts && !product && isWide ? <View style={styles.cost} /> : null}
      {showsCosts && product ? (
        <Field label={unit ? `Cost of one ${buyingUnitLabel(unit)}` : 'Cost'} style={isWide && styles.cost}>
          <FigureInput
            accessibilityLabel={`Cost row ${number}`}
            inputMode="decimal"
            placeholder="0.00"
            align="right"
            leading={<Text style={shared.meta}>{getCurrencySymbol(currencyCode)}</Text>}
            value={line.cost}
            onChangeText={(cost) => onChange({ ...line, cost })}
          />
          <Text style={[shared.qty, styles.total]}>{cents === null ? ' ' : money(cents)}</Text>
        </Field>
      ) : null}
      <Sheet visible={isChoosing} scroll title="Unit" onClose={() => setIsChoosing(false)}>
        {line.units.map((one) => (
          <UnitRow
            key={one.uom_id}
            unit={one}
            isChosen={one === unit}
            price={showsCosts && product ? resolveUnitCostCents(one, line.units, product) : 0}
            onPress={() => chooseUnit(one)}
          />
        ))}
      </Sheet>
    </LineWell>
  );
}

function UnitRow({
  unit,
  isChosen,
  price,
  onPress,
}: {
  unit: BuyingUnit;
  isChosen: boolean;
  price: number;
  onPress(): void;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const { money } = useOutletMoney();
  const factor = factorOf(unit);
  return (
    <Pressable
      role="button"
      accessibilityLabel={buyingUnitLabel(unit)}
      accessibilityState={{ selected: isChosen }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        shared.menuItem,
        styles.rounded,
        (pressed || hovered) && rowHighlight(colors),
        isChosen && { backgroundColor: colors.surfaceAccent },
      ]}
    >
      <View style={shared.fill}>
        <Text style={shared.name}>{buyingUnitLabel(unit)}</Text>
        <Text style={shared.meta}>{factor <= 1 ? 'Base unit' : `1 = ${factor} base units`}</Text>
        {price > 0 ? <Text style={shared.meta}>{`Unit price ${money(price)}`}</Text> : null}
      </View>
      {unit.is_default_buy ? <StatusBadge label="Default buy" /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  quantity: { flex: 4 },
  cost: { flex: 2 },
  entry: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  unit: { width: '45%' },
  onlyUnit: { minHeight: TOUCH_TARGET, justifyContent: 'center' },
  total: { textAlign: 'right' },
  rounded: { borderRadius: KIT_RADIUS.control },
});
