/*
 * Turns the home model into the card for the current day: a headline amount with a badge for the
 * change, a bar chart, then two rows of small figures. The numbers arrive ready in home.today and
 * home.sparkline, and the component mostly formats them with the outlet's money function. The van
 * comes separately and may be undefined, so its cell has to cope without it. Metric draws the
 * cells of both rows, and the isHalf flag decides how they wrap on mobile.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { BarChart } from '@/components/charts/BarChart';
import { FieldMoneyValue } from '@/components/field/FieldMoneyValue';
import { Card, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { salesChangePercent } from '@/lib/field/home-figures';
import type { FieldHomeModel } from '@/lib/field/home-model';
import { formatSummedQuantity } from '@/lib/quantities/base';
import { countOf } from '@/lib/text/count';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Divider, Note } from '../HomeCard';
import type { OwnVan } from './own-van';

/** Money taken today, what was booked for later, and how the visits went. */
export function TodayCard({ home, van }: { home: FieldHomeModel; van: OwnVan | undefined }) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { currencyCode, money } = useOutletMoney();
  const { today, sparkline } = home;
  // A null result leaves the badge out. A positive one gets a plus sign and the success tone,
  // while zero or a fall stays neutral and brings its own minus: 12.4 reads '+12% on last week'
  // and -3.6 reads '-4% on last week'.
  const change = salesChangePercent(today.moneyCents, sparkline.priorDayCents);
  const ink = { color: colors.neutralStrong };
  // An undefined van shows a dash, whereas a van whose placeId is null keeps its unit count and
  // gets the hint 'no van assigned'. In the chart, bars other than the one at todayIndex are given
  // the border colour; today's bar passes no colour, which is what sets it apart.
  return (
    <Card style={styles.card}>
      <View style={styles.head}>
        <AppText
          variant="sm"
          weight="semiBold"
          uppercase
          role="heading"
          aria-level={2}
          style={{ color: colors.neutral }}
        >
          Sold today
        </AppText>
        {change === null ? null : (
          <StatusBadge
            tone={change > 0 ? 'success' : 'neutral'}
            label={`${change > 0 ? '+' : ''}${Math.round(change)}% on last week`}
          />
        )}
      </View>
      <FieldMoneyValue
        cents={today.moneyCents}
        currencyCode={currencyCode}
        accessibilityLabel={`Sold today ${money(today.moneyCents)}`}
        style={[styles.total, ink]}
      />
      <Note>Van sales and orders handed over</Note>
      <BarChart
        bare
        height={110}
        emptyLabel="No sales this week yet"
        points={sparkline.bars.map(({ label, valueCents }, index) => ({
          ...{ label, value: valueCents },
          ...(index !== sparkline.todayIndex && { color: colors.primaryBorder }),
        }))}
      />
      <Divider />
      <View style={styles.row}>
        <Metric label="Collected" value={money(today.collectedCents ?? 0)} hint="on visits" isHalf={isMobile} />
        <Metric label="Booked" value={money(today.bookedCents)} hint="to be delivered" isHalf={isMobile} />
        <Metric
          label="On the van"
          value={van ? formatSummedQuantity(van.units) : '—'}
          hint={van?.placeId === null ? 'no van assigned' : `units of ${countOf(van?.products ?? 0, 'product')}`}
        />
      </View>
      <Divider />
      <View style={styles.row}>
        {[
          ['Visits', String(today.visitsToday)],
          ['Productive', String(today.productiveCount)],
          ['Strike rate', `${today.strikeRate}%`],
          ['Average stay', today.avgDurationMinutes === null ? '—' : `${Math.round(today.avgDurationMinutes)} min`],
        ].map(([label = '', value = '']) => (
          <Metric key={label} label={label} value={value} isHalf={isMobile} />
        ))}
      </View>
    </Card>
  );
}

/**
 * The group label joins label and value, for example 'Visits 4', and leaves the hint out. A
 * missing or empty hint adds no third line.
 */
function Metric({ label, value, hint, isHalf }: { label: string; value: string; hint?: string; isHalf?: boolean }) {
  const colors = useThemeColor();
  return (
    <View role="group" aria-label={`${label} ${value}`} style={[styles.metric, isHalf && styles.half]}>
      <Note>{label}</Note>
      <AppText variant="lg" weight="semiBold" style={[styles.digits, { color: colors.neutralStrong }]}>
        {value}
      </AppText>
      {hint ? <Note>{hint}</Note> : null}
    </View>
  );
}

/**
 * half follows metric in the style array, so its 45% basis replaces the 84. Two such cells and the
 * 12 gap fill a phone row, and the next cell wraps below.
 */
const styles = StyleSheet.create({
  card: { gap: 8 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  total: { fontSize: FONT_SIZE.xl + 12, fontWeight: '700', letterSpacing: -1, fontVariant: ['tabular-nums'] },
  row: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12, rowGap: 12 },
  metric: { flexGrow: 1, flexBasis: 84, gap: 2 },
  half: { flexBasis: '45%' },
  digits: { fontVariant: ['tabular-nums'] },
});
