import { businessDateInTimezone, storeLocalDayBounds } from '../../../src/lib/dates/store-timezone';
import { exceedsAvailable, roundBaseQuantity } from '../../../src/lib/quantities/base';
import { isWarehouse } from '../../data/audience';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict } from '../../http/errors';
import { type Input, inputList } from '../../http/input';
import { isListedAt, setListed } from '../catalog/listings';
import { inWords, stockFigure, toleranceOf, unitsOf, wholeChange } from '../catalog/products';
import { countThatMissed } from '../field/late-arrivals';
import { zoneOf } from '../outlets';
import { balanceAt, moveStock, type StockMovement } from './stock';

// Deliveries and transfers. Their items hold `product_id` and `base_quantity_ordered`; each step is taken once.

interface Step {
  by?: string | null;
  newId(): string;
}

/** How many base units a pack holds; undefined for one that the product doesn't have. */
export function packSize(store: Store, productId: unknown, uomId: unknown): number | undefined {
  if (uomId === (store.get('products', String(productId))?.base_uom_id ?? 'unit')) return 1;
  const unit = unitsOf(store, productId).find((row) => row.uom_id === uomId);
  return unit && (Number(unit.conversion_factor) || 1);
}

/** Rounded as the stock forms show it. Only parts of a sold pack become whole pieces (`inBaseUnits`). */
export const orderedInBase = (quantity: number, conversion_factor: number) => ({
  conversion_factor,
  base_quantity_ordered: roundBaseQuantity(quantity * conversion_factor),
});

/** What a crate holds may have been put right since the document was made. Once its goods move, it stays. */
export function atTodaysSize(store: Store, document: Row): Row {
  const items = inputList(document, 'items').map((item) => {
    const size = packSize(store, item.product_id, item.uom_id);
    return size ? { ...item, ...orderedInBase(Number(item.quantity_ordered), size) } : item;
  });
  return { ...document, items };
}

function goodsOf(document: Row): Map<string, number> {
  const goods = new Map<string, number>();
  for (const { product_id, base_quantity_ordered } of inputList(document, 'items')) {
    const sum = (goods.get(String(product_id)) ?? 0) + Number(base_quantity_ordered);
    goods.set(String(product_id), Number(sum.toFixed(4)));
  }
  return goods;
}

/** One ledger row a product: its crates and its pieces arrive together. */
function moveGoods(
  write: Writer,
  store: Store,
  document: Row,
  way: { type: string; locationId: unknown; sign: 1 | -1; reason: string; storeId?: string },
  step: Step,
  timesOf?: (productId: string) => Partial<StockMovement>,
) {
  const { type, reason } = way;
  const what = {
    storeId: way.storeId ?? String(document.store_id),
    locationId: String(way.locationId),
    type,
    reason,
    reference: { type, id: String(document.id) },
  };
  for (const [productId, quantity] of goodsOf(document)) {
    const change = wholeChange(store, { ...what, productId }, way.sign * quantity);
    moveStock(write, store, { ...what, ...timesOf?.(productId), id: step.newId(), productId, change, by: step.by });
  }
}

/** When the day began on which it came; undefined for one of today. */
function earlierDay(store: Store, delivery: Row): string | undefined {
  const timezone = zoneOfDelivery(store, delivery);
  const day = String(delivery.expected_delivery_date);
  const isEarlier = day < businessDateInTimezone(store.now(), timezone);
  return isEarlier ? storeLocalDayBounds(day, timezone).startIso : undefined;
}

/** Its products that were counted since the day on which it came, each with that count: the stock may have these goods already. */
export function countedSinceItCame(store: Store, delivery: Row): Map<string, Row> {
  const came = earlierDay(store, delivery);
  if (!came || delivery.status === 'received') return new Map();
  const [storeId, locationId] = [String(delivery.store_id), String(delivery.destination_location_id)];
  const moved = { storeId, locationId, change: 0, at: came, queuedAt: came, reference: { type: 'consignment' } };
  const wasCountedLater = (productId: string) => {
    const last = new Date(String(store.get('stock_counts', `${locationId}:${productId}`)?.count_cutoff));
    return businessDateInTimezone(last, zoneOfDelivery(store, delivery)) > String(delivery.expected_delivery_date);
  };
  return new Map(
    [...goodsOf(delivery).keys()].flatMap((productId) => {
      const count = countThatMissed(store, { ...moved, productId });
      // On the day itself, one that found no more was taken before the truck came. Later, as many may have been missing.
      return count && (count.found_more !== false || wasCountedLater(productId)) ? [[productId, count]] : [];
    }),
  );
}

