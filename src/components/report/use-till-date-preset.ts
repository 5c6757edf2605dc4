/*
 * Turns a preset's id into the dates a till report covers, in the outlet's time zone. Most presets
 * are worked out on the spot, while "all" first needs the bounds of the history from a local read.
 */
import { useEffect } from 'react';
import { useLocalData } from '@/components/data';
import { showWarningToast } from '@/components/overlays/toast';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { listBusinessDates, tillBusinessRange } from '@/lib/reports/business-range';
import { loadTillHistoryBounds } from '@/services/reports/commercial-sales';
import { useAuthStore } from '@/stores/auth-store';

/** "all" reaches over the outlet's whole history; until that is known it is today, and not `ready`. */
export function useTillDatePreset(timezone: string | null | undefined, presetId: string) {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const zone = resolveStoreTimezone(timezone);
  const isAll = presetId === 'all';
  // Holds both outlet and zone, since the bounds depend on both and a change of either has to load
  // them anew.
  const key = isAll && storeId ? `${storeId} ${zone}` : null;
  const { data: bounds, error } = useLocalData(key, [], () => loadTillHistoryBounds(storeId, zone));
  // Run as an effect on `error`, so the toast comes once per failure and not with every render.
  // Without bounds the result stays not `ready`.
  useEffect(() => {
    if (!error) return;
    console.warn('[till-report] could not determine complete history', error);
    showWarningToast('Could not load complete history. Try another period.');
  }, [error]);
  if (isAll && bounds) return { ...bounds, dates: listBusinessDates(bounds.start, bounds.end), ready: true };
  return { ...tillBusinessRange(presetId, zone), ready: !isAll };
}
