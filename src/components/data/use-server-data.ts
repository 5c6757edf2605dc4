import { useEffect, useEffectEvent } from 'react';
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { useIsInFront } from './in-front';
import { watchTables } from './use-local-data';
import { type Reading, useReading } from './use-reading';
import { useWhenBackOnline } from './use-when-back-online';

export type ServerData<T> =
  Reading<T> | (Omit<Extract<Reading<T>, { status: 'failed' }>, 'status'> & { status: 'offline' });

const LOOK_AGAIN_MS = 15_000;

const NO_CONNECTION: readonly unknown[] = [API_ERROR_REASON.DEVICE_OFFLINE, API_ERROR_REASON.SERVER_UNREACHABLE];

/**
 * As `useLocalData`, for what only the server knows. It is read again when the screen comes back to the front, since
 * others may have changed it, and when one of the named tables changes here; what failed for want of a connection, when
 * that is back. What somebody elsewhere still has to answer is looked after: `isAwaited` tells whether the data holds such
 * a thing.
 */
export function useServerData<T>(
  key: string | null,
  read: (signal: AbortSignal, later: (data: T) => void, first: (data: T) => void) => Promise<T>,
  tables: readonly string[] = [],
  isAwaited?: (data: T) => boolean,
): ServerData<T> {
  const reading = useReading(key, read, (markStale) => {
    const stopTables = watchTables(tables, markStale);
    const timer = isAwaited && setInterval(() => lookAgain(markStale), LOOK_AGAIN_MS);
    return () => {
      stopTables();
      clearInterval(timer);
    };
  });
  const lookAgain = useEffectEvent((markStale: () => void) => {
    if (reading.data !== undefined && isAwaited?.(reading.data)) markStale();
  });
  const isOffline = reading.error instanceof ApiError && NO_CONNECTION.includes(reading.error.reason);
  useWhenBackOnline(isOffline, reading.retry);
  const isInFront = useIsInFront();
  const readAgain = useEffectEvent(reading.retry);
  useEffect(() => {
    if (!isInFront) readAgain();
  }, [isInFront]);
  return isOffline && reading.status === 'failed' ? { ...reading, status: 'offline' } : reading;
}
