import { roundBaseQuantity } from '../../../src/lib/quantities/base';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

interface Moved {
  storeId: string;
  productId: string;
  locationId: string;
  change: number;
  at: string;
  queuedAt?: string;
  reference?: { type: string };
}

const isBefore = (time: string, { count_cutoff }: Row): boolean => Date.parse(time) < Date.parse(String(count_cutoff));

/** Goods that moved before it were counted. Two phones agree on no time but the server's. */
export const goodsCutoffOf = (count: Row): string => String(count.queued_at ?? count.count_cutoff);

/**
 * The count that had already missed these goods. Somebody sells offline, the van or the shelf is counted, and the sale
 * arrives afterwards: what it took out was booked as missing, and mustn't leave a second time.
 */
export function countThatMissed(store: Store, moved: Moved): Row | undefined {
  const { productId, locationId, at, queuedAt = at } = moved;
  const [first] = store
    .having('van_settlements', 'location_id', locationId)
    .filter((count) => count.status === 'confirmed' && Date.parse(queuedAt) < Date.parse(goodsCutoffOf(count)))
    .filter((count) => count.mode === 'return' || lineOf(store, count, productId))
    .sort((a, b) => goodsCutoffOf(a).localeCompare(goodsCutoffOf(b)));
  return first ?? stockCountThatMissed(store, moved);
}

/** Only what a till sends, or a delivery, can come late. A till's clock may be wrong, so the time of queueing tells when it was. */
function stockCountThatMissed(store: Store, moved: Moved): Row | undefined {
  const { productId, locationId, queuedAt, reference } = moved;
  const count = store.get('stock_counts', `${locationId}:${productId}`);
  if (!count || !queuedAt || !isBefore(queuedAt, count)) return undefined;
  return (reference?.type === 'consignment' && countThatFound(store, moved)) || count;
}

/** What a late sale took out is put back with this reason: the count itself had found no more. */
export const COUNTED_BEFORE = 'Counted before it arrived';

/** What nobody had entered came into the books with the first count that found more than they said. Later ones found it there. */
function countThatFound(store: Store, { productId, locationId, queuedAt }: Moved): Row | undefined {
  const isCount = ({ reference_type, reason }: Row) =>
    reference_type === 'count' || /^physical_count\b/.test(String(reason));
  const counts = store
    .ofProduct('inventory_adjustments', productId)
    .filter((row) => row.location_id === locationId && isCount(row) && row.reason !== COUNTED_BEFORE)
    .filter((row) => Date.parse(String(row.created_at)) > Date.parse(String(queuedAt)))
    .sort((a, b) => String(a.created_at).localeCompare(String(b.created_at)));
  const found = counts.find((row) => Number(row.quantity_change) > 0) ?? counts[0];
  if (!found) return undefined;
  const { created_at: count_cutoff, reference_id: count_id, store_id: found_by } = found;
  const found_more = Number(found.quantity_change) > 0;
  return { count_cutoff, count_id, found_by, found_more, is_correction: found.reference_type !== 'count' };
}

/** Of each product at each place the newest is remembered. */
export function noteStockCount(write: Writer, store: Store, counted: Moved, countId: string): void {
  const { storeId, productId, locationId, at, reference } = counted;
  // Somebody put a quantity right, and counted nothing else.
  const isCorrection = reference?.type !== 'count';
  const id = `${locationId}:${productId}`;
  const before = store.get('stock_counts', id);
  if (before && !isBefore(String(before.count_cutoff), { count_cutoff: at })) return;
  write.put('stock_counts', {
    id,
    store_id: storeId,
    count_cutoff: at,
    count_id: countId,
    is_correction: isCorrection,
  });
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
