/*
 * Offers three ways to price a delivery and shows the amount fields that the chosen one uses. It
 * keeps no state of its own: the values come from the parent's form, and each press or edit goes
 * back through onChange as a change of one field, which the parent has to merge.
 */
import { StyleSheet, View } from 'react-native';
import { getCurrencySymbol } from '@/lib/money';
import type { OutletForm } from '@/lib/organisation/outlet-form';
import { Field, HubChip } from './fields';

/**
 * The const assertion keeps each mode a literal type instead of a plain string, so a pressed chip
 * hands onChange an exact mode.
 */
const MODES = [
  { mode: 'manual', label: 'Manual' },
  { mode: 'flat_rate', label: 'Flat rate' },
  { mode: 'free_over_threshold', label: 'Free over threshold' },
] as const;

interface DeliveryPricingProps {
  form: Pick<OutletForm, 'currencyCode' | 'deliveryMode' | 'deliveryFlatFee' | 'freeDeliveryThreshold'>;
  onChange(change: Partial<OutletForm>): void;
}

/** What an outlet's customers pay for a delivery. */
export function DeliveryPricing({ form, onChange }: DeliveryPricingProps) {
  // For the labels only; the fields themselves get the currency code.
  const sign = getCurrencySymbol(form.currencyCode);
  // Manual shows no amount, flat_rate the fee, and free_over_threshold both the fee and the
  // threshold. Switching sends the mode alone, so a hidden amount isn't cleared here.
  return (
    <>
      <View style={styles.chips}>
        {MODES.map(({ mode, label }) => (
          <HubChip
            key={mode}
            label={label}
            selected={form.deliveryMode === mode}
            onPress={() => onChange({ deliveryMode: mode })}
          />
        ))}
      </View>
      {form.deliveryMode === 'manual' ? null : (
        <Field
          label={`Flat fee (${sign})`}
          keyboardType="decimal-pad"
          currency={form.currencyCode}
          value={form.deliveryFlatFee}
          onChangeText={(deliveryFlatFee) => onChange({ deliveryFlatFee })}
        />
      )}
      {form.deliveryMode === 'free_over_threshold' ? (
        <Field
          label={`Free over threshold (${sign})`}
          keyboardType="decimal-pad"
          currency={form.currencyCode}
          value={form.freeDeliveryThreshold}
          onChangeText={(freeDeliveryThreshold) => onChange({ freeDeliveryThreshold })}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: 12 },
});
