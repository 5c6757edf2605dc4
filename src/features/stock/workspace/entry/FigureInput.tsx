/*
 * Draws a text input inside a frame that lights up while the input has the focus. The caller's
 * input props pass through useAmount together with the currency, and what comes back is laid over
 * them. The focus is kept here only for the look of the frame; the text itself belongs to the
 * caller.
 */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, type TextInputProps, View, type ViewStyle } from 'react-native';
import { TextInput } from '@/components/base/TextInput';
import { useAmount } from '@/components/kit/use-amount';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { focusHalo, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useTypeScale } from '@/theme/use-type-scale';
import { useStockloomStyles } from '../styles';

/**
 * These three are taken out because the component sets them on the input itself: style goes to the
 * frame, and onBlur comes back without an event.
 */
interface Props extends Omit<TextInputProps, 'style' | 'onBlur' | 'onFocus'> {
  /** Inside the frame, before the figure. */
  leading?: ReactNode;
  /** Of the amount that is typed. */
  currency?: string | null;
  align?: 'center' | 'right';
  style?: StyleProp<ViewStyle>;
  onBlur?(): void;
}

/** A figure in its frame. */
export function FigureInput({ leading, currency, align = 'center', style, onBlur, ...input }: Props) {
  // The order of the spreads below matters: a caller can override the placeholder colour and the
  // selection on focus, but not what useAmount returns, nor the two focus handlers.
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const fontSize = useTypeScale().md;
  const [isFocused, setIsFocused] = useState(false);
  return (
    <View
      style={[shared.control, styles.frame, isFocused && [{ borderColor: colors.primary }, focusHalo(colors)], style]}
    >
      {leading}
      <TextInput
        selectTextOnFocus
        placeholderTextColor={colors.neutralSubtle}
        {...input}
        {...useAmount(currency, input)}
        onFocus={() => setIsFocused(true)}
        onBlur={() => {
          // The frame goes dark before the caller hears of the blur.
          setIsFocused(false);
          onBlur?.();
        }}
        style={[styles.input, { color: colors.neutralStrong, fontSize, textAlign: align }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { paddingHorizontal: 8 },
  // Without a width of its own a browser's input is twenty letters wide.
  input: {
    flex: 1,
    width: 0,
    minWidth: 0,
    minHeight: TOUCH_TARGET - 2,
    padding: 0,
    fontFamily: FONT_WEIGHT.bold,
    fontVariant: ['tabular-nums'],
    outlineWidth: 0,
  },
});
