import { storeInstantMillis } from '@/lib/dates/store-instant';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import type { StockHistoryFilters } from './types';

export interface HistoryWindow {
  includesNow: boolean;
  /** An instant that can't be read lies nowhere, unless the window is the whole history. */
  isBefore(instant: string): boolean;
  holds(instant: string): boolean;
}

const WHOLE: HistoryWindow = { includesNow: true, isBefore: () => false, holds: () => true };
const EMPTY: HistoryWindow = { includesNow: false, isBefore: () => false, holds: () => false };

/** The business days that the filters ask for. */
export function localWindow(filters: StockHistoryFilters, now: Date, timezone: string): HistoryWindow {
  if (filters.dateScope === 'all') return WHOLE;
  const today = businessDateInTimezone(now, timezone);
  const { from, to } = filters.dateScope === 'custom' ? filters : { from: `${today.slice(0, 8)}01`, to: today };
  if (!from || !to) return EMPTY;
  const start = Date.parse(storeLocalDayBounds(from, timezone).startIso);
  const end = Date.parse(storeLocalDayBounds(to, timezone).endExclusiveIso);
  const within = (instant: string, first: number, after: number) => {
    const millis = storeInstantMillis(instant);
    return millis > 0 && millis >= first && millis < after;
  };
  return {
    includesNow: from <= today && today <= to,
    isBefore: (instant) => within(instant, 0, start),
    holds: (instant) => within(instant, start, end),
  };
}
