// No caller yet.

import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { MerchantGradientButton } from './MerchantGradientButton';
import { isMerchantDark, MERCHANT_RADIUS, merchantSoftShadow } from './tokens';

/**
 * In units of window width, and inclusive: at 720 the button stands beside the text, at 719 below
 * it.
 */
const SIDE_BY_SIDE_FROM = 720;

interface MerchantFeaturedCardProps {
  title: string;
  hint: string;
  icon: IconName;
  /** The same seed always has the same colours; without it, the title's. */
  paletteSeed?: string;
  ctaLabel: string;
  onPress: () => void;
  /**
   * Defaults to the "open-outline" icon, so leaving it out doesn't give a button without an icon.
   */
  ctaIcon?: IconName;
  style?: StyleProp<ViewStyle>;
}

/**
 * Lays out an icon, a title with its hint, and one gradient button. The caller's style comes last
 * in the list, so it can override the card's own background, border and spacing.
 */
export function MerchantFeaturedCard({
  title,
  hint,
  icon,
  paletteSeed,
  ctaLabel,
  onPress,
  ctaIcon = 'open-outline',
  style,
}: MerchantFeaturedCardProps) {
  const theme = useThemeColor();
  // Follows the window and not the card's own width, so a card in a narrow column of a wide window
  // still puts its button at the side. The hook renders again when the window is resized or
  // turned.
  const isBeside = useWindowDimensions().width >= SIDE_BY_SIDE_FROM;
  // With || an empty seed also falls back to the title; ?? would take the empty text as the seed.
  // Without a seed, renaming the title may change the colours.
  const well = getThemeAvatarPalette(paletteSeed || title, isMerchantDark(theme));
  return (
    <View
      style={[
        styles.card,
        isBeside && styles.beside,
        merchantSoftShadow(theme),
        { backgroundColor: theme.surface, borderColor: theme.surfaceBorder },
        style,
      ]}
    >
      <View style={[styles.body, isBeside && styles.fill]}>
        <View style={[styles.well, { backgroundColor: well.background }]}>
          <Icon name={icon} size={22} color={well.foreground} />
        </View>
        <View style={styles.texts}>
          <Text role="heading" aria-level={2} style={[styles.title, { color: theme.neutralStrong }]}>
            {title}
          </Text>
          <Text style={[styles.hint, { color: theme.neutral }]}>{hint}</Text>
        </View>
      </View>
      <MerchantGradientButton
        compact
        label={ctaLabel}
        icon={ctaIcon}
        onPress={onPress}
        style={isBeside ? styles.centred : styles.atStart}
      />
    </View>
  );
}

/**
 * Beside the button, the body needs fill to take the width that is left. Stacked, it goes without,
 * since flex would then act on the height.
 */
const styles = StyleSheet.create({
  card: { width: '100%', gap: 16, padding: 16, borderWidth: 1, borderRadius: MERCHANT_RADIUS.card },
  beside: { flexDirection: 'row' },
  body: { flexDirection: 'row', gap: 14 },
  fill: { flex: 1 },
  well: {
    width: 48,
    height: 48,
    borderRadius: MERCHANT_RADIUS.iconWell,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '800' },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  centred: { alignSelf: 'center' },
  atStart: { alignSelf: 'flex-start' },
});
