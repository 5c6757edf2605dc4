import type { ReactNode, Ref } from 'react';
import {
  Pressable as PlatformPressable,
  type PressableProps as PlatformPressableProps,
  type StyleProp,
  type View,
  type ViewStyle,
} from 'react-native';
import { HitArea } from './HitArea';

export interface PressState {
  pressed: boolean;
  /** Known where there is a pointer. */
  hovered?: boolean;
}

export interface PressableProps extends Omit<PlatformPressableProps, 'children' | 'hitSlop' | 'style'> {
  children?: ReactNode;
  /** How far beyond its edge, on every side, the control still takes a touch. */
  hitSlop?: number;
  style?: StyleProp<ViewStyle> | ((state: PressState) => StyleProp<ViewStyle>);
  ref?: Ref<View>;
}

/** What is pressed anywhere in the application: the platform's own, with touch areas and spoken states in browsers too. */
export function Pressable({ children, hitSlop = 0, accessibilityState, ...props }: PressableProps) {
  const { selected, checked, expanded, busy } = accessibilityState ?? {};
  const role = props.role ?? props.accessibilityRole;
  const isToggle = role === 'button' && selected !== undefined;
  return (
    <PlatformPressable
      {...props}
      hitSlop={hitSlop}
      accessibilityState={accessibilityState}
      aria-pressed={isToggle ? selected : undefined}
      aria-selected={isToggle ? undefined : selected}
      aria-checked={checked}
      aria-expanded={expanded}
      aria-busy={busy || undefined}
    >
      <HitArea by={hitSlop} />
      {children}
    </PlatformPressable>
  );
}
