/*
 * Sorts duty days into kinds and derives from the kind what a manager sees: label, line, tone,
 * count and time. The status and the way of checkout decide the kind, and one table maps it to its
 * words and figure. Counts, filters and search all go through that table, so a new kind needs an
 * entry there to show up consistently.
 */
import { textSearch } from '@/lib/values/fold';
import { DUTY_DAY_COPY, forceEndDayA11y } from './duty-day-texts';
import type { DutySession } from './visit';

// How the working days of today stand, as a manager reads them.

export type RosterDay = Pick<
  DutySession,
  'id' | 'agent_name' | 'status' | 'checkin_at' | 'checkout_at' | 'checkout_kind'
>;

export type TodayRosterKind = 'in' | 'inferred' | 'forced' | 'out';

/**
 * "all" is no group of its own: the other three split the days between them.
 */
export const TODAY_ROSTER_KPIS = ['all', 'in', 'out', 'inferred'] as const;
export type TodayRosterKpi = (typeof TODAY_ROSTER_KPIS)[number];

type Tone = 'success' | 'warning' | 'danger' | 'neutral';

/** A day that a manager ended counts among those that are out. */
const KINDS: Readonly<
  Record<TodayRosterKind, { label: string; line: string; kpi: Exclude<TodayRosterKpi, 'all'>; tone: Tone }>
> = {
  in: { label: 'In', line: 'In · ', kpi: 'in', tone: 'success' },
  inferred: { label: 'Inferred', line: 'Inferred out · ', kpi: 'inferred', tone: 'warning' },
  forced: { label: 'Forced', line: 'Forced out · ', kpi: 'out', tone: 'danger' },
  out: { label: 'Out', line: 'Out · ', kpi: 'out', tone: 'neutral' },
};

export function todayRosterStatusKind({
  status,
  checkout_kind,
}: Pick<RosterDay, 'status' | 'checkout_kind'>): TodayRosterKind {
  // An open status wins over whatever checkout_kind says.
  if (status === 'open') return 'in';
  if (checkout_kind === 'inferred') return 'inferred';
  // Any other checkout, including null, counts as an ordinary "out".
  return checkout_kind === 'manager_force' ? 'forced' : 'out';
}

export const todayRosterStatusLabel = (kind: TodayRosterKind): string => KINDS[kind].label;
export const todayRosterStatusLine = (kind: TodayRosterKind, time: string): string => `${KINDS[kind].line}${time}`;
export const todayRosterStatusBadgeTone = (kind: TodayRosterKind): Tone => KINDS[kind].tone;

export const todayRosterAgentName = ({ agent_name }: Pick<RosterDay, 'agent_name'>): string =>
  agent_name?.trim() || 'Sales Rep';

/**
 * Only an open day can be ended; a day that was already forced or inferred can't.
 */
export const todayRosterCanForceEnd = ({ status }: Pick<RosterDay, 'status'>): boolean => status === 'open';
export const todayRosterActionLabel = (): string => DUTY_DAY_COPY.forceEndDay;
export const todayRosterActionA11y = (day: RosterDay): string => forceEndDayA11y(todayRosterAgentName(day));

const kpiOf = (day: RosterDay) => KINDS[todayRosterStatusKind(day)].kpi;

export function todayRosterKpiCounts(days: readonly RosterDay[]): Record<TodayRosterKpi, number> {
  const counts = { all: days.length, in: 0, out: 0, inferred: 0 };
  // Each day adds to exactly one group, so in, out and inferred sum to all: four days may give 1 +
  // 2 + 1.
  for (const day of days) counts[kpiOf(day)] += 1;
  return counts;
}

export const filterTodayRosterByKpi = <Day extends RosterDay>(days: readonly Day[], kpi: TodayRosterKpi): Day[] =>
  days.filter((day) => kpi === 'all' || kpiOf(day) === kpi);

export function filterTodayRosterBySearch<Day extends RosterDay>(days: readonly Day[], search: string): Day[] {
  const isFound = textSearch(search);
  return days.filter((day) => {
    const { label, line } = KINDS[todayRosterStatusKind(day)];
    // The searched text leaves out the time, so typing a clock time finds no row by it.
    return isFound([todayRosterAgentName(day), label, line].join(' '));
  });
}

/** "—" where there is none. */
export function rosterClock(at: string | null | undefined): string {
  // Null must become NaN first, because new Date(null) is a valid date in 1970 and would show as a
  // clock time.
  const time = new Date(at || Number.NaN);
  if (Number.isNaN(time.getTime())) return '—';
  // The empty list takes the locale of the device, and the hour follows its time zone.
  return time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
}

/** What a day's row says: since when the rep is in, or when they left. */
export function todayRosterTime(day: RosterDay): string {
  // A day that has ended but lacks a checkout time shows the dash and not its check-in.
  return rosterClock(todayRosterStatusKind(day) === 'in' ? day.checkin_at : day.checkout_at);
}
