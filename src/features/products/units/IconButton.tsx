/*
 * Draws a square, touch-sized button that shows just an icon, dimmed while pressed or disabled. It
 * holds no state of its own and hands the press straight to its caller.
 */
import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface IconButtonProps {
  icon: IconName;
  /**
   * The button has no visible text, so this is the name that assistive technology and queries by
   * role get.
   */
  label: string;
  disabled?: boolean;
  onPress(): void;
}

export function IconButton({ icon, label, disabled, onPress }: IconButtonProps) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <Icon name={icon} size={20} color={useThemeColor().neutral} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
  disabled: { opacity: OPACITY.disabled },
});
