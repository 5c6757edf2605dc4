/*
 * Shows the units of a product as a chain joined by arrows, with the cost and margin of the base
 * unit beside it. It only displays: nodes are drawn in the order given, and the margin is computed
 * here from the two base amounts. Figure draws both the links of the chain and the statistics.
 */
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { computeUnitMargin } from '@/lib/catalog/unit-editing/economics';
import { formatChainMargin, formatChainMoney } from '@/lib/catalog/unit-editing/summaries';
import { unitSizeText } from '@/lib/quantities/packaging';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';

export interface UnitsChainNode {
  id: string;
  label: string;
  kind: 'base' | 'bundle';
  /**
   * How many base units are in it. For a bundle, null or 0 leaves the size out and shows the bare
   * label.
   */
  factor: number | null;
}

interface UnitsChainStripProps {
  nodes: readonly UnitsChainNode[];
  baseCost: number | null;
  baseSell: number | null;
  showStats?: boolean;
}

export function UnitsChainStrip({ nodes, baseCost, baseSell, showStats = true }: UnitsChainStripProps) {
  const colors = useThemeColor();
  const { sign } = useOutletMoney();
  // Can be null; the formatter then gets null for both percentage and profit.
  const margin = computeUnitMargin(baseSell, baseCost);
  const baseName = nodes.find(({ kind }) => kind === 'base')?.label ?? 'base unit';
  // A factor of 12 reads "12×". Below 1, such as 0.5, a multiple would say little, so unitSizeText
  // words the size with the name of the base unit.
  const sizeOf = (factor: number) => (factor < 1 ? unitSizeText(factor, baseName) : `${factor}×`);
  return (
    <View style={[styles.strip, { backgroundColor: colors.surfaceAccent }]}>
      <View style={[layout.wrap, styles.chain]}>
        {nodes.map(({ id, label, kind, factor }, position) => (
          <Fragment key={id}>
            {position > 0 ? <Hint>→</Hint> : null}
            <Figure
              value={kind === 'bundle' && factor ? `${label} (${sizeOf(factor)})` : label}
              caption={kind === 'base' ? 'Base unit' : 'Bundled'}
            />
          </Fragment>
        ))}
      </View>
      {showStats ? (
        <View style={styles.stats}>
          <Figure value={formatChainMoney(baseCost, sign)} caption="Cost" />
          <Figure value={formatChainMargin(margin?.marginPct ?? null, margin?.profit ?? null)} caption="Margin" />
        </View>
      ) : null}
    </View>
  );
}

/**
 * The value is held to one line and the style to the full width at most, so a long unit name is
 * cut off instead of widening the strip.
 */
function Figure({ value, caption }: { value: string; caption: string }) {
  return (
    <View style={styles.figure}>
      <Strong numberOfLines={1}>{value}</Strong>
      <Hint>{caption}</Hint>
    </View>
  );
}

const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    gap: 12,
    padding: 16,
    borderRadius: KIT_RADIUS.card,
  },
  chain: { flexShrink: 1, gap: 12 },
  stats: { flexDirection: 'row', gap: 24 },
  figure: { maxWidth: '100%' },
});
