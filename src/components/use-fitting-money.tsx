import { type ReactElement, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { estimateMoneyTextWidth, moneyCompactCandidate, pickFittingMoneyDisplay } from '@/lib/fitting-money';
import { Text } from './Text';

const DEFAULT_FONT_SIZE = 15;
const PROBE_WIDTH = 2000;
/** A reading near the probe's own width is the probe's, not the text's. */
const LONGEST_TEXT = 1968;

export interface FittingMoney {
  shown: string;
  showingCompact: boolean;
  /** Goes inside the box whose width limits the amount. */
  probe: ReactElement | null;
}

/** An amount in full where it fits, else in its short form. */
export function useFittingMoney(
  full: string,
  compact: string | null | undefined,
  style?: StyleProp<TextStyle>,
): FittingMoney {
  const [available, setAvailable] = useState(0);
  const [measured, setMeasured] = useState(0);
  const { fontSize, fontWeight, fontFamily, fontStyle, fontVariant, letterSpacing, lineHeight } =
    StyleSheet.flatten(style) ?? {};

  if (moneyCompactCandidate(full, compact) === full) return { shown: full, showingCompact: false, probe: null };

  const measure = (reading: number) => {
    const width = Math.ceil(reading);
    if (width > 0 && width < LONGEST_TEXT) setMeasured(width);
  };
  const estimate = estimateMoneyTextWidth(full, fontSize && fontSize > 0 ? fontSize : DEFAULT_FONT_SIZE);
  // No reading comes for an amount as wide as the one before it: what was measured last still holds then.
  const shown = pickFittingMoneyDisplay(full, compact, measured || estimate, available);
  const probe = (
    <View
      aria-hidden
      style={styles.container}
      onLayout={({ nativeEvent: { layout } }) => {
        const width = Math.round(layout.width);
        if (width > 0) setAvailable(width);
      }}
    >
      <View style={styles.box}>
        <Text
          numberOfLines={1}
          accessible={false}
          style={{ fontSize, fontWeight, fontFamily, fontStyle, fontVariant, letterSpacing, lineHeight }}
          onLayout={({ nativeEvent: { layout } }) => measure(layout.width)}
          onTextLayout={({ nativeEvent: { lines } }) => measure(lines[0]?.width ?? 0)}
        >
          {full}
        </Text>
      </View>
    </View>
  );
  return { shown, showingCompact: shown !== full, probe };
}

const styles = StyleSheet.create({
  container: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    height: 0,
    overflow: 'hidden',
    opacity: 0,
    pointerEvents: 'none',
  },
  box: { position: 'absolute', left: 0, top: 0, width: PROBE_WIDTH, alignItems: 'flex-start' },
});
