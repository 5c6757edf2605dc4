import { MONTHS } from './date-only';

// Calendar days travel as "YYYY-MM-DD"; only what shows or picks them turns them into dates of the device.

export function calendarYmd(date: Date): string {
  return joinYmd(date.getFullYear(), date.getMonth() + 1, date.getDate());
}

export function ymdParts(ymd: string): [year: number, month: number, day: number] {
  const [year = Number.NaN, month, day] = ymd.split('-').map(Number);
  return [year, month || 1, day || 1];
}

/** At noon on the device's clock, which no change of summer time moves into another day. */
export function dateFromCalendarYmd(ymd: string): Date {
  const [year, month, day] = ymdParts(ymd);
  return new Date(year, month - 1, day, 12);
}

/** Midnight in UTC, where every day has 24 hours. */
export function utcMidnight(ymd: string, daysLater = 0): Date {
  const [year, month, day] = ymdParts(ymd);
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day + daysLater);
  return date;
}

export const joinYmd = (year: number, month: number, day: number): string =>
  `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`;

export function addCalendarDay(ymd: string, days: number): string {
  const date = utcMidnight(ymd, days);
  return joinYmd(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate());
}

/** The platform counts weekdays from Sunday. */
export const daysFromMonday = (weekday: number): number => (weekday + 6) % 7;

export function startOfMondayWeek(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysFromMonday(date.getDay()));
}

export function startOfMondayWeekYmd(ymd: string): string {
  return addCalendarDay(ymd, -daysFromMonday(utcMidnight(ymd).getUTCDay()));
}

/** "05 Mar 2024". The months are named here, as platforms differ on "Sep" and "Sept". */
export function formatCalendarYmd(ymd: string): string {
  const date = utcMidnight(ymd);
  return `${String(date.getUTCDate()).padStart(2, '0')} ${MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

/** The day that a picker starts from: today when the text is none. */
export function dateFromYmdOrToday(ymd?: string | null): Date {
  const parts = (ymd ?? '').split('-').map((part) => Number.parseInt(part, 10));
  const [year, month, day] = parts;
  if (parts.length !== 3 || parts.some(Number.isNaN) || !year || !month || !day) return new Date();
  return new Date(year, month - 1, day);
}

/** As the browser's own language writes a day; nothing for a text that is none. */
export function formatAnchorDate(ymd?: string | null): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(ymd ?? '') ?? [];
  if (!year || !month || !day) return '';
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  if (calendarYmd(date) !== ymd) return '';
  try {
    return date.toLocaleDateString(undefined, { day: '2-digit', month: '2-digit', year: 'numeric' });
  } catch {
    return `${day}/${month}/${year}`;
  }
}
