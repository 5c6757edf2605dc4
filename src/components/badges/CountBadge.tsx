/*
 * Draws a number in a small pill, in plain or warning colours, and nothing at all for a count that
 * is zero or not known yet.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

interface CountBadgeProps {
  count?: number;
  /** Above this it only says that there are more. */
  most?: number;
  isWarning?: boolean;
  style?: StyleProp<ViewStyle>;
}

/**
 * With the default limit 99 is drawn as "99" and 100 as "99+".
 */
export function CountBadge({ count, most = 99, isWarning, style }: CountBadgeProps) {
  const colors = useThemeColor();
  if (!count) return null;
  return (
    <View
      style={[styles.badge, { backgroundColor: isWarning ? colors.warningSurface : colors.badgeBackground }, style]}
    >
      <Text allowFontScaling={false} style={[styles.text, { color: isWarning ? colors.warningStrong : 'white' }]}>
        {count > most ? `${most}+` : count}
      </Text>
    </View>
  );
}

/**
 * The radius is half the height, so one digit sits in a circle and more stretch it. The height is
 * fixed, which is why the text must not scale.
 */
const styles = StyleSheet.create({
  badge: {
    minWidth: 18,
    height: 18,
    borderRadius: 9,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: { fontSize: 11, lineHeight: 14, fontWeight: '700', fontVariant: ['tabular-nums'] },
});
