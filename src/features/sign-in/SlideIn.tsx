import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, useWindowDimensions } from 'react-native';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';

const SLIDE_MS = 300;

/** Brings the next step in from the right, or an earlier one back from the left. */
export function SlideIn({ from, children }: { from: 'right' | 'left' | null; children: ReactNode }) {
  const { width } = useWindowDimensions();
  const [offset] = useState(() => new Animated.Value(from === 'right' ? width : from === 'left' ? -width : 0));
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
  return <Animated.View style={{ flexGrow: 1, transform: [{ translateX: offset }] }}>{children}</Animated.View>;
}
