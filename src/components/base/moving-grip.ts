import type { GestureResponderEvent } from 'react-native';

// For what is moved and enlarged in place: a photo in its frame, a map.

export interface Grip {
  fingers: number;
  x: number;
  y: number;
  spread: number;
}

/** Where the fingers are, and how far apart. */
export function gripOf({ nativeEvent }: GestureResponderEvent): Grip {
  const touches = nativeEvent.touches.length > 0 ? nativeEvent.touches : [nativeEvent];
  const middle = (of: 'pageX' | 'pageY') => touches.reduce((sum, touch) => sum + touch[of], 0) / touches.length;
  const [x, y] = [middle('pageX'), middle('pageY')];
  const spread = Math.hypot((touches[0]?.pageX ?? x) - x, (touches[0]?.pageY ?? y) - y);
  return { fingers: touches.length, x, y, spread };
}

const KEY_STEP = 16;

/** How far an arrow key moves the content. */
export const ARROW_MOVES: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [KEY_STEP, 0],
  ArrowRight: [-KEY_STEP, 0],
  ArrowUp: [0, KEY_STEP],
  ArrowDown: [0, -KEY_STEP],
};
