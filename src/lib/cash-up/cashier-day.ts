import { businessDateInTimezone, storeWallClock } from '@/lib/dates/store-timezone';

export interface DayBarViewer {
  role?: string | null;
  showEndShift: boolean;
}

export const showCashierDayBar = ({ role, showEndShift }: DayBarViewer): boolean =>
  showEndShift && role?.toLowerCase() === 'cashier';

export type CashierDayBarState =
  { visible: false } | { visible: true; started: false } | { visible: true; started: true; startedAtIso: string };

export function resolveCashierDayBarState(day: DayBarViewer & { startedAtIso?: string | null }): CashierDayBarState {
  if (!showCashierDayBar(day)) return { visible: false };
  const startedAtIso = day.startedAtIso?.trim() ?? '';
  return Number.isNaN(Date.parse(startedAtIso))
    ? { visible: true, started: false }
    : { visible: true, started: true, startedAtIso };
}

/** A day that nobody ended lapses at midnight. One dated ahead, by a clock that was set back since, does not. */
export function isCashierDayStartedStale(checkinAt: string, now = new Date(), timezone?: string | null): boolean {
  const started = Date.parse(checkinAt);
  return Number.isNaN(started) || businessDateInTimezone(now, timezone) > businessDateInTimezone(started, timezone);
}

/** "8:05 AM" at the outlet; empty for what is no time. */
export function formatDutyStartTime(startedAt: string | null | undefined, timezone?: string | null): string {
  const started = Date.parse(startedAt ?? '');
  if (Number.isNaN(started)) return '';
  const { hour, minute } = storeWallClock(started, timezone);
  return `${hour % 12 || 12}:${String(minute).padStart(2, '0')} ${hour < 12 ? 'AM' : 'PM'}`;
}
