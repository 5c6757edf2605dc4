import { useEffect, useState } from 'react';
import { localDataEvents } from '@/stores/local-data-events';

/**
 * What a screen shows of the local database: read at once, and again whenever one of the tables changes, in any tab.
 * Undefined until the first answer. `read` is called anew when `key` changes, so everything it depends on belongs there.
 */
export function useLocalData<T>(key: string, tables: readonly string[], read: () => Promise<T>): T | undefined {
  const [answer, setAnswer] = useState<{ key: string; value: T }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` stands for the reader and the tables it names
  useEffect(() => {
    let asked = 0;
    let isShown = true;
    const load = async () => {
      asked += 1;
      const mine = asked;
      try {
        const value = await read();
        // An older, slower answer never replaces a newer one.
        if (isShown && mine === asked) setAnswer({ key, value });
      } catch (error) {
        console.warn('[useLocalData] Could not read', key, error);
      }
    };
    void load();
    const unsubscribe = localDataEvents.subscribe((event) => {
      if (event.tables.some((table) => tables.includes(table))) void load();
    });
    return () => {
      isShown = false;
      unsubscribe();
    };
  }, [key]);

  return answer?.key === key ? answer.value : undefined;
}