/** Of what was counted since it came, a person says what is `inStock` already: that isn't added a second time. */
export function receiveConsignment(
  write: Writer,
  store: Store,
  ordered: Row,
  step: Step,
  inStock: readonly string[] = [],
): Row {
  if (ordered.status === 'received') return ordered;
  const consignment = atTodaysSize(store, ordered);
  const reason = `${consignment.reference_number} from ${consignment.vendor_name}`;
  const received_at = receivedAt(store, consignment);
  const [came, counted] = [earlierDay(store, consignment), countedSinceItCame(store, consignment)];
  // It stands before the counts that found it: in the ledger, these then end at what was counted.
  const isCountedFirst = [...counted.values()].some((count) => String(count.count_cutoff) < received_at);
  const at = isCountedFirst ? came : received_at;
  const timesOf = (productId: string): Partial<StockMovement> => {
    if (!came) return {};
    if (!counted.has(productId)) return { at };
    // Else a count may have found it all the same, and the stock of the days before today would have it twice.
    return inStock.includes(productId) ? { at, queuedAt: came } : {};
  };
  moveGoods(
    write,
    store,
    consignment,
    { type: 'consignment', locationId: consignment.destination_location_id, sign: 1, reason },
    step,
    timesOf,
  );
  const items = inputList(consignment, 'items').map((item) => ({
    ...item,
    product_cost_cents: productCost(store, item),
  }));
  return write.put('consignments', {
    id: consignment.id,
    items,
    status: 'received',
    received_by: step.by ?? null,
    received_at,
  });
}

function zoneOfDelivery(store: Store, delivery: Row): string | undefined {
  const outlet = store.get('stores', String(delivery.store_id));
  return outlet && zoneOf(store, outlet);
}

/** At this time of the day that was entered, as the device's receipt says. No delivery has come later than now. */
function receivedAt(store: Store, delivery: Row): string {
  const timezone = zoneOfDelivery(store, delivery);
  const now = store.now().getTime();
  const entered = storeLocalDayBounds(String(delivery.expected_delivery_date), timezone);
  const today = storeLocalDayBounds(businessDateInTimezone(now, timezone), timezone);
  const at = Date.parse(entered.startIso) + now - Date.parse(today.startIso);
  // Where summer time began, the day was an hour shorter.
  return new Date(Math.min(at, Date.parse(entered.endExclusiveIso) - 1, now)).toISOString();
}

/** When a delivery came. Until it is posted, and for a transfer: when it was saved. */
export const timeOfDocument = (document: Row) => document.received_at ?? document.created_at;

const productCost = (store: Store, { product_id }: Input): number | null =>
  Number(store.get('products', String(product_id))?.cost_cents) || null;

/**
 * In cents. Whoever may not see costs names none: such goods count at what the product cost when they came, or costs now where
 * that wasn't written. Null where nobody knows.
 */
export function costOfGoods(store: Store, item: Input): { unit: number; line: number } | null {
  const known = Number(item.product_cost_cents) || productCost(store, item);
  const size = Number(item.conversion_factor);
  const unit = typeof item.cost_per_unit === 'number' ? item.cost_per_unit : known && known * size;
  return unit === null ? null : { unit: Math.round(unit), line: Math.round(unit * Number(item.quantity_ordered)) };
}

export const withoutCosts = (delivery: Row): Row => ({
  ...delivery,
  items: inputList(delivery, 'items').map((item) => ({ ...item, cost_per_unit: null, product_cost_cents: null })),
});

/** What is known of it. */
export function costOfDelivery(store: Store, delivery: Row): number | null {
  const costs = inputList(delivery, 'items').flatMap((item) => costOfGoods(store, item)?.line ?? []);
  return costs.length > 0 ? costs.reduce((sum, cost) => sum + cost) : null;
}

export function refuseShortSource(store: Store, transfer: Row): void {
  for (const [productId, quantity] of goodsOf(transfer)) {
    const held = balanceAt(store, String(transfer.store_id), productId, String(transfer.source_location_id));
    if (!exceedsAvailable(quantity, held, toleranceOf(store, productId))) continue;
    const what = store.get('products', productId)?.name;
    throw conflict(`${transfer.source_location_name} has only ${stockFigure(store, productId, held)} of ${what}.`, {
      code: 'INSUFFICIENT_STOCK',
      product_id: productId,
    });
  }
}

