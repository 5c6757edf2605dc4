/*
 * Holds the state behind the order queue: period, filters, search and ticked ids, with the rest
 * worked out from them on each render. The filters shape the query, the query goes into the key of
 * the local reading, and what is read is narrowed by the filters and the search into `visible`.
 * The selection stores ids and looks its orders up in what is loaded.
 */
import { useDeferredValue, useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showError } from '@/components/overlays/alerts';
import { DEFAULT_QUEUE_FILTERS, filterQueue, queueQueryOf } from '@/lib/orders/queue/filters';
import { loadOrderQueue, ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { repairOrderQueue } from '@/services/sync/sync-apply/order-repairs';

/**
 * One shared array, so `loaded` keeps its identity between renders while nothing has been read.
 */
const NO_ORDERS: never[] = [];

/** What is asked for, what was read, what the search and the filters leave of it, and what is ticked. */
export function useOrderQueue(viewer: OrdersViewer) {
  const { storeId, timezone, currencyCode } = viewer;
  const [period, setPeriod] = useState('all');
  const [filters, setFilters] = useState(DEFAULT_QUEUE_FILTERS);
  const [search, setSearch] = useState('');
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set());

  const query = { storeId, ...queueQueryOf(filters, viewer) };
  // Carries the values the loader below works with; one left out could change without changing the
  // key. It is null without a store, a user or the right to view.
  const key =
    storeId && viewer.userId && viewer.canView ? JSON.stringify([query, period, timezone, currencyCode]) : null;
  // The repair is awaited first, so the load sees its result; if it throws, the load does not
  // start.
  const reading = useLocalData(key, ORDER_QUEUE_TABLES, async () => {
    await repairOrderQueue(storeId);
    return loadOrderQueue(query, period, { timezone, currencyCode });
  });

  const { error } = reading;
  // Tied to `error`, so a failure is not announced again with each letter typed into the search.
  useEffect(() => {
    if (!error) return;
    console.error('[OrdersScreen] Failed to load sales records', error);
    showError('Error', 'Failed to load orders. Please try again.');
  }, [error]);

  const loaded = reading.data ?? NO_ORDERS;
  const searched = useDeferredValue(search);
  const visible = filterQueue(loaded, filters, searched);
  // `every` is true of an empty list, hence the check of the length.
  const areAllSelected = visible.length > 0 && visible.every(({ id }) => selectedIds.has(id));
  const selection = {
    ids: selectedIds,
    orders: loaded.filter(({ id }) => selectedIds.has(id)),
    areAllSelected,
    clear: () => setSelectedIds(new Set()),
    // Replaces the whole set, so ticks outside `visible` go too: with a and b visible and c
    // ticked, a press leaves a and b.
    toggleAll: () => setSelectedIds(new Set(areAllSelected ? [] : visible.map(({ id }) => id))),
    // Builds on the latest set, so two quick presses both count, and makes a new one, as React
    // ignores a set changed in place.
    toggle: (id: string) =>
      setSelectedIds((ids) => new Set(ids.has(id) ? [...ids].filter((other) => other !== id) : [...ids, id])),
  };
  return { period, setPeriod, filters, setFilters, search, setSearch, searched, reading, loaded, visible, selection };
}

export type OrderQueue = ReturnType<typeof useOrderQueue>;
