/*
 * Counts the selected store's products that run low or are out, and keeps the counts fresh. A
 * reading does the first count once the app has been in the foreground; after that watchStock asks
 * for another on a stock change, on a timer and on a change of app state.
 */
import { useEffect, useState } from 'react';
import { useReading } from '@/components/data/use-reading';
import { currentAppState, subscribeToAppState } from '@/platform/app-state';
import { loadInventoryAlertCounts } from '@/services/stock/inventory-list';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';

const STOCK_TABLES = ['inventory', 'inventory_balances', 'products'];
const RECOUNT_EVERY_MS = 300_000;
const LEAST_PAUSE_MS = 2000;

const isInForeground = () => currentAppState() === 'active';

/** Nothing is counted in the background; a change of stock there is counted on the return. */
function watchStock(count: () => void): () => void {
  // Starts as if a count had just been made, so an app-state event right after the start brings no
  // second one.
  let countedAt = Date.now();
  let hasChanged = false;
  const countIfDue = () => {
    // Only the timer and app-state events heed the pause; a stock change passes it. In the
    // background the flag stays set, so even a quick return counts.
    if (!isInForeground() || (!hasChanged && Date.now() - countedAt < LEAST_PAUSE_MS)) return;
    hasChanged = false;
    countedAt = Date.now();
    count();
  };
  const timer = setInterval(countIfDue, RECOUNT_EVERY_MS);
  const stopAppState = subscribeToAppState(countIfDue);
  const stopEvents = localDataEvents.subscribe(({ tables }) => {
    if (!tables.some((table) => STOCK_TABLES.includes(table))) return;
    hasChanged = true;
    countIfDue();
  });
  return () => {
    clearInterval(timer);
    stopAppState();
    stopEvents();
  };
}

function useHasBeenInForeground(): boolean {
  const [has, setHas] = useState(isInForeground);
  // Once true it stays true, and the subscription ends.
  useEffect(() => (has ? undefined : subscribeToAppState(() => setHas(isInForeground()))), [has]);
  return has;
}

/** The open outlet's products that run low or are out. Every sale brings a count: switch it off where nobody sees it. */
export function useInventoryAlerts({ enabled = true } = {}) {
  // Undefined when switched off, which makes the reading's key null.
  const storeId = useAuthStore((state) => (enabled ? state.selectedStore?.id : undefined));
  const mayCount = useHasBeenInForeground();
  const { data, status, retry } = useReading(
    storeId && mayCount ? `inventory-alerts:${storeId}` : null,
    () => loadInventoryAlertCounts(storeId ?? ''),
    watchStock,
  );
  const { lowStockCount = 0, outOfStockCount = 0 } = data ?? {};
  return {
    lowStockCount,
    outOfStockCount,
    totalAlerts: lowStockCount + outOfStockCount,
    loading: Boolean(storeId) && status === 'loading',
    refresh: () => {
      if (isInForeground()) retry();
    },
  };
}
