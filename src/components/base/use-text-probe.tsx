import { useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { watchWidth } from '@/platform/screen/width';
import { Text } from './Text';

const PROBE_WIDTH = 2000;
/** A reading near the probe's own width is the probe's, not the text's. */
const LONGEST_TEXT = 1968;

/**
 * How wide a text is in one line, and how wide the box is in which the unseen `probe` is placed; 0 until known. No
 * reading comes for a text as wide as the one before it: what was measured last still holds then.
 */
export function useTextProbe(text: string, style?: StyleProp<TextStyle>) {
  const [available, setAvailable] = useState(0);
  const [measured, setMeasured] = useState(0);
  const { fontSize, fontWeight, fontFamily, fontStyle, fontVariant, letterSpacing, lineHeight } =
    StyleSheet.flatten(style) ?? {};
  const measure = (reading: number) => {
    const width = Math.ceil(reading);
    if (width > 0 && width < LONGEST_TEXT) setMeasured(width);
  };
  const [ofBox] = useState(() =>
    watchWidth((reading) => {
      const width = Math.round(reading);
      if (width > 0) setAvailable(width);
    }),
  );
  const [ofText] = useState(() => watchWidth(measure));
  const probe = (
    <View aria-hidden style={styles.container} {...ofBox}>
      <View style={styles.box}>
        <Text
          numberOfLines={1}
          accessible={false}
          style={{ fontSize, fontWeight, fontFamily, fontStyle, fontVariant, letterSpacing, lineHeight }}
          {...ofText}
          onTextLayout={({ nativeEvent: { lines } }) => measure(lines[0]?.width ?? 0)}
        >
          {text}
        </Text>
      </View>
    </View>
  );
  return { available, measured, probe };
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
