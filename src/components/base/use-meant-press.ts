import { type KeyboardEvent, type MouseEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { type GestureResponderEvent, Platform, type View } from 'react-native';
import { type Control, isMeant, momentOf, nextFrame, type PlatformEvent, type Press, takePress } from './press-rule';

/** A browser tells of a finger, a mouse and a pen alike; a device of the finger that it gives to this control. */
const DOWN = Platform.OS === 'web' ? 'onPointerDown' : 'onPressIn';

/** They are letters of a font of their own. A tick makes no other control of its row. */
const ICONS = /[\uE000-\uF8FF]/g;

type Handler = ((event: GestureResponderEvent) => void) | null | undefined;

interface Pressed {
  ref: Ref<View> | undefined;
  /** Left out, it is the text inside. */
  shows: string | undefined;
  isShared: boolean;
  onPress: Handler;
  onLongPress: Handler;
}

/** Gives a control's properties with which only those presses count that the person can have meant. */
export function useMeantPress({ ref, shows, isShared, onPress, onLongPress }: Pressed) {
  const view = useRef<View>(null);
  useImperativeHandle(ref, () => view.current as View, []);
  const control = useRef<Control | null>(null);
  const begun = useRef<Press | null>(null);
  useLayoutEffect(() => {
    const shown = shows ?? view.current?.textContent?.replace(ICONS, '') ?? '';
    if (control.current?.shows === shown) return;
    // A list has handed its row to another product, or "Start day" has become "End day".
    const since = nextFrame();
    if (control.current) control.current.until = since;
    control.current = { view: view.current, shows: shown, since, isShared };
  });
  useLayoutEffect(
    () => () => {
      if (control.current) control.current.until = nextFrame();
      control.current = null;
    },
    [],
  );

  const begin = (event: { nativeEvent: PlatformEvent }) => {
    begun.current = control.current && { ...momentOf(event), control: control.current };
  };
  const ifMeant = (handler: Handler) =>
    handler &&
    ((event: GestureResponderEvent) => {
      const press = begun.current;
      begun.current = null;
      // Assistive technology presses with neither finger nor key, and a click that began on something else has a count.
      const isMade = press
        ? takePress(press, control.current)
        : !('detail' in event.nativeEvent && event.nativeEvent.detail);
      if (isMade) handler(event);
    });
  return {
    ref: view,
    onPress: ifMeant(onPress),
    onLongPress: ifMeant(onLongPress),
    [DOWN]: begin,
    onKeyDownCapture(event: KeyboardEvent) {
      if (event.target === event.currentTarget && (event.key === 'Enter' || event.key === ' ')) begin(event);
    },
    // A press that doesn't count leaves the focus where it is.
    onMouseDown(event: MouseEvent) {
      if (begun.current && !isMeant(begun.current)) event.preventDefault();
    },
  };
}
