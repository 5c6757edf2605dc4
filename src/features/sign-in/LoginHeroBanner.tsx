import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View, type ViewStyle } from 'react-native';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface LoginHeroBannerProps {
  /** A band above a form rather than a whole side of the window. */
  compact?: boolean;
  /** Lies behind everything else in its parent. */
  fill?: boolean;
  children?: ReactNode;
}

const BLOBS: readonly FloatingBlobProps[] = [
  { size: 320, place: { top: -110, right: -80 }, color: 'rgba(96, 165, 250, 0.38)', driftMs: 5000, startAfterMs: 0 },
  { size: 260, place: { bottom: -70, left: -90 }, color: 'rgba(37, 99, 235, 0.55)', driftMs: 6000, startAfterMs: 400 },
  {
    size: 200,
    place: { top: '34%', left: '42%' },
    color: 'rgba(43, 173, 238, 0.26)',
    driftMs: 5000,
    startAfterMs: 1500,
  },
];

/** The dark blue backdrop of the sign-in screens. It moves slowly and carries nothing. */
export function LoginHeroBanner({ compact = false, fill = false, children }: LoginHeroBannerProps) {
  const { mode } = useThemeColor();
  return (
    <View style={[styles.banner, fill && StyleSheet.absoluteFill, compact && styles.compact]}>
      {BLOBS.map((blob) => (
        <FloatingBlob key={blob.size} {...blob} size={compact ? blob.size : blob.size * 2} />
      ))}
      <View style={[styles.vignette, mode === 'dark' ? styles.darkVignette : styles.lightVignette]} />
      {children}
    </View>
  );
}

interface FloatingBlobProps {
  size: number;
  place: ViewStyle;
  color: string;
  driftMs: number;
  startAfterMs: number;
}

function FloatingBlob({ size, place, color, driftMs, startAfterMs }: FloatingBlobProps) {
  const [drift] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const move = (toValue: number) =>
      Animated.timing(drift, {
        toValue,
        duration: driftMs,
        easing: Easing.inOut(Easing.sin),
        useNativeDriver: ON_ANIMATION_THREAD,
      });
    const floating = Animated.sequence([
      Animated.delay(startAfterMs),
      Animated.loop(Animated.sequence([move(1), move(0)])),
    ]);
    floating.start();
    return () => floating.stop();
  }, [drift, driftMs, startAfterMs]);

  const between = (from: number | string, to: number | string) =>
    drift.interpolate({ inputRange: [0, 1], outputRange: [from, to] as number[] | string[] });
  return (
    <Animated.View
      style={[
        styles.blob,
        place,
        { width: size, height: size, borderRadius: size / 2, backgroundColor: color },
        {
          transform: [
            { translateX: between(0, 26) },
            { translateY: between(0, -22) },
            { scale: between(1, 1.14) },
            { rotate: between('0deg', '24deg') },
          ],
        },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  banner: { flex: 1, overflow: 'hidden', backgroundColor: '#0B1F66' },
  compact: { minHeight: 190 },
  blob: { position: 'absolute', pointerEvents: 'none' },
  vignette: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  lightVignette: { boxShadow: 'inset 0 -150px 120px -60px rgba(4, 12, 44, 0.55)' },
  darkVignette: { boxShadow: 'inset 0 -190px 130px -50px rgba(2, 6, 23, 0.85)' },
});
