/*
 * Draws a button whose colours follow its variant and whose height, side spacing and text size
 * follow its size. It shows the icon with either a text or, where the children are more than plain
 * text, the children themselves. Both disabled and loading make it inactive, and loading also
 * hides the content and lays a spinner over it.
 */
import type { ReactNode, Ref } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { plainText } from '@/components/base/plain-text';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import {
  type ButtonVariant,
  type ControlSize,
  KIT_CONTROL_HEIGHT,
  KIT_RADIUS,
  resolveButtonColors,
} from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Padding at the left and right; the least height comes from KIT_CONTROL_HEIGHT.
 */
const INNER_SPACING: Record<ControlSize, number> = { sm: 12, md: 16, lg: 24 };

export interface ButtonProps {
  /**
   * Also the spoken name when no accessibilityLabel is given.
   */
  title?: string;
  /** Replaces the title text. */
  children?: ReactNode;
  onPress?: () => void;
  variant?: ButtonVariant;
  size?: ControlSize;
  disabled?: boolean;
  /**
   * Stops presses as disabled does, and is reported as busy besides.
   */
  loading?: boolean;
  fullWidth?: boolean;
  icon?: ReactNode;
  accessibilityLabel?: string;
  /**
   * Applied last, so it can override what size, variant and state have set.
   */
  style?: StyleProp<ViewStyle>;
  /** Where a menu hangs. */
  ref?: Ref<View>;
}

export function Button({
  title,
  children,
  onPress,
  variant = 'primary',
  size = 'md',
  disabled = false,
  loading = false,
  fullWidth = false,
  icon,
  accessibilityLabel,
  style,
  ref,
}: ButtonProps) {
  const colors = resolveButtonColors(variant, useThemeColor());
  // One flag for the press lock, the reported state and the dimmed look, so that a button can't be
  // pressed again while its work is loading.
  const inactive = disabled || loading;
  // Empty for children that can't be read as text; these are rendered outside the Text below and
  // bring their own style.
  const childText = plainText(children);
  // With || an empty child text falls back to the title too, which ?? would not do.
  const text = childText || title;
  return (
    <Pressable
      ref={ref}
      role="button"
      accessibilityLabel={accessibilityLabel ?? title ?? childText ?? 'Button'}
      accessibilityState={{ disabled: inactive, busy: loading }}
      disabled={inactive}
      hitSlop={touchSlop(KIT_CONTROL_HEIGHT[size])}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.button,
        {
          minHeight: KIT_CONTROL_HEIGHT[size],
          paddingHorizontal: INNER_SPACING[size],
          backgroundColor: colors.background,
          borderColor: colors.border,
          borderWidth: variant === 'ghost' ? 0 : 1,
        },
        fullWidth && styles.fullWidth,
        hovered && styles.hovered,
        pressed && styles.pressed,
        inactive && styles.inactive,
        style,
      ]}
    >
      {/* Unseen while the spinner turns, so that the button keeps its width and nothing beside it moves. */}
      <View style={[styles.content, loading && styles.unseen]} aria-hidden={loading}>
        {icon}
        {children && !childText ? (
          children
        ) : text ? (
          <Text style={[styles.title, { color: colors.text, fontSize: size === 'lg' ? FONT_SIZE.lg : FONT_SIZE.md }]}>
            {text}
          </Text>
        ) : null}
      </View>
      {loading ? (
        <ActivityIndicator aria-hidden size="small" color={colors.spinner} style={StyleSheet.absoluteFill} />
      ) : null}
    </Pressable>
  );
}

/**
 * The hovered, pressed and inactive styles all set opacity on the same view, so the last that
 * applies wins and they don't multiply. The unseen style sits on the content alone, which leaves
 * the spinner visible. The title may shrink, so a long one wraps within the button.
 */
const styles = StyleSheet.create({
  // Room above and below matters once large text makes the button taller than its least height.
  button: { alignItems: 'center', justifyContent: 'center', paddingVertical: 6, borderRadius: KIT_RADIUS.control },
  content: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8, maxWidth: '100%' },
  unseen: { opacity: 0 },
  fullWidth: { alignSelf: 'stretch' },
  title: { flexShrink: 1, fontWeight: '700', textAlign: 'center' },
  hovered: { opacity: OPACITY.hovered },
  pressed: { opacity: OPACITY.pressed },
  inactive: { opacity: OPACITY.disabled },
});
