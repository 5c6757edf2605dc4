import { addBaseQuantities } from '../../../src/lib/quantities/base';
import { heldWhenCounted } from '../../../src/lib/stock/count/held';
import { may } from '../../auth/roles';
import { countThatMissed } from '../../books/field/late-arrivals';
import { notePacked, noteStockMissing, noteStockTaken, repack } from '../../books/orders/goods';
import { standingOfOrder } from '../../books/orders/orders';
import { settleOrder } from '../../books/orders/settle-order';
import type { StockMovement } from '../../books/stock/stock';
import { balanceAt, floorOf, isolationOf, moveStock, ownBalanceAt, roundQuantity } from '../../books/stock/stock';
import { isFigure, type Row } from '../../data/rows';
import { type Books, type Entity, momentOf, type Operation, Refused } from '../operation';
import { denied, requireUndo } from '../rights';
import { refuseForeignRow, rowOf, stockPlaceOf, waitFor } from '../rules';

const KEEPING_PRODUCTS = ['products:create', 'products:update', 'products:delete'];
const ADJUSTING = ['inventory:adjust', 'inventory:count', 'inventory:update'];

/** Without the right to adjust stock, goods move only with a sale: out when it is packed, back when it is undone. */
function requireSale(productId: string, change: number, operation: Operation, books: Books): void {
  const { adjustment_type: type, reference_id: saleId } = operation.payload;
  const isPacking = type === 'sale' && change <= 0;
  if (!saleId || !(isPacking || type === 'return' || type === 'void')) throw denied('inventory:adjust');
  const sale = rowOf('sales', saleId, operation, books) ?? rowOf('orders', saleId, operation, books);
  if (!sale) throw waitFor('transactions', saleId);
  if (!isPacking) requireUndo(operation, sale);
  const isOnIt = ['sale_items', 'order_items']
    .flatMap((table) => books.store.ofOutlet(table, operation.outlet.id))
    .some((line) => (line.sale_id ?? line.order_id) === saleId && line.product_id === productId);
  if (!isOnIt) throw denied('inventory:adjust');
}

interface Counted extends StockMovement {
  locationId: string;
  /** Up to when the till knew by then what others had moved. */
  heardAt: string;
}

/** The till may not have heard of all that others had moved by the time of its count. Another count moved nothing. */
function stockWhenCounted({ store }: Books, counted: Counted, known: number): number {
  const { storeId, productId, locationId, queuedAt, heardAt } = counted;
  const isAfter = (time: unknown, moment: unknown) => Date.parse(String(time)) > Date.parse(String(moment));
  const isSince = (row: Row) => isAfter(row.queued_at ?? row.created_at, queuedAt);
  const moves = store
    .ofProduct('inventory_adjustments', productId)
    .filter((row) => row.store_id === storeId && row.location_id === locationId);
  const quantities = (rows: readonly Row[]) => rows.map((row) => Number(row.quantity_change));
  return heldWhenCounted({
    known,
    now: ownBalanceAt(store, storeId, productId, locationId),
    since: addBaseQuantities(quantities(moves.filter((row) => isSince(row) && row.reference_type !== 'count'))),
    // By when it came here: a till may have sold it long before.
    unheard: quantities(moves.filter((row) => !isSince(row) && isAfter(row.updated_at, heardAt))),
  });
}

const inventory: Entity = {
  permission: () => [...ADJUSTING, ...KEEPING_PRODUCTS, 'sales:create'],
  apply(operation, books) {
    const { store, write } = books;
    const { payload, outlet, author, member } = operation;
    const productId = String(payload.product_id ?? operation.entityId.split(':').pop());
    const change = payload.quantity_change ?? payload.delta;
    if (!isFigure(change))
      throw new Refused('INVALID_AMOUNT', 'A stock movement needs a quantity.', { retryable: false });
    // Who keeps the products also corrects what is on the shelf.
    const isOnFloor = !payload.location_id || payload.location_id === floorOf(store, outlet.id);
    // What they take off it as damaged comes into the depot. Only a settled return or write-off leaves that again.
    const isSetAside = change > 0 && payload.location_id === isolationOf(store, outlet.id);
    const rights = isOnFloor || isSetAside ? [...ADJUSTING, ...KEEPING_PRODUCTS] : ADJUSTING;
    const mayAdjust = rights.some((right) => may(member, right));
    if (!mayAdjust) requireSale(productId, change, operation, books);
    refuseForeignRow('products', productId, operation, books);
    const product = rowOf('products', productId, operation, books);
    if (!product) throw waitFor('products', productId);
    const locationId = stockPlaceOf(payload.location_id, operation, books);
    const text = (value: unknown) => (typeof value === 'string' ? value : null);
    const movement: StockMovement = {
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
      by: author.id,
      countedBy: text(payload.counted_by),
      at: operation.queuedAt,
      queuedAt: momentOf(payload.counted_at, operation),
    };
    const { counted_quantity: counted, count_base_quantity: known } = payload;
    if (mayAdjust && locationId && isFigure(counted) && isFigure(known)) {
      movement.countId = String(payload.reference_id ?? operation.id);
      const heardAt = momentOf(payload.heard_at, operation);
      movement.change = roundQuantity(
        change + known - stockWhenCounted(books, { ...movement, locationId, heardAt }, known),
      );
    }
    // The floor may go below zero, for goods are sold before their delivery is entered; other places are exact. A deleted
    // product has no stock anywhere, so goods that were packed before its till heard of that could never be sent.
    const mayFallShort = locationId === floorOf(store, outlet.id) || Boolean(product.deleted_at);
    // Two devices that packed one order send the same movement, whose goods have left already.
    const isRepeat = Boolean(store.get('inventory_adjustments', movement.id));
    const isShort = () => balanceAt(store, outlet.id, productId, String(locationId)) + change < 0;
    const moved = { ...movement, at: operation.queuedAt, locationId: String(locationId) };
    if (!mayFallShort && !isRepeat && locationId && isShort() && !countThatMissed(store, moved)) {
      const refusal = new Refused(undefined, 'Insufficient stock at location');
      if (movement.reference?.type === 'sale')
        refusal.remember = (forgiven) => noteStockMissing(forgiven, store, String(movement.reference?.id));
      throw refusal;
    }
    moveStock(write, store, movement);
    if (movement.reference?.type === 'sale') {
      const { id: saleId } = movement.reference;
      const isHere = standingOfOrder(store, saleId) !== 'delivered';
      if (isRepeat && isHere) repack(write, store, movement);
      notePacked(write, store, movement, operation.deviceId);
      noteStockTaken(write, store, saleId);
      settleOrder(write, store, saleId);
    }
    // In the ledger by now, it only tells the balance.
    return { server_location_balance: moveStock(write, store, movement) };
  },
};

export const STOCK: Record<string, Entity> = { inventory };
