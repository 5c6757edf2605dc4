/*
 * Moves orders along their fulfilment stages, singly or as a batch. What is known of one order
 * lies in up to three rows under the same id, in `transactions`, `orders` and `sales`; a standing
 * is read from all of them together, and a step is written to whichever exist. Opening a batch
 * stores its row first, then ties, assigns and advances the orders one by one. Later steps find
 * those orders again through the item rows, and take along the ones that lag behind.
 */
import { type BatchStage, pickLinesOf } from '../../../src/lib/orders/batches';
import { isAtOrPast, orderStatusForStage, parseStage } from '../../../src/lib/orders/fulfillment-stages';
import {
  batchKeys,
  lifecycleAt,
  metadataAt,
  type OrderStanding,
  type StageStep,
  standingOf,
} from '../../../src/lib/orders/stage-change';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input, pickColumns, textList } from '../../http/input';
import { recorderOf } from '../money/sales';

export const BATCHES = 'fulfillment_batches';
export const BATCH_ITEMS = 'fulfillment_batch_items';

export function standingOfOrder(store: Store, id: string): OrderStanding {
  const till = store.get('transactions', id);
  return standingOf({
    sale: store.get('sales', id),
    order: store.get('orders', id),
    till,
    metadata: asInput(till?.metadata),
  });
}

/** The only way an order's stage moves: in all of its records, never backwards, and not after a cancel. */
export function advanceOrder(
  write: Writer,
  store: Store,
  id: string,
  step: StageStep,
  batch?: { id: string; code: string },
): void {
  const { stage, expectedDeliveryAt, deliveredAt } = step;
  const standing = standingOfOrder(store, id);
  // The same stage passes, so a repeated step can still bring a new delivery day. An order
  // standing at packed ignores a step to processing, but takes another to packed.
  if (standing === 'cancelled' || !isAtOrPast(stage, standing)) return;
  const [till, sale] = [store.get('transactions', id), store.get('sales', id)];
  const ofBatch = batch && batchKeys(batch);
  if (till)
    write.put('transactions', { id, metadata: asInput({ ...metadataAt(asInput(till.metadata), step), ...ofBatch }) });
  if (store.get('orders', id)) {
    write.put('orders', {
      id,
      status: orderStatusForStage(stage),
      fulfillment_status: stage,
      ...(expectedDeliveryAt && { expected_delivery_at: expectedDeliveryAt }),
      ...(deliveredAt && { delivered_at: deliveredAt }),
    });
  }
  if (sale) {
    // The known `source` is spread in first, so that its other keys stay beside those of the
    // batch.
    write.put('sales', {
      id,
      fulfillment_status: stage,
      lifecycle_status: lifecycleAt(stage, sale.lifecycle_status),
      ...(batch && { fulfillment_batch_id: batch.id, source: { ...asInput(sale.source), ...ofBatch } }),
    });
  }
}

/** A day that comes with packing is a proposal; one that sends the order on its way is agreed. */
export function stepOf(said: Input): StageStep {
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
  const stage = parseStage(text(said.fulfillment_status));
  // At every other stage the kind is `unchanged`, even where a day was sent along.
  const kind = stage === 'shipped' ? 'locked' : stage === 'packed' ? 'proposed' : 'unchanged';
  return {
    stage,
    expectedDeliveryAt: text(said.expected_delivery_at),
    deliveredAt: text(said.delivered_at),
    deliveryDate: { kind },
  };
}

/**
 * Optional underscores and the `i` flag let one pattern match both `fulfillment_batch_id` and
 * `fulfillmentBatchId`. It is anchored at both ends, so a longer key that merely contains such a
 * name doesn't count.
 */
const PROGRESS_KEYS =
  /^(fulfillment_?(status|batch_?(id|code))|(expected|proposed|confirmed)_?delivery_?at|delivery_?date_?locked|delivered_?at|stock_?captured_?at)$/i;

/** What a sale's metadata says of its way to the customer. */
export const progressIn = (metadata: Input): Row =>
  pickColumns(
    metadata,
    Object.keys(metadata).filter((key) => PROGRESS_KEYS.test(key)),
  );

