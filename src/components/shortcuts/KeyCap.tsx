/*
 * Draws a key's label as a small bordered cap. Its shape is fixed in a sheet built once at load,
 * while its colours are added at render so that they follow the theme.
 */
import { type StyleProp, StyleSheet, type TextStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function KeyCap({ label, style }: { label: string; style?: StyleProp<TextStyle> }) {
  const colors = useThemeColor();
  const look = { color: colors.neutral, backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder };
  // Later styles win, so the caller's `style` can override both shape and colours.
  return <Text style={[styles.cap, look, style]}>{label}</Text>;
}

const styles = StyleSheet.create({
  cap: {
    minWidth: 28,
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderWidth: 1,
    borderRadius: 6,
    fontSize: FONT_SIZE.sm,
    fontWeight: '600',
    textAlign: 'center',
  },
});
