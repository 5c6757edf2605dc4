/*
 * Lays out stat tiles in a wrapping grid of equal columns. Each item gets a colour and its
 * selected state here, and renderStatCard then draws it inside a cell that sets the width.
 */
import { StyleSheet, View } from 'react-native';
import { type ReportStatCard, renderStatCard } from '@/components/report/StatCard';
import { chartColorAt, withAlpha } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';

/** Without a colour of its own, a tile takes the chart palette's. */
export type KpiItem = Omit<ReportStatCard, 'iconColor' | 'selected'> & { iconColor?: string };

interface KpiRowProps {
  items: readonly KpiItem[];
  /** Further tiles go on in the next line. */
  columns?: number;
  selectedKey?: string | null;
  tinted?: boolean;
}

/**
 * Each cell pads by half of this on every side, and the grid's negative margin takes the outer
 * half back, so the tiles' edges line up with the surroundings.
 */
const GAP = 8;

export function KpiRow({ items, columns = items.length, selectedKey, tinted = false }: KpiRowProps) {
  const { mode } = useThemeColor();
  return (
    <View style={styles.grid}>
      {items.map(({ iconColor: own, ...item }, at) => {
        const iconColor = own ?? chartColorAt(at, mode);
        const tint = tinted && { backgroundColor: withAlpha(iconColor, 0.08) };
        // The share is rounded down to two decimals so that a full line never exceeds 100%: six
        // columns give 16.66%, while 16.67% would add up to 100.02% and push the sixth tile down.
        return (
          <View key={item.key} style={[styles.cell, { flexBasis: `${Math.floor(10_000 / columns) / 100}%` }]}>
            {renderStatCard({ ...item, iconColor, selected: item.key === selectedKey }, [styles.tile, tint])}
          </View>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -GAP / 2 },
  cell: { flexGrow: 1, minWidth: 0, padding: GAP / 2 },
  tile: { flexGrow: 1, minWidth: 0 },
});
