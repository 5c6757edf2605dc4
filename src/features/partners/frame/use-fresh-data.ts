import { useEffect, useEffectEvent, useRef } from 'react';
import { type ServerData, useServerData } from '@/components/data';
import { useIsInFront } from '@/components/data/in-front';

/** As `useServerData`, and again each time that somebody comes back to the screen: most of it changes on the next one. */
export function useFreshData<T>(key: string | null, read: (signal: AbortSignal) => Promise<T>): ServerData<T> {
  const reading = useServerData(key, read);
  const isInFront = useIsInFront();
  const wasAway = useRef(false);
  const readAgain = useEffectEvent(reading.retry);
  useEffect(() => {
    if (isInFront && wasAway.current) readAgain();
    wasAway.current = !isInFront;
  }, [isInFront]);
  return reading;
}