/** The outlet that receives. Older transfers stayed within one. */
export const destinationOf = (transfer: Row): string => String(transfer.destination_store_id ?? transfer.store_id);

const landsOnShelves = (store: Store, transfer: Row): boolean =>
  destinationOf(transfer) !== transfer.store_id && !isWarehouse(store, transfer.destination_location_id);

/** An outlet can sell only what is in its catalog. */
export function refuseOffCatalog(store: Store, transfer: Row): void {
  if (!landsOnShelves(store, transfer)) return;
  const outlet = store.get('stores', destinationOf(transfer));
  const missing = [...goodsOf(transfer).keys()].filter((id) => {
    const catalogId = store.get('products', id)?.catalog_id;
    return catalogId && catalogId !== outlet?.catalog_id;
  });
  if (missing.length === 0) return;
  const names = missing.map((id) => store.get('products', id)?.name).join(', ');
  throw conflict(`The catalog of ${outlet?.name} lacks ${names}.`, { code: 'NOT_IN_CATALOG', product_ids: missing });
}

/** What receiving will do at the other end, in base units. */
export function previewReceipt(store: Store, transfer: Row) {
  const [storeId, placeId] = [destinationOf(transfer), String(transfer.destination_location_id)];
  const lines = [...goodsOf(transfer)].map(([id, incoming_quantity]) => {
    const { name = null, sku = null } = store.get('products', id) ?? {};
    const current_stock = balanceAt(store, storeId, id, placeId);
    const stock_after = roundBaseQuantity(current_stock + incoming_quantity);
    return { id, name, sku, ...inWords(store, id, { incoming_quantity, current_stock, stock_after }) };
  });
  const isNew = ({ id }: { id: string }) => landsOnShelves(store, transfer) && !isListedAt(store, storeId, id);
  return { toCreate: lines.filter(isNew), toUpdate: lines.filter((line) => !isNew(line)) };
}

function refuseCancelled(transfer: Row): void {
  if (transfer.status === 'cancelled') throw conflict('This transfer was cancelled.', { code: 'TRANSFER_CANCELLED' });
}

function moveTransfer(
  write: Writer,
  store: Store,
  transfer: Row,
  status: 'shipped' | 'received' | 'cancelled',
  step: Step,
): Row {
  const hasArrived = status === 'received';
  const locationId = hasArrived ? transfer.destination_location_id : transfer.source_location_id;
  const storeId = hasArrived ? destinationOf(transfer) : String(transfer.store_id);
  const reason = `Transfer ${transfer.reference_number}${status === 'cancelled' ? ' cancelled' : ''}`;
  moveGoods(
    write,
    store,
    transfer,
    { type: 'transfer', storeId, locationId, sign: status === 'shipped' ? -1 : 1, reason },
    step,
  );
  const column = {
    shipped: 'base_quantity_sent',
    received: 'base_quantity_received',
    cancelled: 'base_quantity_returned',
  }[status];
  const items = inputList(transfer, 'items').map((item) => ({ ...item, [column]: item.base_quantity_ordered ?? 0 }));
  return write.put('stock_transfers', { id: transfer.id, status, items });
}

export function shipTransfer(write: Writer, store: Store, planned: Row, step: Step): Row {
  refuseCancelled(planned);
  if (planned.status !== 'pending') return planned;
  const transfer = atTodaysSize(store, planned);
  refuseShortSource(store, transfer);
  return moveTransfer(write, store, transfer, 'shipped', step);
}

export function receiveTransfer(write: Writer, store: Store, transfer: Row, step: Step): Row {
  refuseCancelled(transfer);
  if (transfer.status === 'pending')
    throw conflict('This transfer has not been shipped.', { code: 'TRANSFER_NOT_SHIPPED' });
  if (transfer.status === 'received') return transfer;
  refuseOffCatalog(store, transfer);
  const received = moveTransfer(write, store, transfer, 'received', step);
  // Goods on another outlet's shelves are there to be sold.
  if (landsOnShelves(store, transfer))
    setListed(write, store, { storeId: destinationOf(transfer), isListed: true }, [...goodsOf(transfer).keys()]);
  return received;
}

export function cancelTransfer(write: Writer, store: Store, transfer: Row, step: Step): Row {
  if (transfer.status === 'received') throw conflict('This transfer has been received.', { code: 'TRANSFER_RECEIVED' });
  if (transfer.status === 'shipped') return moveTransfer(write, store, transfer, 'cancelled', step);
  return write.put('stock_transfers', { id: transfer.id, status: 'cancelled' });
}
