import { useEffect, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { showWarningToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { projectLocalMovements } from '@/lib/stock/history/projection';
import { stockHistoryPath } from '@/lib/stock/history/query';
import { buildStockHistoryCsv, mapApiHistoryRow } from '@/lib/stock/history/rows';
import type { StockHistoryFilters, StockHistoryPage } from '@/lib/stock/history/types';
import { qtyAt, type StockloomSnapshot } from '@/lib/stock/workspace';
import { STOCK_TABLES } from '@/services/stock';
import { fetchStockHistory, fetchStockHistoryCsv } from '@/services/stock/history';
import { useStockloom } from '../workspace';

/** How long the server has before the device's own list stands in. */
const PATIENCE_MS = 800;

/** The server's history, and the device's own newest documents while that can't be had. Null during the short wait. */
export function useMovements(filters: StockHistoryFilters, timezone: string) {
  const { snapshot } = useStockloom();
  const { role, orgRole } = usePermission();
  const server = useServerHistory(snapshot.storeId, filters);
  const isLocal = !server.history && !server.isAwaited;
  const history = isLocal ? localHistory(snapshot, filters, orgRole ?? role, timezone) : server.history;
  const rows = history?.rows.map(mapApiHistoryRow);
  return {
    ...server,
    history,
    rows,
    isLocal,
    csv: async () =>
      isLocal
        ? buildStockHistoryCsv(rows ?? [], (at) => formatStoreDateTime(at, timezone))
        : fetchStockHistoryCsv(snapshot.storeId, filters),
  };
}

function useServerHistory(storeId: string, filters: StockHistoryFilters) {
  const { isOnline } = useNetworkStatus();
  const key = storeId && isOnline ? stockHistoryPath(storeId, filters) : null;
  // Every movement reaches the device's ledger too, so that tells when to ask again.
  const first = useLocalData(key, STOCK_TABLES, () => fetchStockHistory(storeId, filters));
  // Somebody who has paged into the past keeps their list, whatever is sold meanwhile.
  const [paged, setPaged] = useState<{ key: string; history: StockHistoryPage } | null>(null);
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  const [overdueKey, setOverdueKey] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setOverdueKey(key), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [key]);
  if (paged && paged.key !== key) setPaged(null);

  const history = paged?.key === key ? paged.history : first.status === 'ready' ? first.data : null;
  const loadMore = async () => {
    if (!key || !history?.next_cursor || isLoadingMore) return;
    setIsLoadingMore(true);
    await fetchStockHistory(storeId, filters, history.next_cursor).then(
      ({ rows, next_cursor }) =>
        setPaged({ key, history: { ...history, rows: [...history.rows, ...rows], next_cursor } }),
      () => showWarningToast('Could not load more movements.'),
    );
    setIsLoadingMore(false);
  };
  return {
    history,
    loadMore,
    isLoadingMore,
    isAwaited: key !== null && first.status === 'loading' && overdueKey !== key,
    retry: first.status === 'failed' ? first.retry : undefined,
  };
}

function localHistory(
  snapshot: StockloomSnapshot,
  filters: StockHistoryFilters,
  role: string | null,
  timezone: string,
) {
  const { documents, locations, balances, productsById } = snapshot;
  const productIds = documents.flatMap(({ lines }) => lines.map((line) => line.productId));
  // A sales rep's snapshot holds no van but their own.
  const vanLocationIds = locations.filter((place) => place.locationType === 'agent_bag').map(({ id }) => id);
  const history = projectLocalMovements({
    documents,
    places: locations,
    productNames: new Map(productIds.map((id) => [id, productsById.get(id)?.name ?? ''])),
    viewer: { role, userId: snapshot.actorUserId, vanLocationIds },
    filters,
    timezone,
  });
  if (!history.balances?.latest) return history;
  // Plain adjustments are no documents here, so the book may stop short of what the place holds now.
  const latest = history.balances.latest.map((point) => {
    const held = balances.get(point.product_id ?? '');
    const placeId = point.location_id ?? snapshot.floor?.id ?? '';
    const isShown = held && locations.some(({ id }) => id === placeId);
    return isShown ? { ...point, quantity: qtyAt(balances, point.product_id ?? '', placeId) } : point;
  });
  return { ...history, balances: { ...history.balances, latest } };
}
