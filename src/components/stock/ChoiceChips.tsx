/*
 * Draws a labelled row of chips that wraps, with the chip of the current value selected. It keeps
 * no choice of its own: a press hands the value to the parent, and the selection moves only when
 * the parent passes that value back.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { FilterChip } from '@/components/kit/FilterChip';
import { useThemeColor } from '@/theme/theme-store';

interface ChoiceChipsProps<Value extends string> {
  label: string;
  /**
   * Null or undefined leaves all chips unselected.
   */
  value: Value | null | undefined;
  /**
   * The values also serve as React keys, so no two options may share one.
   */
  options: readonly { value: Value; label: string }[];
  onChange: (value: Value) => void;
  disabled?: boolean;
}

/** One of a few, all in view. */
export function ChoiceChips<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
}: ChoiceChipsProps<Value>) {
  const colors = useThemeColor();
  return (
    <View role="group" accessibilityLabel={label} style={styles.field}>
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutral }}>
        {label}
      </AppText>
      <View style={styles.chips}>
        {options.map((option) => (
          <FilterChip
            key={option.value}
            label={option.label}
            selected={option.value === value}
            disabled={disabled}
            onPress={() => onChange(option.value)}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  field: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
