/*
 * Sets text in one of a few sizes and weights, in a theme colour picked by tone. The keys of
 * `styles` are also the names allowed for `as`, so a new entry there is a new kind of text.
 */
import { StyleSheet } from 'react-native';
import { Text, type TextProps } from '@/components/base/Text';
import type { RowStatus } from '@/lib/orders/report/wording';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface WordsProps extends TextProps {
  as?: keyof typeof styles;
  tone?: RowStatus['tone'];
}

/** The few kinds of text that the lists and their details are set in. */
export function Words({ as = 'body', tone = 'neutral', style, ...props }: WordsProps) {
  const colors = useThemeColor();
  // Neutral is two colours: a 'note' gets the quiet one, a 'title' the strong one. The warning and
  // danger tones ignore the kind.
  const plain = as === 'note' || as === 'label' ? colors.neutral : colors.neutralStrong;
  const color = { neutral: plain, warning: colors.warningStrong, danger: colors.danger }[tone];
  // The caller's style comes last and so wins over kind and colour.
  return <Text {...props} style={[styles[as], { color }, style]} />;
}

const styles = StyleSheet.create({
  note: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  body: { fontSize: FONT_SIZE.md, fontWeight: '400' },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  figure: { fontSize: FONT_SIZE.md, fontWeight: '700', fontVariant: ['tabular-nums'] },
  hero: { fontSize: FONT_SIZE.xl, fontWeight: '700', fontVariant: ['tabular-nums'] },
});
