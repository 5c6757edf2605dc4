import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, Card, TextField } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { usePlace } from '@/components/place';
import { buildStockCountPayload, type CountUom, cycleCountUom, defaultCountUom } from '@/lib/field/activities';
import { enteredQuantity } from '@/lib/quantities/entry';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { useThemeColor } from '@/theme/theme-store';
import { type ActivityFormProps, ActivityFrame, StickyCta, VanBagTickList } from './parts';
import { useRecord } from './use-record';
import { useTickedProducts } from './use-ticked-products';

export function StockCountForm(form: ActivityFormProps) {
  const products = useTickedProducts(form);
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({});
  const [chosen, setChosen] = useState<Readonly<Record<string, CountUom | null>>>({});
  const { isSaving, record } = useRecord(form, 'stock_count');
  const { currencyCode } = usePlace();
  const rows = products.ticked.map((item) => {
    const id = item.product_id;
    const uoms = products.uomsOf(id);
    return {
      id,
      name: item.product_name || 'Product',
      uoms,
      uom: chosen[id] ?? defaultCountUom(uoms),
      qty: typed[id] ?? '',
    };
  });
  const save = () => {
    // A count without a unit says nothing, and is left out of what is recorded.
    const unitless = rows.find(({ uom }) => !uom);
    if (unitless) return record({ ok: false, message: `${unitless.name} has no unit to count in. Untick it first.` });
    return record(
      buildStockCountPayload({
        lines: rows.map(({ id, name, uom, qty }) => ({
          product_id: id,
          name,
          uom_id: uom?.uom_id,
          uom_name: uom?.label,
          // Only now: the unit may be chosen after the figure.
          qty: enteredQuantity(uom?.is_fractional ? typedWeight(qty, currencyCode) : qty) ?? Number.NaN,
        })),
      }),
    );
  };
  return (
    <ActivityFrame
      title="Stock count"
      hint="Count what the shop still has."
      isTyped={rows.length > 0}
      onClose={form.onClose}
    >
      <VanBagTickList {...products.list} emptyLabel="Van Inventory is empty.">
        {rows.map((row) => (
          <CountRow
            key={row.id}
            {...row}
            onType={(qty) => setTyped({ ...typed, [row.id]: qty })}
            onCycle={() => setChosen({ ...chosen, [row.id]: cycleCountUom(row.uom?.uom_id, row.uoms) })}
          />
        ))}
      </VanBagTickList>
      <StickyCta label="Save stock count" busy={isSaving} onPress={() => void save()} />
    </ActivityFrame>
  );
}

interface CountRowProps {
  name: string;
  uoms: readonly CountUom[];
  uom: CountUom | null;
  qty: string;
  onType(qty: string): void;
  onCycle(): void;
}

function CountRow({ name, uoms, uom, qty, onType, onCycle }: CountRowProps) {
  const colors = useThemeColor();
  const label = uom?.label ?? 'Unit';
  const hasChoice = uoms.length > 1;
  return (
    <Card style={styles.card}>
      <Label numberOfLines={2}>{name}</Label>
      <View style={styles.row}>
        <TextField
          accessibilityLabel={`Quantity of ${name}`}
          value={qty}
          onChangeText={onType}
          keyboardType="decimal-pad"
          placeholder="0"
          containerStyle={styles.field}
        />
        <Button
          title={label}
          accessibilityLabel={`Count ${name} in ${label}`}
          variant="outline"
          disabled={!hasChoice}
          icon={hasChoice ? <Icon name="swap-horizontal" size={18} color={colors.neutralStrong} /> : undefined}
          onPress={onCycle}
        />
      </View>
      <Hint>{`UoM ${label}`}</Hint>
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  field: { flex: 1 },
});
