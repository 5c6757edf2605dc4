/*
 * Works out where the day, week and month of a rep's home begin, then adds up money within them.
 * The windows are computed once from a single moment, so their bounds agree with each other even
 * around midnight. Bounds are local midnights written as UTC instants, while days are matched by
 * their local date key. The sparkline relies on this: it turns the start of the week back into a
 * local date and steps through the days from there.
 */
import { daysFromMonday, startOfMondayWeek } from '@/lib/dates/calendar-date';
import { signedCents } from '@/lib/sales/cents';
import type { FieldHomeModel } from '../home-model';
import { localDateKey } from '../workdays';

// The days that a rep's home adds up. They are those of the device's calendar.

const MONTH_NAMES = [
  ...['January', 'February', 'March', 'April', 'May', 'June'],
  ...['July', 'August', 'September', 'October', 'November', 'December'],
];
const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

/**
 * Names ending in Iso are instants, and monthStartDate and routeDate are date keys of the local
 * calendar; the two forms aren't interchangeable.
 */
export interface FieldHomeWindows {
  dayStartIso: string;
  weekStartIso: string;
  priorWeekStartIso: string;
  /** The same weekday a week ago. */
  priorDayStartIso: string;
  /**
   * The midnight at which that day ends, which is the start of the day after it.
   */
  priorDayEndIso: string;
  monthStartIso: string;
  monthStartDate: string;
  routeDate: string;
  daysInMonth: number;
  monthLabel: string;
  /** From Monday, which is 0. */
  dayIndex: number;
  nowMs: number;
}

/** Moves by calendar days, so that a change of summer time keeps midnight at midnight. */
const daysLater = (date: Date, days: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);

/**
 * For Wednesday 4 March 2026, 13:00, the week starts on 2 March, the one before on 23 February,
 * and the prior day runs from 25 to 26 February. Day 0 of the next month is the last day of this
 * one, which gives 31 days.
 */
export function fieldHomeWindows(now = new Date()): FieldHomeWindows {
  // Moving by 0 days still drops the time of day, which makes this today's midnight.
  const [today, monday] = [daysLater(now, 0), startOfMondayWeek(now)];
  const monthStart = new Date(now.getFullYear(), now.getMonth(), 1);
  return {
    dayStartIso: today.toISOString(),
    weekStartIso: monday.toISOString(),
    priorWeekStartIso: daysLater(monday, -7).toISOString(),
    priorDayStartIso: daysLater(today, -7).toISOString(),
    priorDayEndIso: daysLater(today, -6).toISOString(),
    monthStartIso: monthStart.toISOString(),
    monthStartDate: localDateKey(monthStart),
    routeDate: localDateKey(today),
    daysInMonth: new Date(now.getFullYear(), now.getMonth() + 1, 0).getDate(),
    monthLabel: `${MONTH_NAMES[now.getMonth()]} ${now.getFullYear()}`,
    dayIndex: daysFromMonday(now.getDay()),
    nowMs: now.getTime(),
  };
}

export interface TakingsRow {
  atIso: string;
  cents: number | null;
}

/**
 * A missing amount, NaN or infinity counts as 0, so that one bad row can't spoil a whole sum.
 */
const centsOf = ({ cents }: TakingsRow) => (Number.isFinite(cents ?? 0) ? (cents ?? 0) : 0);

/**
 * Counts from the given instant on, itself included, with no upper end. An unreadable start gives
 * 0, and a row with an unreadable time is left out because a comparison with NaN is false.
 */
export function sumTakingsSince(rows: readonly TakingsRow[], sinceIso: string): number {
  const since = Date.parse(sinceIso);
  if (Number.isNaN(since)) return 0;
  return signedCents(rows.reduce((sum, row) => (Date.parse(row.atIso) >= since ? sum + centsOf(row) : sum), 0));
}

export function buildSparkline(week: {
  rows: readonly TakingsRow[];
  windows: Pick<FieldHomeWindows, 'weekStartIso' | 'dayIndex'>;
  /** Somebody new isn't compared with a week in which they weren't there. */
  hasPriorWeekHistory: boolean;
  priorDayMoneyCents: number | null;
}): FieldHomeModel['sparkline'] {
  const { rows, windows, hasPriorWeekHistory, priorDayMoneyCents } = week;
  const byDay = new Map<string, number>();
  for (const row of rows) {
    const at = new Date(row.atIso);
    if (Number.isNaN(at.getTime())) continue;
    // Rows are keyed by local date, just as the bars look them up. Several on one day add up, and
    // rows from outside the week stay in the map without reaching a bar.
    byDay.set(localDateKey(at), (byDay.get(localDateKey(at)) ?? 0) + centsOf(row));
  }
  const monday = new Date(windows.weekStartIso);
  // Stops at today: on Wednesday, index 2, there are three bars. Days without takings get a 0, so
  // a bar's position is always its weekday.
  const bars = Array.from({ length: windows.dayIndex + 1 }, (_, index) => ({
    label: WEEKDAYS[index % 7] ?? '',
    valueCents: byDay.get(localDateKey(daysLater(monday, index))) ?? 0,
  }));
  // isFinite is false for null, so a missing amount stays null and isn't shown as a comparison
  // with 0.
  const isComparable = hasPriorWeekHistory && Number.isFinite(priorDayMoneyCents);
  return { bars, todayIndex: bars.length - 1, priorDayCents: isComparable ? priorDayMoneyCents : null };
}
