/*
 * Turns each item into a compact stat card in a wrapping row; selection and presses are settled
 * here, the drawing is left to renderStatCard.
 */
import { StyleSheet, View } from 'react-native';
import { useUiDensity } from '@/theme/use-type-scale';
import { type ReportStatCard, renderStatCard } from './StatCard';

export interface MetricItem
  extends Pick<ReportStatCard, 'key' | 'label' | 'value' | 'icon' | 'iconColor' | 'valueColor'> {
  /** False for a figure that filters nothing. */
  pressable?: boolean;
}

interface SlimMetricsRibbonProps {
  items: readonly MetricItem[];
  selectedKey?: string | null;
  onItemPress?(item: MetricItem): void;
  twoLineLabels?: boolean;
}

/** A few short figures that share one row, also in a narrow pane. */
export function SlimMetricsRibbon({ items, selectedKey, onItemPress, twoLineLabels }: SlimMetricsRibbonProps) {
  const { metaNumberOfLines } = useUiDensity();
  // A card gets onPress only if the caller gave onItemPress and pressable isn't false; left out,
  // pressable counts as true.
  const cardOf = (item: MetricItem): ReportStatCard => ({
    ...item,
    labelLines: twoLineLabels ? 2 : metaNumberOfLines,
    selected: item.key === selectedKey,
    onPress: onItemPress && item.pressable !== false ? () => onItemPress(item) : undefined,
  });
  return <View style={styles.row}>{items.map((item) => renderStatCard(cardOf(item), styles.card, true))}</View>;
}

/**
 * The minWidth of 88 replaces the compact card's own 112, enlarged or not, because StatCard
 * applies the style it is given last.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  card: { flexGrow: 1, flexBasis: 88, minWidth: 88 },
});
