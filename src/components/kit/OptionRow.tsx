/*
 * Shows a handful of options side by side as a radio group. It keeps no choice of its own: a press
 * hands the option's value to `onChange`, and the highlight moves only once the caller passes that
 * value back in.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { fieldColors, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface OptionRowProps<Value> {
  /** Spoken for the whole row. */
  label: string;
  /**
   * The label is also the React key and part of the spoken name, so two options of one row need
   * different labels.
   */
  options: readonly { value: Value; label: string }[];
  value: Value;
  disabled?: boolean;
  onChange(value: Value): void;
}

/** A few short answers of equal weight, of which one holds. */
export function OptionRow<Value extends string | boolean | null>(props: OptionRowProps<Value>) {
  const { label, options, value, disabled = false, onChange } = props;
  const colors = useThemeColor();
  return (
    <View role="radiogroup" accessibilityLabel={label} style={styles.row}>
      {options.map((option) => {
        // `===` is enough because values are strings, booleans or null, which compare by content.
        // Null is an answer like the others: an option that holds null is checked when `value` is
        // null. A value that matches no option leaves the whole row unchecked.
        const checked = option.value === value;
        return (
          <Pressable
            key={option.label}
            role="radio"
            accessibilityLabel={`${label}: ${option.label}`}
            accessibilityState={{ checked, disabled }}
            disabled={disabled}
            onPress={() => onChange(option.value)}
            style={({ pressed }) => [
              styles.option,
              fieldColors(colors),
              checked && { backgroundColor: colors.primary, borderColor: colors.primary },
              pressed && styles.pressed,
              disabled && styles.disabled,
            ]}
          >
            <AppText
              variant="sm"
              weight="semiBold"
              style={{ color: checked ? colors.primaryOnSurface : colors.neutralStrong, textAlign: 'center' }}
            >
              {option.label}
            </AppText>
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * `flex: 1` gives the options equal widths whatever the length of their labels. In a row 312 wide
 * with three options, two gaps of 6 leave 300, so each gets 100.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 6 },
  option: {
    flex: 1,
    minHeight: TOUCH_TARGET,
    justifyContent: 'center',
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  pressed: { opacity: OPACITY.pressedSelect },
  disabled: { opacity: OPACITY.disabled },
});
