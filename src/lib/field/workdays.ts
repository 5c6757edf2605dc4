import { calendarYmd, utcMidnight } from '@/lib/dates/calendar-date';
import { listBusinessDates } from '@/lib/reports/business-range';

// How much of what was planned a sales rep did. Days are those of the device's calendar.

/** Monday is 1 and Sunday 7. */
export const DEFAULT_STORE_WORKDAYS: readonly number[] = [1, 2, 3, 4, 5, 6];

export const isIsoDateKey = (text: string): boolean => /^\d{4}-\d\d-\d\d$/.test(text);

export const localDateKey = (date: Date): string => calendarYmd(date);

export function localDateKeyFromIso(value: string | null | undefined): string | null {
  const text = value?.trim() ?? '';
  if (isIsoDateKey(text)) return text;
  const time = Date.parse(text);
  return Number.isNaN(time) ? null : localDateKey(new Date(time));
}

export const eachDateKey = (start: string, end: string): string[] =>
  isIsoDateKey(start) && isIsoDateKey(end) && start <= end ? listBusinessDates(start, end) : [];

export const isoWeekdayOfDateKey = (key: string): number => utcMidnight(key).getUTCDay() || 7;

export const countStoreWorkdays = (start: string, end: string, workdays = DEFAULT_STORE_WORKDAYS): number =>
  eachDateKey(start, end).filter((key) => workdays.includes(isoWeekdayOfDateKey(key))).length;

/** Several starts on one day count once. */
export function countDutyDays(checkins: readonly string[], from: string, to: string): number {
  const days = checkins.map(localDateKeyFromIso).filter((day) => day !== null && day >= from && day <= to);
  return new Set(days).size;
}

/** With one decimal, and not cut at 100. */
export function ratioToPct(part: unknown, whole: unknown): number {
  const [done, planned] = [Number(part), Number(whole)];
  if (!Number.isFinite(done) || !Number.isFinite(planned) || planned <= 0) return 0;
  return Math.round((Math.max(0, done) / planned) * 1000) / 10;
}

export const attendancePct = (dutyDays: number, workdays: number): number => ratioToPct(dutyDays, workdays);
export const productivePct = (productive: number, ended: number): number => ratioToPct(productive, ended);

export interface PlannedRouteInventory {
  /** By ISO weekday. */
  weekdayStopCounts: ReadonlyMap<number, number>;
  /** By date. Such a route replaces the weekday's. */
  dateOverrideStopCounts: ReadonlyMap<string, number>;
}

export function countPlannedRouteStops(start: string, end: string, planned: PlannedRouteInventory): number {
  const stopsOn = (key: string) =>
    planned.dateOverrideStopCounts.get(key) ?? planned.weekdayStopCounts.get(isoWeekdayOfDateKey(key)) ?? 0;
  return eachDateKey(start, end).reduce((sum, key) => sum + Math.max(0, stopsOn(key) || 0), 0);
}

/** Against the planned stops, else against the goal; null when there is neither. */
export function visitsPct(ended: number, plannedStops: number, target: number | null | undefined): number | null {
  if (plannedStops > 0) return ratioToPct(ended, plannedStops);
  return target != null && target > 0 ? ratioToPct(ended, target) : null;
}

export function derivePercentGoal(value: unknown): number | null {
  const goal = value == null ? Number.NaN : Number(value);
  return Number.isFinite(goal) && goal >= 0 ? goal : null;
}
