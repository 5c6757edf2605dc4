/*
 * Books a single stock adjustment at one place and answers with the stored row and the new balance
 * there. Rights, type, product and place are settled first, and then an id is derived from the
 * request. That id tells a repeated request from a new one, which decides whether the count and
 * stock checks apply. The movement itself is written last.
 */
import { exceedsAvailable } from '../../../src/lib/quantities/base';
import { atNamedOutlet, ownRow } from '../../auth/access';
import { stockFigure, toleranceOf } from '../../books/catalog/products';
import { refuseClosedPlace } from '../../books/stock/serving';
import { balanceAt, floorOf, moveStock } from '../../books/stock/stock';
import { notLater, type StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { alreadyDone, conflict, notFound } from '../../http/errors';
import {
  type Input,
  oneOf,
  optionalNumber,
  optionalText,
  optionalTime,
  requiredNumber,
  requiredText,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { movementId } from './movement-id';

/** Sales, transfers and consignments move stock with documents of their own. */
const ADJUSTMENT_TYPES = ['received', 'restock', 'manual', 'correction', 'recount', 'damage', 'loss', 'return'];

/** Stock that is adjusted on the server itself. */
export function warehouseCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.post('/inventory/adjust', (call) => {
    const { body } = call;
    // The type is still unchecked here, since the list of rights must be ready for the access
    // check. Its value is validated right after.
    const rights = [
      'inventory:adjust',
      'inventory:update',
      ...(body.adjustment_type === 'recount' ? ['inventory:count'] : []),
    ];
    const { outlet, user } = atNamedOutlet(services, call, rights);
    const type = oneOf(body, 'adjustment_type', ADJUSTMENT_TYPES);
    const change = requiredNumber(body, 'quantity_change');
    const productId = String(ownRow(store, outlet, 'products', requiredText(body, 'product_id'), 'product').id);
    const { storeId, locationId, isFloor } = placeOf(store, outlet, body);

    const id = movementId(storeId, body, locationId);
    const known = store.get('inventory_adjustments', id);
    // The same id with another quantity is a different adjustment and is refused. With the same
    // quantity it counts as a repeat.
    if (known && known.quantity_change !== change) throw alreadyDone(known);
    const isRepeat = known !== undefined;
    const held = balanceAt(store, storeId, productId, locationId);
    const base = optionalNumber(body, 'count_base_quantity');
    // A repeat skips this check because its first run has already moved the balance. With 10
    // counted and a change of -2, the stock is now 8, and the resent base of 10 would look stale.
    // The margin absorbs binary fractions.
    if (!isRepeat && base !== undefined && Math.abs(base - held) > 1e-6) {
      const told = (quantity: number) => stockFigure(store, productId, quantity);
      throw conflict(`The stock is now ${told(held)}, not ${told(base)}. Count it again.`, {
        code: 'COUNT_BASE_STALE',
        reason: 'count_base_stale',
      });
    }
    // The floor may go below zero, other places may not. Taking 5 where 3 are held compares 5 with
    // 3, within the product's tolerance.
    if (!isRepeat && !isFloor && change < 0 && exceedsAvailable(-change, held, toleranceOf(store, productId)))
      throw conflict('Insufficient stock at location', { code: 'INSUFFICIENT_STOCK' });

    const people = {
      by: memberNamed(store, outlet, body, 'adjusted_by') ?? user.id,
      countedBy: memberNamed(store, outlet, body, 'counted_by'),
    };
    const countId = optionalText(body, 'reference_id') ?? id;
    // A recount is stored as a correction, so its count reference is what still marks it as one.
    // Without a reference_id the movement's own id names the count.
    const movement = {
      id,
      storeId,
      productId,
      locationId,
      change,
      type: type === 'recount' ? 'correction' : type,
      reason: optionalText(body, 'reason'),
      ...(type === 'recount' && {
        countId,
        reference: { type: 'count', id: countId },
        queuedAt: notLater(optionalTime(body, 'counted_at'), store.now().toISOString()),
      }),
    };
    const location_balance = store.change({}, (write) => moveStock(write, store, { ...movement, ...people }));
    return { adjustment: store.get('inventory_adjustments', id), location_balance };
  });
}

/** A place of the outlet, its floor when none is named, or a warehouse of its merchant. */
function placeOf(store: Store, outlet: StoreRow, body: Input) {
  const floorId = floorOf(store, outlet.id);
  const place = ownRow(store, outlet, 'inventory_locations', optionalText(body, 'location_id') ?? floorId, 'place');
  // Another outlet's place passes if it is a warehouse. Anything else is reported as if it didn't
  // exist.
  if (place.store_id !== outlet.id && place.location_type !== 'warehouse') throw notFound('There is no such place.');
  refuseClosedPlace(store, outlet, place);
  // The movement is booked under the acting outlet, even when the warehouse belongs to another
  // one.
  return { storeId: outlet.id, locationId: String(place.id), isFloor: place.id === floorId };
}

/**
 * An id that is missing or belongs to no member gives undefined, not an error. So adjusted_by
 * falls back to the caller, and counted_by stays empty.
 */
function memberNamed(store: Store, outlet: StoreRow, body: Input, key: string): string | undefined {
  const id = optionalText(body, key);
  return store.ofOutlet('store_members', outlet.id).some((member) => member.user_id === id) ? id : undefined;
}
