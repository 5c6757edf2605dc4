import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useRef } from 'react';
import {
  Pressable as PlatformPressable,
  type PressableProps as PlatformPressableProps,
  type StyleProp,
  type View,
  type ViewStyle,
} from 'react-native';
import { BUTTON_FOCUS, focusedElement, restoreDroppedFocus } from '@/platform/screen/focus';
import { HitArea } from './HitArea';
import { useMeantPress } from './use-meant-press';

interface PressState {
  pressed: boolean;
  /** Known where there is a pointer. */
  hovered?: boolean;
}

export interface PressableProps extends Omit<PlatformPressableProps, 'children' | 'hitSlop' | 'onPressIn' | 'style'> {
  children?: ReactNode;
  /** How far beyond its edge, on every side, the control still takes a touch. */
  hitSlop?: number;
  style?: StyleProp<ViewStyle> | ((state: PressState) => StyleProp<ViewStyle>);
  ref?: Ref<View>;
  /** Where all else is `PressedAsOne`: the tile's minus is no second tap on the tile. */
  takesBack?: boolean;
}

/** Where the key went down: one that opened a dialog there must not press what has the focus by the time it is let go. */
let pressedOn: EventTarget | null = null;

/**
 * The platform lets buttons answer to both keys, links to neither, and everything else to Enter alone. Here whatever
 * can be pressed answers to both.
 */
function pressedByKeys(role: unknown) {
  if (role === 'button') return null;
  const isOurs = ({ key, target, currentTarget }: KeyboardEvent) =>
    target === currentTarget && (key === ' ' || (key === 'Enter' && role === 'link'));
  return {
    onKeyDown: (event: KeyboardEvent) => {
      if (!isOurs(event)) return;
      pressedOn = event.target;
      // Or the page scrolls.
      event.preventDefault();
    },
    onKeyUp: (event: KeyboardEvent<HTMLElement>) => {
      const isPressed = isOurs(event) && pressedOn === event.target;
      pressedOn = null;
      if (isPressed) event.currentTarget.click();
    },
  };
}

/** A busy control is switched off, and a browser drops its focus then: a keyboard would lose its place. */
function useFocusKeptWhileBusy(
  busy: boolean | undefined,
  onPress: PressableProps['onPress'],
): PressableProps['onPress'] {
  const focusedAtPress = useRef<unknown>(null);
  useEffect(() => {
    if (busy) return;
    restoreDroppedFocus(focusedAtPress.current);
    focusedAtPress.current = null;
  }, [busy]);
  return (
    onPress &&
    ((event) => {
      focusedAtPress.current = focusedElement();
      onPress(event);
    })
  );
}

/** What is pressed anywhere in the application: the platform's own, with touch areas and spoken states in browsers too. */
export function Pressable({ children, hitSlop = 0, accessibilityState, ref, takesBack, ...props }: PressableProps) {
  const { selected, checked, expanded, busy } = accessibilityState ?? {};
  const label = props.accessibilityLabel ?? props['aria-label'];
  const onPress = useFocusKeptWhileBusy(busy, props.onPress);
  const meant = useMeantPress({ ref, label, takesBack, onPress, onLongPress: props.onLongPress });
  const role = props.role ?? props.accessibilityRole;
  const isToggle = role === 'button' && selected !== undefined;
  return (
    <PlatformPressable
      {...BUTTON_FOCUS}
      {...pressedByKeys(role)}
      {...props}
      {...meant}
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
