import { closingSince, isClosedCount, recordVanCount } from '../../books/van-counts';
import { vanOf } from '../../books/vans';
import { asInput, optionalText, optionalTime, requiredNumber } from '../../http/input';
import { type Entity, Refused } from '../operation';
import { refuseForeignRow, rowOf } from '../rules';

/** A rep's own count of their van. What a manager makes of it, and a settlement, go by calls. */
const vanCounts: Entity = {
  permission: () => 'visits:create',
  apply(operation, books) {
    const { payload, author, outlet, entityId: id } = operation;
    const { store, write } = books;
    refuseForeignRow('van_settlements', id, operation, books);
    const known = rowOf('van_settlements', id, operation, books);
    const isOwn = (known?.rep_user_id ?? payload.rep_user_id ?? author.id) === author.id;
    if (!isOwn || operation.kind !== 'create') {
      throw new Refused('PERMISSION_DENIED', 'Only the sales rep counts their van.', { reason: 'permission_denied' });
    }
    if (known && isClosedCount(known)) {
      throw new Refused('VAN_COUNT_CLOSED', 'That count is already closed.', { retryable: false, server_row: known });
    }
    const now = store.now().toISOString();
    const said = optionalTime(payload, 'count_cutoff') ?? operation.queuedAt;
    // A clock that is ahead would make a count of sales that are still to come.
    const isAhead = said > now;
    const cutoff = isAhead ? now : said;
    const vanId = String(payload.location_id ?? vanOf(store, outlet.id, author.id)?.id);
    const isOwnVan = rowOf('inventory_locations', vanId, operation, books)?.assigned_user_id === author.id;
    // Who counted offline and was settled meanwhile may have no van any more. The count is closed, and nobody's fault.
    const isSettled = closingSince(store, vanId, cutoff)?.rep_user_id === author.id;
    if (!isOwnVan && !isSettled) {
      throw new Refused('VAN_NOT_YOURS', 'This van belongs to somebody else now.', { needs_review: true });
    }
    const counted = asInput(payload.counted_by_product);
    const products = Object.keys(counted).filter((productId) => rowOf('products', productId, operation, books));
    const row = recordVanCount(write, store, {
      id,
      storeId: outlet.id,
      locationId: vanId,
      repUserId: author.id,
      cutoff,
      cashCountedCents: Math.round(requiredNumber(payload, 'cash_counted_cents', { min: 0 })),
      counted: new Map(products.map((productId) => [productId, requiredNumber(counted, productId, { min: 0 })])),
      notes: optionalText(payload, 'notes') ?? null,
    });
    return { row };
  },
};

export const FIELD: Record<string, Entity> = { van_settlements: vanCounts };
