/*
 * Draws a pill-shaped button whose fill is an SVG gradient lying under its label and icon. Being
 * disabled or loading both lead to one inactive state, which blocks presses, drops the gradient
 * for a flat colour and changes the ink. Loading also lays a spinner over the hidden label.
 */
import { useId } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { isMerchantDark, MERCHANT_RADIUS, merchantGradientColors } from './tokens';

interface MerchantGradientButtonProps {
  label: string;
  onPress: () => void;
  disabled?: boolean;
  loading?: boolean;
  icon?: IconName;
  /**
   * Has no effect unless an icon is given.
   */
  iconPosition?: 'start' | 'end';
  compact?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The one thing to do next, in the Control Centre. */
export function MerchantGradientButton({
  label,
  onPress,
  disabled = false,
  loading = false,
  icon,
  iconPosition = 'end',
  compact = false,
  style,
}: MerchantGradientButtonProps) {
  const theme = useThemeColor();
  // Each mounted button needs an id of its own: on the web, SVG ids are shared by the whole
  // document, and two buttons with one id could paint each other's gradient.
  const gradientId = useId();
  // The first colour is also the flat background under the drawing, so the button has a fitting
  // colour even where the gradient isn't painted.
  const [from, to] = merchantGradientColors(theme, isMerchantDark(theme));
  // Loading counts as inactive, so a second press can't start the same work again.
  const isInactive = disabled || loading;
  // Used as a minimum, so a label that wraps makes the button taller. The touch margin is worked
  // out from this number too, not from the height on screen.
  const height = compact ? 40 : 48;
  // The light theme's inactive fill is nearly white.
  const ink = isInactive ? theme.neutral : theme.primaryOnSurface;
  // Made once and placed before or after the label; the other place renders null, and so do both
  // when there is no icon.
  const glyph = icon ? <Icon name={icon} size={compact ? 16 : 18} color={ink} /> : null;
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled: isInactive, busy: loading }}
      disabled={isInactive}
      hitSlop={touchSlop(height)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { minHeight: height, backgroundColor: isInactive ? theme.primaryDisabled : from },
        pressed && styles.pressed,
        isInactive && styles.inactive,
        style,
      ]}
    >
      {isInactive ? null : (
        <View aria-hidden style={styles.fill}>
          <Svg width="100%" height="100%">
            <Defs>
              <LinearGradient id={gradientId} x1="0" y1="0" x2="1" y2="0">
                <Stop offset="0" stopColor={from} />
                <Stop offset="1" stopColor={to} />
              </LinearGradient>
            </Defs>
            <Rect width="100%" height="100%" fill={`url(#${gradientId})`} />
          </Svg>
        </View>
      )}
      {/* Unseen while the spinner turns, so that the button keeps its width. */}
      <View aria-hidden={loading} style={[styles.content, loading && styles.unseen]}>
        {iconPosition === 'start' ? glyph : null}
        <Text style={[styles.label, { color: ink, fontSize: compact ? FONT_SIZE.sm : FONT_SIZE.md }]}>{label}</Text>
        {iconPosition === 'end' ? glyph : null}
      </View>
      {loading ? <ActivityIndicator aria-hidden size="small" color={ink} style={StyleSheet.absoluteFill} /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { justifyContent: 'center', paddingHorizontal: 20, paddingVertical: 6, borderRadius: MERCHANT_RADIUS.button },
  fill: { ...StyleSheet.absoluteFill, borderRadius: MERCHANT_RADIUS.button, overflow: 'hidden' },
  content: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  unseen: { opacity: 0 },
  label: { flexShrink: 1, fontWeight: '700', textAlign: 'center' },
  pressed: { opacity: OPACITY.pressed },
  inactive: { opacity: 0.7 },
});
