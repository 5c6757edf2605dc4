import { StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { DemoCard, DemoLabel, DemoSectionHeader } from '@/components/organisation/form';
import { getCurrencySymbol } from '@/lib/money';
import type { OutletEditor } from '../editor';
import { CardGrid, Field, GridCell, NotRead } from '../fields';

const MODES = [
  { mode: 'manual', label: 'Manual' },
  { mode: 'flat_rate', label: 'Flat rate' },
  { mode: 'free_over_threshold', label: 'Free over threshold' },
] as const;

export function ShippingTab({ editor: { form, change, isRead, reload } }: { editor: OutletEditor }) {
  const sign = getCurrencySymbol(form.currencyCode);
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader
            icon="boat-outline"
            title="Shipping"
            subtitle="Delivery pricing and max in-store discount."
          />
          {isRead('delivery') ? (
            <>
              <DemoLabel>Delivery pricing</DemoLabel>
              <View style={styles.chips}>
                {MODES.map(({ mode, label }) => (
                  <FilterChip
                    key={mode}
                    label={label}
                    selected={form.deliveryMode === mode}
                    onPress={() => change({ deliveryMode: mode })}
                  />
                ))}
              </View>
              {form.deliveryMode === 'manual' ? null : (
                <Field
                  label={`Flat fee (${sign})`}
                  keyboardType="decimal-pad"
                  value={form.deliveryFlatFee}
                  onChangeText={(deliveryFlatFee) => change({ deliveryFlatFee })}
                />
              )}
              {form.deliveryMode === 'free_over_threshold' ? (
                <Field
                  label={`Free over threshold (${sign})`}
                  keyboardType="decimal-pad"
                  value={form.freeDeliveryThreshold}
                  onChangeText={(freeDeliveryThreshold) => change({ freeDeliveryThreshold })}
                />
              ) : null}
            </>
          ) : (
            <NotRead onRetry={reload} />
          )}
          {isRead('discount') ? (
            <Field
              label="Max in-store discount %"
              keyboardType="number-pad"
              placeholder="No limit"
              value={form.maxDiscountPercent}
              onChangeText={(maxDiscountPercent) => change({ maxDiscountPercent })}
            />
          ) : null}
        </DemoCard>
      </GridCell>
    </CardGrid>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: 16 },
});
