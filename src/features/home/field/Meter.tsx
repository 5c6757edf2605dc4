/*
 * Draws a thin progress track, hidden from screen readers, so the caller has to say the figure in
 * text.
 */
import { StyleSheet, View } from 'react-native';
import { useThemeColor } from '@/theme/theme-store';

/** How far something has come, in percent. */
export function Meter({ percent, color }: { percent: number; color?: string }) {
  const colors = useThemeColor();
  // Keeps the fill inside the track: 130 draws as 100% and -5 as 0%.
  const filled = Math.min(100, Math.max(0, percent));
  return (
    <View aria-hidden style={[styles.track, { backgroundColor: colors.surfaceMuted }]}>
      <View style={[styles.fill, { width: `${filled}%`, backgroundColor: color ?? colors.primary }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  track: { height: 6, borderRadius: 3, overflow: 'hidden' },
  fill: { height: 6, borderRadius: 3 },
});
