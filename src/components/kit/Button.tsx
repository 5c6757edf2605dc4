import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { Text } from '@/components/Text';
import {
  type ButtonVariant,
  type ControlSize,
  KIT_CONTROL_HEIGHT,
  KIT_RADIUS,
  resolveButtonColors,
} from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const INNER_SPACING: Record<ControlSize, number> = { sm: 12, md: 16, lg: 24 };

export interface ButtonProps {
  title?: string;
  /** Replaces the title text. */
  children?: ReactNode;
  onPress?: () => void;
  variant?: ButtonVariant;
  size?: ControlSize;
  disabled?: boolean;
  loading?: boolean;
  fullWidth?: boolean;
  icon?: ReactNode;
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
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
}: ButtonProps) {
  const colors = resolveButtonColors(variant, useThemeColor());
  const inactive = disabled || loading;
  const spokenChildren = typeof children === 'string' ? children : undefined;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel ?? title ?? spokenChildren ?? 'Button'}
      accessibilityState={{ disabled: inactive, busy: loading }}
      aria-busy={loading}
      disabled={inactive}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        {
          minHeight: KIT_CONTROL_HEIGHT[size],
          paddingHorizontal: INNER_SPACING[size],
          backgroundColor: colors.background,
          borderColor: colors.border,
          borderWidth: variant === 'ghost' ? 0 : 1,
        },
        fullWidth && styles.fullWidth,
        pressed && styles.pressed,
        inactive && styles.inactive,
        style,
      ]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={colors.spinner} />
      ) : (
        <>
          {icon}
          {children ?? (
            <Text style={[styles.title, { color: colors.text, fontSize: size === 'lg' ? FONT_SIZE.lg : FONT_SIZE.md }]}>
              {title}
            </Text>
          )}
        </>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    borderRadius: KIT_RADIUS.control,
  },
  fullWidth: { alignSelf: 'stretch' },
  title: { fontWeight: '700', textAlign: 'center' },
  pressed: { opacity: 0.88 },
  inactive: { opacity: 0.45 },
});
