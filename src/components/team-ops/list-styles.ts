/*
 * Lays the desk's own looks over the report styles and keeps the result for the palette in use.
 * Components drawn with the same palette share one set of styles, and a change of palette replaces
 * it.
 */
import { StyleSheet } from 'react-native';
import { reportScreenStyles } from '@/components/report/report-styles';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

function makeStyles(colors: Palette) {
  const report = reportScreenStyles(colors);
  const own = StyleSheet.create({
    tableShell: { ...report.tableShell, borderRadius: KIT_RADIUS.control, overflow: 'hidden' },
    tableMeta: {
      ...report.tableMeta,
      alignItems: 'center',
      paddingVertical: 12,
      backgroundColor: colors.primarySoft,
    },
    tableMetaTitle: { ...report.tableMetaTitle, color: colors.primary, fontWeight: '700', letterSpacing: 0 },
    tableMetaHint: { ...report.tableMetaHint, color: colors.neutral },
    tableHeaderCell: {
      ...report.tableHeaderCell,
      paddingVertical: 10,
      color: colors.neutral,
      fontWeight: '500',
    },
    tableRow: { ...report.tableRow, minHeight: 56 },
    tableCell: { ...report.tableCell, paddingVertical: 10 },
    tableCellStrong: { ...report.tableCellStrong, fontSize: FONT_SIZE.md, fontWeight: '600' },
  });
  // The desk's version wins where both have a name. Each one starts from its report counterpart
  // and so keeps what it doesn't set; the other report styles pass through unchanged.
  return { ...report, ...own };
}

export type TeamOpsListStyles = ReturnType<typeof makeStyles>;

/**
 * Holds one palette at a time, compared by identity: an equal palette in a new object is built
 * again.
 */
let built: { colors: Palette; styles: TeamOpsListStyles } | null = null;

/** The look of tables and lists on the sales team's desk. */
export function useTeamOpsListStyles(): TeamOpsListStyles {
  const colors = useThemeColor();
  const { styles } = built?.colors === colors ? built : { styles: makeStyles(colors) };
  built = { colors, styles };
  return styles;
}
