import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { watchTables } from './use-local-data';
import { type Reading, useReading } from './use-reading';
import { useWhenBackOnline } from './use-when-back-online';

export type ServerData<T> =
  Reading<T> | (Omit<Extract<Reading<T>, { status: 'failed' }>, 'status'> & { status: 'offline' });

const NO_CONNECTION: readonly unknown[] = [API_ERROR_REASON.DEVICE_OFFLINE, API_ERROR_REASON.SERVER_UNREACHABLE];

/**
 * As `useLocalData`, for what only the server knows. What failed for want of a connection is read when that is back, and
 * all of it again when one of the named tables changes here.
 */
export function useServerData<T>(
  key: string | null,
  read: (signal: AbortSignal) => Promise<T>,
  tables: readonly string[] = [],
): ServerData<T> {
  const reading = useReading(key, read, (markStale) => watchTables(tables, markStale));
  const isOffline = reading.error instanceof ApiError && NO_CONNECTION.includes(reading.error.reason);
  useWhenBackOnline(isOffline, reading.retry);
  return isOffline && reading.status === 'failed' ? { ...reading, status: 'offline' } : reading;
}