export function openBatch(
  write: Writer,
  store: Store,
  batch: { id: string; code: string; store_id: string; assigned_to: string; created_by: string; notes?: string },
  saleIds: readonly string[],
): Row {
  const row = write.put(BATCHES, {
    ...batch,
    status: 'processing',
    assigned_at: store.now().toISOString(),
    picked_at: null,
    packed_at: null,
  });
  for (const id of saleIds) {
    // `ordersOfBatch` goes by this row alone. An order already past processing gets one too,
    // though `advanceOrder` then writes no batch id on its sale.
    write.put(BATCH_ITEMS, { batch_id: batch.id, sale_id: id, store_id: batch.store_id });
    // Who sold an order stays its cashier: their cash-up holds its money.
    if (!store.get('sales', id)?.cashier_id) giveOrder(write, store, id, batch.assigned_to);
    noteAssignee(write, store, id, batch.assigned_to);
    // Comes after the assignee is noted, as it reads the till's metadata anew and builds on it.
    advanceOrder(write, store, id, { stage: 'processing' }, batch);
  }
  return row;
}

/** Also whoever had it before it was given to another: they may have packed it meanwhile, without a connection. */
export const packersOf = (batch: Row): string[] => [...textList(batch, 'earlier_packers'), String(batch.assigned_to)];

/** Devices get no batches: each order says whose it is. */
export function noteAssignee(write: Writer, store: Store, id: string, assignedTo: string): void {
  const till = store.get('transactions', id);
  // Without a till's record a device takes the source for the metadata, but only where there is none.
  const known = till
    ? asInput(till.metadata)
    : { source: store.get('sales', id)?.source, ...asInput(store.get('sales', id)?.metadata) };
  const metadata = { ...known, assignedTo, assignedAt: store.now().toISOString() };
  write.put(till ? 'transactions' : 'sales', { id, metadata });
}

/**
 * Has to look where `noteAssignee` writes: in the till's record, and in the sale only while there
 * is none.
 */
export const assigneeOfOrder = (store: Store, id: string): unknown =>
  asInput((store.get('transactions', id) ?? store.get('sales', id))?.metadata).assignedTo;

export function giveOrder(write: Writer, store: Store, id: string, userId: string): void {
  for (const table of ['transactions', 'sales']) {
    const row = store.get(table, id);
    // `recorderOf` gets the row as it was before `cashier_id` is replaced.
    if (row) write.put(table, { id, cashier_id: userId, recorded_by: recorderOf(row) });
  }
}

/**
 * Cancelled orders keep their item row and are left out at each reading.
 */
export const ordersOfBatch = (store: Store, batch: Row): string[] =>
  store
    .ofOutlet(BATCH_ITEMS, String(batch.store_id))
    .filter((item) => item.batch_id === batch.id)
    .map((item) => String(item.sale_id))
    .filter((id) => standingOfOrder(store, id) !== 'cancelled');

export function advanceBatch(write: Writer, store: Store, batch: Row, stage: Exclude<BatchStage, 'processing'>): Row {
  for (const id of ordersOfBatch(store, batch)) {
    // Only orders behind the stage move. With one at processing, one at packed and one at shipped,
    // a batch going to packed writes just the first.
    if (!isAtOrPast(standingOfOrder(store, id), stage)) advanceOrder(write, store, id, { stage });
  }
  // Checked after the loop, so orders that lag are brought along even when the batch itself is
  // already there.
  if (isAtOrPast(String(batch.status), stage)) return batch;
  const at = store.now().toISOString();
  // A batch that goes straight from processing to packed gets the same time as `picked_at` and
  // `packed_at`; an earlier `picked_at` stays.
  return write.put(BATCHES, {
    id: batch.id,
    status: stage,
    picked_at: batch.picked_at ?? at,
    ...(stage === 'packed' && { packed_at: at }),
  });
}

export function pickListOf(store: Store, batch: Row) {
  const saleIds = new Set<unknown>(ordersOfBatch(store, batch));
  // Zero stays zero and anything that isn't a number becomes null, which keeps a line supplied
  // with nothing apart from one still undecided.
  const figure = (value: unknown) => (typeof value === 'number' ? value : null);
  const lines = store
    .ofOutlet('sale_items', String(batch.store_id))
    .filter((line) => saleIds.has(line.sale_id) && !line.deleted_at);
  return pickLinesOf(
    lines.map((line) => ({
      id: String(line.id),
      sale_id: String(line.sale_id),
      product_id: line.product_id ? String(line.product_id) : null,
      product_name: line.product_name ? String(line.product_name) : null,
      quantity: figure(line.quantity),
      base_quantity: figure(line.base_quantity),
      conversion_factor: figure(line.conversion_factor),
      fulfilled_selected_quantity: figure(line.fulfilled_selected_quantity),
    })),
  );
}
