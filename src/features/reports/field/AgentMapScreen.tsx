/*
 * Shows the visits of sales reps over a period as numbered pins on a map and as a list beside or
 * below it. The screen turns the chosen range into day bounds, reads the visits from the device,
 * puts them in order of time and gives each rep a colour before narrowing to one rep. VisitsOnMap
 * then derives pins, trails and figures from that one ordered array, so the row indexes used for
 * scrolling match it. A single selected id, held there, links the pins and the rows.
 */
import { useRef, useState } from 'react';
import { FlatList, Platform, StyleSheet, useWindowDimensions, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { PinMap } from '@/components/map/PinMap';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useFloatingTabBarClearance, useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { fieldReportAccess } from '@/lib/access/field-report-access';
import { formatDateGroupLabel, localDateKey } from '@/lib/dates/date-groups';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { shopDirectionsUrl } from '@/lib/field/directions';
import type { AgentVisit } from '@/lib/field/visit';
import {
  type AgentMapPin,
  buildAgentMapPins,
  fieldAgentColor,
  formatClockRange,
  formatDwellSeconds,
  ON_AGENT_COLOR,
  visitClock,
  visitDwellSeconds,
} from '@/lib/field/visit-map';
import { businessDatesForPreset } from '@/lib/reports/business-range';
import { periodOf } from '@/lib/reports/date-range-id';
import { links } from '@/platform/links';
import { listVisits } from '@/services/field';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { PeopleChips } from '../merchant/field/PeopleChips';

const TITLE = 'Map of visits';
const TABLES = ['agent_visits', 'sales', 'customers', 'users'];
const PERIODS = ['today', 'yesterday', 'thisWeek', 'lastWeek', 'custom'];
/**
 * The limit given to the read. Reaching it is taken as a sign that older visits were left out,
 * even if there were exactly this many.
 */
const MOST_VISITS = 500;
/** The ways of more reps would be a tangle. */
const MOST_TRAILS = 4;
/**
 * Milliseconds the list gets to draw rows after jumping to its end, before the wanted row is tried
 * again.
 */
const DRAWING_MS = 60;
/** A phone on its side has no room for a map above its list. */
const LOW_WINDOW = { height: 500, splitMinWidth: 560 };

interface Rep {
  id: string;
  name: string;
  color: string;
}

/** Each in a colour of their own, which stays when the list is narrowed to one of them. */
function repsOf(visits: readonly AgentVisit[]): Rep[] {
  // The map keeps one entry per rep, and the name on the last of their visits wins. A missing or
  // blank name becomes "Sales rep". Colours follow the alphabetical place, so they depend on which
  // reps are in the visits handed in.
  const names = new Map(visits.map((visit) => [visit.agent_user_id, visit.agent_name?.trim() || 'Sales rep']));
  return [...names]
    .sort(([, a], [, b]) => a.localeCompare(b))
    .map(([id, name], index) => ({ id, name, color: fieldAgentColor(index) }));
}

/**
 * Null and undefined count as 0: [500, null, 250] gives 750, and an empty list gives 0.
 */
const sumOf = (values: readonly (number | null | undefined)[]) =>
  values.reduce<number>((sum, value) => sum + (value ?? 0), 0);

/** Where the sales reps have been, in the order of their visits. */
export function AgentMapScreen() {
  const { storeId, money } = useOutletMoney();
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const { can } = usePermission();
  const { storeWide: readAll, ownOnly } = fieldReportAccess(can);
  const timezone = useStoreTimezone(storeId);
  const [rangeId, setRangeId] = useState('today');
  const [agentId, setAgentId] = useState<string | null>(null);
  const period = useDateRangeSelect({ rangeId, onSelect: setRangeId, timezone, choices: PERIODS });
  const isAllowed = Boolean(storeId && userId && (readAll || ownOnly));
  const days = businessDatesForPreset({ ...periodOf(rangeId), timezone });
  // For a single day both are the same date. The empty defaults cover a period without days.
  const [start = '', end = ''] = [days[0], days.at(-1)];
  // These values are part of the reading's key as well as of the query, so another outlet, user or
  // right gives another key.
  const asked = { storeId, currentUserId: userId, readAll, limit: MOST_VISITS };
  const reading = useLocalData(isAllowed ? JSON.stringify([asked, start, end]) : null, TABLES, async () => {
    const since = storeLocalDayBounds(start, timezone).startIso;
    const until = storeLocalDayBounds(end, timezone).endExclusiveIso;
    const newest = await listVisits({ ...asked, since, until });
    // `until` is the first instant after the last day, so a visit that starts exactly then belongs
    // to the next day and is left out. Cancelled visits go too, which keeps them out of the pins,
    // the numbers and the totals.
    const counts = ({ status, started_at }: AgentVisit) => status !== 'cancelled' && started_at !== until;
    // `isCut` looks at the rows before filtering, because the limit applied to those: 500 rows
    // with 20 cancelled leave 480 visits and still count as cut. The rows come newest first, and
    // reversing them puts the first visit at the top. `filter` has made a new array, so `newest`
    // keeps its order.
    return { visits: newest.filter(counts).reverse(), isCut: newest.length === MOST_VISITS };
  });
  const all = reading.data?.visits ?? [];
  // Built from all visits, not the narrowed ones; otherwise choosing one rep would give them the
  // first colour and remove the other chips.
  const reps = repsOf(all);
  // Somebody else's days may be without this rep.
  const chosenId = reps.some(({ id }) => id === agentId) ? agentId : null;
  // `agentId` stays in the state while its rep is absent, so going back to days with that rep
  // narrows the list again.
  const visits = all.filter((visit) => !chosenId || visit.agent_user_id === chosenId);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={readAll ? 'Where your sales reps have been' : 'Where you have been'}
      onBack={useSafeBackHandler()}
      headerExtension={
        isAllowed ? (
          <View style={styles.filters}>
            {period.select}
            <PeopleChips label="Sales reps" everybody="All" people={reps} chosenId={chosenId} onChoose={setAgentId} />
          </View>
        ) : null
      }
      syncMessage={reading.data?.isCut ? `The newest ${MOST_VISITS} visits of these days` : null}
      scrollable={false}
    >
      {period.dialog}
      {isAllowed ? (
        <Loaded from={reading} what="the visits">
          {() =>
            visits.length === 0 ? (
              <EmptyState icon="map-outline" title="No visits on these days" />
            ) : (
              <VisitsOnMap
                key={`${start} ${end} ${chosenId}`}
                {...{ visits, reps, money }}
                dayOf={days.length > 1 ? (visit) => localDateKey(visit.started_at, timezone) : undefined}
              />
            )
          }
        </Loaded>
      ) : (
        <EmptyState icon="lock-closed-outline" title="Your role doesn’t open the map of visits" />
      )}
    </ReportScreenLayout>
  );
}

