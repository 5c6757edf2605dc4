import { Platform, type ViewStyle } from 'react-native';
import type { Palette } from './palettes';

/** How controls answer: one set of values, so that a press, a wait or a fault looks the same everywhere. */
export const OPACITY = {
  hovered: 0.92,
  pressed: 0.88,
  pressedCard: 0.92,
  pressedSwitch: 0.8,
  pressedSelect: 0.75,
  pressedIcon: 0.7,
  readOnly: 0.6,
  disabled: 0.45,
} as const;

/** Milliseconds. Nothing a person waits for takes longer than `slide`. */
export const MOTION = { quick: 160, fade: 200, slide: 250 } as const;

/** Of whatever a form asks, so that fields side by side are level. */
export const FIELD_HEIGHT = 48;

/** The least height and width a finger finds without looking. */
export const TOUCH_TARGET = 44;

/** What a control of this size lacks on each side. */
export function touchSlop(size: number): number {
  return Math.max(0, Math.ceil((TOUCH_TARGET - size) / 2));
}

/** Animations run beside the application's own thread where the platform has one for them. */
export const ON_ANIMATION_THREAD = Platform.OS !== 'web';

/** Behind a row under a pointer or a finger. The dark palette's own highlight is the colour of its cards. */
export const rowHighlight = (colors: Palette): ViewStyle => ({
  backgroundColor: colors.mode === 'dark' ? colors.surfaceBorder : colors.surfaceHighlight,
});

/** How far the ring around a focus reaches: what scrolls cuts at its edge, and leaves this much room. */
export const FOCUS_ROOM = 4;

/** Around a field that has the focus, beside its coloured border: visible at arm's length, without moving anything. */
/** What is filled in or chosen from. In the dark palette a field of the card's own colour can't be seen on a card. */
export const fieldColors = (colors: Palette) =>
  colors.mode === 'dark'
    ? { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorderStrong }
    : { backgroundColor: colors.surface, borderColor: colors.surfaceBorder };

export const focusHalo = (colors: Palette): ViewStyle => ({ boxShadow: `0 0 0 3px ${colors.primarySoft}` });
