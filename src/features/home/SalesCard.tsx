import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Loaded } from '@/components/data';
import type { Reading } from '@/components/data/use-reading';
import { Card, KIT_RADIUS } from '@/components/kit';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatAverage } from '@/lib/money';
import { notSuppliedNote } from '@/lib/reports/counts';
import { formatCount } from '@/lib/text/count';
import type { DashboardStats } from '@/services/reports/dashboard';
import { moneyTileTone } from '@/theme/money-colors';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Divider, Note } from './HomeCard';
import { SalesTrend } from './SalesTrend';
import { comparedWith } from './words';

const NO_FIGURE = '—';

interface SalesCardProps {
  reading: Reading<DashboardStats>;
  preset: string;
  wholeShop: boolean;
}

/** What was sold in the period, paid or not. */
export function SalesCard({ reading, preset, wholeShop }: SalesCardProps) {
  const colors = useThemeColor();
  const { money, currencyCode } = useOutletMoney();
  const { isMobile } = useResponsive();
  const stats = reading.status === 'ready' ? reading.data : undefined;
  const title = wholeShop ? 'Net sales' : 'My net sales';
  const total = stats ? money(stats.netSales) : NO_FIGURE;
  return (
    <Card style={styles.card}>
      <View role="group" aria-label={`${title} ${total}`} style={styles.head}>
        <View style={styles.titleRow}>
          <AppText role="heading" aria-level={2} weight="semiBold" style={{ color: colors.neutralStrong }}>
            {title}
          </AppText>
          <Note>After returns, paid or not</Note>
        </View>
        <FittedFigure text={total} smallest={0.5} style={[styles.total, { color: colors.neutralStrong }]} />
        {stats?.notSuppliedCents ? <Note>{notSuppliedNote(stats.notSuppliedCents, money).trim()}</Note> : null}
        <View style={styles.comparison}>
          {stats?.isComparable && stats.previousNetSales !== 0 ? <Change percent={stats.netSalesChange} /> : null}
          {stats?.isComparable ? (
            <Note>
              {`${stats.previousNetSales === 0 ? 'No sales' : `vs ${money(stats.previousNetSales)}`} ${comparedWith(preset)}`}
            </Note>
          ) : null}
        </View>
      </View>
      <View style={[styles.trend, { minHeight: isMobile ? 150 : 220 }]}>
        <Loaded from={reading} what="the sales">
          {({ salesTrend }) => <SalesTrend trend={salesTrend} height={isMobile ? 150 : undefined} />}
        </Loaded>
      </View>
      <Divider />
      <View style={styles.figures}>
        <Figure
          label="Tickets"
          value={stats && formatCount(stats.visits)}
          change={stats?.previousNetSales && !isMobile ? stats.visitsChange : undefined}
        />
        <Figure label="Average basket" value={stats && formatAverage(stats.avgBasketSize, 1, currencyCode)} isWide />
        <Figure
          label="Items sold"
          value={
            stats?.totalItemsSold === undefined ? undefined : formatCount(Math.round(stats.totalItemsSold * 100) / 100)
          }
        />
      </View>
    </Card>
  );
}

/** A fall is plain, not red: a day that has just begun is always behind a whole one. */
function Change({ percent }: { percent: number }) {
  const rounded = Math.round(percent);
  const colors = useThemeColor();
  const rise = moneyTileTone('todays_sales', colors.mode);
  const [background, text] = rounded > 0 ? [rise.fill, rise.ink] : [colors.surfaceMuted, colors.neutral];
  const spoken = rounded === 0 ? 'Level' : `${rounded > 0 ? 'Up' : 'Down'} ${Math.abs(rounded)}%`;
  return (
    <View role="img" aria-label={spoken} style={[styles.change, { backgroundColor: background }]}>
      {rounded === 0 ? null : <Icon name={rounded > 0 ? 'arrow-up' : 'arrow-down'} size={14} color={text} />}
      <AppText variant="sm" weight="semiBold" style={{ color: text }}>
        {Math.abs(rounded)}%
      </AppText>
    </View>
  );
}

interface FigureProps {
  label: string;
  value: string | undefined;
  change?: number;
  isWide?: boolean;
}

function Figure({ label, value = NO_FIGURE, change, isWide = false }: FigureProps) {
  const colors = useThemeColor();
  return (
    <View role="group" aria-label={`${label} ${value}`} style={[styles.figure, isWide && styles.wide]}>
      <Note>{label}</Note>
      <View style={styles.comparison}>
        <AppText variant="lg" weight="semiBold" style={[styles.digits, { color: colors.neutralStrong }]}>
          {value}
        </AppText>
        {change === undefined ? null : <Change percent={change} />}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { flexGrow: 1, gap: 12 },
  head: { gap: 4 },
  titleRow: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  total: { fontSize: FONT_SIZE.xl + 12, fontWeight: '700', letterSpacing: -1, fontVariant: ['tabular-nums'] },
  comparison: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, minHeight: 24 },
  change: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: KIT_RADIUS.pill,
  },
  trend: { flexGrow: 1 },
  figures: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  figure: { flexGrow: 1, gap: 2 },
  wide: { flexGrow: 1.2 },
  digits: { fontVariant: ['tabular-nums'] },
});
