import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useTextProbe } from '@/components/base/use-text-probe';
import { FONT_SIZE } from '@/theme/type-scale';

/** Letters don't narrow quite in step with their size, and a hair too much cuts the last digits. */
const SPARE = 3;

interface FittedFigureProps {
  text: string;
  /** The least share of its size that it may shrink to. */
  smallest: number;
  style: StyleProp<TextStyle>;
}

/** A figure in one line, set smaller where it would be cut. Browsers don't do that by themselves. */
export function FittedFigure({ text, smallest, style }: FittedFigureProps) {
  const { available, measured, probe } = useTextProbe(text, style);
  const { fontSize = FONT_SIZE.md } = StyleSheet.flatten(style) ?? {};
  const isCut = available > 0 && measured >= available;
  const share = isCut ? Math.max(smallest, (available - SPARE) / measured) : 1;
  return (
    <View style={styles.room}>
      {probe}
      {/* Asks for the full width whatever is drawn, or a box that fits its content would shrink with the figure. */}
      <View style={{ width: measured + SPARE, maxWidth: '100%' }} />
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={smallest / share}
        style={[style, { fontSize: fontSize * share }]}
      >
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ room: { alignSelf: 'stretch' } });
