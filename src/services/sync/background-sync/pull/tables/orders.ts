/*
 * Applies pulled orders, their lines and fulfilment batches. Orders and lines are handed to the
 * shared order writers, and both are held back by the same question about unsent work, asked with
 * the order's id. Changes to lines are also noted in the run's projection, which passes from rule
 * to writer, because the order's sale has to follow them.
 */
import { filledText } from '@/lib/values/server-row';
import { outletOfOrder, upsertOrderItemsFromSync, upsertOrdersFromSync } from '@/services/sync/sync-apply/orders';
import { deferSaleItemProjection } from '@/services/sync/sync-apply/sale-item-projection';
import type { RowRef, UnsentIndex } from '@/services/sync/sync-apply/unsent-index';
import type { TableRule } from '../row-change';
import { storedAsSent } from './rule';

/** Everything by which the outbox may speak of an order. */
const isUnsentOrder = (unsent: UnsentIndex, order: RowRef): boolean =>
  unsent.isUnsentSale(order) || unsent.has(order, 'orders');

const orders: TableRule = {
  ...storedAsSent('orders'),
  async write({ db, outcomes }, changes) {
    // Only the outcome is set here; the list passed on below is still the full one.
    for (const change of changes) if (!outletOfOrder(change.row)) outcomes.set(change, 'skipped');
    await upsertOrdersFromSync(
      db,
      changes.map(({ row }) => row),
    );
  },
  isHeld: ({ unsent }, change) => isUnsentOrder(unsent, change),
};

const lines = storedAsSent('order_items');

/** Lines wait with their order: half of it would show an order that neither side knows. */
const orderItems: TableRule = {
  ...lines,
  // A removal calls no order writer, so the projection has to be told here. In `write` the writer
  // gets it as an argument.
  async remove(run, changes) {
    await lines.remove(run, changes);
    // The order's sale has copies of its lines.
    for (const { row } of changes) deferSaleItemProjection(run.projection, filledText(row.order_id), run.now);
  },
  async write({ db, outcomes, projection }, changes) {
    for (const change of changes) if (!change.row.order_id) outcomes.set(change, 'skipped');
    await upsertOrderItemsFromSync(
      db,
      changes.map(({ row }) => row),
      null,
      projection,
    );
  },
  // Looked up by the order's id in the line's outlet, not by the line's own id.
  isHeld: ({ unsent }, { row, storeId }) => isUnsentOrder(unsent, { id: filledText(row.order_id), storeId }),
};

export const ORDER_TABLES: Readonly<Record<string, TableRule>> = {
  orders,
  order_items: orderItems,
  fulfillment_batches: storedAsSent('fulfillment_batches'),
  fulfillment_batch_items: { ...storedAsSent('fulfillment_batch_items'), key: ['batch_id', 'sale_id'] },
};
