/*
 * Draws a whole row as one checkbox, with icon, label and optional hint inside a single pressable.
 * It keeps no state of its own: the tick follows the checked prop, and a press only reports the
 * wanted value to the parent.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Hint } from './Words';

interface CheckRowProps {
  label: string;
  /** Where the label alone doesn't say what the tick means. */
  accessibilityLabel?: string;
  hint?: string;
  checked: boolean;
  disabled?: boolean;
  /**
   * Gets the value wanted next, not the present one: a press on a ticked row passes false. The
   * tick stays as it was until the parent hands back a new checked value.
   */
  onChange(checked: boolean): void;
}

export function CheckRow(props: CheckRowProps) {
  const { label, accessibilityLabel = label, hint, checked, disabled, onChange } = props;
  const colors = useThemeColor();
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ checked }}
      disabled={disabled}
      onPress={() => onChange(!checked)}
      style={[styles.row, disabled && styles.disabled]}
    >
      <Icon
        name={checked ? 'checkbox' : 'square-outline'}
        size={22}
        color={checked ? colors.primary : colors.neutral}
      />
      <View style={styles.words}>
        <AppText weight="medium" style={{ color: colors.neutralStrong }}>
          {label}
        </AppText>
        {hint ? <Hint>{hint}</Hint> : null}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    // Hints of several lines stand apart from the next row.
    paddingVertical: 4,
    outlineOffset: -3,
  },
  words: { flex: 1 },
  disabled: { opacity: OPACITY.disabled },
});
