import { addCalendarDay, utcMidnight } from '@/lib/dates/calendar-date';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';

// A sales rep's day runs on the outlet's calendar, not the phone's.

/** How long after End day a rep may take it back. */
export const UNDO_WINDOW_MS = 300_000;
const FRIDAY = 5;

type Instant = Date | string | null | undefined;
type Zone = string | null | undefined;

const timeOf = (instant: Instant): number => (instant instanceof Date ? instant.getTime() : Date.parse(instant ?? ''));

export function storeLocalCalendarDate(instant: Instant, zone?: Zone): string | null {
  const time = timeOf(instant);
  return Number.isNaN(time) ? null : businessDateInTimezone(time, zone);
}

export function nextStoreLocalMidnightIso(instant: Instant, zone?: Zone): string | null {
  const day = storeLocalCalendarDate(instant, zone);
  return day && storeLocalDayBounds(day, zone).endExclusiveIso;
}

/** What began on an earlier day of the outlet was forgotten. */
export function shouldInferForgottenCheckout(day: { checkinAt: Instant; now: Instant; timezone?: Zone }): boolean {
  const [began, today] = [day.checkinAt, day.now].map((at) => storeLocalCalendarDate(at, day.timezone));
  return Boolean(began && today && today > began);
}

export interface SelfCheckout {
  status: string;
  checkoutKind: string | null;
  checkoutAt: string | null;
  undoUsed: boolean;
  now: Instant;
  undoWindowMs?: number;
}

export function canUndoSelfCheckout(day: SelfCheckout): boolean {
  const { status, checkoutKind, checkoutAt, undoUsed, now, undoWindowMs = UNDO_WINDOW_MS } = day;
  const since = timeOf(now) - timeOf(checkoutAt);
  return status === 'checked_out' && checkoutKind === 'self' && !undoUsed && since >= 0 && since <= undoWindowMs;
}

export function undoDeadlineIso(checkoutAt: Instant): string | null {
  const time = timeOf(checkoutAt);
  return Number.isNaN(time) ? null : new Date(time + UNDO_WINDOW_MS).toISOString();
}

/** Sunday is 0. Anything but a weekday means Friday. */
export function latestRenderWeekdayOnOrBefore(
  now: Instant,
  weekday: number | string | null | undefined,
  zone?: Zone,
): Date | null {
  const today = storeLocalCalendarDate(now, zone);
  if (!today) return null;
  const asked = weekday == null || weekday === '' ? FRIDAY : Number(weekday);
  const target = Number.isInteger(asked) && asked >= 0 && asked <= 6 ? asked : FRIDAY;
  const daysBack = (utcMidnight(today).getUTCDay() - target + 7) % 7;
  return new Date(storeLocalDayBounds(addCalendarDay(today, -daysBack), zone).startIso);
}

/** From the render weekday on, until a count made since then is confirmed, or lies with the manager. */
export function renderCountIsDue(count: {
  phase: string;
  now: Instant;
  weekday?: number | string | null;
  timezone?: Zone;
  confirmedCutoff?: string | null;
}): boolean {
  if (count.phase === 'pending_review' || count.phase === 'uploading') return false;
  const start = latestRenderWeekdayOnOrBefore(count.now, count.weekday, count.timezone);
  if (!start) return false;
  return !(count.phase === 'confirmed' && timeOf(count.confirmedCutoff) >= start.getTime());
}
