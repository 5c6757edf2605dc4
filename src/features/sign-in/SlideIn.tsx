/*
 * Moves its children in from beyond the right edge once, when it mounts. To slide again it has to
 * be mounted anew, for example under another key.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, useWindowDimensions } from 'react-native';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';

const SLIDE_MS = 300;

/** Brings the next step in from the right. */
export function SlideIn({ children }: { children: ReactNode }) {
  const { width } = useWindowDimensions();
  // Starts one window width to the right: at 390 wide it goes from 390 to 0 in 300 ms. A later
  // change of the width doesn't alter it.
  const [offset] = useState(() => new Animated.Value(width));
  useEffect(() => {
    const slide = Animated.timing(offset, {
      toValue: 0,
      duration: SLIDE_MS,
      easing: Easing.inOut(Easing.ease),
      useNativeDriver: ON_ANIMATION_THREAD,
    });
    slide.start();
    return () => slide.stop();
  }, [offset]);
  return <Animated.View style={{ transform: [{ translateX: offset }] }}>{children}</Animated.View>;
}
