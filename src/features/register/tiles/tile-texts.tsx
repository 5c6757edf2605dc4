import { useEffect, useState } from 'react';
import { type GestureResponderEvent, type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useTextProbe } from '@/components/base/use-text-probe';
import { OPACITY } from '@/theme/interaction';
import type { TileStyles } from './tile-styles';

// A text that fits lets a tap through to its tile. One that is cut off takes it, and shows the rest.

const NAME_LINES = 2;
/** Wrapping leaves part of each line empty. */
const LINE_FILL = 0.85;
const TOOLTIP_MS = 2000;
/** Shorter texts fit everywhere, and measuring them would draw most tiles twice. */
const SHORT_NAME = 24;
const SHORT_STOCK = 12;

/** "1.5 l" goes to the next line as one. */
const withSizeUnbroken = (name: string) => name.replace(/(\d) (\w{1,2})$/, '$1\u00a0$2');

interface ProductCardNameProps {
  name: string;
  styles: TileStyles;
  onPress: (event: GestureResponderEvent) => void;
}

export function ProductCardName({ name, styles, onPress }: ProductCardNameProps) {
  const { available, measured, probe } = useTextProbe(name, styles.name);
  const [shownBy, setShownBy] = useState<'pointer' | 'press' | null>(null);
  useEffect(() => {
    if (shownBy !== 'press') return;
    const timer = setTimeout(() => setShownBy(null), TOOLTIP_MS);
    return () => clearTimeout(timer);
  }, [shownBy]);

  const isLong = name.length > SHORT_NAME;
  const isCut = isLong && available > 0 && measured > available * NAME_LINES * LINE_FILL;
  const text = (
    <Text numberOfLines={NAME_LINES} style={[styles.name, own.passes]}>
      {withSizeUnbroken(name)}
    </Text>
  );
  return (
    <View style={own.name}>
      {isLong ? probe : null}
      {isCut ? (
        <Pressable
          role="button"
          tabIndex={-1}
          accessibilityLabel={name}
          accessibilityHint="Shows full product name"
          onHoverIn={() => setShownBy('pointer')}
          onHoverOut={() => setShownBy(null)}
          onPress={(event) => {
            setShownBy(shownBy ? null : 'press');
            onPress(event);
          }}
          style={({ pressed }) => pressed && own.pressed}
        >
          {text}
        </Pressable>
      ) : (
        text
      )}
      {isCut && shownBy ? <Text style={styles.tooltip}>{name}</Text> : null}
    </View>
  );
}

interface ProductCardStockLineProps {
  /** Of the article, before its stock. */
  number: string | null;
  prefix: string | null;
  label: string | null;
  showLowStockStyle: boolean;
  textStyle: StyleProp<TextStyle>;
  lowStockStyle: StyleProp<TextStyle>;
  onOpenDetail: (text: string) => void;
}

export function ProductCardStockLine({
  number,
  prefix,
  label,
  showLowStockStyle,
  textStyle,
  lowStockStyle,
  onOpenDetail,
}: ProductCardStockLineProps) {
  const stock = prefix && label ? `${prefix} ${label}` : label;
  const whole = [number, stock].filter(Boolean).join(' · ');
  const style = [textStyle, showLowStockStyle && lowStockStyle];
  const { available, measured, probe } = useTextProbe(whole, style);
  const spoken = `Stock for ${whole}`;
  const isLong = whole.length > SHORT_STOCK;
  // A tile is handed other products: a short text would be judged by the reading of the long one before it.
  const isCut = isLong && available > 0 && measured > available;
  const text = (
    <Text numberOfLines={1} accessibilityLabel={isCut ? undefined : spoken} style={[style, own.passes]}>
      {whole}
    </Text>
  );
  return (
    <View style={own.stock}>
      {isLong ? probe : null}
      {isCut ? (
        <Pressable role="button" accessibilityLabel={spoken} onPress={() => onOpenDetail(whole)}>
          {text}
        </Pressable>
      ) : (
        text
      )}
    </View>
  );
}

const own = StyleSheet.create({
  name: { pointerEvents: 'box-none', zIndex: 1 },
  stock: { flexGrow: 1, flexShrink: 1, pointerEvents: 'box-none' },
  passes: { pointerEvents: 'none' },
  pressed: { opacity: OPACITY.pressedIcon },
});
