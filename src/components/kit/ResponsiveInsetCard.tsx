/*
 * Draws a bordered card whose children become sections parted by hairlines, with an optional
 * tinted header above them and a footer below. The sections are stacked by default; with `split`
 * on a wide window they share one row in equal widths. One border colour from the theme serves the
 * card's edge, the header, the dividers and the footer.
 */
import { Children, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';

export interface ResponsiveInsetCardProps {
  /** The sections; empty ones are dropped. */
  children?: ReactNode;
  header?: ReactNode;
  footer?: ReactNode;
  /** Sections stand side by side on wide windows. */
  split?: boolean;
  /**
   * Pads the sections and the footer; the header has its own padding either way.
   */
  padded?: boolean;
  style?: StyleProp<ViewStyle>;
}

export function ResponsiveInsetCard({
  children,
  header,
  footer,
  split = false,
  padded = false,
  style,
}: ResponsiveInsetCardProps) {
  const colors = useThemeColor();
  // The hook stands before `split` because `&&` would skip it the other way round, and the order
  // of hooks would then change with the prop.
  const inRow = useMinWidth(KIT_WIDE_BREAKPOINT) && split;
  const rule = { borderColor: colors.surfaceBorder };
  // `Children.toArray` drops null, undefined and booleans before the index is counted, so the
  // first section that is drawn never gets a divider. Of three sections, the second and third
  // carry one.
  return (
    <View style={[styles.card, rule, { backgroundColor: colors.surface }, style]}>
      {header ? <View style={[styles.header, rule, { backgroundColor: colors.surfaceAccent }]}>{header}</View> : null}
      <View style={inRow && styles.row}>
        {Children.toArray(children).map((section, index) => (
          <View
            // biome-ignore lint/suspicious/noArrayIndexKey: a section's place is its identity
            key={index}
            style={[
              inRow && styles.rowCell,
              index > 0 && [inRow ? styles.leftRule : styles.topRule, rule],
              padded && styles.paddedCell,
            ]}
          >
            {section}
          </View>
        ))}
      </View>
      {footer ? <View style={[styles.topRule, rule, padded && styles.paddedFooter]}>{footer}</View> : null}
    </View>
  );
}

/**
 * `overflow: 'hidden'` cuts the header's background to the card's rounded corners.
 */
const styles = StyleSheet.create({
  card: { borderRadius: KIT_RADIUS.inset, borderWidth: 1, overflow: 'hidden' },
  header: { paddingHorizontal: 14, paddingVertical: 12, borderBottomWidth: 1 },
  row: { flexDirection: 'row' },
  rowCell: { flex: 1, minWidth: 0 },
  leftRule: { borderLeftWidth: StyleSheet.hairlineWidth },
  topRule: { borderTopWidth: StyleSheet.hairlineWidth },
  paddedCell: { paddingHorizontal: 14, paddingVertical: 12 },
  paddedFooter: { padding: 14 },
});
