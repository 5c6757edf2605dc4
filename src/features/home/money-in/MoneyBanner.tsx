/*
 * Paints the coloured head of the money-in card: a title, the period, one large total and a line
 * of explanation. Everything that varies follows the status of the reading, so loading, failed and
 * ready share one layout and the banner keeps its place between them. The gradient is an SVG laid
 * behind the words, over a plain background in its starting colour.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { AppText } from '@/components/base/Text';
import type { Reading } from '@/components/data/use-reading';
import { KIT_RADIUS } from '@/components/kit';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { MoneyInResult } from '@/lib/reports/money-in/types';
import { MONEY_BANNER } from '@/theme/money-colors';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface MoneyBannerProps {
  title: string;
  periodLabel: string;
  reading: Reading<MoneyInResult>;
}

/**
 * Failure is settled first, so a count left in the data cannot hide it. After that a count of 3
 * gives '3 not yet synced · counted on this phone', while zero or absent data falls through to the
 * usual line.
 */
function hintOf(reading: Reading<MoneyInResult>): string {
  if (reading.status === 'failed') return 'Money in could not be loaded.';
  const unsent = reading.data?.pendingSyncCount;
  return unsent ? `${unsent} not yet synced · counted on this phone` : 'Paid for sales and on debts';
}

export function MoneyBanner({ title, periodLabel, reading }: MoneyBannerProps) {
  // The gradient's ends depend on the theme mode, but the ink does not: MONEY_BANNER.ink is the
  // same in both.
  const { from, to } = MONEY_BANNER[useThemeColor().mode];
  const { money } = useOutletMoney();
  // Loading and failed both give a dash, so neither can be read as a total of zero. It also goes
  // into the group's accessibility label.
  const total = reading.status === 'ready' ? money(reading.data.totalCents) : '—';
  // While loading, the figure shows a non-breaking space in place of the dash. That keeps a line
  // of text in the layout, so the height does not jump when the total arrives, and the spinner
  // lies over it.
  return (
    <View role="group" aria-label={`${title} ${total}`} style={[styles.banner, { backgroundColor: from }]}>
      <Svg aria-hidden width="100%" height="100%" style={StyleSheet.absoluteFill}>
        <Defs>
          <LinearGradient id="money-banner" x1="0" y1="0" x2="1" y2="0">
            <Stop offset="0" stopColor={from} />
            <Stop offset="1" stopColor={to} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill="url(#money-banner)" />
      </Svg>
      <View style={styles.words}>
        <View style={styles.head}>
          <AppText role="heading" aria-level={2} weight="semiBold" style={styles.ink}>
            {title}
          </AppText>
          <AppText variant="sm" weight="medium" style={[styles.pill, styles.ink]}>
            {periodLabel}
          </AppText>
        </View>
        <View>
          <FittedFigure
            text={reading.status === 'loading' ? '\u00a0' : total}
            smallest={0.5}
            style={[styles.total, styles.ink]}
          />
          {reading.status === 'loading' ? (
            <ActivityIndicator accessibilityLabel="Loading money in" color={MONEY_BANNER.ink} style={styles.spinner} />
          ) : null}
        </View>
        <AppText variant="sm" style={styles.ink}>
          {hintOf(reading)}
        </AppText>
      </View>
    </View>
  );
}

/**
 * The spinner is positioned absolutely and pinned top, bottom and left, so it takes no room of its
 * own. The banner's hidden overflow keeps the gradient within its edges.
 */
const styles = StyleSheet.create({
  banner: { overflow: 'hidden' },
  words: { gap: 4, padding: 16, paddingTop: 14 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', columnGap: 8 },
  ink: { color: MONEY_BANNER.ink },
  pill: {
    paddingHorizontal: 12,
    paddingVertical: 2,
    borderRadius: KIT_RADIUS.pill,
    backgroundColor: MONEY_BANNER.pill,
  },
  total: { fontSize: FONT_SIZE.xl + 12, fontWeight: '700', letterSpacing: -1, fontVariant: ['tabular-nums'] },
  spinner: { position: 'absolute', top: 0, bottom: 0, left: 0 },
});
