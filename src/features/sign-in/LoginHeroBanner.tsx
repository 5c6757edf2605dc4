import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useThemeColor } from '@/theme/theme-store';
import { FloatingBlob, type FloatingBlobProps } from './FloatingBlob';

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

const styles = StyleSheet.create({
  banner: { flex: 1, overflow: 'hidden', backgroundColor: '#0B1F66' },
  compact: { minHeight: 190 },
  vignette: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  lightVignette: { boxShadow: 'inset 0 -150px 120px -60px rgba(4, 12, 44, 0.55)' },
  darkVignette: { boxShadow: 'inset 0 -190px 130px -50px rgba(2, 6, 23, 0.85)' },
});
