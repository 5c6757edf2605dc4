/*
 * Draws a single icon as a square button whose only name is the spoken `label`. `side` sets the
 * box and picks the icon size, and the touch slop is worked out from it. The icon's colour is
 * `color` when given, else the palette entry that `tone` names, else neutral.
 */
import type { ReactNode, Ref } from 'react';
import { StyleSheet, type View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface IconButtonProps {
  icon: IconName;
  label: string;
  disabled?: boolean;
  /** For what is switched on, or deletes something. */
  tone?: 'success' | 'danger';
  /** Spoken of a control that stays switched on. */
  selected?: boolean;
  color?: string;
  fill?: string;
  /** Where it is drawn smaller than a finger, it still answers to one. */
  side?: number;
  ref?: Ref<View>;
  onPress(): void;
  onLongPress?(): void;
  /** A mark in its corner. */
  children?: ReactNode;
}

export function IconButton(props: IconButtonProps) {
  // What isn't named here gathers in `press`, that is `ref`, `onPress` and `onLongPress`, and is
  // spread onto the `Pressable`. A prop added to the interface but not taken out here would land
  // there too. `style` stands after the spread, so the look stays under this component's control.
  const { icon, label, disabled, tone, selected, color, fill, side = TOUCH_TARGET, children, ...press } = props;
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={selected === undefined ? undefined : { selected }}
      disabled={disabled}
      hitSlop={touchSlop(side)}
      {...press}
      style={({ pressed, hovered }) => [
        styles.button,
        { width: side, height: side, backgroundColor: fill },
        (pressed || hovered) && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <Icon name={icon} size={side < TOUCH_TARGET ? 20 : 22} color={color ?? (tone ? colors[tone] : colors.neutral)} />
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
  disabled: { opacity: OPACITY.disabled },
});
