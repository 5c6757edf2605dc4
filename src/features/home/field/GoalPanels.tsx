/*
 * Draws the rep's goals in two cards, one for monthly targets and one for focus products. Both
 * turn each item into ready-made words with the outlet's currency and pass them to the same Goal
 * block, which lays out label, percent, amounts, meter and remainder. A card with no items is left
 * out altogether. The panels hold no state and do no sums; the figures come from the home model
 * and the wording helpers.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { focusProductWords, type GoalWords, goalWords } from '@/lib/field/home/words';
import type { FieldHomeModel } from '@/lib/field/home-model';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard, Note } from '../HomeCard';
import { Meter } from './Meter';

/** One colour for money, one for visits, one for shops, one for the rates. */
function goalColor(id: string, colors: Palette): string {
  // Matched by ending, so any id that closes with _sales counts as money, whatever its period. The
  // other two ids must match exactly, and anything else gets the neutral colour of the rates.
  if (id.endsWith('_sales')) return colors.primary;
  if (id === 'monthly_visits') return colors.success;
  return id === 'monthly_new_customers' ? colors.warningStrong : colors.neutralStrong;
}

export function TargetsPanel({ targets }: Pick<FieldHomeModel, 'targets'>) {
  const colors = useThemeColor();
  const { currencyCode } = useOutletMoney();
  // Returns after the hooks, never before them, so their order stays the same when the list goes
  // from empty to filled.
  if (targets.items.length === 0) return null;
  return (
    <HomeCard title="Goals" aside={targets.monthLabel ?? undefined}>
      <View style={styles.tiles}>
        {targets.items.map((item) => (
          <View key={item.id} style={styles.tile}>
            <Goal label={item.label} words={goalWords(item, currencyCode)} color={goalColor(item.id, colors)} />
          </View>
        ))}
      </View>
    </HomeCard>
  );
}

export function FocusProductsPanel({ focusProducts }: Pick<FieldHomeModel, 'focusProducts'>) {
  const colors = useThemeColor();
  const { currencyCode } = useOutletMoney();
  if (focusProducts.items.length === 0) return null;
  return (
    <HomeCard title="Focus products" aside={focusProducts.monthLabel ?? undefined}>
      {focusProducts.items.map((item) => {
        // One result is used twice: its caption becomes the hint beside the amount, and the whole
        // object supplies the figures.
        const words = focusProductWords(item, currencyCode);
        return (
          <Goal key={item.productId} label={item.name} hint={words.caption} words={words} color={colors.primary} />
        );
      })}
    </HomeCard>
  );
}

/**
 * The group's label reads the amounts and the remainder as one phrase. The percent is printed as
 * given, so a goal that is passed can show 120% while the meter below stops at full.
 */
function Goal({ label, hint, words, color }: { label: string; hint?: string; words: GoalWords; color: string }) {
  const colors = useThemeColor();
  return (
    <View role="group" aria-label={`${label} ${words.actual} of ${words.goal}, ${words.rest}`} style={styles.goal}>
      <View style={styles.line}>
        <AppText variant="sm" weight="medium" numberOfLines={2} style={[styles.label, { color: colors.neutralStrong }]}>
          {label}
        </AppText>
        <AppText variant="sm" weight="bold" style={[styles.digits, { color }]}>
          {words.percent}%
        </AppText>
      </View>
      <View style={styles.line}>
        <AppText weight="bold" style={[styles.digits, { color: colors.neutralStrong }]}>
          {words.actual}
          <AppText variant="sm" weight="regular" style={{ color: colors.neutral }}>
            {` / ${words.goal}`}
          </AppText>
        </AppText>
        {hint ? <Note>{hint}</Note> : null}
      </View>
      <Meter percent={words.percent} color={color} />
      <AppText variant="sm" style={{ color }}>
        {words.rest}
      </AppText>
    </View>
  );
}

/**
 * Tiles ask for 136 each with a gap of 16, so two stand side by side from 288 of width; a tile
 * alone on its row grows to fill it.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  tile: { flexGrow: 1, flexBasis: 136 },
  goal: { gap: 4 },
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: 8,
  },
  label: { flexShrink: 1 },
  digits: { fontVariant: ['tabular-nums'] },
});