interface VisitsOnMapProps {
  /** The first one first. */
  visits: readonly AgentVisit[];
  reps: readonly Rep[];
  money(cents: number): string;
  /** Where there are several. */
  dayOf?: (visit: AgentVisit) => string;
}

/**
 * The caller's key holds the days and the chosen rep, so a change of either mounts this anew, with
 * no selection and the list at its top. `dayOf` is passed when the period has more than one day;
 * it brings the day headings and turns the trails off.
 */
function VisitsOnMap({ visits, reps, money, dayOf }: VisitsOnMapProps) {
  // A window 400 high splits by the width of 560 instead of the pattern's own, and goes without
  // the figures to leave room for the map.
  const isLow = useWindowDimensions().height < LOW_WINDOW.height;
  const splitMinWidth = isLow ? LOW_WINDOW.splitMinWidth : PATTERN_B.splitMinWidth;
  const isSplit = useMasterDetailSplit(splitMinWidth);
  const paddingBottom = useTabBarSafePadding(16);
  const tabBar = useFloatingTabBarClearance();
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const list = useRef<FlatList<AgentVisit>>(null);
  const colors = useThemeColor();
  // The selection goes into the pins, so they are built again when it changes. `pinOf` finds a
  // row's pin by visit id and yields undefined for a visit without a position.
  const pins = buildAgentMapPins(visits, { colors: new Map(reps.map(({ id, color }) => [id, color])), selectedId });
  const pinOf = new Map(pins.map((pin) => [pin.id, pin]));
  const nameOf = new Map(reps.map(({ id, name }) => [id, name]));

  // Trails are drawn for a single day, since over several days a line would join one day's last
  // visit to the next day's first. A rep with one pin has no way to show. The positions keep the
  // order of the pins.
  const trails = (dayOf ? [] : reps)
    .map(({ id, color }) => ({ id, color, positions: pins.filter(({ agentId }) => agentId === id) }))
    .filter(({ positions }) => positions.length > 1);
  // At index 0 there is no visit before, so the first row gets a heading. After that a heading
  // comes where the day differs from the row above, which relies on the visits being in order of
  // time.
  const isFirstOfDay = (index: number) => {
    const [before, visit] = [visits[index - 1], visits[index]];
    return !before || (visit && dayOf?.(before) !== dayOf?.(visit));
  };
  // A ref, so that the delayed second try reads the row wanted at that moment: if another pin is
  // chosen meanwhile, the list goes to the newer one.
  const wanted = useRef(0);
  const showRow = () => list.current?.scrollToIndex({ index: wanted.current, viewPosition: 0.3, animated: false });
  // Choosing a pin selects it and brings its row into view; unlike a press on a row, choosing it
  // again doesn't clear the selection. The index is looked up in `visits`, the same array the list
  // draws.
  const choosePin = (id: string) => {
    setSelectedId(id);
    wanted.current = visits.findIndex((visit) => visit.id === id);
    showRow();
  };
  // The totals cover the visits shown, so they follow the chosen rep. Visits without a sale add 0.
  const figures = isLow ? null : (
    <View style={styles.figures}>
      <Kpi label="Visits" value={String(visits.length)} />
      <Kpi isWide label="Sales" value={money(sumOf(visits.map((visit) => visit.sale_total_cents)))} />
      <Kpi isWide label="Time spent" value={formatDwellSeconds(sumOf(visits.map(visitDwellSeconds)))} />
    </View>
  );
  // `extraData` tells the list that its rows depend on the selection too, not on `visits` alone.
  const rows = (
    <FlatList
      ref={list}
      keyboardShouldPersistTaps="handled"
      data={visits}
      extraData={selectedId}
      keyExtractor={(visit) => visit.id}
      contentContainerStyle={{ paddingBottom }}
      ItemSeparatorComponent={CrmListDivider}
      maxToRenderPerBatch={50}
      // Rows that were never drawn have no place yet: the list draws them on the way.
      onScrollToIndexFailed={() => {
        // Jumping to the end makes the list draw further rows. If the wanted one still has no
        // place at the next try, this handler runs again, so the two steps repeat until it can be
        // reached.
        list.current?.scrollToEnd({ animated: false });
        setTimeout(showRow, DRAWING_MS);
      }}
      renderItem={({ item: visit, index }) => (
        <>
          {dayOf && isFirstOfDay(index) ? (
            <View style={styles.day}>
              <SectionHeading>{formatDateGroupLabel(dayOf(visit))}</SectionHeading>
            </View>
          ) : null}
          <VisitRow
            {...{ visit, money }}
            number={index + 1}
            pin={pinOf.get(visit.id)}
            agentName={nameOf.size > 1 ? nameOf.get(visit.agent_user_id) : undefined}
            selected={visit.id === selectedId}
            onPress={() => setSelectedId(visit.id === selectedId ? null : visit.id)}
          />
        </>
      )}
    />
  );
  // With five or more trails none is drawn, rather than the first four. When no visit has a
  // position, a notice stands in for the map while the list stays usable.
  const map =
    pins.length > 0 ? (
      <PinMap
        label={TITLE}
        covered={isSplit ? tabBar : 0}
        pins={pins.map((pin) => ({
          ...pin,
          position: pin,
          text: String(pin.sequence),
          textColor: ON_AGENT_COLOR,
          spoken: `${pin.sequence}, ${pin.customerName}, ${nameOf.get(pin.agentId)}`,
        }))}
        trails={trails.length > MOST_TRAILS ? [] : trails}
        selectedId={selectedId}
        onSelect={choosePin}
      />
    ) : (
      <EmptyState
        icon="location-outline"
        title="No visit has a position"
        description="A phone that may not tell its position records visits without one."
      />
    );
  // `hasSelection` is set whatever is selected, because the detail side is the map, which is worth
  // showing before a visit is chosen.
  if (isSplit) {
    return (
      <View style={styles.page}>
        {figures}
        <MasterDetailShell
          {...PATTERN_B}
          splitMinWidth={splitMinWidth}
          framed
          master={rows}
          hasSelection
          detail={map}
        />
      </View>
    );
  }
  // Stacked, the map and the list share the height left by the figures equally.
  return (
    <View style={styles.page}>
      {figures}
      <View style={[styles.above, { borderColor: colors.surfaceBorder }]}>{map}</View>
      <View style={[styles.below, { backgroundColor: colors.surface }]}>{rows}</View>
    </View>
  );
}

