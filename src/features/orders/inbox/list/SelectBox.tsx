/*
 * Draws a checkbox as an icon inside a larger press area. It keeps no state: the icon follows
 * `checked`, and a press just calls `onPress`, so the tick changes when the caller passes a new
 * value.
 */
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

/**
 * `label` is spoken and not drawn, so it has to say what is being ticked.
 */
export function SelectBox({ label, checked, onPress }: { label: string; checked: boolean; onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={label}
      accessibilityState={{ checked }}
      onPress={onPress}
      style={styles.box}
    >
      <Icon
        name={checked ? 'checkbox' : 'square-outline'}
        size={22}
        color={checked ? colors.primary : colors.neutral}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  box: {
    width: TOUCH_TARGET + 4,
    minHeight: TOUCH_TARGET,
    alignItems: 'center',
    justifyContent: 'center',
    outlineOffset: -3,
  },
});
