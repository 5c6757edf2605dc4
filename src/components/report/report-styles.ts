/*
 * Builds the style sheet shared by report tables, chips and stat cards from a palette, and keeps
 * the last one built in a module variable. Components go through the hook, which takes the current
 * palette from the theme and hands it to the cached builder. Calling the maker directly goes round
 * that cache and builds a new sheet. The stat card sizes depend on each other: border plus padding
 * is 1 + 12 = 2 + 11 for a normal card, and 1 + 10 = 2 + 9 across and 1 + 8 = 2 + 7 down for a
 * compact one, so change them in pairs.
 */
import { StyleSheet } from 'react-native';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** One look for the tables, chips and stat cards of all report and list screens. */
export const makeReportScreenStyles = (colors: Palette) =>
  StyleSheet.create({
    tableShell: {
      borderWidth: 1,
      borderColor: colors.surfaceBorder,
      borderRadius: KIT_RADIUS.card,
      backgroundColor: colors.surface,
      overflow: 'hidden',
    },
    tableMeta: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'baseline',
      justifyContent: 'space-between',
      columnGap: 12,
      rowGap: 2,
      paddingHorizontal: 14,
      paddingVertical: 12,
    },
    tableMetaTitle: { color: colors.neutralStrong, fontSize: FONT_SIZE.md, fontWeight: '700' },
    tableMetaHint: { color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '400' },
    tableHeaderRow: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderBottomWidth: 1,
      borderColor: colors.surfaceBorder,
      backgroundColor: colors.surfaceMuted,
    },
    tableHeaderCell: { color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '700' },
    tableRow: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      minHeight: TOUCH_TARGET,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderBottomWidth: 1,
      borderColor: colors.surfaceBorder,
    },
    tableRowActive: { backgroundColor: colors.primarySoft },
    tableRowPressable: { cursor: 'pointer', outlineOffset: -3 },
    tableCell: { color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '400' },
    tableCellStrong: { color: colors.neutralStrong, fontSize: FONT_SIZE.sm, fontWeight: '600' },
    tableCellMono: {
      color: colors.neutralStrong,
      fontSize: FONT_SIZE.sm,
      fontWeight: '500',
      fontVariant: ['tabular-nums'],
    },
    chipRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
    statusBadge: { alignSelf: 'flex-start', borderRadius: KIT_RADIUS.pill, paddingHorizontal: 10, paddingVertical: 5 },

    statCard: {
      gap: 6,
      padding: 12,
      borderWidth: 1,
      borderColor: colors.surfaceBorder,
      borderRadius: KIT_RADIUS.card,
      backgroundColor: colors.surface,
      // The row that scrolls cuts what stands out of it.
      outlineOffset: -3,
    },
    statCardCompact: { gap: 2, paddingHorizontal: 10, paddingVertical: 8 },
    // The wider border takes its room from the inside, so that nothing moves when a card is chosen.
    statCardSelected: { borderWidth: 2, padding: 11 },
    statCardSelectedCompact: { borderWidth: 2, paddingHorizontal: 9, paddingVertical: 7 },
    statHeader: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
    statHeaderCompact: { gap: 6 },
    statLabel: { flexShrink: 1, color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '600' },
    statLabelCompact: { fontSize: 12 },
    statBody: { gap: 2 },
    statBodyCompact: { gap: 0 },
    statValue: {
      color: colors.neutralStrong,
      fontSize: FONT_SIZE.lg,
      fontWeight: '700',
      fontVariant: ['tabular-nums'],
    },
    statValueCompact: { fontSize: FONT_SIZE.md },
    statMeta: { color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '400' },
  });

/**
 * Derived from the maker, so a style added or renamed there reaches the users of this type without
 * a second list to keep in step.
 */
export type ReportScreenStyles = ReturnType<typeof makeReportScreenStyles>;

/**
 * Holds a single palette's styles. Going from one palette to another and back builds three times,
 * as the first result is gone by then.
 */
let built: { colors: Palette; styles: ReportScreenStyles } | null = null;

/** Built once for all screens, and anew only when the palette changes. */
export function reportScreenStyles(colors: Palette): ReportScreenStyles {
  // Palettes are compared by identity, not by their colours. An equal copy made on every render
  // would rebuild the sheet each time, and a palette changed in place would go on showing its old
  // colours.
  if (built?.colors !== colors) built = { colors, styles: makeReportScreenStyles(colors) };
  return built.styles;
}

/**
 * For use inside components, under the rules of hooks; code that already holds a palette can call
 * `reportScreenStyles` and gets the same object for the same palette.
 */
export function useReportScreenStyles(): ReportScreenStyles {
  return reportScreenStyles(useThemeColor());
}