interface VisitRowProps {
  visit: AgentVisit;
  /**
   * Counts from 1 over the visits shown, those without a position included.
   */
  number: number;
  /** A visit without a position has none. */
  pin?: AgentMapPin;
  /** Where there are several. */
  agentName?: string;
  selected: boolean;
  money(cents: number): string;
  onPress(): void;
}

/**
 * A visit without a pin gets a neutral number, the words "no position" and no directions, even
 * when selected. A sale total of 0 or null leaves the trailing value out.
 */
function VisitRow({ visit, number, pin, agentName, selected, money, onPress }: VisitRowProps) {
  const colors = useThemeColor();
  const times = formatClockRange(visitClock(visit.started_at), visitClock(visit.ended_at));
  // Without an end there is no finished time to give. An open visit without a position, in a list
  // of one rep, reads as its times, "still there" and "no position", as the absent name is
  // filtered out.
  const spent = visit.ended_at ? formatDwellSeconds(visitDwellSeconds(visit)) : 'still there';
  return (
    <>
      <AvatarListRow
        variant="inset"
        leading={
          <View style={[styles.number, { backgroundColor: pin?.color ?? colors.neutral }]}>
            <Text style={[styles.digits, { color: pin ? ON_AGENT_COLOR : colors.surface }]}>{number}</Text>
          </View>
        }
        title={visit.customer_name || 'Customer'}
        subtitle={[agentName, times, spent, !pin && 'no position'].filter(Boolean).join(' · ')}
        subtitleWraps
        trailingValue={visit.sale_total_cents ? money(visit.sale_total_cents) : undefined}
        selected={selected}
        onPress={onPress}
      />
      {selected && pin ? (
        <View style={[styles.actions, { backgroundColor: colors.primarySoft }]}>
          <Button
            size="sm"
            variant="outline"
            title="Directions"
            accessibilityLabel={`Directions to ${pin.customerName}`}
            onPress={() => {
              // The target comes from the pin, which is why the button needs one. `void` marks the
              // promise as deliberately not awaited.
              void links.open(shopDirectionsUrl({ latitude: pin.lat, longitude: pin.lng, platform: Platform.OS }));
            }}
          />
        </View>
      ) : null}
    </>
  );
}

