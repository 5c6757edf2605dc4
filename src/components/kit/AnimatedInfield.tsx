/*
 * Draws a text input with its label laid over it as animated text instead of a placeholder. Focus
 * or a value that isn't empty decides whether the label floats; an effect then moves one animated
 * position between 0 and 1, from which the label's top, colour and scale are all read. The text
 * belongs to the caller through value, while focus is tracked here and passed on. An error colours
 * the border and adds a message that the input refers to by id.
 */
import { useEffect, useId, useState } from 'react';
import {
  Animated,
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputProps,
  View,
  type ViewStyle,
} from 'react-native';
import { Text } from '@/components/base/Text';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { focusHalo, MOTION, OPACITY } from '@/theme/interaction';
import { type ControlSize, KIT_CONTROL_HEIGHT, KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * An lg label moves from 15 at rest up to 6 when it floats.
 */
const LABEL_TOP: Record<ControlSize, [resting: number, floated: number]> = { sm: [10, 4], md: [12, 5], lg: [15, 6] };
/**
 * Padding above the typed text, which leaves room for the floated label: for lg the label's top is
 * 6 and the text starts at 18.
 */
const INPUT_TOP: Record<ControlSize, number> = { sm: 13, md: 15, lg: 18 };

/**
 * The input's own style is left out, because its padding has to match the label's position;
 * containerStyle styles the outer view.
 */
export interface AnimatedInfieldProps extends Omit<TextInputProps, 'style'> {
  label: string;
  error?: string;
  containerStyle?: StyleProp<ViewStyle>;
  controlSize?: ControlSize;
}

/** An input whose label rests where a placeholder would be and floats to the top edge once there is something to see. */
export function AnimatedInfield({
  label,
  value = '',
  error,
  onFocus,
  onBlur,
  containerStyle,
  editable = true,
  controlSize = 'lg',
  ...input
}: AnimatedInfieldProps) {
  const colors = useThemeColor();
  const [focused, setFocused] = useState(false);
  const errorId = useId();
  // Text keeps the label up after focus is lost, since the two would otherwise overlap.
  const floats = focused || String(value) !== '';
  // Starts at the end that fits the first value, so a filled field doesn't animate when it
  // appears. The initializer runs once, and later renders keep the same animated value.
  const [position] = useState(() => new Animated.Value(floats ? 1 : 0));

  useEffect(() => {
    // The native driver can't animate a layout property such as top, and the label's styles share
    // this one position.
    Animated.timing(position, { toValue: floats ? 1 : 0, duration: MOTION.quick, useNativeDriver: false }).start();
  }, [floats, position]);

  // Both ends must be of one kind, two numbers or two colours. Halfway, along(15, 6) gives 10.5.
  const along = (from: number | string, to: number | string) =>
    position.interpolate({ inputRange: [0, 1], outputRange: [from, to] as [number, number] | [string, string] });

  return (
    <View style={containerStyle}>
      <View
        style={[
          styles.box,
          {
            height: KIT_CONTROL_HEIGHT[controlSize],
            backgroundColor: colors.surface,
            borderColor: error ? colors.danger : focused ? colors.primary : colors.surfaceBorder,
          },
          focused && focusHalo(colors),
          !editable && styles.readOnly,
        ]}
      >
        <Animated.Text
          aria-hidden
          numberOfLines={1}
          style={[
            styles.label,
            {
              top: along(...LABEL_TOP[controlSize]),
              color: along(colors.neutral, colors.primary),
              transform: [{ scale: along(1, 0.72) }],
            },
          ]}
        >
          {label}
        </Animated.Text>
        <TextInput
          accessibilityLabel={label}
          {...input}
          aria-invalid={Boolean(error)}
          aria-describedby={error ? errorId : undefined}
          value={value}
          editable={editable}
          placeholderTextColor="transparent"
          underlineColorAndroid="transparent"
          onFocus={(event) => {
            // The caller's onFocus and onBlur are taken out of the spread props and called from
            // here, so they can't replace the handlers that track focus.
            setFocused(true);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            onBlur?.(event);
          }}
          style={[styles.input, { paddingTop: INPUT_TOP[controlSize], color: colors.neutralStrong }]}
        />
      </View>
      {error ? (
        <Text nativeID={errorId} role="alert" style={[styles.error, { color: colors.danger }]}>
          {error}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * The box's padding and the label's left are both 14, so the label and the typed text start at the
 * same edge; transformOrigin keeps that edge in place while the label shrinks. With pointerEvents
 * off, a press on the label reaches the input below it.
 */
const styles = StyleSheet.create({
  box: {
    justifyContent: 'center',
    overflow: 'hidden',
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  readOnly: { opacity: OPACITY.readOnly },
  label: {
    position: 'absolute',
    left: 14,
    fontSize: FONT_SIZE.sm,
    fontFamily: FONT_WEIGHT.semiBold,
    letterSpacing: 0.4,
    transformOrigin: 'left top',
    pointerEvents: 'none',
  },
  input: {
    flex: 1,
    margin: 0,
    paddingBottom: 3,
    paddingHorizontal: 0,
    fontSize: FONT_SIZE.sm,
    fontFamily: FONT_WEIGHT.semiBold,
    outlineWidth: 0,
  },
  error: { fontSize: FONT_SIZE.sm, fontWeight: '400', marginTop: 4 },
});
