import { useEffectEvent } from 'react';
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { watchTables } from './use-local-data';
import { type Reading, useReading } from './use-reading';
import { useWhenBackOnline } from './use-when-back-online';

export type ServerData<T> =
  Reading<T> | (Omit<Extract<Reading<T>, { status: 'failed' }>, 'status'> & { status: 'offline' });

const LOOK_AGAIN_MS = 15_000;

const NO_CONNECTION: readonly unknown[] = [API_ERROR_REASON.DEVICE_OFFLINE, API_ERROR_REASON.SERVER_UNREACHABLE];

/**
 * As `useLocalData`, for what only the server knows. What failed for want of a connection is read when that is back, and
 * all of it again when one of the named tables changes here. What somebody elsewhere still has to answer is looked after:
 * `isAwaited` tells whether the data holds such a thing.
 */
export function useServerData<T>(
  key: string | null,
  read: (signal: AbortSignal) => Promise<T>,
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
  return isOffline && reading.status === 'failed' ? { ...reading, status: 'offline' } : reading;
}
