/*
 * Shows the duty days of a store's sales reps for today and lets a permitted user end one that is
 * still open. Store, user, business day and permission make up the key of the read, which may
 * first close forgotten days and then lists the sessions. Search and chip narrow that list in
 * memory, and the width decides between table and cards. Both layouts share one press handler,
 * which marks the row and, where allowed, asks before it ends the day. The id of the day being
 * ended blocks a second one and drives the button's loading state.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { CrmListDivider, CrmListSurface } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, EmptyState, FilterChip, KIT_WIDE_BREAKPOINT, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { TeamOpsScreenLayout, useTeamOpsListStyles } from '@/components/team-ops';
import { DUTY_DAY_COPY, forceEndDayBody, forceEndDayDone } from '@/lib/field/duty-day-texts';
import {
  filterTodayRosterByKpi,
  filterTodayRosterBySearch,
  rosterClock,
  TODAY_ROSTER_KPIS,
  type TodayRosterKpi,
  todayRosterActionA11y,
  todayRosterActionLabel,
  todayRosterAgentName,
  todayRosterCanForceEnd,
  todayRosterKpiCounts,
  todayRosterStatusBadgeTone,
  todayRosterStatusKind,
  todayRosterStatusLabel,
  todayRosterStatusLine,
  todayRosterTime,
} from '@/lib/field/today-roster';
import type { DutySession } from '@/lib/field/visit';
import { canForceEndVisits } from '@/lib/field/visit-end';
import { messageOr } from '@/lib/values/error-message';
import { forceCheckoutDutySession, inferForgottenDutyForStore, listTodayDutySessions } from '@/services/field';
import { useAuthStore } from '@/stores/auth-store';
import { useMinWidth } from '@/theme/responsive';

/**
 * Typed as a full record, so a new KPI without a label here is a type error.
 */
const KPI_LABELS: Readonly<Record<TodayRosterKpi, string>> = { all: 'All', in: 'In', out: 'Out', inferred: 'Inferred' };

/** Who of the sales reps is at work today, and a way to end a day that was left open. */
export function TodayRosterScreen() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const { can, loading } = usePermission(storeId);
  const mayForceEnd = canForceEndVisits(can);
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const [search, setSearch] = useState('');
  const [kpi, setKpi] = useState<TodayRosterKpi>('all');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Set from the user's agreement until the service has answered; null means that no day is being
  // ended.
  const [endingId, setEndingId] = useState<string | null>(null);
  // Stays null until a store is chosen and the permissions are known. Whether all days are read
  // depends on the permission, so an earlier read could ask for the wrong set. With `today` in the
  // key, a new business day leads to a new read.
  const key = storeId && !loading ? `roster:${storeId}:${userId}:${today}:${mayForceEnd}` : null;
  const days = useLocalData(key, ['agent_duty_sessions', 'users'], () =>
    readRoster({ storeId: storeId ?? '', currentUserId: userId, readAll: mayForceEnd, timezone }),
  );

  // Asks first, then ends the day. The list isn't changed by hand here: the roster's read names
  // the duty sessions table as one it depends on.
  async function forceEnd(day: DutySession) {
    const name = todayRosterAgentName(day);
    const wants = await confirm(DUTY_DAY_COPY.forceEndDayQuestion, forceEndDayBody(name), {
      confirmText: DUTY_DAY_COPY.forceEndDay,
      destructive: true,
    });
    // A refusal leaves before `endingId` is set, so there is nothing to undo.
    if (!wants) return;
    setEndingId(day.id);
    try {
      // The store comes from the day itself and not from the current selection, so the request
      // fits the session that the question was about.
      await forceCheckoutDutySession({ storeId: day.store_id, sessionId: day.id, actorUserId: userId });
      showSuccessToast(forceEndDayDone(name));
    } catch (error) {
      // The error's own message is used where there is one, with a general text to fall back on.
      showAlert(DUTY_DAY_COPY.forceEndDayFailed, messageOr(error, DUTY_DAY_COPY.couldNotForceEndDay));
    }
    // Stands after the `catch`, so a failure frees the buttons as well. If it were skipped,
    // `press` would refuse each further attempt.
    setEndingId(null);
  }

  // Called by the row and by its button alike. The mark moves in any case; the question follows
  // only with the permission, for a day that can be ended, and while no other is being ended.
  const press = (day: DutySession) => {
    setSelectedId(day.id);
    if (mayForceEnd && todayRosterCanForceEnd(day) && !endingId) void forceEnd(day);
  };
  // Before the first answer this is an empty list, so the chips show 0.
  const all = days.data ?? [];
  // Counted over the whole roster and not over the search result, so the numbers on the chips stay
  // put while somebody types.
  const counts = todayRosterKpiCounts(all);
  // A day must pass both the search and the chip. If none does while `all` has rows, the screen
  // says that nobody matches, and not that no day was started.
  const shown = filterTodayRosterByKpi(filterTodayRosterBySearch(all, search), kpi);
  const list = { days: shown, selectedId, endingId, mayForceEnd, onPress: press };
  return (
    <TeamOpsScreenLayout
      title="Today roster"
      subtitle={DUTY_DAY_COPY.forceEndDayImmediate}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search sales rep"
      filterActive={kpi !== 'all'}
      filters={
        <View style={styles.chips}>
          {TODAY_ROSTER_KPIS.map((key) => (
            <FilterChip
              key={key}
              label={`${KPI_LABELS[key]} ${counts[key]}`}
              selected={key === kpi}
              onPress={() => setKpi(key)}
            />
          ))}
        </View>
      }
    >
      <Loaded from={days} what="the roster">
        {() =>
          shown.length > 0 ? (
            isWide ? (
              <RosterTable {...list} />
            ) : (
              <RosterCards {...list} />
            )
          ) : (
            <EmptyState
              icon="people-outline"
              title={all.length > 0 ? 'Nobody matches' : 'No sales rep has started a day yet'}
              description={all.length > 0 ? undefined : DUTY_DAY_COPY.rosterEmptyHint}
            />
          )
        }
      </Loaded>
    </TeamOpsScreenLayout>
  );
}

