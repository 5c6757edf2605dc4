import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { KIT_RADIUS, Sheet, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { IS_SAME_UNIT } from '@/lib/catalog/following-costs';
import { getCurrencySymbol } from '@/lib/money';
import { formatObservedQuantity } from '@/lib/quantities/base';
import {
  type DeliveryLine,
  defaultBuyingUnit,
  deliveryBaseQty,
  deliveryCostCents,
  deliveryCostText,
  deliveryLineCents,
  deliveryUnit,
  inBuyingUnits,
  resolveUnitCostCents,
} from '@/lib/stock/receive';
import { inOnlyPack, type StockloomProduct, type StockloomUom, withTyped } from '@/lib/stock/workspace';
import { loadEditableUnits } from '@/services/catalog/units/edit-units';
import { priceOf } from '@/services/catalog/workspace/new-costs';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Field, QtyInput, type SelectOption, useStockloom, useStockloomStyles } from '../../workspace';
import { LineWell, NoProductYet, useIsWide } from '../../workspace/document/parts';
import { FigureInput } from '../../workspace/entry/FigureInput';
import { PickerButton } from '../../workspace/pickers/PickerButton';

const PRICE_TABLES = ['products', 'product_uom_stacks', 'store_product_sell_options'];

interface Props {
  line: DeliveryLine;
  number: number;
  /** In its buying units. */
  product?: StockloomProduct;
  options: readonly SelectOption[];
  showsCosts: boolean;
  onChange(line: DeliveryLine): void;
  onRemove(key: string): void;
}

export function DeliveryLineWell({ line, number, product, options, showsCosts, onChange, onRemove }: Props) {
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const { money, currencyCode, storeId } = useOutletMoney();
  const { productsById } = useStockloom();
  const [isChoosing, setIsChoosing] = useState(false);
  const unit = product && deliveryUnit(product, line);
  const quantity = (unit && line.qtyByUom[unit.id]) ?? 0;
  const base = product ? deliveryBaseQty(product, line) : 0;
  const cents = product ? deliveryLineCents(product, line) : null;
  const priced = useLocalData(showsCosts && product ? `${storeId}:${product.id}` : null, PRICE_TABLES, () =>
    loadEditableUnits(line.productId, { kind: 'store', storeId, merchantId: null }),
  ).data;
  const isDear = product && unit && priced && (deliveryCostCents(product, line) ?? 0) > priceOf(priced, unit.id);

  /** In its usual buying unit. The quantity stays. */
  const chooseProduct = (productId: string) => {
    const chosen = productsById.get(productId);
    const usual = chosen && defaultBuyingUnit(inBuyingUnits(chosen));
    onChange(inOnlyPack({ ...line, productId, cost: undefined }, usual?.id ?? ''));
  };
  const chooseUnit = ({ id }: StockloomUom) => {
    setIsChoosing(false);
    onChange({ ...inOnlyPack(line, id), cost: undefined });
  };
  const hint =
    unit && unit.factor > 1 && quantity > 0 ? (
      <Text style={shared.meta}>
        {`${formatObservedQuantity(quantity)} ${unit.label} → ${formatObservedQuantity(base)} base units into warehouse`}
      </Text>
    ) : null;
  return (
    <LineWell
      line={line}
      number={number}
      options={options}
      onChange={({ productId }) => chooseProduct(productId)}
      onRemove={onRemove}
      hint={product?.sku ? `SKU ${product.sku}` : ''}
      below={hint}
    >
      <Field label="Quantity" style={isWide && styles.quantity}>
        {product && unit ? (
          <View style={styles.entry}>
            {product.uoms.length > 1 ? (
              <PickerButton
                text={unit.label}
                isOpen={isChoosing}
                accessibilityLabel={`Unit row ${number}: ${unit.label}`}
                onPress={() => setIsChoosing(true)}
                style={styles.unit}
              />
            ) : (
              <View style={[styles.unit, styles.onlyUnit]}>
                <Text numberOfLines={1} style={shared.label}>
                  {unit.label}
                </Text>
              </View>
            )}
            <QtyInput
              key={`${unit.id}:${line.isNext}`}
              fill
              blankWhenZero
              withFractionEntry={false}
              placeholder="0"
              autoFocus={Boolean(line.isNext)}
              accessibilityLabel={`Quantity row ${number}`}
              allowFraction={unit.isFractional}
              unitLabel={unit.label}
              value={quantity}
              onChange={(qty) => onChange(withTyped(line, { [unit.id]: qty }, unit.id))}
            />
          </View>
        ) : (
          <NoProductYet />
        )}
      </Field>
      {showsCosts && !product && isWide ? <View style={styles.cost} /> : null}
      {showsCosts && product && unit ? (
        <Field label={`Cost of one ${unit.label}`} style={isWide && styles.cost}>
          <FigureInput
            accessibilityLabel={`Cost row ${number}`}
            inputMode="decimal"
            placeholder="0.00"
            align="right"
            leading={<Text style={shared.meta}>{getCurrencySymbol(currencyCode)}</Text>}
            currency={currencyCode}
            value={deliveryCostText(product, line)}
            onChangeText={(cost) => onChange({ ...line, cost })}
          />
          <Text style={[shared.qty, styles.total]}>{cents === null ? ' ' : money(cents)}</Text>
          {isDear ? <Text style={[shared.meta, shared.statusLow]}>{IS_SAME_UNIT}</Text> : null}
        </Field>
      ) : null}
      <Sheet visible={isChoosing} scroll title="Unit" onClose={() => setIsChoosing(false)}>
        {product?.uoms.map((one) => (
          <UnitRow
            key={one.id}
            unit={one}
            isChosen={one === unit}
            price={showsCosts ? resolveUnitCostCents(one, product.uoms, product) : 0}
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
  unit: StockloomUom;
  isChosen: boolean;
  price: number;
  onPress(): void;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const { money } = useOutletMoney();
  return (
    <Pressable
      role="button"
      accessibilityLabel={unit.label}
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
        <Text style={shared.name}>{unit.label}</Text>
        <Text style={shared.meta}>{unit.factor <= 1 ? 'Base unit' : `1 = ${unit.factor} base units`}</Text>
        {price > 0 ? <Text style={shared.meta}>{`Unit price ${money(price)}`}</Text> : null}
      </View>
      {unit.buying?.isUsual ? <StatusBadge label="Default buy" /> : null}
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
