/*
 * Loads a stock snapshot from the server and warns when that fails.
 */
import { useEffect } from 'react';
import { useServerData } from '@/components/data';
import { showWarningToast } from '@/components/overlays/toast';
import { type StockSnapshotQuery, stockSnapshotPath } from '@/lib/reports/stock-snapshot';
import { fetchStockSnapshot } from '@/services/reports/stock-history';

/** Offline there is none, and with no place chosen nothing is asked. */
export function useStockSnapshot(storeId: string | null, query: StockSnapshotQuery) {
  const hasNoPlace = query.locationIds?.length === 0;
  // The path doubles as the reading's key, so a new outlet or query asks again.
  const key = storeId && !hasNoPlace ? stockSnapshotPath(storeId, query) : null;
  const reading = useServerData(key, () => fetchStockSnapshot(storeId ?? '', query));
  const failure = reading.status === 'failed' ? reading.error : null;
  // Depends on the failure alone, so one error gives one toast and not one per render.
  useEffect(() => {
    if (!failure) return;
    console.warn('[stock-snapshot] load failed', failure);
    showWarningToast('Could not load stock snapshot.');
  }, [failure]);
  return { reading, hasNoPlace };
}
