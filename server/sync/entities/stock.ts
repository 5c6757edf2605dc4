import { balanceAt, floorOf, moveStock } from '../../books/stock';
import { type Entity, Refused } from '../operation';
import { rowOf, waitFor } from '../rules';

/** Movements that come with selling need no right to adjust stock. */
const inventory: Entity = {
  permission: ({ payload }) =>
    payload.adjustment_type === 'sale' ? 'sales:create' : ['inventory:adjust', 'inventory:count', 'inventory:update'],
  apply(operation, books) {
    const { store, write } = books;
    const { payload, outlet, author } = operation;
    const productId = String(payload.product_id ?? operation.entityId.split(':').pop());
    if (!rowOf('products', productId, operation, books)) throw waitFor('products', productId);
    const change = Number(payload.quantity_change ?? payload.delta);
    if (!Number.isFinite(change))
      throw new Refused('INVALID_AMOUNT', 'A stock movement needs a quantity.', { retryable: false });
    const named = rowOf('inventory_locations', payload.location_id, operation, books);
    const locationId = typeof named?.id === 'string' ? named.id : floorOf(store, outlet.id);
    // The floor may go below zero, for goods are sold before their delivery is entered; other places are exact.
    const isFloor = locationId === floorOf(store, outlet.id);
    if (!isFloor && locationId && balanceAt(store, outlet.id, productId, locationId) + change < 0) {
      throw new Refused(undefined, 'Insufficient stock at location');
    }
    const text = (value: unknown) => (typeof value === 'string' ? value : null);
    const balance = moveStock(write, store, {
      id: text(payload.adjustment_id) ?? text(payload.id) ?? operation.id,
      storeId: outlet.id,
      productId,
      locationId,
      change,
      type: text(payload.adjustment_type) ?? 'correction',
      reason: text(payload.reason),
      reference:
        typeof payload.reference_type === 'string'
          ? { type: payload.reference_type, id: String(payload.reference_id) }
          : undefined,
      by: text(payload.adjusted_by) ?? author.id,
      countedBy: text(payload.counted_by),
      at: operation.queuedAt,
    });
    return { server_location_balance: balance };
  },
};

export const STOCK: Record<string, Entity> = { inventory };
