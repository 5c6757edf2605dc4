/*
 * Draws a message box with the glyph and colours of its tone, an optional title, and a close
 * control if onDismiss is given. Children that plainText can turn into text get the banner's body
 * style, and others are rendered as they are. It holds no state of its own.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { plainText } from '@/components/base/plain-text';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { type BannerTone, KIT_RADIUS, resolveBannerColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

/**
 * Being a Record over BannerTone, it fails the type check if a tone has no glyph.
 */
const GLYPHS: Record<BannerTone, IconName> = {
  info: 'information-circle-outline',
  success: 'checkmark-circle-outline',
  warning: 'warning-outline',
  danger: 'alert-circle-outline',
};

/**
 * Serves both as the icon's size and as the size from which the extra touch area is worked out.
 */
const CLOSE_GLYPH = 16;
/**
 * The line heights are used by the text styles and by the glyph boxes alike, so a change here
 * keeps the glyphs level with the text.
 */
const TITLE_LINE = 20;
const BODY_LINE = 18;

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
  // If this comes out empty, the children themselves are rendered in its place.
  const body = plainText(children);
  // The glyphs stand in the middle of the first line, however large its text is.
  const firstLine = [styles.glyph, { minHeight: (title ? TITLE_LINE : BODY_LINE) * useTextEnlargement() }];
  // With a text enlargement of 1.5 the glyph boxes are at least 20 * 1.5 = 30 high beside a title,
  // and 18 * 1.5 = 27 without one.
  return (
    <View style={[styles.banner, { backgroundColor: colors.background, borderColor: colors.border }, style]}>
      <View style={firstLine}>
        <Icon name={GLYPHS[tone]} size={18} color={colors.icon} />
      </View>
      <View style={styles.content}>
        {title ? <Text style={[styles.title, { color: colors.foreground }]}>{title}</Text> : null}
        {body ? <Text style={[styles.body, { color: palette.neutral }]}>{body}</Text> : children}
      </View>
      {onDismiss ? (
        <Pressable
          role="button"
          accessibilityLabel="Dismiss"
          hitSlop={touchSlop(CLOSE_GLYPH)}
          onPress={onDismiss}
          style={({ pressed }) => [firstLine, pressed && styles.pressed]}
        >
          <Icon name="close" size={CLOSE_GLYPH} color={palette.neutral} />
        </Pressable>
      ) : null}
    </View>
  );
}

/**
 * Aligning to the start keeps the glyphs at the first line when the text runs over several. The
 * content takes the free width, which puts the close control at the far end.
 */
const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 10,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
    padding: 12,
  },
  glyph: { justifyContent: 'center' },
  content: { flex: 1, gap: 2 },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700', lineHeight: TITLE_LINE },
  body: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: BODY_LINE },
  pressed: { opacity: OPACITY.pressedIcon },
});
