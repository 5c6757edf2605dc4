import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { goneUnderFinger } from '../base/second-tap';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

/**
 * Over the page, under every overlay: a double tap that closes a dialog, takes a row away or opens another page would press
 * with its second half what stands there then.
 */
export function DoubleTapShield({ pathname }: { pathname: string }) {
  const gone = useStore(goneUnderFinger);
  return <Shield key={`${gone} ${pathname}`} />;
}

function Shield() {
  const { isPast, latePress } = usePastDoubleTap();
  return isPast ? null : <View aria-hidden {...latePress} style={[StyleSheet.absoluteFill, TAKES_NO_PRESS]} />;
}
