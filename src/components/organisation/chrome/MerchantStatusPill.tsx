/*
 * Shows a short label in a rounded pill, coloured by its tone unless the caller gives colours.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { type BadgeTone, resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface MerchantStatusPillProps {
  label: string;
  tone?: BadgeTone;
  /** Both go before the tone's. */
  backgroundColor?: string;
  color?: string;
  style?: StyleProp<ViewStyle>;
}

export function MerchantStatusPill({
  label,
  tone = 'neutral',
  backgroundColor,
  color,
  style,
}: MerchantStatusPillProps) {
  // The two overrides work separately: with only backgroundColor given, the text keeps the tone's
  // foreground. The caller then has to see that the pair is readable.
  const { background, foreground } = resolveBadgeColors(tone, useThemeColor());
  return (
    <View style={[styles.pill, { backgroundColor: backgroundColor ?? background }, style]}>
      <Text style={[styles.label, { color: color ?? foreground }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: { alignSelf: 'flex-start', paddingHorizontal: 10, paddingVertical: 3, borderRadius: 999 },
  label: { fontSize: 12, fontWeight: '700' },
});
