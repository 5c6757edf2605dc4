import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface IconButtonProps {
  icon: IconName;
  label: string;
  disabled?: boolean;
  /** For what is switched on, or deletes something. */
  tone?: 'success' | 'danger';
  /** Spoken of a control that stays switched on. */
  selected?: boolean;
  onPress(): void;
}

export function IconButton({ icon, label, disabled, tone, selected, onPress }: IconButtonProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={selected === undefined ? undefined : { selected }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <Icon name={icon} size={20} color={tone ? colors[tone] : colors.neutral} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
  disabled: { opacity: OPACITY.disabled },
});
