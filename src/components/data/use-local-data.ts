import { localDataEvents } from '@/stores/local-data-events';
import { type Reading, useReading } from './use-reading';

export type LocalData<T> = Reading<T>;

/**
 * What a screen shows of the local database: read at once, and again when one of the tables changes, in any tab. What is
 * shown stays while it is read again, and a screen behind another reads when it comes back. Everything that `read` and
 * `tables` depend on belongs in `key`; with null nothing is read yet.
 */
export function useLocalData<T>(
  key: string | null,
  tables: readonly string[],
  read: (signal: AbortSignal, later: (data: T) => void) => Promise<T>,
): LocalData<T> {
  return useReading(key, read, (markStale) => watchTables(tables, markStale));
}

export const watchTables = (tables: readonly string[], markStale: () => void): (() => void) =>
  localDataEvents.subscribe((event) => {
    if (event.tables.some((table) => tables.includes(table))) markStale();
  });
