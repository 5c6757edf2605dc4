/*
 * Draws the two warehouse charts from numbers that are already worked out: a ring for one
 * percentage, and a pair of bars for each day. Neither holds state or loads data; scaling and
 * clamping come from the warehouse-activity helpers. The ring is SVG, while the bars are plain
 * views with a computed height. Each chart gives assistive technology a spoken label in place of
 * its shapes.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { type ActivityDay, activityBarHeight, busiestOf, clampPercent } from '@/lib/stock/warehouse-activity';
import { useThemeColor } from '@/theme/theme-store';

// The same in the light and in the dark.
const BLUE = '#3B82F6';
const AMBER = '#F59E0B';
const TRACK = '#E2E8F0';
const STROKE = 12;

/** How much of the stock is above the threshold at which it is low. */
export function StockHealthRing({ healthyPct, size = 140 }: { healthyPct: number; size?: number }) {
  const colors = useThemeColor();
  const percent = clampPercent(healthyPct);
  // A stroke is centred on its path, so half of it lies outside the radius. Taking off one full
  // stroke keeps the ring inside the box: for 140, the radius is 64, and 64 + 6 reaches the edge
  // at 70.
  const radius = (size - STROKE) / 2;
  // The circumference serves as the length of the one dash. Shifting that dash by the missing
  // share leaves the healthy part visible: at size 140 it is about 402, so 75% gives an offset of
  // about 100.5.
  const around = 2 * Math.PI * radius;
  const circle = { cx: size / 2, cy: size / 2, r: radius, strokeWidth: STROKE, fill: 'none' };
  // The blue arc is left out at 0, where its round caps could still paint a dot. An SVG circle
  // starts at three o'clock, so it is turned back by 90 degrees to begin at the top. Only the text
  // is rounded: 0.4 reads as 0% and still draws a sliver.
  return (
    <View
      accessible
      role="img"
      aria-label={`${Math.round(percent)}% healthy`}
      style={[styles.ring, { width: size, height: size }]}
    >
      <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
        <Circle {...circle} stroke={TRACK} />
        {percent > 0 ? (
          <Circle
            {...circle}
            stroke={BLUE}
            strokeLinecap="round"
            strokeDasharray={around}
            strokeDashoffset={around * (1 - percent / 100)}
            transform={`rotate(-90 ${size / 2} ${size / 2})`}
          />
        ) : null}
      </Svg>
      <AppText variant="xl" weight="bold" style={{ color: colors.neutralStrong }}>
        {Math.round(percent)}%
      </AppText>
      <Hint weight="semiBold">HEALTHY</Hint>
    </View>
  );
}

/** What came in and what was transferred, a pair of bars for each day. */
export function ActivityBars({ days }: { days: readonly ActivityDay[] }) {
  // One maximum serves both series and all days, so any two bars in the chart can be compared by
  // height.
  const busiest = busiestOf(days);
  const bar = (value: number, color: string) => (
    <View style={[styles.bar, { height: activityBarHeight(value, busiest), backgroundColor: color }]} />
  );
  return (
    <View style={styles.chart}>
      <View style={styles.days}>
        {days.map(({ key, label, inbound, transfers }) => (
          <View
            key={key}
            accessible
            role="img"
            aria-label={`${label}: ${inbound} inbound, ${transfers} transfers`}
            style={styles.day}
          >
            <View style={styles.pair}>
              {bar(inbound, BLUE)}
              {bar(transfers, AMBER)}
            </View>
            <Hint>{label}</Hint>
          </View>
        ))}
      </View>
      <View style={styles.legend}>
        <LegendItem label="Inbound" color={BLUE} />
        <LegendItem label="Transfers" color={AMBER} />
      </View>
    </View>
  );
}

function LegendItem({ label, color }: { label: string; color: string }) {
  return (
    <View style={styles.legendItem}>
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Hint>{label}</Hint>
    </View>
  );
}

const styles = StyleSheet.create({
  ring: { alignItems: 'center', justifyContent: 'center' },
  chart: { gap: 12 },
  days: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between' },
  day: { flex: 1, alignItems: 'center', gap: 4 },
  pair: { flexDirection: 'row', alignItems: 'flex-end', gap: 4, height: 88 },
  bar: { width: 12, borderRadius: 4 },
  legend: { flexDirection: 'row', justifyContent: 'center', gap: 16 },
  legendItem: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 10, height: 10, borderRadius: 5 },
});
