import { useSyncExternalStore } from 'react';
import { Dimensions, Keyboard, useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

const LEAST_KEYBOARD = 120;

function subscribe(onChange: () => void): () => void {
  const events = [Keyboard.addListener('keyboardDidShow', onChange), Keyboard.addListener('keyboardDidHide', onChange)];
  return () => {
    for (const event of events) event.remove();
  };
}

/** Its height is told without the system's bar, which lies beneath it. A keyboard that floats has none. */
function covered(): number {
  const { height, screenY } = Keyboard.metrics() ?? { height: 0, screenY: 0 };
  return height > 0 ? Math.max(0, Dimensions.get('window').height - screenY) : 0;
}

export const useKeyboardCover = (): number => useSyncExternalStore(subscribe, covered);

/** A till with a scanner or keys of its own may show a strip of suggestions alone, for as long as a field has the focus. */
export const useIsKeyboardOpen = (): boolean => useKeyboardCover() > LEAST_KEYBOARD;

/** The keyboard lies over the window, which keeps its height. Newer phones count their own bars as part of it. */
export function useFullHeight(): number {
  const { top, bottom } = useSafeAreaInsets();
  return useWindowDimensions().height - top - bottom;
}
