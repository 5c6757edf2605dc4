import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

const closings = createStore(() => 0);

export const noteOverlayClosed = () => closings.setState((count) => count + 1, true);

/** Over the page, under every overlay: a double tap that closes one would press with its second half what lay below. */
export function DoubleTapShield() {
  const latest = useStore(closings);
  return latest === 0 ? null : <Shield key={latest} />;
}

function Shield() {
  const { isPast, latePress } = usePastDoubleTap();
  return isPast ? null : <View aria-hidden {...latePress} style={[StyleSheet.absoluteFill, TAKES_NO_PRESS]} />;
}
