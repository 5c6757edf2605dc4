/*
 * Draws a report's scores, duty and money as three groups of labelled cells in one card. The
 * helpers in `own-report` decide which cells there are and what they say, and `Cells` lays out
 * whichever list it gets. Amounts are written by the `money` function passed in, so the card needs
 * to know nothing of the store's currency.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { EmptyState, ResponsiveInsetCard, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import {
  type FieldOwnReport,
  OWN_FIELDWORK_EMPTY_HINT,
  OWN_FIELDWORK_EMPTY_TITLE,
  OWN_FIELDWORK_SCOPE_BADGE,
  OWN_FIELDWORK_TITLE,
  type OwnFieldworkCell,
  ownFieldworkDutyCells,
  ownFieldworkMoneyCells,
  ownFieldworkScoreCells,
} from '@/lib/field/own-report';
import { useThemeColor } from '@/theme/theme-store';

interface OwnFieldworkSummaryCardProps {
  /**
   * Null shows the empty card instead of cells filled with zeros.
   */
  report: FieldOwnReport | null;
  money: (cents: number) => string;
}

/** A rep's own stops, days and money in one card. */
export function OwnFieldworkSummaryCard({ report, money }: OwnFieldworkSummaryCardProps) {
  // Leaves early, so the cell helpers below are called only with a real report.
  if (!report)
    return (
      <ResponsiveInsetCard>
        <EmptyState icon="flag-outline" title={OWN_FIELDWORK_EMPTY_TITLE} description={OWN_FIELDWORK_EMPTY_HINT} />
      </ResponsiveInsetCard>
    );
  return (
    <ResponsiveInsetCard
      split
      header={
        <View style={styles.head}>
          <SectionHeading inCard>{OWN_FIELDWORK_TITLE}</SectionHeading>
          <StatusBadge label={OWN_FIELDWORK_SCOPE_BADGE} tone="primary" showDot />
        </View>
      }
      footer={<Cells cells={ownFieldworkMoneyCells(report, money)} />}
    >
      <Cells cells={ownFieldworkScoreCells(report)} />
      <Cells cells={ownFieldworkDutyCells(report)} />
    </ResponsiveInsetCard>
  );
}

/**
 * A cell is a single accessible element whose label joins its name and value, such as "Stops 12",
 * so a screen reader needn't visit the two texts apart. Each cell but the first gets a dividing
 * line on its left, and the goal badge appears only where there is a goal label.
 */
function Cells({ cells }: { cells: readonly OwnFieldworkCell[] }) {
  const colors = useThemeColor();
  return (
    <View style={styles.cells}>
      {cells.map((cell, index) => (
        <View
          key={cell.key}
          accessible
          accessibilityLabel={`${cell.label} ${cell.value}`}
          style={[styles.cell, index > 0 && [styles.divided, { borderColor: colors.surfaceBorder }]]}
        >
          <Hint numberOfLines={1}>{cell.label}</Hint>
          <AppText weight="bold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
            {cell.value}
          </AppText>
          {cell.goalLabel ? <StatusBadge label={cell.goalLabel} tone={cell.tone} /> : null}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  // An amount that has no room beside the others stands below them, whole.
  cells: { flexDirection: 'row', flexWrap: 'wrap' },
  cell: { flexGrow: 1, flexBasis: 'auto', minWidth: '30%', gap: 4, padding: 12 },
  divided: { borderLeftWidth: StyleSheet.hairlineWidth },
});
