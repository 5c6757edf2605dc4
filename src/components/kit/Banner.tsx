import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/Icon';
import { Pressable } from '@/components/Pressable';
import { Text } from '@/components/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { type BannerTone, KIT_RADIUS, resolveBannerColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const GLYPHS: Record<BannerTone, IconName> = {
  info: 'information-circle-outline',
  success: 'checkmark-circle-outline',
  warning: 'warning-outline',
  danger: 'alert-circle-outline',
};

const CLOSE_GLYPH = 16;

export interface BannerProps {
  tone?: BannerTone;
  title?: string;
  children?: ReactNode;
  /** Called by the close control; the caller stops showing the banner. */
  onDismiss?: () => void;
  style?: StyleProp<ViewStyle>;
}

export function Banner({ tone = 'info', title, children, onDismiss, style }: BannerProps) {
  const palette = useThemeColor();
  const colors = resolveBannerColors(tone, palette);
  return (
    <View style={[styles.banner, { backgroundColor: colors.background, borderColor: colors.border }, style]}>
      <Icon name={GLYPHS[tone]} size={18} color={colors.icon} />
      <View style={styles.content}>
        {title ? <Text style={[styles.title, { color: colors.foreground }]}>{title}</Text> : null}
        {typeof children === 'string' ? (
          <Text style={[styles.body, { color: palette.neutral }]}>{children}</Text>
        ) : (
          children
        )}
      </View>
      {onDismiss ? (
        <Pressable
          role="button"
          accessibilityLabel="Dismiss"
          hitSlop={touchSlop(CLOSE_GLYPH)}
          onPress={onDismiss}
          style={({ pressed }) => pressed && styles.pressed}
        >
          <Icon name="close" size={CLOSE_GLYPH} color={palette.neutral} />
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 10,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
    padding: 12,
  },
  content: { flex: 1, gap: 2 },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  body: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 18 },
  pressed: { opacity: OPACITY.pressedIcon },
});