/**
 * One plain and two wide figures share the row as 1 : 1.5 : 1.5, so the count of visits gets about
 * a quarter. `FittedFigure` gets the formatted text, as a long amount has little room on a phone.
 */
function Kpi({ label, value, isWide }: { label: string; value: string; isWide?: boolean }) {
  const colors = useThemeColor();
  return (
    <View
      style={[
        styles.kpi,
        isWide && styles.wide,
        { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
      ]}
    >
      <Text style={[styles.kpiLabel, { color: colors.neutral }]}>{label}</Text>
      <FittedFigure text={value} smallest={0.6} style={[styles.kpiValue, { color: colors.neutralStrong }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  filters: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  page: { flex: 1, gap: 12 },
  figures: { flexDirection: 'row', gap: 8 },
  kpi: { flex: 1, minWidth: 0, borderWidth: 1, borderRadius: 12, paddingHorizontal: 12, paddingVertical: 8 },
  wide: { flex: 1.5 },
  kpiLabel: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  kpiValue: { fontSize: FONT_SIZE.lg, fontWeight: '700', fontVariant: ['tabular-nums'] },
  above: { flex: 1, borderWidth: 1, borderRadius: 12, overflow: 'hidden' },
  below: { flex: 1, borderTopLeftRadius: 12, borderTopRightRadius: 12, overflow: 'hidden' },
  number: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
  digits: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  actions: { flexDirection: 'row', paddingLeft: 58, paddingBottom: 12 },
  day: { paddingHorizontal: 14, paddingTop: 12 },
});
