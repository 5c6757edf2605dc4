/*
 * Shared text styles for one feature, sized from the theme's type scale, with a component that
 * draws one line in the theme's neutral colour.
 */
import { StyleSheet } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * The last two entries are for layout: figure keeps digits equally wide and refuses to shrink,
 * while fill takes the leftover width and, through minWidth 0, may become narrower than its
 * content.
 */
export const type = StyleSheet.create({
  fact: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  strongFact: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  body: { fontSize: FONT_SIZE.md, fontWeight: '400' },
  strong: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  large: { fontSize: FONT_SIZE.xl, fontWeight: '700' },
  figure: { fontVariant: ['tabular-nums'], flexShrink: 0 },
  fill: { flex: 1, minWidth: 0 },
});

/** A line that explains. */
export function Fact({ text }: { text: string }) {
  return <Text style={[type.fact, { color: useThemeColor().neutral }]}>{text}</Text>;
}
