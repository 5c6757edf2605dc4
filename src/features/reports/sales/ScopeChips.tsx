/*
 * Draws a row of chips of which the one holding the current value is selected; the choice itself
 * stays with the parent.
 */
import { StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';

interface ScopeChipsProps<Value> {
  /**
   * Labels serve as React keys, so they must differ. Values are compared with ===, so objects
   * would have to be the very same instance.
   */
  options: readonly (readonly [label: string, value: Value])[];
  value: Value;
  onChange(value: Value): void;
}

/** What a report is about, where there are only a few choices. */
export function ScopeChips<Value>({ options, value, onChange }: ScopeChipsProps<Value>) {
  return (
    <View style={styles.row}>
      {options.map(([label, own]) => (
        <FilterChip
          key={label}
          label={label}
          selected={own === value}
          onPress={() => onChange(own)}
          style={styles.chip}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, maxWidth: 480 },
  chip: { flexGrow: 1 },
});
