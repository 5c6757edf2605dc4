/*
 * Draws a short label in a pill, with an optional dot and icon before it. The tone and the current
 * theme resolve to one background and one foreground, and the foreground colours the dot, the icon
 * and the text alike.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { type BadgeTone, KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export interface StatusBadgeProps {
  label: string;
  tone?: BadgeTone;
  /**
   * Independent of `icon`: with both, the dot comes first.
   */
  showDot?: boolean;
  icon?: IconName;
  /** Where the label alone doesn't say what it belongs to. */
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
}

export function StatusBadge({
  label,
  tone = 'neutral',
  showDot = false,
  icon,
  style,
  accessibilityLabel,
}: StatusBadgeProps) {
  const colors = resolveBadgeColors(tone, useThemeColor());
  // A given `accessibilityLabel` makes the badge one image under that name; without it there is no
  // role, and the label speaks for itself.
  return (
    <View
      role={accessibilityLabel ? 'img' : undefined}
      accessibilityLabel={accessibilityLabel}
      style={[styles.badge, { backgroundColor: colors.background }, style]}
    >
      {showDot ? <View style={[styles.dot, { backgroundColor: colors.foreground }]} /> : null}
      {icon ? <Icon name={icon} size={14} color={colors.foreground} /> : null}
      <Text numberOfLines={1} style={[styles.label, { color: colors.foreground }]}>
        {label}
      </Text>
    </View>
  );
}

/**
 * `alignSelf` keeps the pill from stretching across a column, and `flexShrink` lets a long label
 * be cut short inside it.
 */
const styles = StyleSheet.create({
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    borderRadius: KIT_RADIUS.pill,
    paddingHorizontal: 10,
    paddingVertical: 5,
  },
  dot: { width: 7, height: 7, borderRadius: 4 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '700', flexShrink: 1 },
});
