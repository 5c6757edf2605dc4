/*
 * Draws the two button looks of the forms from one private base. The exported wrappers choose
 * background, ink and weight and pass everything else through, while the base handles layout,
 * press feedback, the disabled state and what a screen reader hears. Nothing here keeps state.
 */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { demoHub } from '@/theme/demo-hub';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';

interface DemoButtonProps {
  label: string;
  onPress: () => void;
  /** Shares the row's width. */
  flex?: boolean;
  disabled?: boolean;
}

function DemoButton({
  label,
  icon,
  onPress,
  flex = false,
  disabled = false,
  look,
  ink,
  weight,
}: DemoButtonProps & { icon?: IconName; look: StyleProp<ViewStyle>; ink: string; weight: '700' | '800' }) {
  // Later styles win, so the order matters: `disabled` stands last and its opacity of 0.5 holds
  // even over `pressed`.
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        look,
        flex && styles.flex,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={16} color={ink} /> : null}
      <Text style={[styles.label, { color: ink, fontWeight: weight }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * The look comes after the spread, so props from a caller can't replace it.
 */
export const DemoPrimaryButton = (props: DemoButtonProps & { icon?: IconName }) => (
  <DemoButton {...props} look={styles.primary} ink={demoHub.white} weight="800" />
);

/**
 * Its props have no icon, unlike those of the primary button.
 */
export const DemoGhostButton = (props: DemoButtonProps) => (
  <DemoButton {...props} look={styles.ghost} ink={demoHub.slate300} weight="700" />
);

/**
 * The label is small, so `minHeight` and not the text keeps the button tall enough to touch.
 */
const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: demoHub.radiusXl,
  },
  primary: { backgroundColor: demoHub.brand600 },
  ghost: { backgroundColor: demoHub.slate800 },
  label: { fontSize: 12, textAlign: 'center' },
  flex: { flex: 1 },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: 0.5 },
});
