/*
 * Carries goals between typed text and numbers, and does the calendar arithmetic for the weeks and
 * months they belong to. The mask functions tidy half-typed text and let it stand, while the parse
 * functions judge the finished text and are stricter. centsToMajorInput goes the other way and
 * writes cents as text that parseMoneyGoalInput can read again. Month keys are "YYYY-MM" strings.
 */
import { addCalendarDay, calendarYmd, joinYmd } from '@/lib/dates/calendar-date';
import { isoWeekdayOfDateKey } from './workdays';

// Goals and route times as a manager types them. A parser answers null for nothing and "invalid" for what it refuses.

export interface FieldGoals {
  sales_cents: number | null;
  visits: number | null;
  new_customers: number | null;
  attendance_pct: number | null;
  visits_pct: number | null;
  productive_pct: number | null;
}

type Typed = string | null | undefined;

/** From Monday on. */
export const WEEKDAY_LABELS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const;

export const isoDateOf = (date = new Date()): string => calendarYmd(date);
export const monthKeyOf = (date = new Date()): string => isoDateOf(date).slice(0, 7);
export const shiftIsoDate = addCalendarDay;

/** Monday is 1 and Sunday 7. */
export const isoWeekdayOf = (date: Date | string = new Date()): number =>
  isoWeekdayOfDateKey(typeof date === 'string' ? date : isoDateOf(date));

export const weekdayLabel = (weekday: number): string => WEEKDAY_LABELS[weekday - 1] ?? 'Day';

/**
 * The added 7 and the second remainder are needed because % keeps the sign: one day back from
 * Monday gives -1, then 6, then weekday 7.
 */
export const shiftIsoWeekday = (weekday: number, days: number): number => ((((weekday - 1 + days) % 7) + 7) % 7) + 1;

const monthParts = (monthKey: string): [year: number, month: number] => {
  const [year = Number.NaN, month] = monthKey.split('-').map(Number);
  return [year, month || 1];
};

export function shiftMonthKey(monthKey: string, months: number): string {
  const [year, month] = monthParts(monthKey);
  // Months are counted from year 0 so that a shift can cross years: "2024-01" shifted by -1 is
  // 24287, which splits into 2023 and month 12.
  const index = year * 12 + month - 1 + months;
  return joinYmd(Math.floor(index / 12), (((index % 12) + 12) % 12) + 1, 1).slice(0, 7);
}

export function daysInMonthKey(monthKey: string): number {
  const [year, month] = monthParts(monthKey);
  // Date.UTC counts months from 0, so day 0 of this index is the last day of the month itself:
  // "2024-02" gives 29. An unreadable year gives NaN, which deriveWeeklyGoal answers with null.
  return new Date(Date.UTC(year, month, 0)).getUTCDate();
}

export function deriveWeeklyGoal(monthlyGoal: number | null | undefined, monthKey: string): number | null {
  const days = daysInMonthKey(monthKey);
  return monthlyGoal == null || !days ? null : Math.round((monthlyGoal * 7) / days);
}

export const goalsAreEmpty = (goals: FieldGoals): boolean =>
  [
    goals.sales_cents,
    goals.visits,
    goals.new_customers,
    goals.attendance_pct,
    goals.visits_pct,
    goals.productive_pct,
  ].every((goal) => goal === null);

export const maskIntegerGoalInput = (text: Typed): string => (text ?? '').replace(/\D/g, '');

/** A point at the end stays, so that the decimals can follow. */
export function maskMoneyGoalInput(text: Typed): string {
  // Later points are dropped and their digits joined, so "1.2.345" becomes "1.23"; a lone "."
  // becomes "0.".
  const [whole = '', ...decimals] = (text ?? '').replace(/[^\d.]/g, '').split('.');
  return decimals.length === 0 ? whole : `${whole || '0'}.${decimals.join('').slice(0, 2)}`;
}

/** "0930" becomes "09:30" while it is typed. */
export function maskPlannedTimeInput(text: Typed): string {
  const typed = (text ?? '').replace(/[^\d:]/g, '');
  if (!typed) return '';
  const hasColon = typed.includes(':');
  const [before = '', after = ''] = hasColon ? typed.split(':') : [typed.slice(0, 2), typed.slice(2, 4)];
  // A first minute digit of 6 to 9 turns into 5, so "9:75" ends as "09:55".
  const minutes = after.slice(0, 2).replace(/^[6-9]/, '5');
  let hours = before.slice(0, 2);
  if (hours.length === 2 && Number(hours) > 23) hours = '23';
  // A lone 0, 1 or 2 waits for its second digit, since it may still become 12 or 23. Minutes after
  // it settle the matter and bring the zero.
  if (hours.length === 1 && (Number(hours) > 2 || minutes)) hours = `0${hours}`;
  return minutes || hasColon ? `${hours}:${minutes}` : hours;
}

const withoutCommas = (text: Typed) => (text ?? '').trim().replaceAll(',', '');

export function parseGoalInput(text: Typed): number | 'invalid' | null {
  const typed = withoutCommas(text);
  if (!typed) return null;
  return /^\d+$/.test(typed) ? Number(typed) : 'invalid';
}

export function parsePctGoalInput(text: Typed): number | 'invalid' | null {
  const goal = parseGoalInput(text);
  return typeof goal === 'number' && goal > 100 ? 'invalid' : goal;
}

/** In cents. */
export function parseMoneyGoalInput(text: Typed): number | 'invalid' | null {
  const typed = withoutCommas(text).replace(/\.$/, '');
  if (!typed) return null;
  // Rounded because 19.99 * 100 falls just short of 1999 in floating point.
  return /^\d+(\.\d{1,2})?$/.test(typed) ? Math.round(Number(typed) * 100) : 'invalid';
}

export function parsePlannedTimeInput(text: Typed): string | null {
  const typed = (text ?? '').trim();
  if (!typed) return null;
  // Hours need two digits, so "9:30" is refused and "09:30" kept. The refusal is an ordinary
  // string to the type checker, so a caller has to compare with it before using the time.
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(typed) ? typed : 'invalid';
}

export const centsToMajorInput = (cents: number | null | undefined): string =>
  cents == null ? '' : (cents / 100).toFixed(2).replace(/\.00$/, '');
