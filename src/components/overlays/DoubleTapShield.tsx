import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { isPressedElsewhere, type Press, passOnPress } from '@/platform/screen/late-press';
import { DOUBLE_TAP_MS, goneUnderFinger } from '../base/second-tap';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

/**
 * Over the page, under every overlay: a double tap that closes a dialog, takes a row away or opens another page would press
 * with its second half what stands there then.
 */
export function DoubleTapShield({ pathname }: { pathname: string }) {
  const { layers, rows } = useStore(goneUnderFinger);
  return (
    <>
      <Shield key={`${layers} ${pathname}`} />
      <Shield key={rows} hasMoved />
    </>
  );
}

/** Where rows have moved, a quick press beside the first one was meant for what stood there before. */
function Shield({ hasMoved = false }: { hasMoved?: boolean }) {
  const { isPast, latePress } = usePastDoubleTap(undefined, hasMoved ? DOUBLE_TAP_MS : undefined);
  // A browser makes no click of a button that goes down on this and up on what lies below.
  const [isMouseDown, setIsMouseDown] = useState(false);
  if (isPast && !isMouseDown) return null;
  const onClick = (press: Press) => {
    setIsMouseDown(false);
    if (!isPast) latePress.onClick(press);
    else if (!hasMoved && isPressedElsewhere()) passOnPress(press);
  };
  return (
    <View
      aria-hidden
      {...{ onClick }}
      onPointerDown={({ nativeEvent }) => setIsMouseDown(nativeEvent.pointerType === 'mouse')}
      style={[StyleSheet.absoluteFill, TAKES_NO_PRESS]}
    />
  );
}
