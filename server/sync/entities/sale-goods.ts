import { may } from '../../auth/roles';
import { hasHadVan } from '../../books/field/vans';
import { floorOf } from '../../books/stock/stock';
import type { Row } from '../../data/rows';
import { type Input, inputList, requiredNumber, requiredText } from '../../http/input';
import type { Books, Operation } from '../operation';
import { denied } from '../rights';
import { refuseForeignRow, stockPlaceOf } from '../rules';

export const linesOf = (id: unknown, { outlet }: Operation, { store }: Books): Row[] =>
  store.ofOutlet('transaction_items', outlet.id).filter((row) => row.transaction_id === id && !row.deleted_at);

/** Selling is no way around the right to adjust stock: only goods of the sale move, and only in its direction. */
export function movementsOf(
  lines: readonly Row[],
  range: { min?: 0; max?: 0 },
  operation: Operation,
  books: Books,
): Input[] {
  return inputList(operation.payload, 'adjustments').map((movement) => {
    requiredText(movement, 'adjustment_id');
    requiredNumber(movement, 'quantity_change', range);
    const productId = requiredText(movement, 'product_id');
    refuseForeignRow('products', productId, operation, books);
    if (!lines.some((line) => line.product_id === productId)) throw denied('inventory:adjust');
    const location_id = sellingPlaceOf(movement.location_id, operation, books);
    return { ...movement, queued_at: operation.queuedAt, location_id };
  });
}

/** A sale isn't lost over its place, but nobody empties a colleague's van with it: then it was sold from the floor. */
function sellingPlaceOf(id: unknown, operation: Operation, books: Books): string | undefined {
  const placeId = stockPlaceOf(id, operation, books);
  const place = books.store.get('inventory_locations', String(placeId));
  const isOthers = place?.location_type === 'agent_bag' && !hasHadVan(books.store, place, operation.author.id);
  if (!isOthers || may(operation.member, 'inventory:adjust')) return placeId;
  return floorOf(books.store, operation.outlet.id);
}
