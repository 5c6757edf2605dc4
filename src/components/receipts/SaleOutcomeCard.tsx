/*
 * Tells how a sale ended: a checkmark with the title, and below it a card with the outcome's
 * label, amount and detail. The texts come ready from the caller; the card itself picks only
 * colours and sizes. `outcome.kind` decides the colours, and `isWide` the size of the figure and
 * whether the mark stands above the title or beside it.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { FittedFigure } from '@/components/money/FittedFigure';
import type { SaleOutcome } from '@/lib/receipts/sale-outcome';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** Read from an arm's length, with a hand in the drawer. */
const FIGURE_SIZE = { phone: 48, wide: 64 };
/**
 * Full size is for the wide layout. In the narrow one `smallMark` halves it to 28, and the icon
 * goes from 32 to 18 with it.
 */
const MARK = 56;

interface SaleOutcomeCardProps {
  title: string;
  outcome: SaleOutcome;
  isWide: boolean;
}

export function SaleOutcomeCard({ title, outcome, isWide }: SaleOutcomeCardProps) {
  const colors = useThemeColor();
  // The kinds exclude each other, so at most one of the colour entries below applies: success for
  // change, warning for money owed, plain surface for paid.
  const isChange = outcome.kind === 'change';
  const figure = { fontSize: isWide ? FIGURE_SIZE.wide : FIGURE_SIZE.phone, color: colors.neutralStrong };
  return (
    <View role="status" style={styles.outcome}>
      <View style={[styles.done, isWide && styles.doneWide]}>
        <View style={[styles.mark, !isWide && styles.smallMark, { backgroundColor: colors.success }]}>
          <Icon name="checkmark" size={isWide ? 32 : 18} color={colors.primaryOnSurface} />
        </View>
        <Text role="heading" aria-level={1} style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
      </View>
      <View
        style={[
          styles.card,
          isChange && { backgroundColor: colors.successSurface, borderColor: colors.successSurface },
          outcome.kind === 'owed' && { backgroundColor: colors.warningSurface, borderColor: colors.warningSurface },
          outcome.kind === 'paid' && { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        ]}
      >
        <Text style={[styles.label, { color: colors.neutralStrong }]}>{outcome.label}</Text>
        <FittedFigure text={outcome.amount} smallest={0.4} style={[styles.figure, figure]} />
        <Text style={[styles.detail, { color: colors.neutral }]}>{outcome.detail}</Text>
      </View>
    </View>
  );
}

/**
 * `smallMark` and `doneWide` repeat properties of `mark` and `done`, so they must come later in
 * the style arrays to win. `card` has its border for each kind, coloured like the ground where
 * none should show, which keeps the card the same size.
 */
const styles = StyleSheet.create({
  outcome: { gap: 16 },
  done: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  doneWide: { flexDirection: 'column', gap: 12, marginBottom: 8 },
  mark: { alignItems: 'center', justifyContent: 'center', width: MARK, height: MARK, borderRadius: KIT_RADIUS.pill },
  smallMark: { width: MARK / 2, height: MARK / 2 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  card: { gap: 4, paddingHorizontal: 16, paddingVertical: 24, borderWidth: 1, borderRadius: KIT_RADIUS.inset },
  label: { fontSize: FONT_SIZE.md, fontWeight: '600', textAlign: 'center' },
  figure: { fontWeight: '800', letterSpacing: -1, textAlign: 'center' },
  detail: { fontSize: FONT_SIZE.sm, fontWeight: '500', textAlign: 'center' },
});
