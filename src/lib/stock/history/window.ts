/*
 * Turns the date scope of the history filters into one span of time, from the start of the first
 * business day up to the end of the last, in the given timezone. Callers ask the returned object
 * whether an instant lies before that span or in it, so they compare no dates themselves.
 */
import { storeInstantMillis } from '@/lib/dates/store-instant';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import type { StockHistoryFilters } from './types';

export interface HistoryWindow {
  /** Null where it has no beginning. */
  startIso: string | null;
  includesNow: boolean;
  /** An instant that can't be read lies nowhere, unless the window is the whole history. */
  isBefore(instant: string): boolean;
  holds(instant: string): boolean;
}

const WHOLE: HistoryWindow = { startIso: null, includesNow: true, isBefore: () => false, holds: () => true };
const EMPTY: HistoryWindow = { startIso: null, includesNow: false, isBefore: () => false, holds: () => false };

/** The business days that the filters ask for. */
export function localWindow(filters: StockHistoryFilters, now: Date, timezone: string): HistoryWindow {
  if (filters.dateScope === 'all') return WHOLE;
  const today = businessDateInTimezone(now, timezone);
  // The first eight characters of today are its year and month with their hyphens, so on
  // 2024-05-17 the month runs from 2024-05-01 to 2024-05-17.
  const { from, to } = filters.dateScope === 'custom' ? filters : { from: `${today.slice(0, 8)}01`, to: today };
  // A custom scope that lacks either end matches nothing; it does not run on open-ended.
  if (!from || !to) return EMPTY;
  const { startIso } = storeLocalDayBounds(from, timezone);
  const start = Date.parse(startIso);
  const end = Date.parse(storeLocalDayBounds(to, timezone).endExclusiveIso);
  const within = (instant: string, first: number, after: number) => {
    const millis = storeInstantMillis(instant);
    // The span includes its first millisecond and excludes its last bound, so adjoining windows
    // share no instant.
    return millis > 0 && millis >= first && millis < after;
  };
  return {
    startIso,
    includesNow: from <= today && today <= to,
    isBefore: (instant) => within(instant, 0, start),
    holds: (instant) => within(instant, start, end),
  };
}
