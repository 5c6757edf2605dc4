import { useEffect, useState } from 'react';
import { useServerData } from '@/components/data';
import { showWarningToast } from '@/components/overlays/toast';
import { type StockSnapshotQuery, stockSnapshotPath } from '@/lib/reports/stock-snapshot';
import { fetchStockSnapshot, type StockSnapshot } from '@/services/reports/stock-history';

/**
 * The last answer stays while the next is awaited and when that fails; it carries the query that it answers. Offline there
 * is none, and with no place chosen nothing is asked.
 */
export function useStockSnapshot(storeId: string | null, query: StockSnapshotQuery) {
  const hasNoPlace = query.locationIds?.length === 0;
  const key = storeId && !hasNoPlace ? stockSnapshotPath(storeId, query) : null;
  const reading = useServerData(key, () => fetchStockSnapshot(storeId ?? '', query));
  const [last, setLast] = useState<{ storeId: string | null; snapshot: StockSnapshot } | null>(null);
  if (reading.data && reading.data !== last?.snapshot) setLast({ storeId, snapshot: reading.data });

  const failure = reading.status === 'failed' ? reading.error : null;
  useEffect(() => {
    if (!failure) return;
    console.warn('[stock-snapshot] load failed', failure);
    showWarningToast('Could not load stock snapshot.');
  }, [failure]);
  const snapshot = last?.storeId === storeId && reading.status !== 'offline' ? last.snapshot : undefined;
  return { reading, snapshot, hasNoPlace };
}
