/*
 * Draws today's route as a card of stops, with the zone and a count of finished stops beside the
 * title. The stops come from the home model and keep their given order. Each stop's status drives
 * its row: colours, the badge and the state word are all looked up or chosen by it. Nothing here
 * can be tapped or changes the route.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { ROUTE_STOP_STATES, routeStopDetail } from '@/lib/field/home/words';
import type { FieldHomeModel, FieldRouteStop } from '@/lib/field/home-model';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard } from '../HomeCard';

/** Today's stops in their order, and how each went. */
export function RoutePanel({ route }: Pick<FieldHomeModel, 'route'>) {
  // A day without stops has no card, so the count below is never '0 of 0'.
  if (route.stops.length === 0) return null;
  // Only finished stops count: with two done, one current and two upcoming the card says '2 of 5
  // done'. A missing zone name is left out together with its dot.
  const done = route.stops.filter(({ status }) => status === 'done').length;
  const progress = `${done} of ${route.stops.length} done`;
  return (
    <HomeCard title="Today's route" aside={[route.zoneName, progress].filter(Boolean).join(' · ')}>
      <View style={styles.rows}>
        {route.stops.map((stop) => (
          <StopRow key={stop.id} stop={stop} />
        ))}
      </View>
    </HomeCard>
  );
}

/**
 * Keyed by stop status, so a new status needs an entry here before a row can draw it. Done and
 * upcoming use their surface as border too: the border is there but does not show, and all rows
 * keep the same size while the current one stands out.
 */
const looksOf = (colors: Palette) => ({
  done: { ink: colors.success, surface: colors.successSurface, border: colors.successSurface },
  current: { ink: colors.primary, surface: colors.primarySoft, border: colors.primaryBorder },
  upcoming: { ink: colors.neutral, surface: colors.surfaceMuted, border: colors.surfaceMuted },
});

function StopRow({ stop }: { stop: FieldRouteStop }) {
  const colors = useThemeColor();
  const { currencyCode } = useOutletMoney();
  const { ink, surface, border } = looksOf(colors)[stop.status];
  // Either part may be empty and is then dropped. The same text is shown under the name and read
  // out in the row's label.
  const detail = [stop.placeHint, routeStopDetail(stop, currencyCode)].filter(Boolean).join(' · ');
  // A finished stop trades its number for a checkmark. The current one has its number and detail
  // in the accent colour, and the others stay neutral. A stop without a time shows a dash, so the
  // right column keeps its two lines.
  const isCurrent = stop.status === 'current';
  return (
    <View
      role="group"
      aria-label={`${stop.name}, ${detail}`}
      style={[styles.row, { backgroundColor: surface, borderColor: border }]}
    >
      <View style={[styles.badge, { backgroundColor: colors.surface }]}>
        {stop.status === 'done' ? (
          <Icon name="checkmark" size={18} color={ink} />
        ) : (
          <AppText variant="sm" weight="bold" style={{ color: isCurrent ? ink : colors.neutralStrong }}>
            {stop.sequence}
          </AppText>
        )}
      </View>
      <View style={styles.words}>
        <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
          {stop.name}
        </AppText>
        <AppText variant="sm" style={{ color: isCurrent ? colors.primary : colors.neutral }}>
          {detail}
        </AppText>
      </View>
      <View style={styles.end}>
        <AppText variant="sm" weight="semiBold" style={[styles.digits, { color: ink }]}>
          {stop.timeLabel ?? '—'}
        </AppText>
        <AppText variant="sm" style={{ color: ink }}>
          {ROUTE_STOP_STATES[stop.status]}
        </AppText>
      </View>
    </View>
  );
}

/**
 * The words take the width left between badge and time, and minWidth 0 lets them shrink below
 * their content, so a long name is cut off and the time stays in view. The digits have equal
 * widths, which keeps times lined up from row to row.
 */
const styles = StyleSheet.create({
  rows: { gap: 6 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  badge: { width: 30, height: 30, borderRadius: 15, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, minWidth: 0 },
  end: { alignItems: 'flex-end' },
  digits: { fontVariant: ['tabular-nums'] },
});
