/*
 * Shows a product's category as a button with a chevron. It neither holds nor changes the choice:
 * a press calls the owner, who passes the new label back in.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { KIT_RADIUS } from '@/components/kit';
import { OPACITY, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout } from '../parts';

interface ProductCategoryFieldProps {
  valueLabel?: string | null;
  onPress(): void;
  disabled?: boolean;
  hideHint?: boolean;
}

export function ProductCategoryField({ valueLabel, onPress, disabled = false, hideHint }: ProductCategoryFieldProps) {
  const colors = useThemeColor();
  // A label of spaces alone counts as none: the button then reads "Not set" in the neutral colour
  // and is announced as "Set category".
  const value = valueLabel?.trim();
  // The hint stands outside the button, so leaving it out changes neither the press area nor the
  // spoken label.
  return (
    <View style={layout.tight}>
      {hideHint ? null : <Hint>Optional. Marketplace listing uses this. Skip and the server can classify later.</Hint>}
      <Pressable
        role="button"
        accessibilityLabel={value ? `Category ${value}` : 'Set category'}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed, hovered }) => [
          layout.row,
          styles.box,
          { borderColor: colors.surfaceBorder },
          (pressed || hovered) && rowHighlight(colors),
          disabled && { opacity: OPACITY.disabled },
        ]}
      >
        <View style={layout.fill}>
          <Hint>Category</Hint>
          <Body numberOfLines={2} style={!value && { color: colors.neutral }}>
            {value || 'Not set'}
          </Body>
        </View>
        <Icon name="chevron-forward" size={18} color={colors.neutral} />
      </Pressable>
    </View>
  );
}

/**
 * A minimum height rather than a fixed one, as the label may run to two lines.
 */
const styles = StyleSheet.create({
  box: { minHeight: TOUCH_TARGET, padding: 12, borderWidth: 1, borderRadius: KIT_RADIUS.control },
});
