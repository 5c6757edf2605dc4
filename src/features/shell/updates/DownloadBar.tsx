/*
 * Draws a horizontal bar filled to a given percentage and reports the same number to screen
 * readers.
 */
import { StyleSheet, View } from 'react-native';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Expects 0 to 100, not a fraction: 40 fills 40% of the track. The track takes its parent's full
 * width.
 */
export function DownloadBar({ percent }: { percent: number }) {
  const colors = useThemeColor();
  return (
    <View
      role="progressbar"
      aria-label="Download of the update"
      aria-valuenow={percent}
      style={[styles.track, { backgroundColor: colors.surfaceBorder }]}
    >
      <View style={[styles.fill, { width: `${percent}%`, backgroundColor: colors.primary }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  track: { width: '100%', height: 10, borderRadius: 5, overflow: 'hidden' },
  fill: { height: '100%', borderRadius: 5 },
});
