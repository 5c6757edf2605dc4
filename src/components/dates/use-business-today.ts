import { useSyncExternalStore } from 'react';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';

function everyHalfMinute(look: () => void): () => void {
  const timer = setInterval(look, 30_000);
  return () => clearInterval(timer);
}

/** The outlet's date. A till stays open over midnight, and "today" must move on with it. */
export const useBusinessToday = (timezone: string): string =>
  // The one place that asks, again and again.
  useSyncExternalStore(everyHalfMinute, () => businessDateInTimezone(Date.now(), timezone));
