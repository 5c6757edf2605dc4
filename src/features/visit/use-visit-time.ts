/*
 * Gives the visit's length as text and renews it once a minute while the screen is in front.
 */
import { useEffect, useState } from 'react';
import { useIsInFront } from '@/components/data';
import { formatVisitDuration } from '@/lib/field/visit-end';

const MINUTE_MS = 60_000;

/** How long the visit has lasted, for a rep who glances at it. */
export function useVisitTime(startedAt: string): string {
  const isInFront = useIsInFront();
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isInFront) return;
    // The timer stood still while the screen was away, so the time is caught up at once.
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), MINUTE_MS);
    return () => clearInterval(timer);
  }, [isInFront]);
  const minutes = Math.floor((now - Date.parse(startedAt)) / MINUTE_MS);
  // Cuts a trailing part such as " 30s", which would be out of date between two ticks.
  return minutes < 1 ? 'just begun' : formatVisitDuration(startedAt, null, now).replace(/ \d+s$/, '');
}