/** A day that somebody forgot to end yesterday ends at its midnight first. */
async function readRoster(of: Parameters<typeof listTodayDutySessions>[0]): Promise<DutySession[]> {
  // Awaited before the list is read, so that days closed here are listed in their new state. A
  // failure is just logged: the roster is still worth showing with those days open. Without the
  // right to read all, this step is skipped.
  if (of.readAll)
    await inferForgottenDutyForStore(of.storeId).catch((error) =>
      console.warn('[TodayRoster] Forgotten days stay open', error),
    );
  return listTodayDutySessions(of);
}

/**
 * One shape for both layouts, so the screen can hand the same object to either.
 */
interface RosterProps {
  days: readonly DutySession[];
  selectedId: string | null;
  endingId: string | null;
  mayForceEnd: boolean;
  onPress(day: DutySession): void;
}

/**
 * What is left in `action` are `endingId` and `mayForceEnd`, passed on unread to the button.
 */
function RosterTable({ days, selectedId, onPress, ...action }: RosterProps) {
  const look = useTeamOpsListStyles();
  return (
    <View role="table" style={look.tableShell}>
      <View role="row" style={look.tableHeaderRow}>
        {['Sales rep', 'Start day', 'End day', 'Status', ''].map((label, at) => (
          <AppText key={label} role="columnheader" style={[look.tableHeaderCell, CELLS[at]]}>
            {label}
          </AppText>
        ))}
      </View>
      {days.map((day) => {
        // Worked out once, so that the label and the tone of the badge come from the same status.
        const kind = todayRosterStatusKind(day);
        return (
          <Pressable
            key={day.id}
            role="row"
            onPress={() => onPress(day)}
            style={[look.tableRow, look.tableRowPressable, day.id === selectedId && look.tableRowActive]}
          >
            <AppText role="cell" numberOfLines={1} style={[look.tableCellStrong, styles.name]}>
              {todayRosterAgentName(day)}
            </AppText>
            <AppText role="cell" numberOfLines={1} style={[look.tableCellMono, styles.time]}>
              {rosterClock(day.checkin_at)}
            </AppText>
            <AppText role="cell" numberOfLines={1} style={[look.tableCellMono, styles.time]}>
              {rosterClock(day.checkout_at)}
            </AppText>
            <View role="cell" style={styles.status}>
              <StatusBadge label={todayRosterStatusLabel(kind)} tone={todayRosterStatusBadgeTone(kind)} />
            </View>
            <View role="cell" style={styles.action}>
              <ForceEnd day={day} onPress={onPress} {...action} />
            </View>
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * Cards fold start, end and status into one subtitle and a badge, and put the button below the
 * row, where the table has a column for it.
 */
function RosterCards({ days, selectedId, onPress, ...action }: RosterProps) {
  return (
    <CrmListSurface>
      {days.map((day, at) => {
        const kind = todayRosterStatusKind(day);
        // The same test as inside the button. It is repeated here because the chevron and the
        // padded box around the button depend on it; without it, days that can't be ended would
        // keep an empty gap.
        const isOpen = action.mayForceEnd && todayRosterCanForceEnd(day);
        return (
          <View key={day.id}>
            {at > 0 ? <CrmListDivider /> : null}
            <AvatarListRow
              variant="inset"
              title={todayRosterAgentName(day)}
              subtitle={todayRosterStatusLine(kind, todayRosterTime(day))}
              avatarSeed={day.id}
              trailingBadge={todayRosterStatusLabel(kind)}
              badgeTone={todayRosterStatusBadgeTone(kind)}
              selected={day.id === selectedId}
              showChevron={isOpen}
              onPress={() => onPress(day)}
            />
            {isOpen ? (
              <View style={styles.below}>
                <ForceEnd day={day} onPress={onPress} {...action} />
              </View>
            ) : null}
          </View>
        );
      })}
    </CrmListSurface>
  );
}

function ForceEnd({
  day,
  endingId,
  mayForceEnd,
  onPress,
}: Pick<RosterProps, 'endingId' | 'mayForceEnd' | 'onPress'> & { day: DutySession }) {
  // The table draws its action cell for every day and relies on this null to leave it empty, which
  // keeps the columns in line.
  if (!mayForceEnd || !todayRosterCanForceEnd(day)) return null;
  return (
    <Button
      variant="caution"
      title={todayRosterActionLabel()}
      accessibilityLabel={todayRosterActionA11y(day)}
      loading={endingId === day.id}
      onPress={() => onPress(day)}
    />
  );
}

/**
 * The flex values are the table's column widths: 2 + 1 + 1 + 1 + 1.6 = 6.6 parts, so the name gets
 * about 30% and the action about 24%. Header and body cells use the same entries; a width set in
 * just one of them would shift the columns.
 */
const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  name: { flex: 2, minWidth: 0 },
  time: { flex: 1, minWidth: 0 },
  status: { flex: 1, minWidth: 0 },
  action: { flex: 1.6, minWidth: 0, alignItems: 'flex-end' },
  below: { alignItems: 'flex-start', paddingLeft: 66, paddingBottom: 12 },
});

/**
 * Matched to the header labels by position, so the order must follow both those labels and the
 * cells in a row. It reads `styles` while the module loads and therefore has to stand below it.
 */
const CELLS = [styles.name, styles.time, styles.time, styles.status, styles.action];
