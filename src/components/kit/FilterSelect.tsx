/*
 * Shows a filter's label and current choice on a trigger that opens a menu of options.
 * AnchoredMenu supplies the open state, the ref and the press handler, while the parent owns the
 * value. Each render builds the menu items anew from the options, so the checkmark and the
 * trigger's words follow the same value.
 */
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { FIELD_HEIGHT, fieldColors, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { AnchoredMenu } from './AnchoredMenu';

export interface FilterOption<Value extends string = string> {
  /**
   * Must be unique among the options, as it is also the key of the menu item.
   */
  value: Value;
  label: string;
}

/**
 * The type parameter ties value, options and handler together: with a union of strings, onChange
 * gets only members of that union.
 */
export interface FilterSelectProps<Value extends string = string> {
  label: string;
  value: Value;
  options: readonly FilterOption<Value>[];
  onChange: (value: Value) => void;
  /** The filter is applied: its value is not the one that shows everything. */
  active?: boolean;
  /** As wide as its parent. */
  fill?: boolean;
}

/** The compact drop-down of filter bars. */
export function FilterSelect<Value extends string>({
  label,
  value,
  options,
  onChange,
  active = false,
  fill = false,
}: FilterSelectProps<Value>) {
  const colors = useThemeColor();
  // A value that no option carries is shown as it is: "old" reads "old" on the trigger, and no
  // menu item has a checkmark.
  const chosen = options.find((option) => option.value === value)?.label ?? value;
  const items = options.map((option) => ({
    key: option.value,
    label: option.label,
    icon: option.value === value ? ('checkmark' as const) : undefined,
    // Runs for the option already chosen as well, so the handler must cope with getting the
    // present value again.
    onPress: () => onChange(option.value),
  }));
  // The order of the trigger's styles matters: the field colours come first and the states
  // override them. An open menu changes the border alone, while an applied filter changes border
  // and background.
  return (
    <AnchoredMenu items={items} scrollable runSingleItemDirectly={false}>
      {({ triggerRef, open, onPress }) => (
        <Pressable
          ref={triggerRef}
          role="button"
          accessibilityLabel={`${label}: ${chosen}`}
          accessibilityState={{ expanded: open }}
          onPress={onPress}
          style={({ pressed }) => [
            styles.trigger,
            fill ? styles.fill : styles.fitted,
            fieldColors(colors),
            active && { backgroundColor: colors.primarySoft },
            (active || open) && { borderColor: colors.primary },
            pressed && styles.pressed,
          ]}
        >
          <Text numberOfLines={1} style={[styles.label, { color: colors.neutralSubtle }]}>
            {label}
          </Text>
          <Text
            numberOfLines={1}
            style={[styles.value, fill && styles.widest, { color: active ? colors.primary : colors.neutralStrong }]}
          >
            {chosen}
          </Text>
          <Icon name={open ? 'chevron-up' : 'chevron-down'} size={14} color={colors.neutral} />
        </Pressable>
      )}
    </AnchoredMenu>
  );
}

const styles = StyleSheet.create({
  trigger: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: 10,
  },
  // Among the fields of a form.
  fill: { alignSelf: 'stretch', minHeight: FIELD_HEIGHT },
  fitted: { alignSelf: 'flex-start' },
  label: { flexShrink: 0, fontSize: FONT_SIZE.sm, fontWeight: '400' },
  value: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '600' },
  widest: { flexGrow: 1 },
  pressed: { opacity: OPACITY.pressedSelect },
});
