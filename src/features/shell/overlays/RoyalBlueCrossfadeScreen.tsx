import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, Animated, StyleSheet, View } from 'react-native';
import { VeskWordmark } from '@/components/kit/VeskWordmark';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { usePrefersReducedMotion } from '@/theme/use-reduced-motion';

const FADE_MS = 220;
const ROYAL_BLUE = '#4169E1';

interface CrossfadeProps {
  isLoading: boolean;
  /** Runs once after every fade that went through. */
  onLoadingComplete?: () => void;
}

/** Covers the first screen until the application is ready, then fades away over it. Touches go through to the screen. */
export function RoyalBlueCrossfadeScreen({ isLoading, onLoadingComplete }: CrossfadeProps) {
  const opacity = useRef(new Animated.Value(1)).current;
  const [isShown, setIsShown] = useState(true);
  const reducesMotion = usePrefersReducedMotion();
  const finish = useEffectEvent(() => {
    setIsShown(false);
    onLoadingComplete?.();
  });

  useEffect(() => {
    if (isLoading) {
      opacity.setValue(1);
      setIsShown(true);
      return;
    }
    const duration = reducesMotion ? 0 : FADE_MS;
    const fade = Animated.timing(opacity, { toValue: 0, duration, useNativeDriver: ON_ANIMATION_THREAD });
    fade.start();
    // By the clock: a fade that is cut short or never drawn must not leave the application covered.
    const end = setTimeout(() => finish(), duration);
    return () => {
      fade.stop();
      clearTimeout(end);
    };
  }, [isLoading, reducesMotion, opacity]);

  if (!isShown) return null;
  return (
    <Animated.View style={[styles.layer, { opacity }]}>
      <StartupSplashMark />
    </Animated.View>
  );
}

export function StartupSplashMark() {
  return (
    <View accessible accessibilityLabel="Loading Vesk POS" style={styles.mark}>
      <VeskWordmark variant="wordmark" appearance="dark" imageStyle={styles.wordmark} />
      <ActivityIndicator size="small" color="#FFFFFF" accessibilityLabel="Loading" />
    </View>
  );
}

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    zIndex: 9999,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: ROYAL_BLUE,
    pointerEvents: 'none',
  },
  mark: { alignItems: 'center', gap: 28 },
  wordmark: { width: 220, height: 72 },
});
