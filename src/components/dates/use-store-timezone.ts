import { useEffect, useState } from 'react';
import { DEFAULT_STORE_TIMEZONE } from '@/lib/dates/store-timezone';
import { loadStoreTimezone } from '@/services/settings/store-timezone';

/** The outlet's time zone; the default until it is known, and without an outlet. */
export function useStoreTimezone(storeId?: string | null): string {
  const [loaded, setLoaded] = useState({ storeId, timezone: DEFAULT_STORE_TIMEZONE });
  useEffect(() => {
    if (!storeId) return;
    let isStale = false;
    loadStoreTimezone(storeId)
      .catch(() => DEFAULT_STORE_TIMEZONE)
      .then((timezone) => {
        if (!isStale) setLoaded({ storeId, timezone });
      });
    return () => {
      isStale = true;
    };
  }, [storeId]);
  return storeId && loaded.storeId === storeId ? loaded.timezone : DEFAULT_STORE_TIMEZONE;
}
