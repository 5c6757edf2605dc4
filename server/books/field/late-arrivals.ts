import { roundBaseQuantity } from '../../../src/lib/quantities/base';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

interface Moved {
  storeId: string;
  productId: string;
  locationId: string;
  change: number;
  at: string;
  deviceId?: string;
  queuedAt?: string;
}

const isBefore = (times: readonly string[], { count_cutoff }: Row): boolean =>
  times.every((time) => Date.parse(time) < Date.parse(String(count_cutoff)));

/**
 * The count that had already missed these goods. Somebody sells offline, the van or the shelf is counted, and the sale
 * arrives afterwards: what it took out was booked as missing, and mustn't leave a second time.
 */
export function countThatMissed(store: Store, moved: Moved): Row | undefined {
  const { productId, locationId, at } = moved;
  const [first] = store
    .having('van_settlements', 'location_id', locationId)
    .filter((count) => count.status === 'confirmed' && isBefore([at], count))
    .sort((a, b) => String(a.count_cutoff).localeCompare(String(b.count_cutoff)));
  if (first && (first.mode === 'return' || lineOf(store, first, productId))) return first;
  return stockCountThatMissed(store, moved);
}

/** The till that counted had its own unsent sales in the figure that it counted against. */
function stockCountThatMissed(store: Store, moved: Moved): Row | undefined {
  const { productId, locationId, at, deviceId, queuedAt = at } = moved;
  const count = store.get('stock_counts', `${locationId}:${productId}`);
  if (!count || !deviceId || count.device_id === deviceId) return undefined;
  // A till whose clock is behind seems to have sold everything before the count.
  return isBefore([at, queuedAt], count) ? count : undefined;
}

/** Of each product at each place the newest is remembered. */
export function noteStockCount(write: Writer, store: Store, counted: Moved, countId: string): void {
  const { storeId, productId, locationId, at, deviceId } = counted;
  const id = `${locationId}:${productId}`;
  const before = store.get('stock_counts', id);
  if (!deviceId || (before && !isBefore([String(before.count_cutoff)], { count_cutoff: at }))) return;
  write.put('stock_counts', { id, store_id: storeId, count_cutoff: at, count_id: countId, device_id: deviceId });
}

const lineOf = (store: Store, count: Row, productId: string): Row | undefined => {
  const line = store.get('van_settlement_lines', `${count.id}:${productId}`);
  return line?.deleted_at ? undefined : line;
};

/** In the figures of a van's count, which are kept. */
export function noteLateArrival(write: Writer, store: Store, count: Row, { productId, change }: Moved): void {
  if (!count.mode) return;
  const line = lineOf(store, count, productId) ?? {};
  const add = (column: string, by: number) => roundBaseQuantity(Number(line[column] ?? 0) + by);
  write.put('van_settlement_lines', {
    counted: 0,
    ...line,
    id: `${count.id}:${productId}`,
    settlement_id: count.id,
    store_id: count.store_id,
    product_id: productId,
    late_arrivals: add('late_arrivals', change),
    expected: add('expected', change),
    variance: add('variance', -change),
  });
}
