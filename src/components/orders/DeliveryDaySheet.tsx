/*
 * Offers the coming delivery days as chips inside a `ConfirmSheet` and hands the chosen one's date
 * to the caller.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { deliveryDayOptions } from '@/lib/orders/delivery-days';
import { ConfirmSheet, type ConfirmSheetProps } from './ConfirmSheet';

/** Asks on which of the next days the goods go out. */
export function DeliveryDaySheet({
  onConfirm,
  ...sheet
}: Omit<ConfirmSheetProps, 'onConfirm' | 'children'> & { onConfirm(day: Date): void }) {
  // Worked out once per mount. Fresh options on each render would be new objects, and `option ===
  // chosen` would no longer match any chip.
  const [options] = useState(() => deliveryDayOptions(new Date()));
  // The first day is chosen from the start, so confirming needs no tap.
  const [chosen, setChosen] = useState(options[0]);
  return (
    <ConfirmSheet {...sheet} onConfirm={() => chosen && onConfirm(chosen.date)}>
      <View style={styles.days}>
        {options.map((option) => (
          <FilterChip
            key={option.label}
            label={option.label}
            selected={option === chosen}
            onPress={() => setChosen(option)}
          />
        ))}
      </View>
    </ConfirmSheet>
  );
}

const styles = StyleSheet.create({ days: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
