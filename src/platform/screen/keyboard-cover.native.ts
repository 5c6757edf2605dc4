import { useSyncExternalStore } from 'react';
import { Dimensions, Keyboard } from 'react-native';

const LEAST_KEYBOARD = 120;

function subscribe(onChange: () => void): () => void {
  const events = [Keyboard.addListener('keyboardDidShow', onChange), Keyboard.addListener('keyboardDidHide', onChange)];
  return () => {
    for (const event of events) event.remove();
  };
}

/** From where the keyboard begins: its height is told without the system's bar, which lies beneath it. */
const covered = () =>
  Math.max(0, Dimensions.get('window').height - (Keyboard.metrics()?.screenY ?? Number.POSITIVE_INFINITY));

export const useKeyboardCover = (): number => useSyncExternalStore(subscribe, covered);

/** A till with a scanner or keys of its own may show a strip of suggestions alone, for as long as a field has the focus. */
export const useIsKeyboardOpen = (): boolean => useKeyboardCover() > LEAST_KEYBOARD;
