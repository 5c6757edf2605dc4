/*
 * Draws two views of one result: bars for money over the period, and a pressable row with a track
 * for each source it came from. Both scale against their own largest amount through largestOf and
 * shareOf, so lengths compare within a view but not between the two. Signs are dropped for the
 * length and shown by colour. Pressing a source opens its rows for the same period.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText, Text } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { Period } from '@/lib/reports/business-range';
import { foldBars, moneyInLineLabel, moneyInTrendBars, WHERE_MONEY_CAME_FROM } from '@/lib/reports/money-in/lines';
import type { MoneyInResult } from '@/lib/reports/money-in/types';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { moneyTileTone } from '@/theme/money-colors';
import { useThemeColor } from '@/theme/theme-store';
import { Divider, HomeCard, Note } from '../HomeCard';
import { openMoneyLine } from './open-line';

/**
 * Full height of the tallest bar, used both for the row and in shareOf. With a largest amount of
 * 20000, 5000 gives 16 high, and 100 would round to 0 but is lifted to the minimum of 6.
 */
const HEIGHT = 64;
/** More would not fit a phone. */
const MOST_BARS = 53;

interface MoneyInChartsProps {
  result: MoneyInResult | undefined;
  period: Period;
  periodLabel: string;
}

/**
 * Without a result the card keeps its title and period and leaves the inside empty.
 */
export function MoneyInCharts({ result, period, periodLabel }: MoneyInChartsProps) {
  const colors = useThemeColor();
  return (
    <HomeCard title="Over the period" aside={periodLabel}>
      {result ? (
        <>
          <TrendBars result={result} />
          <Note>These bars add up to Money in</Note>
          <Divider />
          <View>
            <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
              {WHERE_MONEY_CAME_FROM}
            </AppText>
            <Sources sources={result.bySource} period={period} />
          </View>
        </>
      ) : null}
    </HomeCard>
  );
}

/**
 * Uses absolute values, so -50 beside 30 makes 50 the largest. When all amounts are zero this is
 * 0, but shareOf returns before dividing. An empty list gives -Infinity, which goes unused as
 * there is nothing to draw.
 */
const largestOf = (amounts: readonly { cents: number }[]) => Math.max(...amounts.map(({ cents }) => Math.abs(cents)));

/** Whatever isn't nothing stays visible beside the largest. */
const shareOf = (cents: number, largest: number, whole: number) =>
  cents === 0 ? 0 : Math.max(6, Math.round((Math.abs(cents) / largest) * whole));

function TrendBars({ result }: { result: MoneyInResult }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  // Folding comes before the scale and the label step are worked out, because both depend on the
  // bars actually drawn.
  const bars = foldBars(moneyInTrendBars(result), MOST_BARS);
  const largest = largestOf(bars);
  // Up to 14 bars each get a label. Beyond that about four remain: 53 bars give a step of 14, with
  // labels at 0, 14, 28 and 42.
  const step = bars.length > 14 ? Math.ceil(bars.length / 4) : 1;
  // Bars all stand on the same baseline, so money going out is told from money coming in by this
  // colour alone.
  const colorOf = (cents: number) =>
    cents === 0 ? colors.surfaceBorderStrong : cents < 0 ? colors.danger : colors.success;
  // A zero amount has no share, so it is drawn 4 high in the border colour and its slot does not
  // look empty. Labels take as much flex as the bars they cover, the last one just the remainder:
  // for 53 bars that is 14, 14, 14 and 11, which keeps them lined up with the slots above.
  return (
    <View role="img" aria-label={`Money in over the period ${money(result.totalCents)}`}>
      <View style={styles.bars}>
        {bars.map(({ key, cents }) => (
          <View key={key} style={styles.slot}>
            <View
              style={[styles.bar, { height: shareOf(cents, largest, HEIGHT) || 4, backgroundColor: colorOf(cents) }]}
            />
          </View>
        ))}
      </View>
      <View style={styles.labels}>
        {bars.map(({ key, label }, at) =>
          at % step === 0 ? (
            <Text
              key={key}
              numberOfLines={1}
              style={[
                styles.label,
                step === 1 && styles.centred,
                { flex: Math.min(step, bars.length - at), color: colors.neutral },
              ]}
            >
              {label}
            </Text>
          ) : null,
        )}
      </View>
    </View>
  );
}

function Sources({ sources, period }: { sources: MoneyInResult['bySource']; period: Period }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  // Tracks are measured against the largest source, not the total: 8000 and 2000 give 100% and
  // 25%, so the widths are not shares of the whole.
  const largest = largestOf(sources);
  return sources.map(({ key, cents }) => {
    // A source below zero loses its own colour to the danger one, since its track still runs from
    // the left like the rest.
    const backgroundColor = cents < 0 ? colors.danger : moneyTileTone(key, colors.mode).ink;
    return (
      <Pressable
        key={key}
        role="button"
        accessibilityLabel={`${moneyInLineLabel(key)} ${money(cents)}`}
        onPress={() => openMoneyLine(key, period)}
        style={({ pressed, hovered }) => [styles.source, (pressed || hovered) && rowHighlight(colors)]}
      >
        <View style={styles.sourceWords}>
          <Note>{moneyInLineLabel(key)}</Note>
          <AppText variant="sm" weight="semiBold" style={[styles.figure, { color: colors.neutralStrong }]}>
            {money(cents)}
          </AppText>
        </View>
        <View style={[styles.track, { backgroundColor: colors.surfaceBorder }]}>
          <View style={[styles.track, { width: `${shareOf(cents, largest, 100)}%`, backgroundColor }]} />
        </View>
      </Pressable>
    );
  });
}

/**
 * The negative margin on source cancels its padding, so the highlight reaches 8 past the text on
 * both sides while the words stay in line with the rest of the card.
 */
const styles = StyleSheet.create({
  bars: { flexDirection: 'row', alignItems: 'flex-end', height: HEIGHT },
  slot: { flex: 1, alignItems: 'center' },
  bar: { width: '65%', minWidth: 3, maxWidth: 18, borderRadius: 3 },
  labels: { flexDirection: 'row', marginTop: 4 },
  label: { fontSize: 12, fontWeight: '400' },
  centred: { textAlign: 'center' },
  source: {
    justifyContent: 'center',
    gap: 4,
    minHeight: TOUCH_TARGET,
    marginHorizontal: -8,
    paddingHorizontal: 8,
    borderRadius: 8,
  },
  sourceWords: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 8 },
  figure: { fontVariant: ['tabular-nums'] },
  track: { height: 8, borderRadius: KIT_RADIUS.pill },
});
