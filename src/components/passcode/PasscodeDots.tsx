/*
 * Draws the progress of a passcode as a row of rings, filled from the left up to the number of
 * digits typed. It gets a count and not the digits, and gives the same count to screen readers in
 * words.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useThemeColor } from '@/theme/theme-store';

export interface PasscodeDotsProps {
  /** Digits typed so far. */
  length: number;
  maxLength?: number;
  error?: boolean;
  /** The dots stand on a dark picture, whatever the theme. */
  onDark?: boolean;
  style?: StyleProp<ViewStyle>;
}

const DOT = 14;

/**
 * A `length` beyond `maxLength` does no harm: 8 of 6 fills all six dots and is read out as "6 of
 * 6".
 */
export function PasscodeDots({ length, maxLength = 6, error = false, onDark = false, style }: PasscodeDotsProps) {
  const { danger, neutralStrong } = useThemeColor();
  const filled = error ? danger : onDark ? 'rgba(248, 250, 252, 0.88)' : neutralStrong;
  // An error colours every dot, also on a dark picture. In the theme's colours an empty dot has
  // the same border as a filled one, and differs only by its missing fill.
  const empty = error ? danger : onDark ? 'rgba(248, 250, 252, 0.32)' : neutralStrong;
  return (
    <View
      role="img"
      aria-label={`${Math.min(length, maxLength)} of ${maxLength} digits entered`}
      aria-live="polite"
      style={[styles.row, style]}
    >
      {Array.from({ length: maxLength }, (_, place) => (
        <View
          // biome-ignore lint/suspicious/noArrayIndexKey: a dot is its place
          key={place}
          style={[
            styles.dot,
            place < length ? { borderColor: filled, backgroundColor: filled } : { borderColor: empty },
          ]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', justifyContent: 'center', gap: 24, marginBottom: 40 },
  dot: { width: DOT, height: DOT, borderRadius: DOT / 2, borderWidth: 2 },
});
