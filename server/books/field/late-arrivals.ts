import { roundBaseQuantity } from '../../../src/lib/quantities/base';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

interface Moved {
  productId: string;
  locationId: string;
  change: number;
  at: string;
}

/**
 * The count of a van that had already missed these goods. A rep sells offline, the van is counted, and the sale arrives
 * when the count is closed: what it took out was booked as missing, and mustn't leave a second time.
 */
export function countThatMissed(store: Store, { productId, locationId, at }: Moved): Row | undefined {
  const [first] = store
    .having('van_settlements', 'location_id', locationId)
    .filter((count) => count.status === 'confirmed' && Date.parse(at) < Date.parse(String(count.count_cutoff)))
    .sort((a, b) => String(a.count_cutoff).localeCompare(String(b.count_cutoff)));
  return first && (first.mode === 'return' || lineOf(store, first, productId)) ? first : undefined;
}

const lineOf = (store: Store, count: Row, productId: string): Row | undefined => {
  const line = store.get('van_settlement_lines', `${count.id}:${productId}`);
  return line?.deleted_at ? undefined : line;
};

export function noteLateArrival(write: Writer, store: Store, count: Row, { productId, change }: Moved): void {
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
