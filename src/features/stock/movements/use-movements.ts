/*
 * Supplies the movements from one of two sources, the server or the device, and brings both into
 * the same rows. The server is asked first whenever the device is online. If it fails, is
 * unreachable or takes too long, the device's documents are projected into the same page shape,
 * and a late server answer replaces them. Quantities are changed to loose units before the rows
 * are mapped.
 */
import { useEffect, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { showWarningToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { wholePart } from '@/lib/quantities/base';
import { looseUnitOf } from '@/lib/quantities/packaging';
import { seesEveryDocument } from '@/lib/stock/history/documents';
import { historyInLooseUnits } from '@/lib/stock/history/loose-units';
import { projectLocalMovements } from '@/lib/stock/history/projection';
import { stockHistoryPath } from '@/lib/stock/history/query';
import { buildStockHistoryCsv, mapApiHistoryRow } from '@/lib/stock/history/rows';
import type { StockHistoryFilters, StockHistoryPage } from '@/lib/stock/history/types';
import { looseUom } from '@/lib/stock/workspace';
import { getPackagingByProductLocal } from '@/services/catalog/units/packaging';
import { STOCK_TABLES } from '@/services/stock';
import { fetchStockHistory, fetchStockHistoryCsv, readLocalMovements } from '@/services/stock/history';
import { useStockloom } from '../workspace';

/** How long the server has before the device's own list stands in. */
const PATIENCE_MS = 800;

/** The server's history, and the device's own newest documents while that can't be had. Null during the short wait. */
export function useMovements(filters: StockHistoryFilters, timezone: string) {
  const { snapshot, hydrate } = useStockloom();
  const server = useServerHistory(snapshot.storeId, filters, hydrate === 'loading');
  // The device's own list needs the names of the places.
  const isLocal = !server.history && !server.isAwaited && hydrate !== 'loading';
  // While the server's list is in use, the key inside is null and no local reading is asked for.
  const local = useLocalHistory(isLocal, filters, timezone);
  const told = isLocal ? local.history : server.history;
  // The snapshot's product decides the unit. If the product isn't there, the packaging read along
  // with the server's first page is used.
  const looseOf = (productId: string) => {
    const product = snapshot.productsById.get(productId);
    if (!product) return looseUnitOf(server.units?.get(productId) ?? []);
    const part = wholePart(product.uoms);
    return part ? { part, name: looseUom(product).label } : null;
  };
  const history = told && historyInLooseUnits(told, looseOf, filters.productId);
  const rows = history?.rows.map(mapApiHistoryRow);
  return {
    ...server,
    history,
    rows,
    isLocal,
    localReading: local.reading,
    wholeSince: isLocal ? local.reading.data?.wholeSince : null,
    // On the device the file holds the rows on screen. From the server it is fetched by filters,
    // so it doesn't depend on how many pages were loaded.
    csv: async () =>
      isLocal
        ? buildStockHistoryCsv(rows ?? [], (at) => formatStoreDateTime(at, timezone))
        : fetchStockHistoryCsv(snapshot.storeId, filters),
  };
}

/** It shows before the products are read, with the units of those that it names. */
function useServerHistory(storeId: string, filters: StockHistoryFilters, readsUnits: boolean) {
  const { isOnline } = useNetworkStatus();
  // The path contains the filters, so changing one gives a new key and a new request. Offline, or
  // without a store, the key is null.
  const key = storeId && isOnline ? stockHistoryPath(storeId, filters) : null;
  // Every movement reaches the device's ledger too, so that tells when to ask again.
  const first = useLocalData(key, STOCK_TABLES, async () => {
    // Lines without a product id drop out through the empty array, and the Set asks for the
    // packaging of a product only once, however many lines name it.
    const history = await fetchStockHistory(storeId, filters);
    const products = history.rows.flatMap(({ lines = [] }) => lines.flatMap(({ product_id }) => product_id ?? []));
    return { history, units: readsUnits ? await getPackagingByProductLocal([...new Set(products)]) : null };
  });
  // Somebody who has paged into the past keeps their list, whatever is sold meanwhile.
  const [paged, setPaged] = useState<{ key: string; history: StockHistoryPage } | null>(null);
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  const [overdueKey, setOverdueKey] = useState<string | null>(null);
  // Remembering the key and not just a flag gives new filters their own wait. If A becomes overdue
  // after 800 ms and the key changes to B, the two differ, so B is awaited anew; the cleanup stops
  // A's timer from firing late.
  useEffect(() => {
    const timer = setTimeout(() => setOverdueKey(key), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [key]);
  // Pages loaded under other filters are discarded while rendering. The comparison below already
  // ignores them, so they are never shown under the new key.
  if (paged && paged.key !== key) setPaged(null);

  const history = paged?.key === key ? paged.history : first.status === 'ready' ? first.data.history : null;
  const loadMore = async () => {
    // Stops a second tap from fetching the same page twice and appending its rows again.
    if (!key || !history?.next_cursor || isLoadingMore) return;
    setIsLoadingMore(true);
    // The new page adds rows and replaces the cursor, while totals and balances stay those of the
    // first page: 50 rows and 50 more make 100. An answer that arrives after the filters changed
    // carries the old key and is dropped. The failure handler settles the promise, so the loading
    // flag is cleared in either case.
    await fetchStockHistory(storeId, filters, history.next_cursor).then(
      ({ rows, next_cursor }) =>
        setPaged({ key, history: { ...history, rows: [...history.rows, ...rows], next_cursor } }),
      () => showWarningToast('Could not load more movements.'),
    );
    setIsLoadingMore(false);
  };
  return {
    history,
    units: first.data?.units,
    loadMore,
    isLoadingMore,
    isAwaited: key !== null && first.status === 'loading' && overdueKey !== key,
    retry: first.status === 'failed' ? first.retry : undefined,
  };
}

function useLocalHistory(isWanted: boolean, filters: StockHistoryFilters, timezone: string) {
  const { storeId, locations: places, actorUserId: userId } = useStockloom().snapshot;
  const { role, orgRole } = usePermission();
  // The timezone is part of the key because the reading depends on it as well as on the filters.
  const key = isWanted && storeId ? `${stockHistoryPath(storeId, filters)}:${timezone}` : null;
  const reading = useLocalData(key, STOCK_TABLES, () => readLocalMovements(storeId, filters, timezone));
  // A sales rep's snapshot holds no van but their own.
  const vanLocationIds = places.filter((place) => place.locationType === 'agent_bag').map(({ id }) => id);
  // The organisation role is used only if it sees every document; otherwise the store role decides
  // what the viewer is shown.
  const viewer = { role: seesEveryDocument(orgRole) ? orgRole : role, userId, vanLocationIds };
  // The projection runs on each render, so a change of role or places shows without a new reading.
  return {
    reading,
    history: reading.data && projectLocalMovements({ ...reading.data, places, viewer, filters, timezone }),
  };
}
