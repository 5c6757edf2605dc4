import { DEFAULT_STORE_TIMEZONE } from '@/lib/dates/store-timezone';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { useLocalData } from '../data';

/** The outlet's time zone; the default until it is known, and without an outlet. */
export const useStoreTimezone = (storeId?: string | null): string =>
  useLocalData(storeId ? `time-zone:${storeId}` : null, ['stores', 'store_settings'], () =>
    loadStoreTimezone(storeId ?? ''),
  ).data ?? DEFAULT_STORE_TIMEZONE;
